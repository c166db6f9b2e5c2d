import { expect, test } from 'vitest';
import { porDevolver } from '../../comun/devolucion.ts';
import { estadoDeCaja } from '../../server/services/caja/periodosCaja.ts';
import { abrirEnCadaPrueba, ana, carta, local } from '../elenco/escena.ts';
import { abrirPasarela } from '../terceros/pasarela.ts';

abrirEnCadaPrueba();

const enMetalico = (id: number) => ana.cobrar(id);

async function enLinea(id: number) {
  const pasarela = abrirPasarela(local);
  await pasarela.avisar(await pasarela.abrir(`${local.url}/pago/${id}/tarjeta`));
}

async function conSuFactura(id: number) {
  const { vigente } = await ana.lograr('GET', `/api/facturas/pedido/${id}`);
  await ana.lograr('POST', `/api/facturas/${vigente.id}/anular`, {
    motivo: 'Plato frío',
    devolucion: 'salida_caja',
  });
}

test.for([
  ['paid in cash', [enMetalico], { devuelve: 850, sale: 850 }],
  ['paid in cash before the close-out', [enMetalico, () => ana.cerrarCaja()], { devuelve: 850, sale: 850 }],
  ['paid in cash, and given back with its invoice', [enMetalico, conSuFactura], { devuelve: 0, sale: 0 }],
  [
    'paid in cash, and given back with its invoice after the close-out',
    [enMetalico, () => ana.cerrarCaja(), conSuFactura],
    { devuelve: 0, sale: 0 },
  ],
  ['paid online', [enLinea], { devuelve: 850, sale: 0 }],
  ['paid online, and given back with its invoice', [enLinea, conSuFactura], { devuelve: 0, sale: 0 }],
] as const)('a dish is taken off an order that was %s', async ([, pasos, esperado]) => {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.hamburguesa.id, cantidad: 2 }] });
  for (const paso of pasos) await paso(id);
  const enCaja = () => estadoDeCaja(local.db, 'principal').efectivoEsperado;
  const [antes, habia] = [await ana.pedido(id), enCaja()];
  const despues = await ana.lograr('PATCH', `/api/pedidos/${id}/items/${antes.items[0]?.id}`, {
    cantidad: 1,
  });
  expect({ devuelve: porDevolver(antes, despues.total), sale: habia - enCaja() }).toEqual(esperado);
  // What was given back before is not asked for at the next dish either.
  expect(porDevolver(despues, 0)).toBe(esperado.devuelve);
});
