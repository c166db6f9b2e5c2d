import type { Canal } from '../../../../comun/tipos/canales.ts';
import type { DatosPedido } from './crearPedido.ts';

type OrigenDeCliente = 'tpv' | 'kiosko' | 'camarero';

/** Voice and web orders come in by their own doors: no client can claim those origins. */
export function origenDeCliente(valor: unknown): OrigenDeCliente {
  const origen = String(valor ?? '')
    .trim()
    .toLowerCase();
  return origen === 'kiosko' || origen === 'camarero' ? origen : 'tpv';
}

/** An order as a client may ask for it: what only the intakes decide never comes from a request. */
export function datosDeCliente(
  cuerpo: Omit<DatosPedido, 'origen' | 'canal'> & {
    retener_cocina?: unknown;
    cobrar_antes_de_imprimir?: unknown;
  },
  { origen, canal }: { origen: OrigenDeCliente; canal: Canal | null },
): DatosPedido {
  const { retener_cocina, cobrar_antes_de_imprimir, ...datos } = cuerpo;
  const retener = origen === 'tpv' ? cobrar_antes_de_imprimir : retener_cocina;
  return {
    ...datos,
    origen,
    canal,
    tipo: origen === 'kiosko' && datos.tipo !== 'recogida' ? 'mesa' : datos.tipo,
    cocina_retenida: retener === true,
    voz_llamada_id: undefined,
    aviso_menu: undefined,
    total_agente: undefined,
    historial: undefined,
  };
}
