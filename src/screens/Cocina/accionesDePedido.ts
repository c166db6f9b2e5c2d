// What can be done to a whole order: when it is offered, what it reads and what it does. Card and dialog draw these.
import {
  Banknote,
  Bike,
  Check,
  CheckCheck,
  ChefHat,
  Coins,
  CreditCard,
  FileText,
  type LucideIcon,
  Printer,
  ReceiptText,
  Trash2,
  X,
} from 'lucide-react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { EstadoComanda } from '../../../comun/tipos/cocina.ts';
import type { MetodoPago, PedidoListado } from '../../../comun/tipos/pedido.ts';
import { avisar } from '../../utils/avisos.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import type { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { aDevolverDeLaWeb, COCINA_CON_COMANDA, estaEnCocina, textoDeDevolucionWeb } from './textosPedido.ts';

export interface AccionDePedido {
  rotulo: string;
  /** Its name for those who cannot see it, where the label alone says too little. */
  etiqueta?: string;
  icono: LucideIcon;
  tono?: 'quita';
  ayuda?: string | undefined;
  /** What it reads while it runs. */
  ocupado?: string;
  impedida?: boolean;
  /** It books money or takes the order away: the second tap of a slow double one must not reach it. */
  delicada?: boolean;
  /** The call that it needs, where some role may not make it. */
  llamada?: Parameters<typeof usarImpedimento>;
  /** Whoever draws the action shows its failure. */
  hacer(): unknown;
}

export type RespuestaWeb = 'aceptar' | 'rechazar';
export type Subdialogo = 'dividir' | 'factura' | 'facturaCompleta' | 'delivery' | RespuestaWeb;

export interface Resultado {
  ok: boolean;
  texto: string;
}

/** What the actions that only the dialog has room for need of it. */
export interface Medios {
  onCambiado(pedido: PedidoListado): void;
  onClose(borrado: boolean): void;
  /** Takes all that is due. */
  cobrar(metodo: MetodoPago): Promise<void>;
  abrir(subdialogo: Subdialogo): void;
  avisar(resultado: Resultado | null): void;
  /** Goes on once the order has the pager that it needs. */
  conAvisador(seguir: () => unknown): Promise<void>;
  /** Asks, where a kitchen may still be at work on the order, whether it can be finished. */
  todoListo(): Promise<boolean>;
}

export const ofrecidas = (...acciones: (AccionDePedido | false)[]) =>
  acciones.filter((accion) => accion !== false);

export const estaTerminado = ({ estado }: PedidoListado): boolean =>
  estado === 'entregado' || estado === 'cancelado';

/**
 * What was added, taken off or told of since, of which no kitchen has heard. An older principal says nothing of notes.
 */
export const conCambios = ({ items, items_anulados, notas_sin_imprimir = [] }: PedidoListado): boolean =>
  notas_sin_imprimir.length > 0 ||
  items.some(({ pendiente_cocina }) => pendiente_cocina > 0) ||
  items_anulados.some(({ impreso }) => !impreso);

/** A printer that fails never keeps an order open: its card goes on saying what is missing. */
export async function avisarACocina(pedido: PedidoListado): Promise<void> {
  try {
    await clienteApi.imprimirPendientesPedido(pedido.id);
  } catch (error) {
    if (!conCambios(pedido)) return;
    avisar(
      'error',
      `No se ha avisado a cocina de lo que ha cambiado en el pedido ${numeroDePedido(pedido)}: ${mensajeDeError(error)}`,
      0,
    );
  }
}

/** A web order's customer waits for one of these. One cancelled by hand can still be rejected, for its refund. */
export function respuestasWebDe(
  pedido: PedidoListado,
  abrir: (modo: RespuestaWeb) => void,
): AccionDePedido[] {
  if (pedido.web?.estado_web !== 'recibido') return [];
  const respuesta = (modo: RespuestaWeb): Pick<AccionDePedido, 'llamada' | 'hacer'> => ({
    llamada: ['POST', `/api/cartaweb/pedidos/${pedido.id}/${modo}`],
    hacer: () => abrir(modo),
  });
  return ofrecidas(
    pedido.estado !== 'entregado' && {
      rotulo: 'Rechazar',
      etiqueta: 'Rechazar pedido web',
      icono: X,
      tono: 'quita',
      ...respuesta('rechazar'),
    },
    !estaTerminado(pedido) && {
      rotulo: 'Aceptar',
      etiqueta: 'Aceptar pedido web',
      icono: Check,
      ...respuesta('aceptar'),
    },
  );
}

export function cobrosDe(pedido: PedidoListado, medios: Medios): AccionDePedido[] {
  const { id, total, cobrado, pendiente, cobros } = pedido;
  const pagado = pedido.estado_pago === 'pagado';
  const dividir = () => medios.abrir('dividir');
  return ofrecidas(
    !pagado && {
      rotulo:
        cobrado > 0
          ? `Cobrar lo que falta (${formatoEuros(pendiente)}) en efectivo`
          : 'Abrir caja (cobrar en efectivo)',
      icono: Banknote,
      ocupado: 'Abriendo caja…',
      delicada: true,
      llamada: ['POST', `/api/pedidos/${id}/marcar-pagado`],
      hacer: () => medios.conAvisador(() => medios.cobrar('efectivo')),
    },
    pendiente > 0 && {
      rotulo: 'Cobrar con tarjeta',
      icono: CreditCard,
      ocupado: 'Cobrando…',
      ayuda: 'Cóbralo antes en el datáfono: aquí queda anotado',
      delicada: true,
      llamada: ['POST', `/api/pedidos/${id}/cobros`],
      hacer: () => medios.conAvisador(() => medios.cobrar('tarjeta')),
    },
    total > 0 &&
      !pagado && {
        rotulo: 'Dividir cuenta',
        icono: Coins,
        llamada: ['POST', `/api/pedidos/${id}/cobros`],
        hacer: () => medios.conAvisador(dividir),
      },
    pagado && cobros.length > 0 && { rotulo: 'Ver cobros', icono: Coins, hacer: dividir },
  );
}

export const facturasDe = ({ factura, estado_pago }: PedidoListado, { abrir }: Medios): AccionDePedido[] =>
  ofrecidas(
    factura?.propia === true && {
      rotulo: 'Ver factura',
      icono: ReceiptText,
      llamada: ['GET', `/api/facturas/${factura.id}`],
      hacer: () => abrir('factura'),
    },
    estado_pago === 'pagado' &&
      factura?.tipo !== 'completa' && {
        rotulo: 'Factura con datos',
        icono: FileText,
        llamada: ['POST', '/api/facturas/completa-de-pedido'],
        hacer: () => abrir('facturaCompleta'),
      },
  );

/** Deleting comes first: it stands as far as can be from «Listo». */
export function gestionesDe(pedido: PedidoListado, medios: Medios): AccionDePedido[] {
  const retenida = Boolean(pedido.cocina_retenida);
  const sigueEnCasa = pedido.tipo !== 'delivery' && !estaTerminado(pedido);
  const conCocinas = pedido.cocinas.length > 0;
  return ofrecidas(
    {
      rotulo: 'Eliminar pedido',
      icono: Trash2,
      tono: 'quita',
      llamada: ['DELETE', `/api/pedidos/${pedido.id}`],
      hacer: () => eliminar(pedido, medios),
    },
    sigueEnCasa && {
      rotulo: 'Mover a delivery',
      icono: Bike,
      llamada: ['POST', `/api/pedidos/${pedido.id}/mover-a-delivery`],
      hacer: () => medios.abrir('delivery'),
    },
    {
      rotulo: 'Imprimir comanda',
      icono: Printer,
      llamada: ['POST', `/api/pedidos/${pedido.id}/reimprimir`],
      impedida: retenida,
      ayuda: !retenida
        ? 'Imprime la comanda principal con todos los artículos (en cocina no sale nada)'
        : pedido.origen === 'camarero'
          ? 'La comanda sale cuando el camarero la cierre en la app'
          : 'Esperando el pago: la comanda sale cuando se cobre o elija efectivo',
      hacer: () => clienteApi.reimprimirPedido(pedido.id, { soloPrincipal: true }),
    },
    {
      rotulo: 'Imprimir en cocinas',
      icono: ChefHat,
      ocupado: 'Imprimiendo…',
      llamada: ['POST', `/api/pedidos/${pedido.id}/reimprimir`],
      impedida: retenida || !conCocinas,
      ayuda: retenida
        ? 'Esperando el pago o el cierre de la comanda: aún no sale nada en cocina'
        : conCocinas
          ? 'Vuelve a imprimir la comanda en cada cocina que tenga algo de este pedido (no imprime la principal)'
          : 'Nada de este pedido va a una cocina',
      async hacer() {
        medios.avisar(null);
        const { cocinas = [] } = await clienteApi.reimprimirPedido(pedido.id, { soloCocinas: true });
        medios.avisar(resultadoDeCocinas(cocinas));
      },
    },
  );
}

export const cierreDe = (pedido: PedidoListado, medios: Medios): AccionDePedido[] =>
  ofrecidas(
    pedido.tipo !== 'delivery' &&
      !estaTerminado(pedido) && {
        rotulo: 'Cerrar comanda',
        icono: CheckCheck,
        ocupado: 'Cerrando…',
        delicada: true,
        impedida: Boolean(pedido.cocina_retenida),
        ayuda: pedido.cocina_retenida
          ? 'La comanda del camarero sigue sin cerrar en la app'
          : 'Pasa el pedido a Finalizado',
        hacer: () => cerrarComanda(pedido, medios),
      },
  );

async function cerrarComanda(pedido: PedidoListado, medios: Medios): Promise<void> {
  const { id } = pedido;
  const { onCambiado, onClose, todoListo } = medios;
  if (!(await todoListo())) return;
  await avisarACocina(pedido);
  await clienteApi.reimprimirPedido(id, { soloPrincipal: true }).catch(() => {});
  onCambiado(await clienteApi.actualizarEstadoPedido(id, 'entregado'));
  onClose(false);
}

async function eliminar(pedido: PedidoListado, { onClose }: Medios): Promise<void> {
  const deLaWeb = aDevolverDeLaWeb([pedido]);
  const cobros = deLaWeb
    ? `${textoDeDevolucionWeb(deLaWeb)} `
    : pedido.cobrado > 0
      ? `Lleva ${formatoEuros(pedido.cobrado)} cobrados: se borrarán también esos cobros. `
      : '';
  const cocina = estaEnCocina(pedido) ? `${COCINA_CON_COMANDA} ` : '';
  const { factura } = pedido;
  const vigente = factura?.propia
    ? `Su factura ${factura.referencia_externa} sigue en vigor: anúlala en «Facturas». `
    : '';
  const seguro = await preguntar({
    titulo: `¿Eliminar el pedido nº ${numeroDePedido(pedido)} entero?`,
    texto: `${cocina}${cobros}${vigente}Esto no se puede deshacer.`,
    seguir: 'Eliminar',
  });
  if (!seguro) return;
  await clienteApi.eliminarPedido(pedido.id);
  onClose(true);
}

function resultadoDeCocinas(cocinas: readonly EstadoComanda[]): Resultado {
  if (cocinas.length === 0) return { ok: false, texto: 'Nada de este pedido va a una cocina.' };
  const enviadas = cocinas
    .filter(({ estado }) => estado === 'enviado')
    .map(({ nombre }) => nombre)
    .join(', ');
  const fallos = cocinas
    .filter(({ estado }) => estado !== 'enviado')
    .map(({ nombre, estado, error }) => {
      const causa = estado === 'sin_impresora' ? 'no tiene impresora asignada' : error;
      return `${nombre}: ${causa || 'no se pudo imprimir'}`;
    });
  if (fallos.length === 0) return { ok: true, texto: `Comanda enviada a: ${enviadas}.` };
  return { ok: false, texto: `${enviadas && `Enviada a: ${enviadas}. `}${fallos.join(' · ')}` };
}
