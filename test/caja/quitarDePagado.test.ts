/*
 * A table of payment histories is applied to an order of two hamburgers at 850, which are then
 * taken off one at a time. For each removal the test notes what the shared calculation says is to
 * be given back, and how far the expected cash in the till falls. The two differ when the money
 * came in online.
 */
import { expect, test } from 'vitest';
import { porDevolver } from '../../comun/devolucion.ts';
import { estadoDeCaja } from '../../server/services/caja/periodosCaja.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { hacer, leer, linea } from '../elenco/facturacion.ts';
import { abrirPasarela } from '../terceros/pasarela.ts';

abrirEnCadaPrueba();

const enMetalico = (id: number) => ana.cobrar(id);

async function enLinea(id: number) {
  const pasarela = abrirPasarela(local);
  await pasarela.avisar(await pasarela.abrir(`${local.url}/pago/${id}/tarjeta`));
}

/**
 * It returns a step for the table: the invoice in force is read when the step runs, since earlier
 * steps may have replaced it.
 */
const devolver = (devolucion: string) => async (id: number) => {
  const { vigente } = await leer(`pedido/${id}`);
  await hacer('anular', vigente, { motivo: 'Plato frío', devolucion });
};
const conSuFactura = devolver('salida_caja');

/**
 * The invoice goes from 1700 down to 600, so annulling it afterwards gives back 600. Of the 1700
 * paid, 1100 is left to return: 850 for the first dish and 250 for the second.
 */
async function facturarMenos(id: number) {
  const { vigente } = await leer(`pedido/${id}`);
  await hacer('editar', vigente, { lineas: [linea(600)], forma_pago: 'efectivo', motivo: 'Error' });
}

test.for([
  ['paid in cash', [enMetalico], { devuelve: [850, 850], sale: [850, 850] }],
  [
    'paid in cash before the close-out',
    [enMetalico, () => ana.cerrarCaja()],
    { devuelve: [850, 850], sale: [850, 850] },
  ],
  [
    'paid in cash, and given back with its invoice',
    [enMetalico, conSuFactura],
    { devuelve: [0, 0], sale: [0, 0] },
  ],
  [
    'paid in cash, and given back with its invoice after the close-out',
    [enMetalico, () => ana.cerrarCaja(), conSuFactura],
    { devuelve: [0, 0], sale: [0, 0] },
  ],
  [
    'paid in cash, of which a part was given back with its invoice',
    [enMetalico, facturarMenos, conSuFactura],
    { devuelve: [850, 250], sale: [850, 250] },
  ],
  [
    'paid in cash, though its refund was noted as one by card',
    [enMetalico, devolver('registrada')],
    { devuelve: [850, 850], sale: [850, 850] },
  ],
  ['paid online', [enLinea], { devuelve: [850, 850], sale: [0, 0] }],
  ['paid online, and given back in cash', [enLinea, conSuFactura], { devuelve: [0, 0], sale: [0, 0] }],
  [
    'paid online, and given back by card',
    [enLinea, devolver('registrada')],
    { devuelve: [0, 0], sale: [0, 0] },
  ],
] as const)('two dishes are taken off an order that was %s', async ([, pasos, esperado]) => {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.hamburguesa.id, cantidad: 2 }] });
  // The steps run one after another because they build on each other, as a refund needs the
  // invoice of the payment.
  for (const paso of pasos) await paso(id);
  const enCaja = () => estadoDeCaja(local.db, 'principal').efectivoEsperado;
  const devuelve: number[] = [];
  const sale: number[] = [];
  for (const cantidad of [1, 0]) {
    // Both values are read before the change: the refund is worked out from the earlier order and
    // the new total, and the cash from the difference.
    const [antes, habia] = [await ana.pedido(id), enCaja()];
    const ruta = `/api/pedidos/${id}/items/${antes.items[0]?.id}`;
    const { total } = await ana.lograr('PATCH', ruta, { cantidad });
    devuelve.push(porDevolver(antes, total));
    sale.push(habia - enCaja());
  }
  expect({ devuelve, sale }).toEqual(esperado);
});
