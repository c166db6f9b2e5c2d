// An invoice in force changes in place while its day is open; afterwards another one replaces it as a whole.
import { totalesDe } from '../../../comun/calculoFactura.ts';
import type { FacturaCompleta, FacturaEditada, FilaFactura } from '../../../comun/tipos/factura.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { esDia, hoyYMD } from '../../utils/fechas.ts';
import { leerAjustes } from './ajustes.ts';
import { registrar } from './auditoria.ts';
import { errorDatos } from './calculo.ts';
import {
  type CambiosRecibidos,
  type ContenidoDeFactura,
  cambiosNormalizados,
  conSuFicha,
  difiere,
} from './contenido.ts';
import { exigirFactura, foto, guardarLineas, sustituir } from './registroFacturas.ts';
import { limpiar } from './textos.ts';

export function editar(
  db: Base,
  facturaId: number,
  cambios: CambiosRecibidos,
  { motivo }: { motivo?: unknown } = {},
): FacturaEditada {
  const factura = exigirEnVigor(db, facturaId);
  const contenido = cambiosNormalizados(db, factura, cambios);
  const fecha = cambios.fecha ? String(cambios.fecha) : factura.fecha;
  if (fecha === factura.fecha && !difiere(db, factura, contenido)) throw errorDatos('No has cambiado nada');
  if (factura.edicion === 'directo') {
    if (fecha !== factura.fecha) validarFecha(db, factura, fecha);
    return editarEnSitio(db, factura, { ...contenido, fecha }, motivo);
  }
  if (!limpiar(motivo, 300)) {
    throw errorDatos('Indica el motivo del cambio: esta factura es de un día ya cerrado y queda registrado');
  }
  return rectificar(db, factura, contenido, motivo);
}

function exigirEnVigor(db: Base, facturaId: number): FacturaCompleta {
  const factura = exigirFactura(db, facturaId);
  if (factura.estado === 'anulada') throw fallo('La factura está anulada: usa «Volver a emitir»', 409);
  if (factura.estado === 'modificada') {
    const sustituta = factura.reemplazada_por_numero;
    throw fallo(`Esta factura ya fue sustituida${sustituta ? ` por la ${sustituta}` : ''}: edita esa`, 409);
  }
  return factura;
}

/** Dates follow the numbers of a series, whatever became of the neighbours. */
function validarFecha(db: Base, { serie, anio, numero }: FilaFactura, fecha: string): void {
  if (!esDia(fecha)) throw errorDatos('La fecha no es válida');
  if (fecha > hoyYMD()) throw errorDatos('La fecha no puede ser futura');
  if (Number(fecha.slice(0, 4)) !== anio) {
    throw errorDatos('La fecha tiene que ser del mismo año que el número de la factura');
  }
  const anterior = db.sql.get<{ fecha: string }>`SELECT fecha FROM fact_facturas
    WHERE serie = ${serie} AND anio = ${anio} AND numero < ${numero} ORDER BY numero DESC LIMIT 1`;
  const siguiente = db.sql.get<{ fecha: string }>`SELECT fecha FROM fact_facturas
    WHERE serie = ${serie} AND anio = ${anio} AND numero > ${numero} ORDER BY numero LIMIT 1`;
  if ((anterior && fecha < anterior.fecha) || (siguiente && fecha > siguiente.fecha)) {
    throw errorDatos(
      'Esa fecha no cuadra con el orden de los números: tiene que estar entre la de la factura anterior y la de la siguiente',
    );
  }
}

function editarEnSitio(
  db: Base,
  factura: FilaFactura,
  { lineas, forma_pago, nota, fecha, ...contenido }: ContenidoDeFactura & { fecha: string },
  motivo: unknown,
): FacturaEditada {
  const { id } = factura;
  return transaccion(db, () => {
    const antes = foto(db, id);
    const { base, iva, total, desglose } = totalesDe(lineas);
    guardarLineas(db, id, lineas);
    const cliente = conSuFicha(db, contenido.cliente, factura);
    db.sql.run`UPDATE fact_facturas SET base = ${base}, iva = ${iva}, total = ${total},
        desglose_json = ${JSON.stringify(desglose)}, forma_pago = ${forma_pago}, cliente_id = ${cliente.cliente_id},
        cliente_nif = ${cliente.nif}, cliente_nombre = ${cliente.nombre}, cliente_direccion = ${cliente.direccion},
        cliente_cp = ${cliente.cp}, cliente_localidad = ${cliente.localidad},
        cliente_provincia = ${cliente.provincia}, cliente_email = ${cliente.email}, nota = ${nota},
        fecha = ${fecha}, editada_veces = editada_veces + 1, updated_at = datetime('now')
      WHERE id = ${id}`;
    registrar(db, 'editar', factura, { motivo, antes, despues: foto(db, id) });
    return { ...exigirFactura(db, id), rectificativa: false };
  });
}

/** The new invoice carries every line and the whole amounts, not the differences. */
function rectificar(
  db: Base,
  factura: FilaFactura,
  contenido: ContenidoDeFactura,
  motivo: unknown,
): FacturaEditada {
  return transaccion(db, () => {
    const nueva = sustituir(db, 'rectificar', factura, {
      ...contenido,
      serie: leerAjustes(db).serieRectificativa,
      tipo: 'rectificativa',
      cliente: conSuFicha(db, contenido.cliente, factura),
      importe_rectificado: totalesDe(contenido.lineas).total - factura.total,
      motivo,
      origen: factura.origen,
    });
    return { ...nueva, rectificativa: true, original_id: factura.id };
  });
}
