import { Modal } from '../Modal.tsx';
import estilos from './ModalConsumoPersonal.module.css';

interface PropsDeModal {
  /** Name of the line's product. */
  producto?: string;
  /** The order already has the staff discount. */
  conDescuento: boolean;
  ocupado?: boolean;
  /** Why the user may not give the line away. */
  sinCoste0?: string | undefined;
  onCoste0(): void;
  onDescuento(activo: boolean): void;
  onCancelar(): void;
}

/** What staff consumption means for a line: free, or the whole order cheaper. The caller asks for the PIN. */
export function ModalConsumoPersonal(props: PropsDeModal) {
  const { producto, conDescuento, sinCoste0, ocupado = false } = props;
  return (
    <Modal titulo="Consumo personal" conCerrar conCancelar alCerrar={props.onCancelar}>
      <div className={estilos.opciones}>
        <button
          type="button"
          className={estilos.opcion}
          disabled={ocupado || Boolean(sinCoste0)}
          onClick={props.onCoste0}
        >
          <b>Coste 0</b>
          <span>
            {producto ? `«${producto}» no se cobra.` : 'No se cobra.'}{' '}
            {sinCoste0 ?? 'Pide el PIN de supervisor'}.
          </span>
        </button>
        <button
          type="button"
          className={estilos.opcion}
          disabled={ocupado}
          onClick={() => props.onDescuento(!conDescuento)}
        >
          <b>{conDescuento ? 'Quitar el 40 %' : 'Reducir 40 %'}</b>
          <span>
            {conDescuento ? 'El pedido vuelve a su precio.' : 'Todo el pedido baja un 40 %. Sin PIN.'}
          </span>
        </button>
      </div>
    </Modal>
  );
}
