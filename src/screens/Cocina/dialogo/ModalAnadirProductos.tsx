/*
 * Shows the menu in a dialog and adds one unit of the product tapped to an order that already
 * exists. A tap either adds at once or first asks for a price or options; both ways end in
 * `anadir`, which makes the call, hands the new order up and closes the dialog. The channel is
 * settled once and used for loading the menu and for adding, so the two agree. The current lines
 * and total stand beside the menu, for reading only.
 */
import { useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import type { LineaNueva, PedidoCompleto, PedidoListado } from '../../../../comun/tipos/pedido.ts';
import type { ProductoCompleto } from '../../../../comun/tipos/producto.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Buscador } from '../../../components/Buscador.tsx';
import { CarruselOpciones } from '../../../components/carrusel/CarruselOpciones.tsx';
import { alFinal, Modal } from '../../../components/Modal.tsx';
import { ModalArticuloLibre } from '../../../components/pedido/ModalArticuloLibre.tsx';
import { tieneOpciones } from '../../../utils/catalogo/pasosCarrusel.ts';
import type { EleccionDeMenu } from '../../../utils/pedido/pedidoEnCurso.ts';
import { canalActual } from '../../../utils/servidor/baseApi.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { cubrirAlCerrar } from '../../../utils/toques.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { CartaDeVenta } from '../../Venta/CartaDeVenta.tsx';
import { usarCarta } from '../../Venta/usarCarta.ts';
import estilos from './ModalAnadirProductos.module.css';

interface PropsDeAnadir {
  pedido: PedidoListado;
  onAgregado(pedido: PedidoCompleto): void;
  onClose(): void;
}

/**
 * What a new line carries besides its product. `anadir` spreads it after the quantity of 1, so a
 * `cantidad` in here would win; neither of the dialogs below gives one.
 */
type Detalles = Omit<LineaNueva, 'producto_id'>;

/**
 * Turns the choices made in the options dialog into the fields of a line. Notes are joined into
 * one text, so "sin sal" and "poco hecho" become "sin sal, poco hecho", and an extra chosen twice
 * gets `cantidad` 2. Empty notes and extras are left out altogether.
 */
const detallesDe = ({ ids, notas, extras }: EleccionDeMenu): Detalles => ({
  selecciones: ids,
  ...(notas.length > 0 && { notas: notas.join(', ') }),
  ...(extras.length > 0 && { extras: extras.map(({ texto, veces }) => ({ texto, cantidad: veces })) }),
});

/** The menu that fits the order, to add one unit of one product. Give it the order's type as `key`. */
export function ModalAnadirProductos({ pedido, onAgregado, onClose }: PropsDeAnadir) {
  const aDomicilio = pedido.tipo === 'delivery';
  // Filled by `usarCarta`, which receives the setter. With a message and the menu still loading,
  // only the banner shows; an error from adding takes its place there.
  const [sinCarta, ponerSinCarta] = useState('');
  // A delivery order gets the delivery menu, except on a kiosk, which keeps its own channel. Other
  // orders use the channel of this screen.
  const canal = aDomicilio && canalActual() !== 'kiosco' ? 'domicilio' : canalActual();
  const carta = usarCarta(ponerSinCarta, canal);
  const { ocupado, error, ejecutar } = usarAccion();
  const [busqueda, buscar] = useState('');
  // Null while no family is open.
  const [familia, abrirFamilia] = useState<number | null>(null);
  /** The product whose price or options are being asked for. */
  const [enDuda, preguntarPor] = useState<ProductoCompleto | null>(null);

  // Closes the question before the call, so that a failure is seen in the banner of this dialog.
  function anadir({ id }: ProductoCompleto, detalles: Detalles = {}) {
    preguntarPor(null);
    void ejecutar(async () => {
      onAgregado(
        await clienteApi.agregarItemPedido(pedido.id, { producto_id: id, cantidad: 1, ...detalles }, canal),
      );
      // Reached only when the product was added; after an error the dialog stays open for another
      // try.
      cubrirAlCerrar();
      onClose();
    });
  }

  // Ignores taps while a product is being added. A product with both a free price and options is
  // asked only for the price, since the dialogs below check that first.
  function tocar(producto: ProductoCompleto) {
    if (ocupado) return;
    if (producto.precio_libre || tieneOpciones(producto)) preguntarPor(producto);
    else anadir(producto);
  }

  return (
    <Modal
      titulo={<>Añadir producto {aDomicilio && <small>· carta de domicilio</small>}</>}
      className={estilos.dialogo}
      sinRelleno
      conCerrar
      ocupado={ocupado}
      alCerrar={onClose}
      pie={
        <Boton tecla className={alFinal} disabled={ocupado} onClick={onClose}>
          Listo
        </Boton>
      }
    >
      <div className={estilos.cuerpo}>
        <div className={estilos.muro}>
          {(error || sinCarta) && <Banda tipo="mal">{error || sinCarta}</Banda>}
          <div>
            <Buscador value={busqueda} alCambiar={buscar} placeholder="Buscar productos…" />
          </div>
          {!(sinCarta && carta.cargando) && (
            <CartaDeVenta
              {...carta}
              busqueda={busqueda}
              familiaAbierta={familia}
              onBuscar={buscar}
              onAbrirFamilia={abrirFamilia}
              onFamilia={abrirFamilia}
              onProducto={tocar}
            />
          )}
        </div>
        <LoQueLleva pedido={pedido} />
      </div>
      {enDuda &&
        (enDuda.precio_libre ? (
          <ModalArticuloLibre
            producto={enDuda}
            onConfirmar={({ texto, precio }) => anadir(enDuda, { notas: texto, precio_libre: precio })}
            onCancelar={() => preguntarPor(null)}
          />
        ) : (
          <CarruselOpciones
            producto={enDuda}
            conSinCambios={!aDomicilio}
            onConfirmar={(eleccion) => anadir(enDuda, detallesDe(eleccion))}
            onCancelar={() => preguntarPor(null)}
          />
        ))}
    </Modal>
  );
}

/** No tile stands over the buttons that charge: it closes the dialog, and a second tap would reach them. */
const LoQueLleva = ({ pedido: { items, total } }: { pedido: PedidoListado }) => (
  <aside className={estilos.lleva} aria-label="Lo que lleva el pedido">
    <ul>
      {items.map(({ id, cantidad, producto_nombre, notas }) => (
        <li key={id}>
          <b>{cantidad}×</b> {producto_nombre}
          {notas && <small>{notas}</small>}
        </li>
      ))}
    </ul>
    <p>
      Total <b>{formatoEuros(total)}</b>
    </p>
  </aside>
);
