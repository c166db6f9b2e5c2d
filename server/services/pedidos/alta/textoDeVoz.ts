// Voice agents should send plain texts, but send objects and lists with names of their own. What cannot be read
// is an empty text or no dish; only a text that is too long for any order fails.
import { clave } from '../../../../comun/nombres.ts';
import { partesDeNota } from '../../../../comun/notas.ts';
import { exigirLargo } from '../../../utils/entradas.ts';
import { esRegistro } from '../../../utils/json.ts';

const CLAVES_PRODUCTO = [
  'producto',
  'nombre',
  'plato',
  'item',
  'articulo',
  'producto_nombre',
  'texto',
  'descripcion',
];
const CLAVES_CANTIDAD = ['cantidad', 'unidades', 'qty'];
const CLAVES_MODIFICACION = ['modificacion', 'modificaciones', 'nota', 'notas', 'extra', 'observaciones'];
const CLAVES_PRECIO = ['precio_unitario', 'precio', 'precio_ud', 'precio_unidad'];
const CLAVES_TEXTO = ['texto', 'pedido', 'descripcion', 'detalle', 'resumen', 'valor'];
const PROFUNDIDAD_MAXIMA = 3;

interface CamposDeLinea {
  producto: string;
  cantidad: number;
  modificacion: string;
  /** Cents. */
  precioUnitario: number | null;
}

export interface Plato {
  texto: string;
  cantidad: number;
  precioUnitario?: number | null;
}

type Objeto = Record<string, unknown>;

export function dividirEnPlatos(valor: unknown, profundidad = 0): Plato[] {
  if (valor === undefined || valor === null || profundidad > PROFUNDIDAD_MAXIMA) return [];
  if (Array.isArray(valor)) return valor.flatMap((uno: unknown) => dividirEnPlatos(uno, profundidad + 1));
  const campos = esRegistro(valor) ? camposDeLinea(valor, profundidad) : null;
  if (campos) {
    return [
      { texto: textoDePlato(campos), cantidad: campos.cantidad, precioUnitario: campos.precioUnitario },
    ];
  }
  // What an object holds may be dishes with their quantities, which its text would lose.
  const dentro = esRegistro(valor) ? contenidoDe(valor) : [];
  if (dentro.some((uno) => typeof uno === 'object')) return dividirEnPlatos(dentro, profundidad);
  return dividirRespetandoParentesis(extraerTexto(valor, profundidad), COMA).map((texto) => ({
    texto,
    cantidad: 1,
  }));
}

/** What an object that is no dish says; its numbers say nothing. */
function contenidoDe(objeto: Objeto): unknown[] {
  const clave = claveDeTexto(objeto);
  const valores = clave ? [objeto[clave]] : Object.values(objeto);
  return valores.filter((uno) => (typeof uno === 'string' ? uno.trim() : uno && typeof uno === 'object'));
}

const claveDeTexto = (objeto: Objeto): string | undefined =>
  CLAVES_TEXTO.find((clave) => objeto[clave] !== undefined && objeto[clave] !== null);

export function extraerTexto(valor: unknown, profundidad = 0): string {
  if (valor === undefined || valor === null) return '';
  if (typeof valor === 'string') return exigirLargo(valor, 'el texto').trim();
  if (typeof valor !== 'object') return String(valor);
  if (profundidad > PROFUNDIDAD_MAXIMA) return '';
  const unir = (valores: unknown[]): string =>
    valores
      .map((uno) => extraerTexto(uno, profundidad + 1))
      .filter(Boolean)
      .join(', ');
  if (Array.isArray(valor)) return unir(valor);
  const objeto = valor as Objeto;
  const campos = camposDeLinea(objeto, profundidad);
  if (campos) return textoDePlato(campos);
  const clave = claveDeTexto(objeto);
  if (clave) return extraerTexto(objeto[clave], profundidad + 1);
  const textos = Object.values(objeto).filter((uno) => typeof uno === 'string' && uno.trim());
  return textos.length ? textos.join(', ') : unir(Object.values(objeto));
}

/** An address in pieces keeps every text and number, in order: «Calle Mayor, 12, 3, B». */
export function textoDeDireccion(valor: unknown, profundidad = 0): string {
  if (typeof valor !== 'object' || valor === null) return extraerTexto(valor);
  if (profundidad > PROFUNDIDAD_MAXIMA) return '';
  return Object.values(valor)
    .filter((pieza) => typeof pieza !== 'boolean')
    .map((pieza) => textoDeDireccion(pieza, profundidad + 1))
    .filter(Boolean)
    .join(', ');
}

/** Null for an object that does not look like a dish. */
export function camposDeLinea(objeto: Objeto, profundidad = 0): CamposDeLinea | null {
  const producto = CLAVES_PRODUCTO.map((clave) => objeto[clave]).find(
    (valor): valor is string => typeof valor === 'string' && valor.trim() !== '',
  );
  if (!producto) return null;
  const modificaciones = CLAVES_MODIFICACION.map((clave) => objeto[clave])
    .filter(Boolean)
    .map((valor) => extraerTexto(valor, profundidad + 1));
  const precio = primerNumero(objeto, CLAVES_PRECIO);
  return {
    producto: extraerTexto(producto),
    cantidad: primerNumero(objeto, CLAVES_CANTIDAD) || 1,
    modificacion: juntarNotas(modificaciones),
    precioUnitario: precio === null ? null : Math.round(precio * 100),
  };
}

/** What several notes say is said once, or an extra would be charged for each; «jamón, jamón» in one stays double. */
export function juntarNotas(notas: readonly string[]): string {
  const juntas: string[] = [];
  for (const nota of notas) {
    const yaDichas = juntas.map(clave);
    for (const parte of partesDeNota(nota)) {
      const lugar = yaDichas.indexOf(clave(parte));
      if (lugar < 0) juntas.push(parte);
      else yaDichas.splice(lugar, 1);
    }
  }
  return juntas.join(', ');
}

/** Any comma but that of «1,5 L». */
const COMA = /(?<!\d),|,(?!\d)/;

/** Parts between the separators that stand outside brackets. The separator captures nothing. */
export function dividirRespetandoParentesis(texto: string, separador: RegExp): string[] {
  const trozos = texto.split(new RegExp(`([()]|${separador.source})`, separador.flags));
  const partes = [''];
  let nivel = 0;
  for (const [i, trozo] of trozos.entries()) {
    const separa = i % 2 === 1 && trozo !== '(' && trozo !== ')';
    if (separa && nivel === 0) {
      partes.push('');
      continue;
    }
    if (trozo === '(') nivel++;
    if (trozo === ')') nivel = Math.max(0, nivel - 1);
    partes[partes.length - 1] += trozo;
  }
  return partes.map((parte) => parte.trim()).filter(Boolean);
}

const textoDePlato = ({ producto, modificacion }: CamposDeLinea): string =>
  [producto, ...modificacion.split(COMA).flatMap((parte) => (parte.trim() ? `(${parte.trim()})` : []))].join(
    ' ',
  );

function primerNumero(objeto: Objeto, claves: string[]): number | null {
  for (const clave of claves) {
    const valor = objeto[clave];
    if (valor !== undefined && valor !== null && Number.isFinite(Number(valor))) return Number(valor);
  }
  return null;
}
