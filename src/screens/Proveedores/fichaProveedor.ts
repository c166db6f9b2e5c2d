// A supplier's sheet as it is typed, searched and judged.
import { centimosDeTexto, eurosSinSimbolo } from '../../../comun/dinero.ts';
import { clave } from '../../../comun/nombres.ts';
import { numeroDeTexto } from '../../../comun/numeros.ts';
import {
  FORMAS_PAGO_PROVEEDOR,
  type NuevoProveedor,
  type Proveedor,
} from '../../../comun/tipos/proveedor.ts';

export const CATEGORIAS_PROVEEDOR: readonly string[] = [
  'Frutas y verduras',
  'Carnes y embutidos',
  'Pescados y mariscos',
  'Panadería y masas',
  'Lácteos, quesos y huevos',
  'Congelados',
  'Alimentación general',
  'Bebidas',
  'Café e infusiones',
  'Envases y desechables',
  'Limpieza e higiene',
  'Suministros (luz, agua, gas, internet)',
  'Mantenimiento y reparaciones',
  'Servicios (gestoría, alquiler, seguros)',
  'Otros',
];

/**
 * Each field is held as text while it is typed. The keys follow NuevoProveedor, so a field added
 * there does not compile until FORMULARIO_VACIO has it too.
 */
export type FormularioProveedor = Record<keyof NuevoProveedor, string>;

/**
 * Its keys also decide which fields are copied from a stored supplier.
 */
const FORMULARIO_VACIO: FormularioProveedor = {
  nombre: '',
  razon_social: '',
  nif: '',
  direccion: '',
  codigo_postal: '',
  poblacion: '',
  provincia: '',
  pais: 'España',
  persona_contacto: '',
  telefono: '',
  movil: '',
  email: '',
  web: '',
  categoria: '',
  productos: '',
  registro_sanitario: '',
  dias_pedido: '',
  dias_reparto: '',
  pedido_minimo: '',
  forma_pago: '',
  plazo_pago_dias: '',
  iban: '',
  titular_cuenta: '',
  notas: '',
};

export function formularioProveedor(proveedor: Proveedor | null): FormularioProveedor {
  // A copy, because the loop below writes into it and the constant is shared by all forms.
  const formulario = { ...FORMULARIO_VACIO };
  if (!proveedor) return formulario;
  // Null becomes an empty text, even for pais: the default country applies to new suppliers only.
  for (const campo of Object.keys(formulario) as (keyof FormularioProveedor)[])
    formulario[campo] = String(proveedor[campo] ?? '');
  // Replaces what the loop wrote: 6050 cents would stand there as '6050' and be read back as euros
  // on saving.
  if (proveedor.pedido_minimo !== null) formulario.pedido_minimo = eurosSinSimbolo(proveedor.pedido_minimo);
  return formulario;
}

/** Throws what to tell the user when a number cannot be read. */
export const proveedorDeFormulario = (formulario: FormularioProveedor): NuevoProveedor => ({
  ...formulario,
  pedido_minimo: leerPedidoMinimo(formulario.pedido_minimo),
  plazo_pago_dias: leerPlazo(formulario.plazo_pago_dias),
});

/**
 * Blank means no minimum and gives null. Zero is a valid amount, hence the comparison with null
 * rather than a test for falsy.
 */
function leerPedidoMinimo(texto: string): number | null {
  if (!texto.trim()) return null;
  const importe = centimosDeTexto(texto, { min: 0 });
  if (importe === null) throw new Error('El pedido mínimo debe ser un importe, por ejemplo 60 o 60,50');
  return importe;
}

/** What is no number would travel as null, and empty the stored term without a word. */
function leerPlazo(texto: string): number | null {
  if (!texto.trim()) return null;
  const dias = numeroDeTexto(texto);
  if (dias === null) throw new Error('El plazo de pago debe ser un número de días');
  return dias;
}

/**
 * A value outside the list is shown as it is stored.
 */
export const nombreFormaPagoProveedor = (forma: string): string =>
  FORMAS_PAGO_PROVEEDOR.find(({ value }) => value === forma)?.label ?? forma;

/**
 * The address counts as complete only with street, postcode and province together, while one of
 * phone, mobile or email is enough as contact. A supplier lacking only its postcode gives
 * ['dirección completa'].
 */
export const datosQueFaltanProveedor = (proveedor: Proveedor): string[] =>
  Object.entries({
    'NIF / CIF': proveedor.nif,
    'razón social': proveedor.razon_social,
    'dirección completa': proveedor.direccion && proveedor.codigo_postal && proveedor.provincia,
    'un contacto': proveedor.telefono || proveedor.movil || proveedor.email,
  }).flatMap(([dato, valor]) => (valor ? [] : [dato]));

const BUSCADOS = [
  'nombre',
  'razon_social',
  'nif',
  'categoria',
  'productos',
  'persona_contacto',
  'telefono',
  'movil',
] as const;

/**
 * Both sides go through clave, so they are compared in the same form. Each field is tried alone: a
 * text that spans name and NIF finds nothing.
 */
export function buscarProveedores(proveedores: readonly Proveedor[], texto: string): Proveedor[] {
  const buscado = clave(texto);
  return proveedores.filter((proveedor) =>
    BUSCADOS.some((campo) => clave(proveedor[campo]).includes(buscado)),
  );
}
