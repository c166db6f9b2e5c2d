// The scene of the invoice tests: sales that are paid, and so have their invoice.
import type { FacturaCompleta } from '../../comun/tipos/factura.ts';
import { ana, carta } from './escena.ts';

/** Of this year: a test run may last into the next one. */
export const numero = (n: number, serie = 'A'): string =>
  `${serie}-${new Date().getFullYear()}-${String(n).padStart(5, '0')}`;

export const EMPRESA = {
  nif: 'b-12345674',
  razon_social: 'Peña & Hijos <SL>',
  direccion: 'Calle Mayor 1',
  cp: '42001',
  localidad: 'Soria',
};

export const linea = (precio_unitario: number, descripcion = 'Menú', iva_porcentaje = 10) => ({
  descripcion,
  cantidad: 1,
  precio_unitario,
  iva_porcentaje,
});

/** A hamburger of 8,50 €, paid in cash. */
export async function venta(): Promise<FacturaCompleta> {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.hamburguesa.id }] });
  await ana.cobrar(id);
  return (await ana.lograr('GET', `/api/facturas/pedido/${id}`)).vigente;
}

export const hacer = (accion: string, { id }: { id: number }, cuerpo: object = {}) =>
  ana.lograr('POST', `/api/facturas/${id}/${accion}`, cuerpo);

export const leer = (ruta: string | number) => ana.lograr('GET', `/api/facturas/${ruta}`);

/** Action and reason of each entry of the trail, oldest first. */
export const rastro = async ({ id }: { id: number }): Promise<string[]> =>
  (await leer(`${id}/historial`))
    .map(({ accion, motivo }: { accion: string; motivo: string | null }) =>
      [accion, motivo].filter(Boolean).join(': '),
    )
    .reverse();

export async function rechazo(ruta: string, cuerpo: object = {}): Promise<string> {
  const { status, cuerpo: respuesta } = await ana.post(`/api/facturas/${ruta}`, cuerpo);
  return `${status} ${respuesta.error}`;
}
