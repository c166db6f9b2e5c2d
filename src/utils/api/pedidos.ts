/*
 * Builds the API client methods for orders, from creating and editing them to charging, printing,
 * deleting and recovering, plus the channels and charges that go with them. Many changes answer
 * with the complete order, which the caller can put in place of its own copy. Where two devices
 * may work on one order, some methods also send what the user saw, so that the other side can
 * compare. Repeatable requests carry a key or an action text in the options of the verb, apart
 * from the body. Nothing is stored here between calls.
 */
import type { Avisadores } from '../../../comun/tipos/avisador.ts';
import type {
  CambioDeCanales,
  Canal,
  FamiliaDeCumpleanos,
  MatrizCanales,
} from '../../../comun/tipos/canales.ts';
import type { CambioDeCargos, Cargo } from '../../../comun/tipos/cargo.ts';
import type { EstadoComanda, SinPapel } from '../../../comun/tipos/cocina.ts';
import type {
  BorradoDePedidos,
  CobroQr,
  CosteExtra,
  CuentaAbierta,
  EquipoEditando,
  EstadoPedido,
  FinalizacionDePedidos,
  LineaNueva,
  MetodoPago,
  NuevoPedido,
  PaginaDeHistorial,
  Papelera,
  ParteCobrada,
  PedidoCompleto,
  PedidoListado,
  PedidoRecuperado,
  RecuperacionDeTodos,
  Tablero,
  TipoInvitacion,
} from '../../../comun/tipos/pedido.ts';
import { noExiste } from '../errores.ts';
import { cabeceraPin, type Pines } from '../servidor/cachePines.ts';
import { siHay, type Verbos } from './verbos.ts';

/**
 * Comma-separated, the same form that getPedidos makes of its list of states. It serves getTablero
 * when the board path does not exist.
 */
const ESTADOS_DEL_TABLERO = 'pendiente,aceptado,en_preparacion,listo,en_reparto,entregado';

/** A part of a bill, by amount or by lines. */
export interface ParteDeCuenta {
  /**
   * Left undefined it drops out of the JSON, while null is sent as null. The same holds for
   * comensal and lineas.
   */
  importe?: number | null;
  comensal?: string | null;
  lineas?: { item_id: number; unidades: number }[] | null;
  /** The link that it was to be paid by, when it is charged by hand: one of the two counts. */
  pagoId?: number;
}

export const apiPedidos = ({ get, post, put, patch, borrar }: Verbos) => {
  // This return type also fixes the type parameter of the verb inside, which is why the methods
  // marked with it call post or patch without a type argument.
  type Pedido = Promise<PedidoCompleto>;
  return {
    /** `pines`: those that the user already typed for this order, by kind. */
    createPedido: (pedido: NuevoPedido, clave: string, pines: Pines = {}): Pedido => {
      // Turns the PINs by kind into pairs of header name and PIN; the default {} gives an empty
      // list.
      const cabeceras = Object.entries(pines).map(([tipo, pin]) => [cabeceraPin(tipo), pin]);
      // The key and the PINs go as options, outside the order. With no PINs the length is 0, and
      // spreading 0 adds nothing, so no headers entry is passed on.
      return post('/api/pedidos', pedido, {
        clave,
        ...(cabeceras.length && { headers: Object.fromEntries(cabeceras) }),
      });
    },
    /** Has the user type that PIN if one is set; gives what was typed, or null. */
    async comprobarPin(tipo: string): Promise<string | null> {
      // Filled in by the callback below while the request is under way. It stays null when the
      // callback is not called.
      let tecleado: string | null = null;
      // The kind 'supervisor' leads to comprobar-pin-consumo, and any other kind to
      // comprobar-pin-invitaciones.
      const asunto = tipo === 'supervisor' ? 'consumo' : 'invitaciones';
      // The undefined holds the place of the body, so that the options arrive as the third
      // argument and no body is sent.
      await post(`/api/pedidos/comprobar-pin-${asunto}`, undefined, {
        alPinAceptado: (pines) => {
          // The accepted PINs come keyed by kind; a missing entry becomes null, to keep the
          // promised return type.
          tecleado = pines[tipo] ?? null;
        },
      });
      // Reached only if the request succeeded. A rejected one throws at the await, so null does
      // not stand for a failure.
      return tecleado;
    },
    getPedido: (id: number): Pedido => get(`/api/pedidos/${id}`),
    // Fields without a value stay out of the query, so a call with no arguments asks for plain
    // /api/pedidos. An empty list of states joins to '' and drops out as well: it means no filter,
    // not no orders. The states 'listo' and 'entregado' give estados=listo%2Centregado.
    getPedidos: (
      estados?: readonly EstadoPedido[],
      { desde, sinCobrar }: { desde?: string; sinCobrar?: boolean } = {},
    ) =>
      get<PedidoListado[]>(
        `/api/pedidos${siHay({ estados: estados?.join(','), desde, sin_cobrar: sinCobrar })}`,
      ),
    async getTablero(finalizados: number): Promise<Tablero> {
      try {
        // The await is needed within the try: returning the bare promise would let its rejection
        // pass by the catch, and the fallback would not run.
        return await get(`/api/pedidos/tablero?finalizados=${finalizados}`);
      } catch (error) {
        // Other failures go on to the caller, so a lost connection is not taken for a missing
        // board. The fallback does not send finalizados and reports 0 for anteriores.
        if (!noExiste(error)) throw error;
        // An older principal: it has no board yet, but it lists orders by state.
        return { pedidos: await get(`/api/pedidos?estados=${ESTADOS_DEL_TABLERO}`), anteriores: 0 };
      }
    },
    // An empty origen, like a limite of 0, is left out of the query instead of being sent as a
    // filter.
    getHistorial: (filtros: { desde: string; hasta: string; origen: string; limite: number }) =>
      get<PaginaDeHistorial>(`/api/historial${siHay(filtros)}`),
    // The blob option asks for the answer as a file instead of parsed data. Either date may be
    // missing and then stays out of the query.
    getCsvHistorial: ({ desde, hasta }: { desde?: string; hasta?: string }) =>
      get<File>(`/api/historial/exportar.csv${siHay({ desde, hasta })}`, { blob: true }),
    getCuentasAbiertas: () => get<CuentaAbierta[]>('/api/pedidos/cuentas-abiertas'),
    // Without a key the options are an empty object, so no clave entry is passed. Undefined extras
    // or alergias vanish from the JSON.
    anadirALaCuenta: (
      id: number,
      { items, extras, alergias }: { items: LineaNueva[]; extras?: CosteExtra[]; alergias?: string[] },
      clave?: string,
    ): Pedido => post(`/api/pedidos/${id}/anadir`, { items, extras, alergias }, clave ? { clave } : {}),
    // Picks the two fields by name, so anything else that the object carries is not sent.
    agregarCosteExtra: (id: number, { concepto, importe }: CosteExtra): Pedido =>
      post(`/api/pedidos/${id}/extras`, { concepto, importe }),
    actualizarEstadoPedido: (id: number, estado: EstadoPedido): Pedido =>
      patch(`/api/pedidos/${id}/estado`, { estado }),
    // One flag at most is sent, and the order of the tests decides: pending first, then kitchens,
    // then the main one. With soloPendientes and soloPrincipal both true the body is
    // {"solo_pendientes":true}. With none it is {}, which still goes out as a body.
    reimprimirPedido: (
      id: number,
      {
        soloPrincipal,
        soloCocinas,
        soloPendientes,
      }: {
        soloPrincipal?: boolean;
        soloCocinas?: boolean;
        soloPendientes?: boolean;
      } = {},
    ) =>
      post<{ ok: boolean; cocinas?: EstadoComanda[] }>(
        `/api/pedidos/${id}/reimprimir`,
        soloPendientes
          ? { solo_pendientes: true }
          : soloCocinas
            ? { solo_cocinas: true }
            : soloPrincipal
              ? { solo_principal: true }
              : {},
      ),
    getPedidosSinPapel: () => get<SinPapel>('/api/pedidos/sin-papel'),
    laCocinaLoSabe: (ids: number[], hasta: string) =>
      post<{ ok: boolean }>('/api/pedidos/cocina-lo-sabe', { ids, hasta }),
    reenviarNotificacion: (id: number) => post<{ ok: boolean }>(`/api/pedidos/${id}/reenviar-notificacion`),
    // Without datos there is no body; revisada can be stated only as true.
    refacturar: (id: number, datos?: { revisada: true }) =>
      post<{ ok: boolean }>(`/api/pedidos/${id}/refacturar`, datos),
    ponerConsumoPersonal: (id: number, activo: boolean): Pedido =>
      post(`/api/pedidos/${id}/consumo-personal`, { activo }),
    getAvisadores: () => get<Avisadores>('/api/pedidos/avisadores'),
    // A null is written into the JSON, where undefined would vanish, so the request still names
    // the field. The pager and table changes below rely on the same.
    cambiarCamareroPedido: (id: number, camareroId: number | null): Pedido =>
      patch(`/api/pedidos/${id}/camarero`, { camarero_id: camareroId }),
    cambiarAvisadorPedido: (id: number, avisador: number | string | null): Pedido =>
      patch(`/api/pedidos/${id}/avisador`, { avisador }),
    cambiarMesaPedido: (id: number, mesa: string | null): Pedido =>
      patch(`/api/pedidos/${id}/mesa`, { mesa_numero: mesa }),
    liberarMesa: (id: number): Pedido => post(`/api/pedidos/${id}/liberar-mesa`),
    /** `pendiente`: what the user sees due. Nothing is charged when it has changed. */
    marcarPagadoEfectivo: (id: number, pendiente: number): Pedido =>
      post(`/api/pedidos/${id}/marcar-pagado`, { pendiente }),
    // An empty text or 0 in paga_con becomes undefined and so drops out of the body. The spread
    // comes first, or it would put the original value back.
    moverADelivery: (
      id: number,
      datos: { direccion: string; nombre: string; telefono: string; paga_con?: number | string },
    ): Pedido =>
      post(`/api/pedidos/${id}/mover-a-delivery`, { ...datos, paga_con: datos.paga_con || undefined }),
    // Here null, 0 and empty text are sent as they are, unlike in moverADelivery, so a value can
    // be replaced by an empty one.
    actualizarPagaConPedido: (id: number, pagaCon: number | string | null): Pedido =>
      put(`/api/pedidos/${id}/paga-con`, { paga_con: pagaCon }),
    actualizarPropinaPedido: (id: number, propina: number | string | null): Pedido =>
      put(`/api/pedidos/${id}/propina`, { propina }),
    // The line is taken apart and sent field by field beside the channel. diferir_impresion goes
    // as true for every item added here, so the caller has no say in it.
    agregarItemPedido: (
      id: number,
      { producto_id, cantidad, notas, selecciones, extras, precio_libre }: LineaNueva,
      canal: Canal,
    ): Pedido =>
      post(`/api/pedidos/${id}/items`, {
        canal,
        producto_id,
        cantidad,
        notas,
        selecciones,
        extras,
        precio_libre,
        diferir_impresion: true,
      }),
    /** `sumadas`: what the user added to the units on show, one or minus one. */
    /** `desde`: how many the user sees. */
    sumarUnidades: (id: number, linea: number, desde: number, unidades: number): Pedido =>
      patch(
        `/api/pedidos/${id}/items/${linea}`,
        { cantidad: desde + unidades, desde },
        { accion: `sumar ${unidades}` },
      ),
    // Shares path and verb with sumarUnidades; the fields in the body tell the two changes apart.
    // The method below adds /unidad to the path for a note on a unit.
    actualizarNotasItem: (id: number, linea: number, notas: string): Pedido =>
      patch(`/api/pedidos/${id}/items/${linea}`, { notas }),
    actualizarNotaUnidad: (id: number, linea: number, notas: string): Pedido =>
      patch(`/api/pedidos/${id}/items/${linea}/unidad`, { notas }),
    eliminarItemPedido: (id: number, linea: number): Pedido => borrar(`/api/pedidos/${id}/items/${linea}`),
    rescatarItemAnulado: (id: number, linea: number): Pedido =>
      post(`/api/pedidos/${id}/items-anulados/${linea}/rescatar`),
    // Called without options it sends {"tipo":null}: tipo falls back to null, which stays in the
    // JSON, and the undefined cantidad drops out.
    invitarLineaPedido: (
      id: number,
      linea: number,
      { tipo = null, cantidad }: { tipo?: TipoInvitacion | null; cantidad?: number } = {},
    ): Pedido => post(`/api/pedidos/${id}/items/${linea}/invitacion`, { tipo, cantidad }),
    imprimirPendientesPedido: (id: number) => post<{ ok: boolean }>(`/api/pedidos/${id}/imprimir-pendientes`),
    marcarMenuRevisado: (id: number): Pedido => patch(`/api/pedidos/${id}/aviso-menu`),
    /** `desde`: those that the user saw. */
    actualizarAlergiasPedido: (id: number, alergias: string[], desde: string[]): Pedido =>
      put(`/api/pedidos/${id}/alergias`, { alergias, desde }),
    // Answers with the other devices editing the order. liberarEdicionPedido sends DELETE to this
    // same path to let go of it.
    marcarEdicionPedido: (id: number) => post<{ otros: EquipoEditando[] }>(`/api/pedidos/${id}/edicion`),
    liberarEdicionPedido: (id: number) => borrar<{ ok: boolean }>(`/api/pedidos/${id}/edicion`),
    getPagoQr: (id: number) => get<Pick<CobroQr, 'url' | 'qrDataUrl'>>(`/api/pedidos/${id}/pago-qr`),
    eliminarPedido: (id: number) => borrar<null>(`/api/pedidos/${id}`),
    contarPedidos: () => get<{ total: number }>('/api/pedidos/conteo'),
    // The confirmation comes from the caller, unlike in prepararReset. Without ids the field is
    // absent, while an empty list is still sent as [].
    borrarTodosLosPedidos: (confirmacion: string, ids?: number[]) =>
      post<BorradoDePedidos>('/api/pedidos/borrar-todos', { confirmacion, ids }),
    finalizarPagados: (ids: number[]) =>
      post<FinalizacionDePedidos>('/api/pedidos/finalizar-pagados', { ids }),
    pedidosBorrados: () => get<Papelera>('/api/pedidos/borrados'),
    recuperarPedidoBorrado: (id: number) => post<PedidoRecuperado>(`/api/pedidos/borrados/${id}/recuperar`),
    recuperarTodosLosPedidosBorrados: () =>
      post<RecuperacionDeTodos>('/api/pedidos/borrados/recuperar-todos'),

    // The options hang on whether lineas is present, and even an empty list counts as present. A
    // cash amount gets the action 'parte efectivo', which names the method but not the amount, so
    // a second try with a lower amount carries the same text.
    cobrarParteCuenta: (
      id: number,
      { importe, metodo, comensal, lineas, pagoId }: ParteDeCuenta & { metodo: MetodoPago },
    ) =>
      post<ParteCobrada>(
        `/api/pedidos/${id}/cobros`,
        { importe, metodo, comensal, lineas, pagoId },
        // An amount is a share of what is pending, which a first try may have lowered.
        lineas ? {} : { accion: `parte ${metodo}` },
      ),
    // The id of the charge at the end of the path is what limits this to one; the method below
    // sends DELETE to the whole collection.
    deshacerCobroParcial: (id: number, cobro: number): Pedido => borrar(`/api/pedidos/${id}/cobros/${cobro}`),
    deshacerTodosLosCobros: (id: number): Pedido => borrar(`/api/pedidos/${id}/cobros`),
    // Takes the same parts as a charge by hand but sends neither a method nor pagoId, even if the
    // object holds one.
    cobroQrParteCuenta: (id: number, { importe, comensal, lineas }: ParteDeCuenta) =>
      post<CobroQr>(`/api/pedidos/${id}/cobro-qr`, { importe, comensal, lineas }),
    // The order comes with the state of the payment, so a caller that sees it authorized needs no
    // getPedido afterwards.
    estadoCobroQr: (id: number, cobro: number) =>
      get<{
        pagoId: number;
        estado: 'iniciado' | 'autorizado' | 'denegado' | 'error';
        importe: number;
        pedido: PedidoCompleto;
      }>(`/api/pedidos/${id}/cobro-qr/${cobro}`),
    cancelarCobroQr: (id: number, cobro: number) =>
      borrar<{ ok: boolean }>(`/api/pedidos/${id}/cobro-qr/${cobro}`),

    getCanales: () => get<MatrizCanales>('/api/canales'),
    guardarCanales: (datos: CambioDeCanales) => put<MatrizCanales>('/api/canales', datos),
    crearCategoriaCumpleanos: () => post<FamiliaDeCumpleanos>('/api/canales/cumpleanos'),
    getCargos: () => get<Cargo[]>('/api/cargos'),
    guardarCargos: (datos: CambioDeCargos) => put<Cargo[]>('/api/cargos', datos),
  };
};
