/*
 * Shows the recorded changes of one invoice in a dialog. The entries are asked for by the
 * invoice's id, and the body shows a failure, a loading notice or the list according to what that
 * request has given so far. textoHistorial turns each entry into a title and its detail lines, and
 * the reason and the details are drawn only where an entry has them.
 */
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import { textoHistorial } from '../../utils/facturas/historial.ts';
import { fechaHoraFactura } from '../../utils/facturas/textos.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { Modal } from '../Modal.tsx';
import { Vacio } from '../Vacio.tsx';
import { Puntos } from './ConfirmacionFactura.tsx';
import estilos from './ModalHistorialFactura.module.css';

export function ModalHistorialFactura({ factura, alCerrar }: { factura: FacturaCompleta; alCerrar(): void }) {
  // An empty history and one that has not arrived are told apart by datos: without data the length
  // check below compares undefined with 0, so the sentence about no changes stays out until a list
  // of length 0 has really come.
  const { datos, error, cargando } = usarDatos((api) => api.getFacturaHistorial(factura.id));
  return (
    <Modal
      titulo={`Historial de ${factura.numero_texto}`}
      etiqueta="Historial de cambios"
      arriba
      alCerrar={alCerrar}
      pie={
        <Boton tecla onClick={alCerrar}>
          Cerrar
        </Boton>
      }
    >
      {error && <Banda tipo="mal">{error}</Banda>}
      {cargando && <Vacio cargando>Cargando…</Vacio>}
      {datos?.length === 0 && <Vacio>Todavía no hay cambios registrados.</Vacio>}
      <ol>
        {datos?.map((entrada) => {
          const { titulo, detalles } = textoHistorial(entrada);
          return (
            <li key={entrada.id} className={estilos.entrada}>
              <b>{titulo}</b>
              <small>
                {fechaHoraFactura(entrada.created_at)} ·{' '}
                {entrada.usuario_nombre || 'Sin usuario identificado'}
              </small>
              {entrada.motivo && <span>Motivo: {entrada.motivo}</span>}
              {detalles.length > 0 && <Puntos lineas={detalles} />}
            </li>
          );
        })}
      </ol>
    </Modal>
  );
}
