/*
 * Lays out one invoice as a list of label and value pairs and drops the pairs whose value is
 * empty. Each value is worked out in place and passed as children to the small row component at
 * the end, which decides whether the pair appears. Nothing is kept in state. The one way out is
 * the button with the number of the replacing invoice, which hands that invoice's id to `alIrA`.
 */
import type { ReactNode } from 'react';
import { fechaES } from '../../../comun/dias.ts';
import { formatoEurosAgrupado as euros } from '../../../comun/dinero.ts';
import { lineasDeDireccion } from '../../../comun/direccionFactura.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import { fechaHoraFactura, nombreFormaPago, textoDiferencia } from '../../utils/facturas/textos.ts';
import { Boton } from '../Boton.tsx';
import estilos from './ModalFactura.module.css';

export function DatosDeFactura({ factura, alIrA }: { factura: FacturaCompleta; alIrA(id: number): void }) {
  // The order row shows the number, or else the id after a `#`, or else a dash, so it is never
  // dropped. `total_original` is compared with null and not tested for truth, so an original total
  // of 0 is still shown.
  const {
    pedido_numero,
    pedido_id,
    rectifica_numero,
    reemplazada_por_id: sustituta,
    total_original,
  } = factura;
  // With no address lines the length test yields `false`, which drops the row. The empty array
  // that `map` would give is truthy and would leave a label with nothing beside it.
  const direccion = lineasDeDireccion(factura);
  return (
    <dl className={estilos.datos}>
      <Dato rotulo="Fecha">{fechaES(factura.fecha)}</Dato>
      <Dato rotulo="Cliente">
        {factura.cliente_nombre ? (
          conPuntos(factura.cliente_nombre, factura.cliente_nif)
        ) : (
          <span className={estilos.apagado}>Sin datos de cliente</span>
        )}
      </Dato>
      <Dato rotulo="Dirección">
        {direccion.length > 0 && direccion.map((linea) => <p key={linea}>{linea}</p>)}
      </Dato>
      <Dato rotulo="Pedido">{pedido_numero ? `Nº ${pedido_numero}` : pedido_id ? `#${pedido_id}` : '—'}</Dato>
      <Dato rotulo="Pago">{nombreFormaPago(factura.forma_pago)}</Dato>
      <Dato rotulo="Base">{euros(factura.base)}</Dato>
      <Dato rotulo="IVA">{euros(factura.iva)}</Dato>
      <Dato rotulo="Total">
        <b>{euros(factura.total)}</b>
        {total_original !== null && <span className={estilos.apagado}> (era {euros(total_original)})</span>}
      </Dato>
      <Dato rotulo={factura.tipo === 'completa' ? 'Sustituye a' : 'Corrige a'}>
        {rectifica_numero && rectifica_numero + textoDiferencia(factura.importe_rectificado)}
      </Dato>
      <Dato rotulo="Sustituida por">
        {sustituta && <Boton onClick={() => alIrA(sustituta)}>{factura.reemplazada_por_numero}</Boton>}
      </Dato>
      <Dato rotulo="Motivo">{factura.motivo}</Dato>
      <Dato rotulo="Nota">{factura.nota}</Dato>
      <Dato rotulo="Emitida">{conPuntos(fechaHoraFactura(factura.emitida_at), factura.usuario_nombre)}</Dato>
    </dl>
  );
}

/** Without a value it is left out. */
const Dato = ({ rotulo, children }: { rotulo: string; children: ReactNode }) =>
  children ? (
    <>
      <dt>{rotulo}</dt>
      <dd>{children}</dd>
    </>
  ) : null;
