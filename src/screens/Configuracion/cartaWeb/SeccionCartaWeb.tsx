/*
 * Section for the online menu: its settings, a connection test, a manual upload, the current state
 * and the refunds still to be made. `SeccionCartaWeb` owns the loaded summary and passes `hacer`
 * down; saving, testing, uploading and marking a refund all run through it, so they share one
 * place for messages and each ends by reloading the summary. What is being typed lives in
 * `Ajustes`, apart from the loaded data.
 */
import { Check, Globe, Upload } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import type {
  DevolucionPendiente,
  ResumenCartaWeb,
  SubidaDeCarta,
} from '../../../../comun/tipos/cartaWeb.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarEvento } from '../../../utils/servidor/usarEvento.ts';
import { Apartado, Ayuda, Bloque, Fila, Filas, Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { type Guardado, usarGuardado } from '../piezas/usarGuardado.ts';
import { EstadoDeCartaWeb } from './EstadoDeCartaWeb.tsx';

const CADA_MS = 5000;

type Hacer = Guardado['guardar'];

export function SeccionCartaWeb() {
  const resumen = usarDatos((api) => api.getCartaWeb(), { cadaMs: CADA_MS });
  // The event replaces only the state, between one periodic load and the next; the settings and
  // refunds wait for a load. Before the first load there is nothing to merge into, so the value
  // stays as it was.
  usarEvento('cartaweb:estado', (estado) => resumen.poner((antes) => antes && { ...antes, estado }));
  const guardado = usarGuardado();
  // `finally` reloads after a failure too, because a save made of several writes may have stored
  // some of them. It still passes the result or the error on to `guardar`.
  const hacer: Hacer = (trabajo, hecho) => guardado.guardar(() => trabajo().finally(resumen.recargar), hecho);
  const { datos } = resumen;

  return (
    <Bloque
      titulo="Carta web (pedidos online)"
      icono={Globe}
      ayuda="Integración opcional con zoved-uvi. Activada, los pedidos online (ya pagados con tarjeta) entran solos como pedidos a Domicilio con la marca «Web», se imprimen y se avisa a la web de que se recibieron; y la carta se sube sola cuando cambias los productos marcados «Mostrar en la carta web». Si está apagada o no hay internet, el resto de la aplicación funciona igual."
    >
      <Carga de={resumen} />
      {datos && <Ajustes config={datos.config} hacer={hacer} />}
      <Mensajes de={guardado} />
      {datos?.estado && <EstadoDeCartaWeb {...datos.estado} />}
      {datos && datos.devolucionesPendientes.length > 0 && (
        <Devoluciones pendientes={datos.devolucionesPendientes} hacer={hacer} />
      )}
    </Bloque>
  );
}

/** What is changed here stands over each new load, and nothing else is saved: another screen may have changed the rest. */
function Ajustes({ config, hacer }: Pick<ResumenCartaWeb, 'config'> & { hacer: Hacer }) {
  // Holds only the fields touched here. With just `{ activa: true }` in it, the address goes on
  // following each new load.
  const [escrito, ponerEscrito] = useState<{ activa?: boolean; url?: string }>({});
  // Kept apart because the stored token is not shown: the settings are only asked whether there is
  // one.
  const [token, ponerToken] = useState('');
  const { activa, url } = { ...config, ...escrito };
  // Compared with the latest load, so going back to the saved value leaves nothing pending, and
  // neither do spaces around the address.
  const [otraActiva, otraUrl] = [activa !== config.activa, url.trim() !== config.url];

  // The switch is written last: a failure in the address or the token throws first, and the
  // integration is not turned on with half its settings. A blank token is not sent, so the stored
  // one stays.
  async function escribir() {
    if (otraUrl) await clienteApi.setConfig('cartaweb_url', url.trim());
    if (token.trim()) await clienteApi.setConfig('cartaweb_token', token.trim(), { secret: true });
    if (otraActiva) await clienteApi.setConfig('cartaweb_activa', activa ? 'si' : 'no');
    // Reached only when every write went through; after a failure the token stays in its field for
    // another try.
    ponerToken('');
  }

  async function guardar() {
    // Each edit makes a new object. If the user typed while this was saving, `ahora` is no longer
    // the `escrito` of the click, and the newer edit is kept.
    if (await hacer(escribir, 'Guardado.')) ponerEscrito((ahora) => (ahora === escrito ? {} : ahora));
  }

  return (
    <>
      <Interruptor activo={activa} alCambiar={(cual) => ponerEscrito({ ...escrito, activa: cual })}>
        Activar la integración con zoved-uvi
      </Interruptor>
      <Campo rotulo="URL de zoved-uvi">
        <Entrada
          value={url}
          placeholder="https://…"
          onChange={({ target }) => ponerEscrito({ ...escrito, url: target.value })}
        />
      </Campo>
      <Campo rotulo="Token del local">
        <Entrada
          type="password"
          value={token}
          placeholder={config.tokenGuardado ? 'Ya guardado — escribe uno nuevo solo para cambiarlo' : '…'}
          onChange={(evento) => ponerToken(evento.target.value)}
        />
      </Campo>
      <Ayuda>
        Las «Opciones» de cada producto (sin queso…) se publican con la carta: el cliente las elige en cada
        línea y llegan como nota de esa línea, en la comanda de cocina y en el ticket.
      </Ayuda>
      <Linea>
        <BotonGuardar
          ocupado="Guardando…"
          pendiente={otraActiva || otraUrl || token.trim() !== ''}
          disabled={false}
          onClick={guardar}
        >
          Guardar
        </BotonGuardar>
        <Boton ocupado="Probando…" disabled={!config.url} onClick={() => hacer(probar, (texto) => texto)}>
          Probar conexión
        </Boton>
        <Boton
          icono={Upload}
          title="Sube la carta y las fotos ahora mismo"
          ocupado="Subiendo…"
          disabled={!config.activa}
          onClick={() => hacer(clienteApi.sincronizarCartaWeb, textoDeSubida)}
        >
          Subir carta ahora
        </Boton>
      </Linea>
    </>
  );
}

/**
 * A test that answers «not ok» becomes an error, so `hacer` treats it like any other failure. The
 * text returned is the success message itself.
 */
async function probar(): Promise<string> {
  const prueba = await clienteApi.probarCartaWeb();
  if (!prueba.ok) throw new Error(prueba.error);
  return `Conexión correcta${prueba.local ? ` con «${prueba.local}»` : ''}.`;
}

/**
 * The photos are named only if some were uploaded: 40 products, 6 categories and no photos give
 * «Carta subida: 40 productos en 6 categorías.»
 */
const textoDeSubida = ({ productos, categorias, fotos }: SubidaDeCarta): string =>
  `Carta subida: ${productos} productos en ${categorias} categorías${fotos.subidas ? `, ${fotos.subidas} foto(s)` : ''}.`;

/**
 * An order without a code shows its external number, and one without a total counts as 0. Marking
 * a refund does not remove the row here: the reload that `hacer` makes brings the new list.
 */
const Devoluciones = ({ pendientes, hacer }: { pendientes: DevolucionPendiente[]; hacer: Hacer }) => (
  <Apartado
    titulo="Devoluciones pendientes"
    ayuda="Pedidos ya pagados que se rechazaron, cancelaron o borraron: devuélvelos desde el portal de Redsys y márcalos aquí."
  >
    <Filas>
      {pendientes.map(({ id, externo_id, codigo, total, motivo_rechazo }) => (
        <Fila
          key={id}
          titulo={`${codigo ?? `#${externo_id}`} · ${formatoEuros(total ?? 0)}`}
          detalle={motivo_rechazo}
          acciones={
            <Boton
              delicado
              icono={Check}
              onClick={() => hacer(() => clienteApi.devolucionWebHecha(externo_id, id))}
            >
              Ya devuelta
            </Boton>
          }
        />
      ))}
    </Filas>
  </Apartado>
);
