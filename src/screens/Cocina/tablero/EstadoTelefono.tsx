/*
 * Shows the state of the phone line, lets the user pause or resume it and opens a list of rejected
 * calls. The outer component checks the permission to read the state and mounts the inner one only
 * if nothing forbids it. The pause and the loading of the list run through the same `ejecutar`, so
 * they share one error text. The answer to a pause is written into the state hook with `poner`,
 * and the badge, the button and the explanation all follow from that.
 */
import { Pause, Phone, PhoneOff, Play, WifiOff } from 'lucide-react';
import { useState } from 'react';
import type { EstadoTelefono as Linea, LlamadaRechazada } from '../../../../comun/tipos/telefono.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Modal } from '../../../components/Modal.tsx';
import { type Columna, Tabla } from '../../../components/Tabla.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { diaYMes, fechaServidor } from '../../../utils/fechas.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarImpedimento } from '../../../utils/sesion/usarImpedimento.ts';
import { TEXTO_SIN_CONEXION, usarEstadoTelefono } from '../../../utils/telefono/usarEstadoTelefono.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import estilos from './EstadoTelefono.module.css';

const RECHAZOS_A_LA_VISTA = 100;

/**
 * `texto` is taken out and the remaining fields are spread into the badge, so each of them must be
 * a prop of `Insignia`.
 */
const ESTADOS_TELEFONO = {
  abierto: { texto: 'Abierto', tono: 'bien', icono: Phone },
  saturado: { texto: 'Saturado', tono: 'mal', icono: PhoneOff },
  pausado: { texto: 'Pausado', tono: 'ojo', icono: PhoneOff },
  sin_conexion: { texto: 'Sin conexión', tono: 'mal', icono: WifiOff },
} as const;

const COLUMNAS: Columna<LlamadaRechazada>[] = [
  { id: 'hora', titulo: 'Hora', celda: ({ created_at }) => horaRechazo(fechaServidor(created_at)) },
  { id: 'numero', titulo: 'Número', celda: ({ numero }) => numero || 'desconocido' },
  {
    id: 'motivo',
    titulo: 'Motivo',
    // Only a missing count becomes a question mark; a count of 0 is still printed as 0.
    celda: ({ motivo, pendientes }) =>
      motivo === 'pausa' ? 'Pausa manual' : `Saturado (${pendientes ?? '?'} pendientes)`,
  },
];

/** Whether the voice agents take calls. A role that may not know it does not ask. */
export function EstadoTelefono() {
  // The check needs a component of its own because a hook cannot be called conditionally: leaving
  // `Telefono` unmounted is what keeps its state hook from running.
  return usarImpedimento('GET', '/api/telefono/estado') ? null : <Telefono />;
}

function Telefono() {
  const { datos: linea, poner } = usarEstadoTelefono();
  const { error, ejecutar } = usarAccion();
  const impedido = usarImpedimento('PUT', '/api/telefono/pausa');
  // Also tells whether the dialog is open: undefined is closed, while an empty list is open and
  // says that no call has been rejected.
  const [rechazos, ponerRechazos] = useState<LlamadaRechazada[]>();
  // Must stay below the hooks, which have to run in the same order on every render.
  if (!linea) return null;

  // A lost connection hides the last known state, which may no longer hold.
  const visto = linea.sin_conexion ? 'sin_conexion' : linea.estado;
  const { texto, ...aspecto } = ESTADOS_TELEFONO[visto];
  const verbo = linea.pausa ? 'Reanudar' : 'Pausar';
  const cerrar = () => ponerRechazos(undefined);
  const cambiarPausa = () =>
    ejecutar(async () => {
      // Asks for the opposite of the pause now shown and stores what the server answers. If the
      // request fails, `poner` is not reached and the old state stays.
      const nueva = await clienteApi.pausarTelefono(!linea.pausa);
      poner(() => nueva);
    });

  return (
    <div className={estilos.telefono}>
      <Insignia {...aspecto} title={explicacion(linea)} className={estilos.estado}>
        <span>
          <span className={estilos.rotulo}>Teléfono: </span>
          {texto}
          {visto === 'saturado' && <small> · {linea.pendientes}</small>}
        </span>
      </Insignia>
      <Boton
        icono={linea.pausa ? Play : Pause}
        aria-label={`${verbo} teléfono`}
        title="Las llamadas entrantes se rechazan mientras esté pausado"
        impedido={impedido}
        onClick={cambiarPausa}
      >
        <span>
          {verbo}
          <span className={estilos.sobra}> teléfono</span>
        </span>
      </Boton>
      <Boton
        tono="llano"
        onClick={() =>
          ejecutar(() => clienteApi.getTelefonoRechazos(RECHAZOS_A_LA_VISTA).then(ponerRechazos))
        }
      >
        Rechazos
      </Boton>
      {error && (
        <small role="alert" className={estilos.error}>
          {error}
        </small>
      )}
      {rechazos && (
        <Modal
          titulo="Llamadas rechazadas"
          alCerrar={cerrar}
          pie={
            <Boton tecla onClick={cerrar}>
              Cerrar
            </Boton>
          }
        >
          <p className={estilos.nota}>
            {!linea.sin_conexion && `${texto} · `}
            {explicacion(linea)}
          </p>
          {rechazos.length ? (
            <Tabla
              etiqueta="Llamadas rechazadas"
              columnas={COLUMNAS}
              filas={rechazos}
              claveDeFila={({ id }) => id}
            />
          ) : (
            <Vacio>Todavía no se ha rechazado ninguna llamada.</Vacio>
          )}
        </Modal>
      )}
    </div>
  );
}

/**
 * The order of the cases counts: without a connection the figures are not shown at all. With 5
 * pending and a threshold of 20 the text is "5 pendientes · se satura en 20"; a threshold of 0
 * says that the filter is off.
 */
function explicacion({ sin_conexion, estado, pendientes, umbral, reabrir }: Linea): string {
  if (sin_conexion) return TEXTO_SIN_CONEXION;
  if (estado === 'saturado') return `${pendientes} pendientes: se reabre al bajar a ${reabrir}`;
  return umbral > 0
    ? `${pendientes} pendientes · se satura en ${umbral}`
    : 'filtro de saturación desactivado';
}

/**
 * The time string begins with hours, minutes and seconds, so "09:05:07 GMT+0200" is cut to
 * "09:05:07".
 */
const horaRechazo = (fecha: Date): string => `${diaYMes(fecha)}, ${fecha.toTimeString().slice(0, 8)}`;
