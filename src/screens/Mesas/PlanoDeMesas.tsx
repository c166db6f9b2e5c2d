import { type ReactNode, useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { Zona } from '../../../comun/mesas.ts';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import { Pestanas } from '../../components/Pestanas.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import { clases } from '../../utils/clases.ts';
import { recordarEstado } from '../../utils/memoria.ts';
import { abrirMesa } from '../../utils/pedido/abrirMesa.ts';
import { crearEco } from '../../utils/pedido/ecoDePedidos.ts';
import {
  mesasDeZonas,
  ocupaMesa,
  quedaSinCobrar,
  usarPedidosDeMesa,
  usarZonasMesas,
} from '../../utils/pedido/mesas.ts';
import { clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { usarUltima } from '../../utils/usarUltima.ts';
import { ModalPedido } from '../Cocina/dialogo/ModalPedido.tsx';
import { estaTodoListo } from '../Cocina/tablero/pasosDePedido.ts';
import { ElegirPedidoDeMesa } from './ElegirPedidoDeMesa.tsx';
import estilos from './MesasScreen.module.css';

interface PropsDePlano {
  /** What stands at the end of the row of zones. */
  acciones(zona: Zona & { cantidad: number }): ReactNode;
}

const OTRAS = { clave: 'otras', titulo: 'Otras' };

/** The tables of a zone: a free one starts an order, one with a single order to see to opens it, and any other asks. */
export function PlanoDeMesas({ acciones }: PropsDePlano) {
  const { pedidos, cargando, cambiar } = usarPedidosDeMesa();
  const { zonas, otras } = mesasDeZonas(usarZonasMesas(), pedidos);
  const pestanas = [...zonas, ...(otras.length > 0 ? [{ ...OTRAS, mesas: otras }] : [])];
  const [recordada, elegir] = recordarEstado<string | null>('mesas_zona', null);
  const elegida = pestanas.find(({ clave }) => clave === recordada) ?? pestanas[0];
  const zona = zonas.find(({ clave }) => clave === elegida?.clave);

  /** The dialog's order as it was last heard of: it stays open when it leaves its table. */
  const [tocado, abrir] = useState<PedidoListado | null>(null);
  const abierto = pedidos.find(({ id }) => id === tocado?.id) ?? tocado;
  const seguir = (pedido: PedidoListado) => abrir((antes) => (antes?.id === pedido.id ? pedido : antes));
  const [eco] = useState(() => crearEco());
  usarEvento('pedido:actualizado', (pedido) => {
    eco.oir(pedido);
    seguir(pedido);
  });
  // The invoice of a payment comes after its order, and the dialog offers it.
  usarEvento('factura:actualizada', ({ pedido_id }) => {
    if (![tocado, ...pedidos].some((pedido) => pedido?.id === pedido_id)) return;
    clienteApiDeFondo.getPedido(pedido_id).then(onCambiado, () => {});
  });

  const [dudosa, preguntarPor] = useState('');
  const pedidosDeDudosa = elegida?.mesas.find(({ codigo }) => codigo === dudosa)?.pedidos ?? [];
  function tocar({ codigo, pedidos: suyos }: MesaConPedidos) {
    // What the table still owes comes before what it has paid.
    const porCobrar = suyos.filter(({ estado_pago }) => estado_pago !== 'pagado');
    const [unico, otro] = porCobrar.length ? porCobrar : suyos;
    if (!unico) abrirMesa(codigo);
    else if (!otro && ocupaMesa(unico)) abrir(unico);
    else preguntarPor(codigo);
  }

  /** An answer is held against its own order, as that is known when it comes. */
  const conocidos = usarUltima([abierto, ...pedidos]);
  function onCambiado(pedido: PedidoListado) {
    const conocido = conocidos.current.find((otro) => otro?.id === pedido.id);
    if (!eco.esNoticia(pedido, conocido)) return;
    cambiar(pedido.id, pedido);
    seguir(pedido);
  }

  return (
    <>
      <div className={estilos.cabeza}>
        <Pestanas<string>
          etiqueta="Zonas"
          deQue="Mesas ocupadas"
          value={elegida?.clave ?? ''}
          onChange={elegir}
          opciones={pestanas.map(({ clave, titulo, mesas }) => ({
            value: clave,
            label: titulo,
            cuenta: mesas.filter((mesa) => mesa.pedidos.some(ocupaMesa)).length,
          }))}
        />
        {zona && acciones(zona)}
      </div>
      {elegida?.clave === OTRAS.clave && (
        <p>Pedidos activos con una mesa que no está en ninguna zona (un número antiguo u otro código).</p>
      )}
      {!elegida && <Vacio>No hay mesas. Ponlas en Ajustes.</Vacio>}
      <div className={estilos.rejilla}>
        {/* Until the orders are known, a taken table would pass for a free one. */}
        {!cargando &&
          elegida?.mesas.map((mesa) => <Mesa key={mesa.codigo} {...mesa} onClick={() => tocar(mesa)} />)}
      </div>
      {dudosa && (
        <ElegirPedidoDeMesa
          mesa={dudosa}
          pedidos={pedidosDeDudosa}
          onElegir={(pedido) => {
            preguntarPor('');
            abrir(pedido);
          }}
          onNuevo={() => {
            preguntarPor('');
            abrirMesa(dudosa, pedidosDeDudosa);
          }}
          onClose={() => preguntarPor('')}
        />
      )}
      {abierto && (
        <ModalPedido
          key={abierto.id}
          pedido={abierto}
          onCambiado={onCambiado}
          todoListo={() => estaTodoListo([abierto])}
          onClose={(borrado) => {
            if (borrado) cambiar(abierto.id);
            abrir(null);
          }}
        />
      )}
    </>
  );
}

interface MesaConPedidos {
  codigo: string;
  pedidos: readonly PedidoListado[];
}

/** Its amount is what all its orders still owe. */
function Mesa({ codigo, pedidos, onClick }: MesaConPedidos & { onClick(): void }) {
  const debe = pedidos.reduce((suma, { pendiente }) => suma + pendiente, 0);
  const pagada = pedidos.every(({ estado_pago }) => estado_pago === 'pagado');
  const sinCobrar = pedidos.some(quedaSinCobrar);
  return (
    <button
      type="button"
      className={clases(estilos.mesa, pedidos.some(ocupaMesa) ? estilos.ocupada : sinCobrar && estilos.debe)}
      onClick={onClick}
    >
      <b>{codigo}</b> {sinCobrar && <span>Sin cobrar</span>}{' '}
      {pedidos.length === 0 ? 'Libre' : pagada ? 'Pagada' : formatoEuros(debe)}
    </button>
  );
}
