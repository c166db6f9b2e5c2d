/*
 * Checks the index and the search against the app's real tabs, groups and options, so changing a
 * title or its search words there can change what is expected here.
 */
import { expect, test } from 'vitest';
import { OPCIONES_APP } from '../../../utils/ajustes/opcionesApp.ts';
import { CONFIG_GRUPOS } from '../configSchema.ts';
import { PESTANAS_AJUSTES } from '../pestanasAjustes.ts';
import { buscarAjustes, construirIndiceAjustes } from './indiceAjustes.ts';

const indice = construirIndiceAjustes(PESTANAS_AJUSTES, CONFIG_GRUPOS, OPCIONES_APP);
const titulos = (consulta: string) => buscarAjustes(indice, consulta).map(({ titulo }) => titulo);

// The rows cover case and accents, words taken from a field's key, and a whole tab with its empty
// anchor. «presora» finds nothing because only beginnings of words count, and «¿?» leaves no word
// to look for.
test.each([
  ['iva', 'IVA (%)', 'ajuste-campo-iva_porcentaje'],
  ['porcentaje', 'IVA (%)', 'ajuste-campo-iva_porcentaje'],
  ['nuevos IMPRESION', 'Impresión de los pedidos nuevos', 'ajuste-seccion-impresion_pedidos'],
  ['impresora', 'Impresora', 'ajuste-seccion-impresora'],
  ['teclado', 'Teclado en pantalla (para pantallas táctiles)', 'ajuste-seccion-personales'],
  ['veri factu aeat', 'Veri*Factu (conexión directa con la AEAT)', 'ajuste-grupo-verifactu'],
  ['túnel ssh', 'Conexión con el panel central (master)', 'ajuste-seccion-conexion'],
  ['pestana pagos', 'Pestaña Pagos y facturación', ''],
  ['presora', undefined, undefined],
  ['¿?', undefined, undefined],
])('«%s» finds %s first', (consulta, titulo, ancla) => {
  const [primera] = buscarAjustes(indice, consulta);
  // With no results `primera` is undefined, which gives the two undefined values of the last rows.
  expect([primera?.titulo, primera?.ancla]).toEqual([titulo, ancla]);
});

test('a title shows once in its tab, and twelve results at most', () => {
  expect(titulos('entorno').filter((titulo) => titulo === 'Entorno')).toHaveLength(1);
  expect(titulos('de')).toHaveLength(12);
});

test('a title comes before a tab of the same name, and both before what only stands in that tab', () => {
  expect(titulos('supervisores')).toEqual([
    'Supervisores (PIN)',
    'Pestaña Supervisores',
    'Accesos de repartidores a la web',
  ]);
});
