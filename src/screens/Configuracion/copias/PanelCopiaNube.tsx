/*
 * Controls the backup that is kept on the central server: uploading now, uploading after the till
 * is closed, and bringing the latest copy back. The state is first read plainly, then a background
 * request asks for a fuller answer that arrives as an event; while an upload runs it is also
 * polled. Uploads and the switch read the state again when they finish, and the status line and
 * buttons follow from it. Restoring has its own action and messages, and ends in a restart of the
 * application.
 */
import { CloudDownload, CloudUpload } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { CopiaEnLaNube, EstadoCopiaNube } from '../../../../comun/tipos/copiaNube.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { preguntar } from '../../../utils/preguntar.ts';
import { puente } from '../../../utils/puente.ts';
import { clienteApi, clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarEvento } from '../../../utils/servidor/usarEvento.ts';
import { usarSondeo } from '../../../utils/usarSondeo.ts';
import { Apartado, Ayuda, Linea } from '../piezas/Bloque.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import estilos from './copias.module.css';
import { esperaRestante, fechaHoraNube, megasConComa, SE_GUARDA_EN } from './textos.ts';

const AYUDA =
  'Guarda en el servidor del master toda la base de datos (pedidos, clientes, productos, facturas, caja, ajustes…) y los ficheros de configuración. Se sube sola cada día a las 00:00 (o al abrir Tavol si llevaba más de 24 h sin enviarse).';
const PREGUNTA = `Se va a traer del master la última copia de seguridad de este local y SUSTITUIR los datos de este equipo (productos, pedidos, facturas, clientes, usuarios, terminales, ajustes y fotos) por los de la copia. La conexión de este equipo con el master no se toca. Lo que hay ahora se guarda ${SE_GUARDA_EN} y la aplicación se reiniciará. ¿Continuar?`;

export function PanelCopiaNube() {
  const { datos: estado, error, poner, recargar } = usarDatos((api) => api.getCopiaNube());
  // The central server may take long to say what it holds. Its answer comes as an event, like every change.
  useEffect(() => void clienteApiDeFondo.getCopiaNube(true).catch(() => {}), []);
  // The event carries a complete state, which replaces the current one instead of being merged
  // into it.
  usarEvento('copia-nube:estado', (nuevo) => poner(() => nuevo));
  // While a copy is running the state is read every 2000 ms, so the progress does not depend on
  // events alone. Null is passed at other times, and before the first state has loaded.
  usarSondeo(recargar, estado?.enCurso ? 2000 : null);
  const accion = usarGuardado();
  // True when the PC is configured and no copy is running. It is false while the state is unknown,
  // so neither the upload nor the restore can start before the first answer.
  const libre = !!estado?.configurado && !estado.enCurso;

  // Reading again, in place of taking the answer, never puts a state over that of a later event.
  const pedir = (llamada: () => Promise<unknown>) => accion.guardar(llamada).then(recargar);

  return (
    <Apartado titulo="Copia de seguridad en la nube" ayuda={AYUDA}>
      <LineaDeEstado estado={estado} error={accion.error || error} />
      <Linea>
        <Boton
          icono={CloudUpload}
          ocupado="Subiendo…"
          trabajando={estado?.enCurso}
          disabled={!libre}
          onClick={() => pedir(clienteApi.subirCopiaNube)}
        >
          Subir copia de seguridad
        </Boton>
      </Linea>
      <p>
        Última copia en la nube:{' '}
        <b>
          <LaDeLaNube nube={estado?.nube} />
        </b>
      </p>
      <Interruptor
        activo={estado?.trasCierre ?? true}
        disabled={!estado}
        alCambiar={(activo) => pedir(() => clienteApi.setCopiaNubeTrasCierre(activo))}
      >
        Subir también una copia al cerrar la caja
      </Interruptor>
      {estado?.pendiente && !estado.enCurso && (
        <Ayuda>
          Hay una copia pendiente: se volverá a intentar sola (al abrir Tavol o en la próxima hora).
        </Ayuda>
      )}
      <TraerDeLaNube disabled={!libre} />
    </Apartado>
  );
}

/**
 * Shows one line, and the order of the checks is its priority: not configured, copy running,
 * error, no upload yet, last upload failed, last upload good. A running copy thus hides an earlier
 * error, and an error hides the result of the last upload.
 */
function LineaDeEstado({ estado, error }: { estado: EstadoCopiaNube | undefined; error: string }) {
  if (estado && !estado.configurado)
    return (
      <Banda tipo="ojo">
        Este equipo no está conectado al master: no hay dónde guardar la copia en la nube.
      </Banda>
    );
  if (estado?.enCurso) return <Avance {...estado} />;
  if (error) return <Banda tipo="mal">{error}</Banda>;
  const ultimo = estado?.ultimo;
  if (!ultimo) return <Ayuda>Todavía no se ha subido ninguna copia desde este equipo.</Ayuda>;
  const cuando = fechaHoraNube(ultimo.en);
  // A failed upload keeps its date in the banner, so an old failure can be told from a recent one.
  if (!ultimo.ok)
    return (
      <Banda tipo="mal">
        {ultimo.error || 'No se pudo subir la copia.'} <small>({cuando})</small>
      </Banda>
    );
  // A skipped upload counts as good, because nothing had changed since the last copy; it gives no
  // size, just the date.
  return (
    <Banda tipo="bien">
      {ultimo.omitida
        ? `Sin cambios desde la última copia (${cuando})`
        : `Copia subida (${megasConComa(ultimo.bytes)}, ${cuando})`}
    </Banda>
  );
}

/**
 * Progress of a running upload. The bar has no value, so it shows activity and not a percentage;
 * the text beside it carries the details.
 */
function Avance({ fase, bytes, proximoIntentoEn, intento, maxIntentos }: EstadoCopiaNube) {
  // Date.now is passed without calling it, so React runs it once for the first render and not
  // again at each one.
  const [ahora, ponerAhora] = useState(Date.now);
  // The clock is needed just for the countdown, so it ticks every 1000 ms while waiting for a
  // retry and gets null in the other phases. Without the tick the remaining time would stand still
  // between two states from the server.
  usarSondeo(() => ponerAhora(Date.now()), fase === 'esperando' ? 1000 : null);
  // The texts are keyed by fase, and a null or undefined phase is read as preparing. The size is
  // added to the upload text once bytes is above zero.
  const textos = {
    preparando: 'Preparando la copia…',
    subiendo: `Subiendo la copia${bytes ? ` (${megasConComa(bytes)})` : ''}…`,
    esperando: `Sin conexión con el master. Nuevo intento en ${esperaRestante(proximoIntentoEn, ahora)} (intento ${intento} de ${maxIntentos}).`,
  };
  return (
    <label className={estilos.avance}>
      <progress />
      {textos[fase ?? 'preparando']}
    </label>
  );
}

function LaDeLaNube({ nube }: { nube: CopiaEnLaNube | null | undefined }) {
  // Covers a state that has not loaded, a server without a copy and a copy without a reception
  // date. Past this point the date exists, and any integrity value other than 'ok' gets the
  // warning sign.
  if (!nube?.received_at) return 'ninguna todavía';
  return (
    <>
      {fechaHoraNube(nube.received_at)}{' '}
      {nube.integrity === 'ok' ? '✓' : <span title="El master no ha confirmado la integridad">⚠</span>}
    </>
  );
}

/**
 * Has an action of its own, so its outcome shows under this button and does not mix with the
 * upload error in the status line.
 */
function TraerDeLaNube({ disabled }: { disabled: boolean }) {
  const accion = usarGuardado();
  const [avisos, ponerAvisos] = useState<string[]>([]);
  const { posConfig } = puente;

  async function traer() {
    // Nothing is downloaded before the user accepts, as the restore replaces the data of this PC.
    if (!(await preguntar({ titulo: 'Restaurar la copia de la nube', texto: PREGUNTA, seguir: 'Continuar' })))
      return;
    // Warnings from an earlier attempt are cleared, so those on screen belong to the current one.
    ponerAvisos([]);
    // Resolves to a truthy value when the copy has been fetched and prepared, which is what the
    // restart below depends on.
    const preparada = await accion.guardar(
      () => clienteApi.restaurarCopiaNube('latest'),
      ({ creada, descargada, avisos = [] }) => {
        ponerAvisos(avisos);
        // The text depends on whether the bridge offers posConfig: with it the restart follows by
        // itself, without it the user is told to close and open the application. The date comes
        // from creada, or from the download when that is empty.
        return posConfig
          ? `Copia del ${fechaHoraNube(creada || descargada.tomadaEn)} traída y comprobada. Reiniciando la aplicación para restaurarla…`
          : 'Copia traída y comprobada. Cierra y vuelve a abrir la aplicación para terminar la restauración.';
      },
    );
    // The restart waits for a prepared copy. After a failure the application keeps running and the
    // error stays readable.
    if (preparada) await posConfig?.restartApp();
  }

  return (
    <>
      <Linea>
        <Boton icono={CloudDownload} ocupado="Trayendo la copia…" disabled={disabled} onClick={traer}>
          Traer la copia de la nube y restaurarla
        </Boton>
      </Linea>
      <Mensajes de={accion} />
      <Ayuda>
        Solo para un PC principal <b>nuevo</b> (cuando el administrador ha cambiado el PC principal del
        local): trae del master la última copia, comprueba su firma y trae los datos, usuarios y terminales
        del local.
      </Ayuda>
      {avisos.length > 0 && (
        <ul className={estilos.avisos}>
          {avisos.map((aviso) => (
            <li key={aviso}>{aviso}</li>
          ))}
        </ul>
      )}
    </>
  );
}
