import { useState } from 'react';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { Avisadores } from '../../../comun/tipos/avisador.ts';
import type { NuevoPedido, PedidoCompleto, TipoInvitacion } from '../../../comun/tipos/pedido.ts';
import type { CobroPendiente } from '../../utils/caja/cobroPendiente.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { almacenPedido, clavePedido } from '../../utils/pedido/almacenPedido.ts';
import { type AvisadoresDelLocal, avisadorObligatorio } from '../../utils/pedido/avisadores.ts';
import {
  type Enviado,
  invitarLinea,
  type PedidoEnCurso,
  pedidoEnBlanco,
  pedidoNuevo,
  pedidoTieneLineas,
  sumarUnidades,
} from '../../utils/pedido/pedidoEnCurso.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import {
  cuentaDeDestino,
  cuerpoDePedido,
  esCumpleanos,
  esPedidoNormal,
  extrasDePedido,
  huellaDePedido,
  lineasDePedido,
  sobrante,
} from './cuerpoDePedido.ts';
import { buscarAnterior, esperaElCobro, intentar, retirar } from './envioAnterior.ts';
import { olvidarPines, pedirPinInvitacion, pinesDelPedido } from './pinesDeInvitacion.ts';

const YA_IMPRESO =
  'Este pedido se ha impreso antes de cobrar porque Tavol lleva abierto desde antes de ese cambio: ciérralo del todo y ábrelo otra vez.';
const SIN_INVITACIONES =
  'Las invitaciones y el consumo personal no se pueden añadir a una cuenta abierta desde aquí: quítalos o ponlos luego desde el detalle del pedido.';
const SOLO_EXTRAS =
  'Un coste extra no puede ir solo: añade algún producto, o ponlo en un pedido que ya esté en «Pedidos».';

function textoDeHecho(pedido: PedidoEnCurso): string {
  if (cuentaDeDestino(pedido) !== null) return 'Añadido a la cuenta.';
  return esCumpleanos(pedido)
    ? 'Cuenta de cumpleaños abierta. Añade productos cuando los pidan y cóbrala al final desde Pedidos.'
    : 'Pedido enviado a cocina.';
}

/** What the order is kept busy with. */
export type Tarea = 'enviar' | 'cobrar' | 'invitar' | 'descartar';

interface PartesDeEnvio {
  camareroId: number | null;
  mostrarAvisador: boolean;
  avisadores: AvisadoresDelLocal;
  alLeerAvisadores(avisadores: Avisadores): void;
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
  const [pregunta, preguntar] = useState<{ cobrarAntes: boolean } | null>(null);
  const [tarea, ponerTarea] = useState<Tarea>('enviar');
  const [cobro, cobrar] = useState<CobroPendiente | null>(null);

  function terminar(enviado: Enviado): void {
    olvidarPines();
    almacenPedido.poner((ahora) => ({ ...pedidoNuevo(), ...sobrante(ahora, enviado) }));
    partes.alTerminar(!pedidoEnBlanco(almacenPedido.leer()));
  }

  /** One at a time; what fails leaves the order as it is. */
  async function enExclusiva(cual: Tarea, trabajo: () => Promise<void>): Promise<void> {
    mensajes.limpiar();
    preguntar(null);
    if (almacenPedido.enviando()) return;
    ponerTarea(cual);
    almacenPedido.ponerEnviando(true);
    try {
      await trabajo();
    } catch (error) {
      mensajes.mal(mensajeDeError(error));
      partes.alFallar();
    } finally {
      almacenPedido.ponerEnviando(false);
    }
  }

  /** `elegido`: the answer to the pager question; null is «Sin avisador». */
  const enviar = (cobrarAntes: boolean, elegido?: number | null): Promise<void> =>
    enExclusiva(cobrarAntes ? 'cobrar' : 'enviar', async () => {
      const anterior = await buscarAnterior();
      const pedido = almacenPedido.leer();
      if (!pedidoTieneLineas(pedido) && !esCumpleanos(pedido)) return;
      const igual = pedido.intento?.huella === huellaDePedido(pedido);
      if (anterior && cobrarAntes && igual && anterior.estado_pago !== 'pagado') {
        abrirCobro(pedido, anterior.avisador, anterior.pendiente);
        return;
      }
      if (anterior && !esperaElCobro(anterior)) {
        darPorHecho(anterior, pedido, igual);
        return;
      }
      if (anterior) await retirar(anterior);
      await enviarNuevo(pedido, cobrarAntes && !esCumpleanos(pedido), elegido);
    });

  /** It had got through all the same. What was added since then stays, at its table. */
  function darPorHecho(anterior: PedidoCompleto, pedido: PedidoEnCurso, igual: boolean): void {
    const enviado = pedido.intento ?? pedido;
    if (igual) {
      terminar(enviado);
      const pagado = anterior.estado_pago === 'pagado';
      mensajes.bien(
        pagado ? `El pedido #${numeroDePedido(anterior)} ya estaba cobrado.` : textoDeHecho(pedido),
      );
      return;
    }
    clavePedido.olvidar();
    almacenPedido.poner((ahora) => ({ ...ahora, ...sobrante(ahora, enviado) }));
    mensajes.mal(
      `El pedido #${numeroDePedido(anterior)} ya estaba hecho. Aquí queda lo que has añadido después; si has cambiado algo más, cámbialo en «Pedidos».`,
    );
  }

  async function enviarNuevo(pedido: PedidoEnCurso, cobrarAntes: boolean, elegido?: number | null) {
    const cuenta = cuentaDeDestino(pedido);
    if (cuenta !== null) {
      if (pedido.descuentoPersonal || pedido.items.some(({ invitacion }) => invitacion)) {
        mensajes.mal(SIN_INVITACIONES);
        return;
      }
      const { alergias } = pedido;
      const cuerpo = {
        items: lineasDePedido(pedido),
        extras: extrasDePedido(pedido),
        ...(alergias.length && { alergias }),
      };
      await intentar(pedido, cuerpo, (clave) => clienteApi.anadirALaCuenta(cuenta, cuerpo, clave));
    } else {
      // The server would refuse it, but only after the pager was chosen and the customer had paid.
      if (pedido.items.length === 0 && !esCumpleanos(pedido)) {
        mensajes.mal(SOLO_EXTRAS);
        return;
      }
      const avisador = await elegirAvisador(pedido, cobrarAntes, elegido);
      if (avisador === undefined) return;
      if (cobrarAntes) {
        abrirCobro(pedido, avisador, Math.round(partes.total));
        return;
      }
      await crear(pedido, { avisador, cobrarAntes });
    }
    terminar(pedido);
    mensajes.bien(textoDeHecho(pedido));
  }

  /**
   * The pagers are read again, since another device may have taken one. Undefined when the order needs one and
   * the question is open.
   */
  async function elegirAvisador(
    pedido: PedidoEnCurso,
    cobrarAntes: boolean,
    elegido: number | null | undefined,
  ): Promise<number | null | undefined> {
    if (!partes.mostrarAvisador || !esPedidoNormal(pedido)) return null;
    if (elegido !== undefined) return elegido;
    const leidos = await clienteApi.getAvisadores().catch(() => undefined);
    if (leidos) partes.alLeerAvisadores(leidos);
    if (!avisadorObligatorio(true, leidos ?? partes.avisadores, pedido.avisador)) return pedido.avisador;
    preguntar({ cobrarAntes });
    return undefined;
  }

  function crear(
    pedido: PedidoEnCurso,
    datos: { avisador: number | null; cobrarAntes: boolean },
  ): Promise<PedidoCompleto> {
    const cuerpo: NuevoPedido = cuerpoDePedido(pedido, { ...datos, camareroId: partes.camareroId });
    return intentar(pedido, cuerpo, (clave) =>
      clienteApi.createPedido(cuerpo, clave, pinesDelPedido(cuerpo.items)),
    );
  }

  /** Its order is made at the first charge, and is the same one until it is paid or gone. */
  function abrirCobro(pedido: PedidoEnCurso, avisador: number | null, total: number): void {
    cobrar({
      total,
      alPagar: () => terminar(pedido),
      async crear() {
        const anterior = await buscarAnterior();
        if (anterior) return anterior;
        const creado = await crear(pedido, { avisador, cobrarAntes: true });
        if (creado.cocina_retenida !== 1) mensajes.mal(YA_IMPRESO);
        return creado;
      },
    });
  }

  return {
    enviar,
    tarea,
    /** Nothing is sent while the treat is being allowed: it would go at its full price. */
    invitar: (lineaId: string, tipo: TipoInvitacion): Promise<void> =>
      enExclusiva('invitar', async () => {
        await pedirPinInvitacion(tipo);
        almacenPedido.poner(invitarLinea(lineaId, tipo));
      }),
    /** One more unit of a treat takes what the first one took. */
    invitarOtra: (lineaId: string, tipo: TipoInvitacion): Promise<void> =>
      enExclusiva('invitar', async () => {
        await pedirPinInvitacion(tipo);
        almacenPedido.poner(sumarUnidades(lineaId, 1));
      }),
    pregunta,
    /** Null: without a pager. */
    responder: (avisador: number | null) => enviar(pregunta?.cobrarAntes ?? false, avisador),
    cerrarPregunta: () => preguntar(null),
    cobro,
    cerrarCobro: () => cobrar(null),
    /** Gives the order up, and with it the one that was made of it to be paid. */
    descartar: (): Promise<void> =>
      enExclusiva('descartar', async () => {
        olvidarPines();
        almacenPedido.poner(({ intento, envio }) => ({
          ...pedidoNuevo(),
          ...(intento && { intento, envio }),
        }));
        const anterior = await buscarAnterior();
        if (!anterior) return;
        if (esperaElCobro(anterior)) {
          await retirar(anterior);
          return;
        }
        clavePedido.olvidar();
        mensajes.mal(
          `El pedido #${numeroDePedido(anterior)} ya estaba hecho: si no va, anúlalo en «Pedidos».`,
        );
      }),
  };
}
