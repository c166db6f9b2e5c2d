/*
 * Draws four summary boxes above the invoice list: billed today, billed this month, and the
 * cancelled and modified invoices of the chosen period. It only formats the summary it is given.
 */
import { fechaES } from '../../../comun/dias.ts';
import { formatoEurosAgrupado as euros } from '../../../comun/dinero.ts';
import { cuantasFacturas } from '../../../comun/textosFactura.ts';
import type { ResumenDeFacturas } from '../../../comun/tipos/listasFacturas.ts';
import { clases } from '../../utils/clases.ts';
import estilos from './FacturasScreen.module.css';

/**
 * Until the summary arrives the three parts are undefined: counts show 0 and the detail lines stay
 * empty, so the boxes are already in place.
 */
export function CajasDeResumen({ resumen }: { resumen?: ResumenDeFacturas }) {
  const { hoy, mes, periodo } = resumen ?? {};
  // The titles also serve as React keys, so they must differ from one another.
  const cajas = [
    { titulo: 'Facturado hoy', cifra: euros(hoy?.total), detalle: hoy && cuantasFacturas(hoy.n) },
    { titulo: 'Facturado este mes', cifra: euros(mes?.total), detalle: mes && cuantasFacturas(mes.n) },
    {
      titulo: 'Anuladas del periodo',
      clase: estilos.anuladas,
      cifra: periodo?.anuladas.n ?? 0,
      detalle:
        periodo &&
        `${euros(periodo.anuladas.total)} · ${fechaES(periodo.desde)} al ${fechaES(periodo.hasta)}`,
    },
    {
      titulo: 'Modificadas del periodo',
      clase: estilos.modificadas,
      cifra: periodo?.modificadas ?? 0,
      detalle: periodo && `Facturado en el periodo: ${euros(periodo.facturado.total)}`,
    },
  ];
  // Each div groups one term with its figure and its detail, which HTML allows inside a dl.
  return (
    <dl className={estilos.cajas}>
      {cajas.map(({ titulo, clase, cifra, detalle }) => (
        <div key={titulo} className={clases(estilos.caja, clase)}>
          <dt>{titulo}</dt>
          <dd className={estilos.cifra}>{cifra}</dd>
          <dd>{detalle}</dd>
        </div>
      ))}
    </dl>
  );
}
