// The customer's tax data while they are being typed.
import { validarNifLibre } from '../../../comun/nif.ts';
import type { ClienteFiscal } from '../../../comun/tipos/cliente.ts';
import type { FilaFactura } from '../../../comun/tipos/factura.ts';

export type ClienteEscrito = Record<
  'nif' | 'razon_social' | 'direccion' | 'cp' | 'localidad' | 'provincia',
  string
> & {
  cliente_id?: number;
  email?: string;
};

/**
 * An invoice with a tax id is made out to its customer, and says it all. Any other names at most who gave the order,
 * who may have a company in the record.
 */
export function clienteEscritoDe(
  suFactura?: FilaFactura | null,
  suFicha?: ClienteFiscal | null,
): ClienteEscrito {
  const ficha = suFactura?.cliente_nif ? null : suFicha;
  const factura = ficha?.razon_social ? null : suFactura;
  return {
    cliente_id: ficha?.id ?? factura?.cliente_id ?? undefined,
    nif: factura?.cliente_nif || ficha?.nif || '',
    razon_social: ficha?.razon_social || factura?.cliente_nombre || ficha?.nombre || '',
    direccion: factura?.cliente_direccion || ficha?.direccion_fiscal || ficha?.direccion || '',
    cp: factura?.cliente_cp || ficha?.cp_fiscal || '',
    localidad: factura?.cliente_localidad || ficha?.localidad_fiscal || '',
    provincia: factura?.cliente_provincia || ficha?.provincia_fiscal || '',
  };
}

export const recortado = (cliente: ClienteEscrito): ClienteEscrito => ({
  cliente_id: cliente.cliente_id,
  nif: cliente.nif.trim(),
  razon_social: cliente.razon_social.trim(),
  direccion: cliente.direccion.trim(),
  cp: cliente.cp.trim(),
  localidad: cliente.localidad.trim(),
  provincia: cliente.provincia.trim(),
  email: cliente.email?.trim(),
});

/** Empty when an invoice can be made out to this customer. */
export function datosFiscalesQueFaltan(cliente: ClienteEscrito): string[] {
  const { razon_social, direccion, email } = recortado(cliente);
  const nif = validarNifLibre(cliente.nif);
  return [
    nif.valido ? '' : nif.motivo,
    razon_social ? '' : 'Falta la razón social o el nombre',
    direccion ? '' : 'Falta la dirección',
    !email || /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email) ? '' : 'El email no es válido',
  ].filter(Boolean);
}
