import { useEffect, useRef, useState } from 'react';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { Avisadores } from '../../../comun/tipos/avisador.ts';
import {
  DESTINOS_DE_PEDIDO,
  type NuevoPedido,
  type PedidoCompleto,
  type TipoInvitacion,
} from '../../../comun/tipos/pedido.ts';
import { avisar } from '../../utils/avisos.ts';
import type { CobroPendiente } from '../../utils/caja/cobroPendiente.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { almacenPedido, clavePedido } from '../../utils/pedido/almacenPedido.ts';
import { type AvisadoresDelLocal, avisadorObligatorio } from '../../utils/pedido/avisadores.ts';
import {
  invitarLinea,
  type PedidoEnCurso,
  pedidoEnBlanco,
  pedidoNuevo,
  pedidoTieneLineas,
  sumarUnidades,
} from '../../utils/pedido/pedidoEnCurso.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarUltima } from '../../utils/usarUltima.ts';
import { alcanzarPedido } from './alcanzarPedido.ts';
import {
  cuentaDeDestino,
  cuerpoDePedido,
  esCumpleanos,
  esPedidoNormal,
  extrasDePedido,
  lineasDePedido,
} from './cuerpoDePedido.ts';
import { buscarAnterior, esperaElCobro, intentar, retirar } from './envioAnterior.ts';
import { huellaDePedido, loQueQueda, loQueSigue } from './loEnviado.ts';
import { olvidarPines, pedirPinInvitacion, pinesDelPedido } from './pinesDeInvitacion.ts';

const YA_IMPRESO =
  'Este pedido se ha impreso antes de cobrar porque Tavol lleva abierto desde antes de ese cambio: ciérralo del todo y ábrelo otra vez.';
const SIN_INVITACIONES =
  'Las invitaciones y el consumo personal no se pueden añadir a una cuenta abierta desde aquí: quítalos o ponlos luego desde el detalle del pedido.';
const SOLO_EXTRAS =
  'Un coste extra no puede ir solo: añade algún producto, o ponlo en un pedido que ya esté en «Pedidos».';
const CUENTA_ABIERTA =
  'Cuenta de cumpleaños abierta. Añade productos cuando los pidan y cóbrala al final desde Pedidos.';

const AUN_SE_ENVIA = 'El pedido se está enviando todavía: espera a que termine y vuelve a tocarlo.';
const PARA_EL_SIGUIENTE = ' Lo que has elegido después no va en él: queda para el siguiente.';

const bien = (texto: string): Noticia => ({ tipo: 'bien', texto });

/** Only when a kitchen has to be told by word of mouth. */
function avisoDeCocina({ tipo, cocinas_sin_comanda: cocinas = [] }: PedidoCompleto): Noticia | undefined {
  if (!cocinas.length) return undefined;
  const donde = cocinas.join(' ni en ');
  const texto = `Pedido hecho, pero los de «${DESTINOS_DE_PEDIDO[tipo]}» no se imprimen en ${donde}: avisa a la cocina.`;
  return { tipo: 'ojo', texto };
}

const soloTieneExtras = (pedido: PedidoEnCurso): boolean =>
  pedido.items.length === 0 && !esCumpleanos(pedido) && cuentaDeDestino(pedido) === null;

/** How sending an order went; `ojo` when somebody still has to see to it. */
export interface Noticia {
  tipo: 'bien' | 'ojo';
  texto: string;
}

/** What the order is kept busy with. */
export type Tarea = 'enviar' | 'cobrar' | 'invitar' | 'descartar';

interface PartesDeEnvio {
  /** They order by themselves, and pay at the counter. */
  deClientes: boolean;
  camareroId: number | null;
  mostrarAvisador: boolean;
  avisadores: AvisadoresDelLocal;
  alLeerAvisadores(avisadores: Avisadores): void;
  /** Cents of the order in progress, automatic charges included. */
  total: number;
  mensajes: { hecho(noticia: Noticia): void; mal(texto: string): void; limpiar(): void };
  /** The order is done; `sigue` when the next one has already begun. */
  alTerminar(sigue: boolean): void;
  alFallar(): void;
}

/** Sends the order in progress, to the kitchen or first to be paid. */
export function usarEnvio(partes: PartesDeEnvio) {
  const { deClientes, mensajes } = partes;
  const ultimas = usarUltima(partes);
  /** Off once the user has gone to another screen: the order is sent all the same. */
  const aLaVista = useRef(true);
  useEffect(() => {
    aLaVista.current = true;
    return () => {
      aLaVista.current = false;
    };
  }, []);
  const [pregunta, preguntar] = useState<{ cobrarAntes: boolean } | null>(null);
  const [tarea, ponerTarea] = useState<Tarea>('enviar');
  const [cobro, cobrar] = useState<CobroPendiente | null>(null);

  function noticiaDe(enviado: PedidoEnCurso, hecho: PedidoCompleto): Noticia {
    if (deClientes) return bien(`Tu pedido es el número ${numeroDePedido(hecho)}. Págalo en el mostrador.`);
    if (cuentaDeDestino(enviado) !== null) return bien('Añadido a la cuenta.');
    if (esCumpleanos(enviado)) return bien(CUENTA_ABIERTA);
    return avisoDeCocina(hecho) ?? bien('Pedido enviado a cocina.');
  }

  const terminar = async (noticia?: Noticia): Promise<void> => despejar(await alcanzarPedido(), noticia);

  /** Only what was sent leaves the panel. `perdidos`: the changes that it missed. */
  function despejar(perdidos: readonly string[], noticia?: Noticia): void {
    const { intento } = almacenPedido.leer();
    if (!intento?.hecho) return;
    olvidarPines();
    almacenPedido.poner((ahora) => loQueSigue(ahora, intento));
    const siguiente = almacenPedido.leer();
    const enBlanco = pedidoEnBlanco(siguiente);
    partes.alTerminar(!enBlanco);
    if (perdidos.length) decirPerdidos(intento.hecho.numero, perdidos);
    if (!noticia) return;
    const resto = enBlanco || pedidoTieneLineas(siguiente) ? '' : PARA_EL_SIGUIENTE;
    mensajes.hecho({ ...noticia, texto: noticia.texto + resto });
  }

  /** It stays over the screens until it has been read. Customers have but one. */
  function decirPerdidos(numero: number, perdidos: readonly string[]): void {
    const texto = `El pedido #${numero} se ha enviado sin lo último que has cambiado (${perdidos.join(', ')})`;
    if (deClientes) mensajes.mal(`${texto}: díselo al personal.`);
    else avisar('error', `${texto}: cámbialo en «Pedidos».`, 0);
  }

  /** One at a time; what fails leaves the order as it is. */
  async function enExclusiva(cual: Tarea, trabajo: () => Promise<void>): Promise<void> {
    if (almacenPedido.enviando()) {
      if (cual === 'invitar') avisar('error', AUN_SE_ENVIA);
      return;
    }
    mensajes.limpiar();
    preguntar(null);
    ponerTarea(cual);
    almacenPedido.ponerEnviando(true);
    try {
      await trabajo();
    } catch (error) {
      const fallo = mensajeDeError(error);
      if (aLaVista.current) mensajes.mal(fallo);
      else if (fallo) avisar('error', `El pedido en curso sigue en «Nuevo pedido». ${fallo}`, 30_000);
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
        await darPorHecho(anterior, pedido);
        return;
      }
      if (anterior) await retirar(anterior);
      await enviarNuevo(cobrarAntes, elegido);
    });

  /** It had got through all the same. */
  async function darPorHecho(anterior: PedidoCompleto, pedido: PedidoEnCurso): Promise<void> {
    const perdidos = await alcanzarPedido();
    const { intento, ...ahora } = almacenPedido.leer();
    if (!intento) return;
    const numero = numeroDePedido(anterior);
    if (!perdidos.length && pedidoEnBlanco(loQueSigue(ahora, intento))) {
      const pagado = anterior.estado_pago === 'pagado';
      despejar([], pagado ? bien(`El pedido #${numero} ya estaba cobrado.`) : noticiaDe(pedido, anterior));
      return;
    }
    clavePedido.olvidar();
    almacenPedido.poner((antes) => loQueQueda(antes, intento));
    mensajes.mal(
      `El pedido #${numero} ya estaba hecho. Aquí queda lo que has añadido después; si has cambiado algo más, cámbialo en «Pedidos».`,
    );
  }

  async function enviarNuevo(cobrarAntes: boolean, elegido?: number | null): Promise<void> {
    // The server would refuse it, but only after the pager was chosen and the customer had paid.
    if (soloTieneExtras(almacenPedido.leer())) return mensajes.mal(SOLO_EXTRAS);
    const avisador = await elegirAvisador(cobrarAntes, elegido);
    if (avisador === undefined) return;
    // What was chosen while the pagers were being read goes too.
    const pedido = almacenPedido.leer();
    const cuenta = cuentaDeDestino(pedido);
    if (cuenta !== null && (pedido.descuentoPersonal || pedido.items.some(({ invitacion }) => invitacion)))
      return mensajes.mal(SIN_INVITACIONES);
    if (cuenta === null && cobrarAntes && !esCumpleanos(pedido))
      return abrirCobro(pedido, avisador, Math.round(ultimas.current.total));
    const hecho =
      cuenta === null
        ? await crear(pedido, { avisador, cobrarAntes: false })
        : await anadirALaCuenta(cuenta, pedido);
    await terminar(noticiaDe(pedido, hecho));
  }

  /**
   * The pagers are read again, since another device may have taken one. Undefined when the order needs one and
   * the question is open.
   */
  async function elegirAvisador(
    cobrarAntes: boolean,
    elegido: number | null | undefined,
  ): Promise<number | null | undefined> {
    if (!partes.mostrarAvisador || !esPedidoNormal(almacenPedido.leer())) return null;
    if (elegido !== undefined) return elegido;
    const leidos = await clienteApi.getAvisadores().catch(() => undefined);
    if (leidos) partes.alLeerAvisadores(leidos);
    const { avisador } = almacenPedido.leer();
    if (!avisadorObligatorio(true, leidos ?? partes.avisadores, avisador)) return avisador;
    preguntar({ cobrarAntes });
    return undefined;
  }

  function anadirALaCuenta(cuenta: number, pedido: PedidoEnCurso): Promise<PedidoCompleto> {
    const { alergias } = pedido;
    const cuerpo = {
      items: lineasDePedido(pedido),
      extras: extrasDePedido(pedido),
      ...(alergias.length && { alergias }),
    };
    return intentar(pedido, cuerpo, (clave) => clienteApi.anadirALaCuenta(cuenta, cuerpo, clave));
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
    let aviso: Noticia | undefined;
    cobrar({
      total,
      alPagar: () => void terminar(aviso),
      async crear() {
        const anterior = await buscarAnterior();
        const hecho = anterior ?? (await crear(pedido, { avisador, cobrarAntes: true }));
        aviso = avisoDeCocina(hecho);
        if (!anterior && hecho.cocina_retenida !== 1) mensajes.mal(YA_IMPRESO);
        return hecho;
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
