/*
 * Takes an order from the first touch to its payment: products are picked on the wall, lines are
 * changed in the panel, and usarEnvio saves or charges it. The order itself lives in
 * almacenPedido; this screen keeps what surrounds it, such as the open family, the search, the
 * notices and the dialog. A touched product goes through tocarProducto and then anadir, which puts
 * it in the order or opens a dialog that does so later. Effects bring the order into line with a
 * new menu and with accounts that have closed.
 */
import { UserRound } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { TipoInvitacion } from '../../../comun/tipos/pedido.ts';
import type { ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Buscador } from '../../components/Buscador.tsx';
import { ModalCobro } from '../../components/caja/ModalCobro.tsx';
import { TituloFamilia } from '../../components/catalogo/CabeceraFamilia.tsx';
import { ElegirAvisador } from '../../components/pedido/ElegirAvisador.tsx';
import { usarOpcionApp } from '../../utils/ajustes/opcionesApp.ts';
import { sePuedeVender } from '../../utils/catalogo/carpetasProductos.ts';
import { tieneOpciones } from '../../utils/catalogo/pasosCarrusel.ts';
import { clases } from '../../utils/clases.ts';
import { almacenPedido, ponerCampo, usarPedidoEnCurso } from '../../utils/pedido/almacenPedido.ts';
import { conciliarConCarta } from '../../utils/pedido/conciliarConCarta.ts';
import {
  anadirExtra,
  anadirProducto,
  cambiarLinea,
  invitarLinea,
  pedidoTieneLineas,
  quitarExtra,
  quitarLinea,
  sumarUnidades,
} from '../../utils/pedido/pedidoEnCurso.ts';
import { preguntar as preguntarAntes } from '../../utils/preguntar.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarFijas } from '../../utils/usarFijas.ts';
import type { PropsDePantalla } from '../pantallas.ts';
import { alergiasPorVigilar, declararAlergias, quitarAlergiasDeMesa } from './alergiasDePedido.ts';
import { CartaDeVenta } from './CartaDeVenta.tsx';
import { cuentaDeDestino } from './cuerpoDePedido.ts';
import { type Dialogo, DialogoDeVenta } from './DialogoDeVenta.tsx';
import { AvisoDeMesaPendiente, usarMesaInicial } from './MesaPendiente.tsx';
import estilos from './NuevoPedidoScreen.module.css';
import { PanelPedido } from './panel/PanelPedido.tsx';
import { usarCamarero } from './usarCamarero.ts';
import { usarCarta } from './usarCarta.ts';
import { type Noticia, usarEnvio } from './usarEnvio.ts';
import { usarTotales } from './usarTotales.ts';

const { poner } = almacenPedido;
/** Each may take a pager or open an account, or let go of it. */
const DE_PEDIDOS = ['pedido:nuevo', 'pedido:actualizado', 'pedido:eliminado'] as const;

interface PropsDeVenta extends PropsDePantalla {
  /** Customers order here by themselves: no waiter, treat or payment, and nobody else's account. */
  deClientes?: boolean;
}

export function NuevoPedidoScreen({ mesaInicial, onMesaTomada, deClientes = false }: PropsDeVenta) {
  const { pedido, enviando, retocando } = usarPedidoEnCurso();
  const [familiaAbierta, abrirFamilia] = useState<number | null>(null);
  const [busqueda, buscar] = useState('');
  // Three notices share one place: mal goes first, then noticia, then sinCarta. Closing the one
  // shown lets the next come up.
  const [mal, ponerMal] = useState('');
  const [noticia, ponerNoticia] = useState<Noticia | null>(null);
  const [sinCarta, ponerSinCarta] = useState('');
  const [dialogo, preguntar] = useState<Dialogo | null>(null);
  // Goes up by one with each confirmed cancellation; the panel gets it.
  const [turno, ponerTurno] = useState(0);
  const deCamarero = usarCamarero(deClientes);
  const { camareros, camarero } = deCamarero;
  const carta = usarCarta(ponerSinCarta);
  useEffect(() => {
    // Whoever is at a dialog or a note goes on with the product as it was when he began, and so does a sent order.
    if (dialogo || retocando || enviando) return;
    // Read from the store, so that pedido need not be a dependency and a change of the order does
    // not run this again. Since dialogo, retocando and enviando are dependencies, a menu that came
    // meanwhile is applied when they end.
    const { pedido: alDia, avisos } = conciliarConCarta(almacenPedido.leer(), carta.productos);
    poner(alDia);
    if (avisos.length) ponerMal(avisos.join(' '));
  }, [carta.productos, dialogo, retocando, enviando]);
  const { totales, cargosAuto } = usarTotales(pedido);
  const deAvisadores = usarDatos((api) => api.getAvisadores(), { eventos: DE_PEDIDOS });
  // Until the first answer no pager counts as taken.
  const avisadores = deAvisadores.datos ?? { en_uso: [] };
  // Customers get an empty list without a request, so the effect below takes an account away if it
  // is their destination.
  const cuentas = usarDatos(async (api) => (deClientes ? [] : api.getCuentasAbiertas()), {
    eventos: DE_PEDIDOS,
  });
  const mostrarAvisador = usarOpcionApp('app_mostrar_avisador');
  const [mesaPendiente, ponerMesaPendiente] = usarMesaInicial(mesaInicial, onMesaTomada);

  useEffect(() => {
    const cuenta = cuentaDeDestino(pedido);
    // Waits for the list: an account not found before it has loaded proves nothing.
    if (cuenta === null || !cuentas.datos || cuentas.datos.some(({ id }) => id === cuenta)) return;
    ponerCampo('destino')('normal');
    // An order without lines changes its destination silently.
    if (pedidoTieneLineas(pedido))
      ponerMal('La cuenta a la que ibas a añadir ya no está abierta: elige para quién es el pedido.');
  }, [pedido, cuentas.datos]);

  /** What belonged to the order goes with it; the wall stays as it is when the next one has already begun. */
  function despejar(sigue: boolean) {
    ponerMesaPendiente(null);
    if (sigue) return;
    abrirFamilia(null);
    buscar('');
  }

  // The menu and the accounts are read again even when the next order has begun; the answers are
  // not waited for.
  function alTerminar(sigue: boolean) {
    despejar(sigue);
    void carta.recargar();
    void cuentas.recargar();
  }

  /** There is room for one: whoever reads that the menu is missing must know first that his order got through. */
  const mensaje = [
    { tipo: 'mal', texto: mal, poner: ponerMal } as const,
    { tipo: 'bien', texto: '', ...noticia, poner: () => ponerNoticia(null) } as const,
    { tipo: 'mal', texto: sinCarta, poner: ponerSinCarta } as const,
  ].find(({ texto }) => texto);

  // True for editar and consumo, the dialogs about a line already in the order.
  const sobreUnaLinea = dialogo !== null && 'lineaId' in dialogo;
  useEffect(() => {
    almacenPedido.ponerRetocando(sobreUnaLinea);
    // Also runs when the screen goes, so the store is not left marked as being edited.
    return () => almacenPedido.ponerRetocando(false);
  }, [sobreUnaLinea]);

  const envio = usarEnvio({
    deClientes,
    camareroId: deCamarero.camareroId,
    mostrarAvisador,
    avisadores,
    // Pagers read by usarEnvio replace the data of this hook, so both work from the same list.
    alLeerAvisadores: (leidos) => deAvisadores.poner(() => leidos),
    total: totales.total,
    mensajes: {
      hecho: ponerNoticia,
      mal: ponerMal,
      limpiar() {
        ponerMal('');
        ponerNoticia(null);
      },
    },
    alTerminar,
    alFallar: deAvisadores.recargar,
  });

  // A free price is asked before anything else, so such a product does not get the options dialog
  // even if it has options.
  function anadir(producto: ProductoCompleto) {
    if (producto.precio_libre) preguntar({ tipo: 'libre', producto });
    else if (tieneOpciones(producto)) preguntar({ tipo: 'opciones', producto });
    else poner(anadirProducto(producto));
  }

  function tocarProducto(producto: ProductoCompleto) {
    if (!producto.disponible) return;
    ponerNoticia(null);
    // The question is asked just when there are waiters, none is chosen and the order is not for
    // an open account. With no waiters listed the product goes straight to anadir.
    const faltaCamarero = camareros.length > 0 && !camarero && cuentaDeDestino(almacenPedido.leer()) === null;
    if (faltaCamarero) preguntar({ tipo: 'camarero', producto });
    else anadir(producto);
  }

  /** A family of a single product is that product. */
  function tocarFamilia(id: number) {
    ponerNoticia(null);
    const suyos = carta.productos.filter(({ categoria_id }) => categoria_id === id);
    const [unico] = suyos;
    // A lone product is handled as if it had been touched itself. If it cannot be sold, the family
    // opens as usual.
    if (unico && suyos.length === 1 && sePuedeVender(unico, carta.inventarioHabilitado)) tocarProducto(unico);
    else abrirFamilia(id);
  }

  // Giving a treat goes through usarEnvio, while taking it away is just a change of the line.
  const invitar = (lineaId: string, tipo: TipoInvitacion | undefined) =>
    tipo ? envio.invitar(lineaId, tipo) : poner(invitarLinea(lineaId, undefined));

  function sumarUna(lineaId: string) {
    const { invitacion } = pedido.items.find((linea) => linea.lineaId === lineaId) ?? {};
    // One more unit of a treated line is a treat too, so it goes through usarEnvio; other lines
    // just go up by one. A line not found counts as one without a treat.
    return invitacion ? envio.invitarOtra(lineaId, invitacion) : poner(sumarUnidades(lineaId, 1));
  }

  async function cancelar() {
    // An order without lines has nothing to lose and is cancelled without asking.
    const seguro =
      !pedidoTieneLineas(pedido) ||
      (await preguntarAntes({
        titulo: '¿Cancelar el pedido en curso?',
        texto: 'Se perderán los productos añadidos.',
        seguir: 'Cancelar el pedido',
        volver: 'Volver',
      }));
    if (!seguro) return;
    // The screen is cleared before the wait, so the wall is back at the families while descartar
    // goes on.
    ponerTurno((antes) => antes + 1);
    despejar(false);
    await envio.descartar();
  }

  // Like the wall, this counts a familiaAbierta that is not in the menu as none. It just gives the
  // notices another class over the families.
  const enFamilias = !busqueda.trim() && !carta.familias.some(({ id }) => id === familiaAbierta);
  // The two functions are made anew in each render; usarFijas keeps the ones handed down the same,
  // as the memo of CartaDeVenta needs.
  const deCarta = usarFijas({ onProducto: tocarProducto, onFamilia: tocarFamilia });
  // Spreading false adds nothing, so with deClientes the panel gets no onInvitar or
  // onConsumoPersonal.
  const deLinea = usarFijas({
    onIncrement: sumarUna,
    onDecrement: (lineaId: string) => poner(sumarUnidades(lineaId, -1)),
    onRemove: (lineaId: string) => poner(quitarLinea(lineaId)),
    onSetNota: (lineaId: string, nota: string) => poner(cambiarLinea(lineaId, { nota })),
    // Opening this dialog also marks the order as being edited, through sobreUnaLinea.
    onEditarMenu: (lineaId: string) => preguntar({ tipo: 'editar', lineaId }),
    ...(!deClientes && {
      onInvitar: invitar,
      onConsumoPersonal: (lineaId: string) => preguntar({ tipo: 'consumo', lineaId }),
    }),
  });
  // onGuardar and onCobrar run the same sending, with false and true. The notice has its text as
  // key, so a new text makes a new Banda rather than changing the old one. Closing it calls
  // poner(''), which empties mal or sinCarta and, for noticia, sets null. tarea reaches the panel
  // only while an order is being sent.
  return (
    <section className={estilos.venta}>
      <div className={estilos.carta}>
        <div className={estilos.barra}>
          {camareros.length > 0 && (
            <Boton
              icono={UserRound}
              className={clases(!camarero && estilos.sinCamarero)}
              title="Cambiar de camarero"
              aria-label={camarero ? `Camarero: ${camarero.nombre}. Tocar para cambiar` : 'Elegir camarero'}
              onClick={() => preguntar({ tipo: 'camarero' })}
            >
              {camarero?.nombre ?? 'Elegir camarero'}
            </Boton>
          )}
          <Buscador value={busqueda} alCambiar={buscar} placeholder="Buscar productos…" />
          {!busqueda.trim() && <TituloFamilia familias={carta.familias} abierta={familiaAbierta} />}
        </div>
        {/* News lies over the bar above. */}
        <AvisoDeMesaPendiente
          pendiente={mesaPendiente}
          pedido={pedido}
          onResuelto={() => ponerMesaPendiente(null)}
        />
        <CartaDeVenta
          familias={carta.familias}
          productos={carta.productos}
          cargando={carta.cargando}
          inventarioHabilitado={carta.inventarioHabilitado}
          busqueda={busqueda}
          familiaAbierta={familiaAbierta}
          onBuscar={buscar}
          onAbrirFamilia={abrirFamilia}
          {...deCarta}
        />
        <div
          className={clases(
            estilos.mensajes,
            enFamilias && estilos.conSitio,
            deClientes && estilos.paraClientes,
          )}
        >
          {mensaje && (
            <Banda
              key={mensaje.texto}
              tipo={mensaje.tipo}
              className={estilos.mensaje}
              alCerrar={() => mensaje.poner('')}
            >
              {mensaje.texto}
            </Banda>
          )}
        </div>
      </div>

      <PanelPedido
        pedido={pedido}
        deClientes={deClientes}
        avisadores={avisadores}
        mostrarAvisador={mostrarAvisador}
        cargosAuto={cargosAuto}
        alergiasPorVigilar={alergiasPorVigilar(pedido, cuentas.datos ?? [])}
        cuentasAbiertas={cuentas.datos ?? []}
        totales={totales}
        tarea={enviando ? envio.tarea : null}
        turno={turno}
        onDestinoChange={ponerCampo('destino')}
        onCumpleanosNombreChange={ponerCampo('cumpleanosNombre')}
        onMesaNumeroChange={ponerCampo('mesaNumero')}
        onAvisadorChange={ponerCampo('avisador')}
        onAlergiasChange={(alergias) => poner(declararAlergias(alergias))}
        onQuitarAlergiasDeMesa={() => poner(quitarAlergiasDeMesa)}
        deLinea={deLinea}
        onAddExtra={(concepto, importe) => poner(anadirExtra(concepto, importe))}
        onRemoveExtra={(id) => poner(quitarExtra(id))}
        onAnotar={almacenPedido.ponerRetocando}
        onQuitarDescuento={() => ponerCampo('descuentoPersonal')(false)}
        onCancelar={cancelar}
        onGuardar={() => envio.enviar(false)}
        onCobrar={() => envio.enviar(true)}
      />

      {dialogo && (
        <DialogoDeVenta
          dialogo={dialogo}
          pedido={pedido}
          deCamarero={deCamarero}
          onAnadir={anadir}
          onInvitar={invitar}
          onCerrar={() => preguntar(null)}
        />
      )}
      {envio.pregunta && (
        <ElegirAvisador
          avisadores={avisadores}
          onElegir={envio.responder}
          onCancelar={envio.cerrarPregunta}
        />
      )}
      {envio.cobro && <ModalCobro cobroPendiente={envio.cobro} alCerrar={envio.cerrarCobro} />}
    </section>
  );
}
