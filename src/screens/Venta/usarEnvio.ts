import { useState } from 'react';
import type { NuevoPedido, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { almacenPedido, clavePedido } from '../../utils/almacenPedido.ts';
import type { Avisadores } from '../../utils/api/pedidos.ts';
import { avisadorObligatorio } from '../../utils/avisadores.ts';
import { clienteApi } from '../../utils/clienteApi.ts';
import type { CobroPendiente } from '../../utils/cobroPendiente.ts';
import { ErrorApi, mensajeDeError } from '../../utils/errores.ts';
import {
  type PedidoEnCurso,
  pedidoEnBlanco,
  pedidoNuevo,
  pedidoTieneLineas,
} from '../../utils/pedidoEnCurso.ts';
import { olvidarPines, pinesDelPedido } from '../../utils/pinesDeInvitacion.ts';
import {
  cuentaDeDestino,
  cuerpoDePedido,
  esCumpleanos,
  esPedidoNormal,
  extrasDePedido,
  lineasDePedido,
  sobrante,
} from './cuerpoDePedido.ts';

const YA_IMPRESO =
  'Este pedido se ha impreso antes de cobrar porque Tavol lleva abierto desde antes de ese cambio: ciérralo del todo y ábrelo otra vez.';
const SIN_INVITACIONES =
  'Las invitaciones y el consumo personal no se pueden añadir a una cuenta abierta desde aquí: quítalos o ponlos luego desde el detalle del pedido.';

interface PartesDeEnvio {
  camareroId: number | null;
  mostrarAvisador: boolean;
  avisadores: { cantidad?: number; en_uso: Avisadores['en_uso'] };
  /** Cents of the order in progress, automatic charges included. */
  total: number;
  mensajes: { bien(texto: string): void; mal(texto: string): void; limpiar(): void };
  /** The order is done; `sigue` when the next one has already begun. */
  alTerminar(sigue: boolean): void;
  alFallar(): void;
}

/** Sends the order in progress, to the kitchen or first to be paid. */
export function usarEnvio(partes: PartesDeEnvio) {
  const { mensajes } = partes;
  const [pregunta, preguntar] = useState<{ cobrarAntes: boolean; avisadores: Avisadores } | null>(null);
  const [cobro, cobrar] = useState<(CobroPendiente & { pedido: PedidoEnCurso }) | null>(null);

  function terminar(enviado: PedidoEnCurso): void {
    olvidarPines();
    almacenPedido.poner((ahora) => ({ ...pedidoNuevo(), ...sobrante(ahora, enviado) }));
    partes.alTerminar(!pedidoEnBlanco(almacenPedido.leer()));
  }

  /** `elegido`: the answer to the pager question; null is «Sin avisador». */
  async function enviar(cobrarAntes: boolean, elegido?: number | null): Promise<void> {
    mensajes.limpiar();
    preguntar(null);
    const pedido = almacenPedido.leer();
    if (almacenPedido.enviando() || !(pedidoTieneLineas(pedido) || esCumpleanos(pedido))) return;
    almacenPedido.ponerEnviando(true);
    try {
      const cuenta = cuentaDeDestino(pedido);
      if (cuenta !== null) await anadirACuenta(cuenta, pedido);
      else await enviarPedido(pedido, cobrarAntes && !esCumpleanos(pedido), elegido);
    } catch (error) {
      mensajes.mal(mensajeDeError(error));
      partes.alFallar();
    } finally {
      almacenPedido.ponerEnviando(false);
    }
  }

  async function anadirACuenta(cuenta: number, pedido: PedidoEnCurso): Promise<void> {
    if (pedido.descuentoPersonal || pedido.items.some(({ invitacion }) => invitacion)) {
      mensajes.mal(SIN_INVITACIONES);
      return;
    }
    const cuerpo = { items: lineasDePedido(pedido), extras: extrasDePedido(pedido) };
    await clienteApi.anadirALaCuenta(cuenta, cuerpo, clavePedido.para(cuerpo));
    terminar(pedido);
    mensajes.bien('Añadido a la cuenta. Cocina avisada.');
  }

  async function enviarPedido(pedido: PedidoEnCurso, cobrarAntes: boolean, elegido?: number | null) {
    const cuerpoCon = (avisador: number | null) =>
      cuerpoDePedido(pedido, { avisador, camareroId: partes.camareroId, cobrarAntes });
    let avisador = null;
    if (partes.mostrarAvisador && esPedidoNormal(pedido)) {
      const { intento } = pedido;
      // Sent before, without a refusal: its pager may be taken by this very order.
      const repetido = intento && clavePedido.para(cuerpoCon(intento.avisador)) === intento.clave;
      avisador = repetido ? intento.avisador : elegido === undefined ? pedido.avisador : elegido;
      if (!repetido && elegido === undefined && (await faltaAvisador(avisador, cobrarAntes))) return;
    }
    const cuerpo = cuerpoCon(avisador);
    if (cobrarAntes) {
      cobrar({ pedido, total: Math.round(partes.total), crear: () => crearPorCobrar(cuerpo, mensajes.mal) });
      return;
    }
    await crear(cuerpo);
    terminar(pedido);
    mensajes.bien(
      esCumpleanos(pedido)
        ? 'Cuenta de cumpleaños abierta. Añade productos cuando los pidan y cóbrala al final desde Pedidos.'
        : 'Pedido enviado a cocina.',
    );
  }

  /** Reads the pagers again, since another device may have taken one, and asks when the order needs one. */
  async function faltaAvisador(avisador: number | null, cobrarAntes: boolean): Promise<boolean> {
    const conocidos = { cantidad: partes.avisadores.cantidad ?? 0, en_uso: partes.avisadores.en_uso };
    const avisadores = await clienteApi.getAvisadores().catch(() => conocidos);
    const falta = avisadorObligatorio(true, avisadores, avisador);
    if (falta) preguntar({ cobrarAntes, avisadores });
    return falta;
  }

  return {
    enviar,
    pregunta,
    /** Null: without a pager. */
    responder: (avisador: number | null) => enviar(pregunta?.cobrarAntes ?? false, avisador),
    cerrarPregunta: () => preguntar(null),
    cobro,
    cerrarCobro(pagado: boolean): void {
      cobrar(null);
      if (cobro && pagado) terminar(cobro.pedido);
    },
  };
}

const rechazado = (error: unknown): boolean =>
  error instanceof ErrorApi &&
  error.status !== undefined &&
  error.status < 500 &&
  error.codigo !== 'EN_CURSO';

/** Until it is refused, the order may exist: what comes after a lost answer has to be the same request. */
async function crear(cuerpo: NuevoPedido): Promise<PedidoCompleto> {
  const intento = { clave: clavePedido.para(cuerpo), avisador: Number(cuerpo.avisador) || null };
  almacenPedido.poner((pedido) => ({ ...pedido, intento }));
  try {
    return await clienteApi.createPedido(cuerpo, intento.clave, pinesDelPedido(cuerpo.items));
  } catch (error) {
    if (rechazado(error)) almacenPedido.poner(({ intento: _, ...pedido }) => pedido);
    throw error;
  }
}

/** The order of a sale that is paid first: always the same one, as it is now, until it is paid or gone. */
async function crearPorCobrar(cuerpo: NuevoPedido, avisar: (texto: string) => void): Promise<PedidoCompleto> {
  const repetido = almacenPedido.leer().intento?.clave === clavePedido.para(cuerpo);
  const creado = await crear(cuerpo);
  if (repetido) {
    const actual = await leerSiExiste(creado.id);
    if (actual) return actual;
    clavePedido.olvidar();
    return crearPorCobrar(cuerpo, avisar);
  }
  if (creado.cocina_retenida !== 1) avisar(YA_IMPRESO);
  return creado;
}

async function leerSiExiste(id: number): Promise<PedidoCompleto | null> {
  try {
    const pedido = await clienteApi.getPedido(id);
    return pedido.estado === 'cancelado' ? null : pedido;
  } catch (error) {
    if (error instanceof ErrorApi && error.status === 404) return null;
    throw error;
  }
}
