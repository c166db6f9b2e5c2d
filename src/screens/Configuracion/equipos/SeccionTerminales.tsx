/*
 * Lists the principal PC and its terminals, and lets the user decide which of them keep their own
 * till, revoke a terminal, or delete one already revoked. Two server lists are combined: one
 * supplies names and connection state, the other the till settings, matched by device id. Every
 * change goes through `hacer`, which saves and then reloads both lists, so rows are redrawn from
 * server data and not patched locally. All rows share one saving state, whose messages appear at
 * the foot.
 */
import { useState } from 'react';
import type { CambiosDeEquipo, EquipoCambiado, EquipoConectado } from '../../../../comun/tipos/equipo.ts';
import type { TerminalEnLista } from '../../../../comun/tipos/terminal.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { fechaHoraServidor, fechaServidor } from '../../../utils/fechas.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Ayuda, Bloque, Fila, Filas } from '../piezas/Bloque.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import {
  cajaQueRecibe,
  estaSinRelevo,
  nombreDeCaja,
  type PropsDeCaja,
  SelectorCajaDestino,
} from './cajasDeEquipos.tsx';

/**
 * Fifteen seconds. The "hace … min" texts are computed while rendering, so they do not advance
 * between renders.
 */
const REFRESCO_MS = 15_000;

export function SeccionTerminales() {
  const lista = usarDatos(
    async (api) => {
      // The requests run in parallel and succeed or fail together, so terminals are not shown
      // beside till settings from a different load.
      const [terminales, { equipos }] = await Promise.all([api.getTerminales(), api.getEquipos()]);
      return { ...terminales, equipos };
    },
    { eventos: ['equipos:conexion', 'equipos:cambio'], cadaMs: REFRESCO_MS },
  );
  const guardado = usarGuardado();
  // Id of the device being saved, or an empty string for none; only that device's switch is
  // disabled.
  const [cambiando, ponerCambiando] = useState('');
  // `equipos` defaults to an empty list so it can be searched before the first load. `terminales`
  // stays undefined until then, which keeps the "no terminals yet" text from appearing too early.
  const { principal, terminales, equipos = [] } = lista.datos ?? {};

  // The reload happens only when `guardar` reports success. `hecho` may be a function, for
  // messages that depend on the server's response.
  async function hacer<T>(trabajo: () => Promise<T>, hecho?: string | ((respuesta: T) => string)) {
    if (await guardado.guardar(trabajo, hecho)) await lista.recargar();
  }

  // Returns undefined when the id is not in the device list, and the row then shows no switch.
  function casillaDe(id: string) {
    const equipo = equipos.find((uno) => uno.id === id);
    async function cambiar(cambios: CambiosDeEquipo) {
      ponerCambiando(id);
      // `hacer` is awaited through its reload, so the switch stays disabled until the updated list
      // has been requested and answered. The message uses the list from before the change, which
      // is enough to look up names.
      await hacer(
        () => clienteApi.guardarEquipo(id, cambios),
        (cambiado) => textoDeCambio(cambiado, equipos),
      );
      ponerCambiando('');
    }
    return (
      equipo && (
        <CasillaCaja equipo={equipo} equipos={equipos} disabled={cambiando === id} cambiar={cambiar} />
      )
    );
  }

  async function revocar({ id, nombre }: TerminalEnLista) {
    const seguro = await preguntar({
      titulo: `¿Revocar el terminal «${nombre}»?`,
      texto: 'Se desconecta al momento y no podrá volver sin un alta nueva.',
      seguir: 'Revocar',
    });
    if (seguro) await hacer(() => clienteApi.revocarTerminal(id), `«${nombre}» revocado.`);
  }

  // Offered only once a terminal is no longer active, so removal takes two steps: revoke, then
  // delete. No success text is passed here.
  async function eliminar({ id, nombre }: TerminalEnLista) {
    const seguro = await preguntar({
      titulo: `¿Eliminar «${nombre}» de la lista?`,
      texto: 'Lo que hizo (cobros y cierres) se conserva.',
      seguir: 'Eliminar',
    });
    if (seguro) await hacer(() => clienteApi.eliminarTerminal(id));
  }

  return (
    <Bloque
      titulo="Terminales"
      ayuda="Otros PC del local que trabajan sobre este (el PC principal). Para añadir uno, instala Tavol en él, elige «Terminal» y escribe el código que generes en el master."
    >
      <Carga de={lista} />
      <Filas>
        {principal && (
          <Fila
            titulo={<Nombre nombre={principal.nombre || 'PC principal'} este={principal.este} />}
            detalle={
              <>
                <Insignia tono="bien">Activo como terminal principal</Insignia> En él están los datos del
                local
              </>
            }
          >
            {casillaDe('principal')}
          </Fila>
        )}
        {terminales?.map((terminal) => {
          // Any state other than `activo` is drawn as revoked: dimmed, without a till switch, and
          // with delete in place of revoke. Device ids carry a prefix, so terminal 7 is looked up
          // as `t7`.
          const activo = terminal.estado === 'activo';
          return (
            <Fila
              key={terminal.id}
              apagada={!activo}
              titulo={<Nombre {...terminal} />}
              detalle={activo ? <Conexion {...terminal} /> : <Insignia>Revocado</Insignia>}
              acciones={
                <Boton tono="quita" onClick={() => (activo ? revocar(terminal) : eliminar(terminal))}>
                  {activo ? 'Revocar' : 'Eliminar'}
                </Boton>
              }
            >
              {activo && casillaDe(`t${terminal.id}`)}
            </Fila>
          );
        })}
      </Filas>
      {terminales?.length === 0 && <Vacio>Todavía no hay terminales dados de alta.</Vacio>}
      <Mensajes de={guardado} />
    </Bloque>
  );
}

const Nombre = ({ nombre, este }: { nombre: string; este: boolean }) => (
  <>
    {nombre} {este && <Insignia tono="acento">Este equipo</Insignia>}
  </>
);

const Conexion = ({ conectado, ultimo_visto, ultima_ip }: TerminalEnLista) => (
  <>
    <Insignia tono={conectado ? 'bien' : 'mal'}>
      {conectado ? 'Conectado y sincronizando' : 'Sin conexión: no sincroniza'}
    </Insignia>{' '}
    {conectado ? 'En línea ahora' : `Visto ${vistoHace(ultimo_visto)}`}
    {ultima_ip && ` · ${ultima_ip}`}
  </>
);

/**
 * The principal's switch locks while it has a till and no unrevoked terminal has one, since its
 * money would have nowhere to go. Give a terminal its till first and, after the reload, the
 * principal's can be turned off; the selector for the receiving till then appears. For a terminal
 * without a till, `cajaQueRecibe` yields undefined while the principal keeps its own, hence the
 * fallback text.
 */
function CasillaCaja(props: PropsDeCaja) {
  const { equipo, equipos, disabled, cambiar } = props;
  const { nombre, principal, cajaPropia } = equipo;
  const sinRelevo = estaSinRelevo(equipo, equipos);
  return (
    <>
      <Interruptor
        etiqueta={`${nombre} lleva su caja`}
        activo={cajaPropia}
        disabled={disabled || sinRelevo}
        alCambiar={(caja_propia) => cambiar({ caja_propia })}
      >
        Lleva su caja
        {cajaPropia && (
          <Ayuda>
            {sinRelevo
              ? 'Para quitarla, marca antes «Lleva su caja» en un terminal'
              : 'Sale en Caja con su dinero y sus movimientos'}
          </Ayuda>
        )}
        {!cajaPropia && !principal && (
          <Ayuda>
            No sale en Caja: lo que cobre va a {cajaQueRecibe(equipos) ?? 'la caja del principal'}
          </Ayuda>
        )}
      </Interruptor>
      {principal && !cajaPropia && <SelectorCajaDestino {...props} />}
    </>
  );
}

/**
 * `equipo` is the state after saving, so `cajaPropia` tells the outcome. Choosing another
 * destination for a principal without a till also lands in its second sentence.
 */
function textoDeCambio(equipo: EquipoCambiado, equipos: EquipoConectado[]): string {
  if (equipo.principal) {
    return equipo.cajaPropia
      ? 'El PC principal vuelve a llevar su caja.'
      : `El PC principal no lleva caja: su dinero va a la de «${nombreDeCaja(equipos, equipo.cajaDestino)}». Si la suya tenía algo sin cerrar, se sigue viendo en Caja hasta cerrarla.`;
  }
  if (equipo.cajaPropia) return `«${equipo.nombre}» ya sale en Caja.`;
  // Covers a knock-on effect: the terminal losing its till was receiving the principal's money, so
  // the principal gets its own till back. The leading space matters because the text is appended
  // straight after a full stop.
  const vuelve = equipo.principalRecupera
    ? ' Como ahí iba el dinero del PC principal, el principal vuelve a llevar su caja.'
    : '';
  return `«${equipo.nombre}» ya no sale en Caja. Si tenía la caja sin cerrar, se sigue viendo allí hasta cerrarla.${vuelve}`;
}

function vistoHace(instante: string | null): string {
  if (!instante) return 'nunca';
  // Rounds to the nearest minute: 20 seconds gives 0 and reads "ahora mismo", 100 seconds gives
  // "hace 2 min", and 59 minutes 40 seconds rounds to 60 and shows the full date. A time slightly
  // ahead of this PC's clock comes out negative and also reads "ahora mismo".
  const minutos = Math.round((Date.now() - fechaServidor(instante).getTime()) / 60_000);
  if (minutos < 1) return 'ahora mismo';
  return minutos < 60 ? `hace ${minutos} min` : fechaHoraServidor(instante);
}
