/*
 * Shows the state of the online menu: a badge for the phase, whether the web is open, the orders
 * imported and the last upload of the menu. It keeps no state and draws what it is given. The
 * web's opening state shows only while connected, and the import and publishing line disappears
 * when the integration is off.
 */
import { CircleAlert, CircleCheck } from 'lucide-react';
import type { ComponentProps } from 'react';
import type { EstadoCartaWeb, FaseCartaWeb } from '../../../../comun/tipos/cartaWeb.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Ayuda, Linea } from '../piezas/Bloque.tsx';

const MAL = { tono: 'mal', icono: CircleAlert } as const;

/**
 * Typed by phase, so a new phase does not compile until it has its badge.
 */
const ESTADOS_CARTA_WEB: Record<FaseCartaWeb, ComponentProps<typeof Insignia>> = {
  apagada: { children: 'Apagada' },
  sin_configurar: { children: 'Sin configurar', ...MAL },
  conectada: { children: 'Conectada', tono: 'bien', icono: CircleCheck },
  sin_conexion: { children: 'Sin conexión', ...MAL },
  token_invalido: { children: 'Token no válido', ...MAL },
  error: { children: 'Error', ...MAL },
};

/**
 * A missing instant gives a dash; otherwise the time is in the time zone of the device that shows
 * it.
 */
const fechaHoraMedia = (instante: string | null): string =>
  instante ? new Date(instante).toLocaleString('es-ES', { dateStyle: 'short', timeStyle: 'medium' }) : '—';

/** How the polling and the uploads of the menu are going. */
export function EstadoDeCartaWeb({ estado, mensaje, local, carta, ...resto }: EstadoCartaWeb) {
  // `||` lets an empty message give way to the reason. If both are empty, «cerrada» stands without
  // brackets.
  const porQue = local?.mensaje || local?.motivo;
  return (
    <>
      <Linea>
        <Insignia {...ESTADOS_CARTA_WEB[estado]} />
        {estado === 'conectada' && local && (
          <Ayuda>
            La web está: <b>{local.abierto ? 'abierta' : `cerrada${porQue ? ` (${porQue})` : ''}`}</b> ·
            último latido {fechaHoraMedia(resto.ultimoLatido)}
          </Ayuda>
        )}
      </Linea>
      {mensaje && <Banda tipo="mal">{mensaje}</Banda>}
      {estado !== 'apagada' && (
        <Ayuda>
          Pedidos importados desde que se abrió la aplicación: <b>{resto.pedidosImportados}</b> ·{' '}
          <Publicados {...carta} />
        </Ayuda>
      )}
      {carta.error && <Banda tipo="mal">No se pudo subir la carta: {carta.error} (se reintenta sola)</Banda>}
      {[...new Set(carta.advertencias)].map((advertencia) => (
        <Ayuda key={advertencia}>⚠ {advertencia}</Ayuda>
      ))}
    </>
  );
}

/**
 * Zero products shows the hint instead of a count. With 12, an upload and changes waiting, it
 * reads «Carta: 12 productos publicados, subida … (pendiente de subir)».
 */
const Publicados = ({ productos, ultimaSubida, pendiente }: EstadoCartaWeb['carta']) =>
  productos ? (
    <>
      Carta: <b>{productos}</b> productos publicados
      {ultimaSubida && `, subida ${fechaHoraMedia(ultimaSubida)}`}
      {pendiente && ' (pendiente de subir)'}
    </>
  ) : (
    'Ningún producto marcado para la web todavía (en Productos, «Mostrar en la carta web»).'
  );
