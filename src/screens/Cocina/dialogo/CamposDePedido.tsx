/*
 * Shows the fields of an order that can be changed on the spot: table, pager, allergies and
 * driver. Each one sends its own request through the shared cambios, whose busy flag disables the
 * table, pager and driver selectors meanwhile. The permission to change the table governs the
 * whole first group, while the driver has a permission of its own and also depends on whether the
 * order has left.
 */
import { Bike } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { normalizarMesa } from '../../../../comun/mesas.ts';
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import type { Avisadores } from '../../../../comun/tipos/avisador.ts';
import { ESTADOS_PRE_SALIDA, type Repartidor } from '../../../../comun/tipos/reparto.ts';
import { CampoAlergias } from '../../../components/pedido/CampoAlergias.tsx';
import { CampoMesa } from '../../../components/pedido/CampoMesa.tsx';
import { SelectorTactil } from '../../../components/SelectorTactil.tsx';
import { listaAvisadores } from '../../../utils/pedido/avisadores.ts';
import { repartidorDisponible } from '../../../utils/pedido/repartidores.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarImpedimento } from '../../../utils/sesion/usarImpedimento.ts';
import { estaTerminado } from '../accionesDePedido.ts';
import estilos from './CamposDePedido.module.css';
import type { PropsDeBloque } from './usarCambios.ts';

export interface PropsDeReparto {
  /**
   * May be missing while onAsignar is present; the driver field then works with an empty list.
   */
  repartidores?: readonly Repartidor[];
  /** Without it the dialog has no driver field. */
  onAsignar?(id: number, repartidor: number | null): Promise<void>;
}

interface PropsDeCampos extends PropsDeBloque, PropsDeReparto {
  /** Null where the order has no pager field. */
  avisadores: Avisadores | null;
}

/** Where the order goes and who brings it: each field saves as it is chosen. */
export function CamposDePedido({ avisadores, ...props }: PropsDeCampos) {
  const { pedido, cambios } = props;
  // Asked for the table's route, but it disables the fieldset that also holds the pager and the
  // allergies. The driver selector sits outside it.
  const impedido = usarImpedimento('PATCH', `/api/pedidos/${pedido.id}/mesa`);

  function cambiarMesa(codigo: string) {
    const mesa = normalizarMesa(codigo);
    // Both sides are normalised before comparing, so the same table written another way sends no
    // request.
    if (mesa === normalizarMesa(pedido.mesa_numero)) return;
    void cambios.cambiar(() => clienteApi.cambiarMesaPedido(pedido.id, mesa));
  }

  return (
    <div className={estilos.campos}>
      <fieldset disabled={Boolean(impedido)}>
        {pedido.tipo === 'mesa' ? (
          <Dato rotulo="Mesa">
            <CampoMesa
              valor={pedido.mesa_numero}
              ignorarPedidoId={pedido.id}
              placeholder="Sin mesa"
              disabled={cambios.ocupado}
              onChange={cambiarMesa}
            />
          </Dato>
        ) : (
          <Dato rotulo="Tipo">
            <p>{pedido.tipo === 'recogida' ? 'Recogida' : 'Delivery'}</p>
          </Dato>
        )}
        {avisadores && <SelectorAvisador {...props} avisadores={avisadores} />}
        {pedido.camarero_nombre && (
          <Dato rotulo="Camarero">
            <p>{pedido.camarero_nombre}</p>
          </Dato>
        )}
        {!estaTerminado(pedido) && <Alergias {...props} />}
      </fieldset>
      {pedido.tipo === 'delivery' && <SelectorRepartidor {...props} />}
    </div>
  );
}

const Dato = ({ rotulo, children }: { rotulo: string; children: ReactNode }) => (
  <div className={estilos.dato}>
    <h3>{rotulo}</h3>
    {children}
  </div>
);

function SelectorAvisador({ pedido, cambios, avisadores }: PropsDeBloque & { avisadores: Avisadores }) {
  // The order may hold a pager above the current count: with 10 pagers and number 12 on the order,
  // the list is asked for 12, so that its own number can still be among the options.
  const cantidad = Math.max(avisadores.cantidad, pedido.avisador ?? 0);
  // Numbers in use stay in the list, disabled and with the order that has them, so staff can see
  // where a pager is.
  const numeros = listaAvisadores({ ...avisadores, cantidad }, pedido.id).map(({ numero, ocupado }) => ({
    value: numero,
    label: ocupado ? `${numero} (en uso, pedido #${numeroDePedido(ocupado)})` : String(numero),
    disabled: ocupado !== undefined,
  }));
  return (
    <Dato rotulo="Avisador">
      <SelectorTactil<number | null>
        ariaLabel="Avisador"
        value={pedido.avisador}
        opciones={[{ value: null, label: 'Sin avisador' }, ...numeros]}
        disabled={cambios.ocupado}
        onChange={(numero) => cambios.cambiar(() => clienteApi.cambiarAvisadorPedido(pedido.id, numero))}
      />
    </Dato>
  );
}

function Alergias({ pedido, cambios }: PropsDeBloque) {
  /** The list on its way to the server: a second allergen tapped meanwhile must build on it. */
  const [enCamino, ponerEnCamino] = useState<string[] | null>(null);
  // What is on its way hides the stored list, so the field shows a tap at once and the next tap
  // starts from it.
  const vistas = enCamino ?? pedido.alergias;

  async function guardar(alergias: string[]) {
    ponerEnCamino(alergias);
    // The list that was on screen goes along with the new one, so the request says what the change
    // was based on.
    await cambios.cambiar(() => clienteApi.actualizarAlergiasPedido(pedido.id, alergias, vistas));
    // Compared by identity: if a second allergen was tapped while the first was being saved, the
    // end of the first must not wipe the newer list. Once the latest one ends, the stored list
    // shows again.
    ponerEnCamino((ultima) => (ultima === alergias ? null : ultima));
  }

  return (
    <Dato rotulo="Alergias">
      <CampoAlergias enBarra valor={vistas} onChange={guardar} />
    </Dato>
  );
}

function SelectorRepartidor({
  pedido,
  cambios,
  repartidores = [],
  onAsignar,
}: PropsDeBloque & PropsDeReparto) {
  // Undefined without a driver, and also when the assigned one is not in the list received.
  const actual = repartidores.find(({ id }) => id === pedido.repartidor_id);
  const impedido = usarImpedimento('POST', '/api/repartidores/asignar');
  const enCasa = ESTADOS_PRE_SALIDA.includes(pedido.estado);
  // Comes after the permission hook, which has to run on each render whether or not there is a
  // field to show.
  if (!onAsignar) return null;
  if (!enCasa || impedido) {
    // The driver's name wins. Without one, the reason for not being able to assign shows only
    // while the order has not left; an order already out with no known driver shows nothing.
    const texto = actual?.nombre ?? (enCasa && impedido);
    return (
      texto && (
        <Dato rotulo="Repartidor">
          <p>
            <Bike aria-hidden />
            {texto}
          </p>
        </Dato>
      )
    );
  }
  // A driver who is no longer available but has this order is put first, or the current value
  // would have no option to match. One who is available comes in with the rest, so nobody appears
  // twice.
  const elegibles = [
    ...(actual && !repartidorDisponible(actual) ? [actual] : []),
    ...repartidores.filter(repartidorDisponible),
  ];
  // With nobody to choose, the selector is disabled and its empty option says why.
  return (
    <Dato rotulo="Repartidor">
      <SelectorTactil<number | null>
        ariaLabel="Repartidor"
        value={pedido.repartidor_id}
        opciones={[
          { value: null, label: elegibles.length ? 'Sin repartidor' : 'Sin repartidores en turno' },
          ...elegibles.map(({ id, nombre }) => ({ value: id, label: nombre })),
        ]}
        disabled={cambios.ocupado || elegibles.length === 0}
        onChange={(id) => cambios.ejecutar(() => onAsignar(pedido.id, id))}
      />
    </Dato>
  );
}
