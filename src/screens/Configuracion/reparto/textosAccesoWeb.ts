// What the settings say about the delivery web's accesses and feeds.
import type { AccesoWeb, EnvioWebReparto, ResumenWebReparto } from '../../../../comun/tipos/webReparto.ts';

const ETIQUETAS_ROL_WEB_REPARTO = { repartidor: 'Repartidor', encargado: 'Encargado', dueno: 'Dueño' };

/**
 * The optional parts bring their own separator, so a missing one leaves no stray dot: "Repartidor
 * · reparte como Marcos · desactivado", or just "Dueño".
 */
export const detalleDeAcceso = ({ rol, repartidor_nombre, activo }: AccesoWeb): string =>
  ETIQUETAS_ROL_WEB_REPARTO[rol] +
  (repartidor_nombre ? ` · reparte como ${repartidor_nombre}` : '') +
  (activo ? '' : ' · desactivado');

/**
 * Users and orders are reported apart, because one half can fail while the other gets through. An
 * error takes the place of that half's counts, and a missing `enviados` reads as 0.
 */
export function textoDeEnvio({ envio: { usuarios, pedidos } }: EnvioWebReparto): string {
  const deUsuarios = usuarios.error
    ? `usuarios: ${usuarios.error}`
    : `usuarios enviados: ${usuarios.enviados ?? 0}`;
  const dePedidos = pedidos.error
    ? `pedidos: ${pedidos.error}`
    : `pedidos de hoy revisados: ${pedidos.anotados}, mandados: ${pedidos.enviados ?? 0}`;
  return `Hecho — ${deUsuarios}; ${dePedidos}.`;
}

export function textoDeEstado({ usuarios, reparto }: ResumenWebReparto): string {
  // Gives an empty string for 0 or undefined. The users' part relies on that to fall back to ", al
  // día"; the orders' part simply says nothing more.
  const porEnviar = (cuantos = 0) => (cuantos ? `, ${cuantos} por enviar` : '');
  const ultimo = usuarios?.ultimo;
  const envio = ultimo ? ` · último envío ${ultimo.ok ? 'correcto' : `fallido (${ultimo.error})`}` : '';
  return (
    `Usuarios: ${usuarios?.usuarios ?? 0} en la lista${porEnviar(usuarios?.pendientes) || ', al día'}${envio}. ` +
    `Pedidos de reparto mandados al master: ${reparto?.mandados ?? 0}${porEnviar(reparto?.pendientes)}.`
  );
}
