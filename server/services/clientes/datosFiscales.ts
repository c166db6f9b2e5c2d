/*
 * Merges the tax fields of a request with the customer's present ones and checks the outcome,
 * storing nothing itself. The merge comes first, so the demand for complete data also sees values
 * that were already there.
 */
import { validarNifLibre } from '../../../comun/nif.ts';
import type { Cliente } from '../../../comun/tipos/cliente.ts';
import { fallo } from '../../utils/fallo.ts';
import { limpiarOpcional } from '../facturacion/textos.ts';

type CamposFiscales = Pick<
  Cliente,
  'nif' | 'razon_social' | 'direccion_fiscal' | 'email' | 'siempre_factura_completa'
>;

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/;

/** What the customer's tax data become; a field that the request does not mention stays as it is. */
export function datosFiscales(cuerpo: Record<string, unknown>, actual: Partial<Cliente>): CamposFiscales {
  // The key's presence decides, not its value: an explicit null does not fall back to the present
  // text.
  const texto = (campo: 'razon_social' | 'direccion_fiscal' | 'email', maximo: number): string | null =>
    campo in cuerpo ? limpiarOpcional(cuerpo[campo], maximo) : (actual[campo] ?? null);

  const datos: CamposFiscales = {
    nif: 'nif' in cuerpo ? leerNif(cuerpo.nif) : (actual.nif ?? null),
    razon_social: texto('razon_social', 120),
    direccion_fiscal: texto('direccion_fiscal', 250),
    email: texto('email', 120),
    siempre_factura_completa: (
      'siempre_factura_completa' in cuerpo
        ? cuerpo.siempre_factura_completa
        : actual.siempre_factura_completa
    )
      ? 1
      : 0,
  };
  // Only an email sent now is tested, so an old odd one does not block other corrections.
  if ('email' in cuerpo && datos.email && !EMAIL.test(datos.email)) throw fallo('El email no es válido', 400);
  // The contact name and address stand in for missing legal ones; the NIF has no substitute, so
  // emptying it while the mark is on is refused.
  const completos =
    datos.nif && (datos.razon_social || actual.nombre) && (datos.direccion_fiscal || actual.direccion);
  if (datos.siempre_factura_completa && !completos) {
    throw fallo(
      'Para «siempre factura completa» hacen falta el NIF/CIF, la razón social y la dirección fiscal',
      400,
    );
  }
  return datos;
}

function leerNif(valor: unknown): string | null {
  // Null or blanks empty the field without reaching the validation.
  if (valor === null || String(valor).trim() === '') return null;
  const resultado = validarNifLibre(valor);
  if (!resultado.valido) throw fallo(resultado.motivo, 400);
  return resultado.nif;
}
