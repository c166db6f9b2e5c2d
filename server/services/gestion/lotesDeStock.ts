// The bodies in which the management web sends levels and delivery notes.
import { esRegistro, type Registro } from '../../utils/json.ts';
import { MAX_STOCK } from '../stock/articulos.ts';
import type { Entrada, Nivel } from '../stock/intercambio.ts';
import { esNumeroHasta, esTexto, esTextoOpcional, exigir, exigirCabida } from './formato.ts';

const MAX_NIVELES = 5000;
const MAX_ENTRADAS = 500;
const MAX_ID = 64;

/**
 * The first bad level throws a 400, so the caller gets the full list or nothing.
 */
export function leerNiveles(cuerpo: Registro): { niveles: Nivel[]; completo: boolean } {
  const elementos = listaDe(cuerpo, 'niveles', MAX_NIVELES);
  const { completo = false, calculado_at: delLote } = cuerpo;
  exigir(typeof completo === 'boolean', 'completo debe ser verdadero o falso.');
  // At batch level only an absent date is accepted, and a null is refused. Inside a level, null
  // counts as absent and falls back to the batch's date.
  exigir(delLote === undefined || esInstante(delLote), 'calculado_at debe ser una fecha ISO.');
  const niveles = elementos.map((nivel): Nivel => {
    const { articulo, cantidad, unidad } = nivel;
    // The level's own instant wins over the batch's. An empty text is not replaced, because `??`
    // reacts just to null and undefined, so it fails the check below.
    const calculado_at = nivel.calculado_at ?? delLote;
    // Null becomes undefined, while a minimum of 0 stays 0 and is kept as a real value.
    const minimo = nivel.minimo ?? undefined;
    // Negative levels down to -MAX_STOCK pass. NaN fails, since no comparison with it is true.
    exigir(
      esTexto(articulo) && esNumeroHasta(cantidad, MAX_STOCK),
      'Cada nivel necesita articulo (texto) y cantidad (número).',
    );
    exigir(
      esInstante(calculado_at),
      'Cada nivel necesita calculado_at (fecha ISO), propio o el de la llamada.',
    );
    exigir(esTextoOpcional(unidad), 'unidad debe ser un texto.');
    exigir(minimo === undefined || esNumeroHasta(minimo, MAX_STOCK), 'minimo debe ser un número.');
    return { articulo, cantidad, unidad, calculado_at, minimo };
  });
  return { niveles, completo };
}

export const leerEntradas = (cuerpo: Registro): Entrada[] =>
  listaDe(cuerpo, 'entradas', MAX_ENTRADAS).map(({ id, articulo, cantidad, fecha_hora, unidad, motivo }) => {
    // The length is measured with the outer spaces still on, and the id is trimmed when returned.
    // Two ids that differ just in those spaces therefore come out equal, and one made of spaces
    // alone is refused.
    exigir(
      esTexto(id) && id.trim() && id.length <= MAX_ID,
      `Cada entrada necesita un id de texto (hasta ${MAX_ID} caracteres).`,
    );
    exigir(esTexto(articulo), 'Cada entrada necesita articulo (texto).');
    // The sign carries the meaning: 3 adds and -3 cancels, so 0 would say nothing.
    exigir(
      esNumeroHasta(cantidad, MAX_STOCK) && cantidad !== 0,
      'cantidad debe ser un número distinto de 0 (negativo = anulación).',
    );
    exigir(esInstante(fecha_hora), 'Cada entrada necesita fecha_hora (fecha ISO).');
    exigir(esTextoOpcional(unidad), 'unidad debe ser un texto.');
    exigir(esTextoOpcional(motivo), 'motivo debe ser un texto.');
    return { id: id.trim(), articulo, cantidad, fecha_hora, unidad, motivo };
  });

/** An element that is no object reads as one without fields. */
function listaDe(cuerpo: Registro, campo: string, maximo: number): Registro[] {
  const elementos = cuerpo[campo];
  exigir(Array.isArray(elementos), `El cuerpo debe ser { ${campo}: [...] }.`);
  exigirCabida(campo, elementos, maximo);
  // The empty object lets the callers destructure a null or a number without a TypeError, and
  // their own checks then refuse it with a message about the missing field.
  return elementos.map((elemento) => (esRegistro(elemento) ? elemento : {}));
}

/**
 * The text is passed on as it came, so whoever compares instants has to parse it again.
 */
const esInstante = (valor: unknown): valor is string => esTexto(valor) && !Number.isNaN(Date.parse(valor));
