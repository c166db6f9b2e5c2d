import { copyFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { PRODUCTO_TELEFONO } from '../../comun/filasDeSistema.ts';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { ejecutarCicloReintentoFacturas } from '../../server/jobs/retryFacturas.ts';
import { crearProducto } from '../../server/services/catalogo/productosService.ts';
import { crearPedidoVoz } from '../../server/services/telefono/pedidosVoz.ts';
import { getFactura, intentarFacturar } from '../../server/services/verifactu/facturaService.ts';
import { DirectAeatProvider } from '../../server/services/verifactu/providers/DirectAeatProvider.ts';
import { ana, carta, local, reabrir } from '../elenco/escena.ts';
import {
  abrirConHacienda,
  ajustar,
  facturarDirecto,
  HAY_ESQUEMAS,
  hacienda,
  llavero,
  openssl,
  PASSWORD,
  registros,
  TITULAR,
  validarEsquema,
  vender,
  verificarFirma,
} from '../terceros/hacienda.ts';

abrirConHacienda();

const textos = (xml: string, nombre: string): string[] =>
  [...xml.matchAll(new RegExp(`<sf:${nombre}>(.*?)<`, 'g'))].map(([, texto]) => texto as string);

const numeros = () => registros().map(({ num_serie_factura }) => num_serie_factura);

function comprobarCadena(): void {
  const todos = registros();
  const huellas = todos.map(({ huella_actual }) => huella_actual);
  expect(todos.map(({ huella_anterior }) => huella_anterior)).toEqual([null, ...huellas.slice(0, -1)]);
  for (const { xml_firmado: xml, huella_anterior: anterior, huella_actual: actual } of todos) {
    expect(textos(xml, 'Huella')).toEqual(anterior ? [anterior, actual] : [actual]);
  }
}

type Linea = [nombre: string, precio: number, iva?: number];

let pedidos = 0;
const pedidoDe = (lineas: Linea[]) =>
  ({
    id: ++pedidos,
    total: lineas.reduce((suma, [, precio]) => suma + precio, 0),
    items: lineas.map(([producto_nombre, precio_unitario, iva = null]) => ({
      ...{ producto_nombre, precio_unitario },
      cantidad: 1,
      producto_iva_porcentaje: iva,
    })),
  }) as PedidoCompleto;

const emitir = async (lineas: Linea[]): Promise<string> =>
  (await DirectAeatProvider.submitInvoice(local.db, pedidoDe(lineas), 'efectivo')).registro?.xml_firmado ??
  '';

/** Every shape of record, with all that could spoil a document or its signature. */
async function emitirDeTodo(): Promise<string[]> {
  const raro = `$& $' <Peña> "&" \u0001\r\n\u2028\u0085\ud83c\uffff`;
  facturarDirecto({ local_nombre: `${raro}${'🍔'.repeat(70)}`, verifactu_serie: 'T/&$1 ' });
  const conTicket = pedidoDe([
    [raro, 1100],
    ['🍟'.repeat(300), 250, 21],
  ]);
  const cliente = { nif: 'B12345674', razonSocial: raro, direccion: '' };
  await DirectAeatProvider.submitInvoice(local.db, conTicket, 'efectivo');
  await DirectAeatProvider.submitInvoiceCompleta(local.db, conTicket, cliente);
  await DirectAeatProvider.submitInvoiceCompleta(local.db, pedidoDe([]), cliente);
  expect(registros().map(({ tipo_factura }) => tipo_factura)).toEqual(['F2', 'F3', 'F1']);
  return registros().map(({ xml_firmado }) => xml_firmado);
}

test("every kind of record is valid by the agency's schema", async ({ skip }) => {
  skip(!HAY_ESQUEMAS, "the agency's schemas are not in ../shared/verifactu");
  const documentos = await emitirDeTodo();
  for (const xml of documentos) validarEsquema(xml);
  expect(() => validarEsquema(`${documentos[0]}`.replace('B12345674', ''))).toThrow('NIF');
});

test('the signature holds inside the stored document, and covers its amounts and its own properties', async () => {
  const documentos = await emitirDeTodo();
  for (const xml of documentos) verificarFirma(xml);
  const [xml = ''] = documentos;
  expect(() => verificarFirma(xml.replace('>13.50<', '>3.50<'))).toThrow();
  expect(() => verificarFirma(xml.replace('SigningTime>2', 'SigningTime>1'))).toThrow();
  expect(xml).toContain('<ds:X509IssuerName>CN=CA,O=Fábrica &amp; Co<');
});

test('a payment has its record before anything waits, and nothing is sent', async () => {
  const { id } = await ana.crearPedido({ items: [{ producto_id: carta.hamburguesa.id }] });
  facturarDirecto({ verifactu_serie: 'T/', verifactu_activo: 'si' });
  await ana.lograr('POST', `/api/pedidos/${id}/refacturar`);
  expect(registros(), 'not paid yet').toEqual([]);

  local.db.sql.run`UPDATE pedidos SET estado_pago = 'pagado'`;
  const hecho = intentarFacturar(local.db, null, id, 'efectivo');
  const [registro] = registros();
  expect(registro).toMatchObject({
    ...{ pedido_id: id, num_serie_factura: 'T/1', estado: 'PENDING', origen: 'local' },
    ...{ cuota_total: 77, importe_total: 850 },
    qr_url: `https://www2.agenciatributaria.gob.es/wlpl/TIKE-CONT/ValidarQR?nif=89890001K&numserie=T%2F1&fecha=${registro?.fecha_expedicion}&importe=8.50`,
  });
  await hecho;
  expect((await ana.pedido(id)).factura).toMatchObject({ estado: 'enviado', referencia_externa: 'T/1' });
  expect(hacienda.llamadas).toEqual([]);
  expect(await ana.lograr('GET', '/api/verifactu')).toEqual([registro]);
  expect(await ana.lograr('GET', `/api/verifactu/${registro?.id}`)).toEqual(registro);
  expect(await ana.get('/api/verifactu/x')).toMatchObject({
    status: 404,
    cuerpo: { error: 'Registro no encontrado' },
  });
});

test('simultaneous payments, a deletion, a power cut and a new series leave one chain without gaps', async () => {
  facturarDirecto();
  const [primero] = await Promise.all([vender(), vender(), vender(), vender()]);
  const ultimo = await vender();
  await ana.borrarPedido(ultimo);
  ajustar({ verifactu_serie: 'B' });
  await vender();
  ajustar({ verifactu_serie: '' });
  await vender();

  local.db.sql
    .run`UPDATE facturas SET estado = 'pendiente', referencia_externa = NULL WHERE pedido_id = ${primero}`;
  await reabrir();
  await ejecutarCicloReintentoFacturas(local.db, null);
  expect(getFactura(local.db, primero)?.estado).toBe('enviado');

  const borrado = local.db.sql.get<{ id: number }>`SELECT id FROM pedidos_anulados`?.id;
  expect((await ana.lograr('POST', `/api/pedidos/borrados/${borrado}/recuperar`)).avisos).toEqual([]);
  await ana.lograr('POST', `/api/pedidos/${ultimo}/refacturar`);
  expect((await ana.pedido(ultimo)).factura?.referencia_externa).toBe('A5');
  expect(numeros()).toEqual(['A1', 'A2', 'A3', 'A4', 'A5', 'B1', 'A6']);
  comprobarCadena();
});

test('a series that would repeat the number of another one issues nothing', async () => {
  facturarDirecto();
  for (let i = 0; i < 11; i++) await emitir([['Café', 150]]);
  ajustar({ verifactu_serie: 'A1' });
  await expect(emitir([['Café', 150]])).rejects.toThrow('El número A11 ya se usó con otra serie');
  ajustar({ verifactu_serie: 'A2' });
  await emitir([['Café', 150]]);
  expect(numeros().slice(-2)).toEqual(['A11', 'A21']);
});

test('a base whose records went with their order keeps them from now on', async () => {
  facturarDirecto();
  const id = await vender();
  const antes = registros();
  const { sql = '' } =
    local.db.sql.get<{ sql: string }>`SELECT sql FROM sqlite_schema WHERE name = 'verifactu_registros'` ?? {};
  local.db.exec(`CREATE TEMP TABLE copia AS SELECT * FROM verifactu_registros; DROP TABLE verifactu_registros;
    ${sql.replace('pedido_id INTEGER NOT NULL', '$& REFERENCES pedidos(id) ON DELETE CASCADE')};
    INSERT INTO verifactu_registros SELECT * FROM copia`);
  await reabrir();
  await ana.borrarPedido(id);
  expect(registros()).toEqual(antes);
});

test.each<[string, Linea[], string[], string, string]>([
  [
    'a rate of its own comes first',
    [
      ['Vino', 1210, 21],
      ['Pan', 550],
      ['Pan', 550],
    ],
    ['21.00 10.00 2.10', '10.00 10.00 1.00'],
    '3.10',
    'Vino, Pan',
  ],
  [
    'the quota is rounded once',
    [
      ['Pan', 250],
      ['Vino', 165, 21],
    ],
    ['10.00 2.27 0.23', '21.00 1.36 0.29'],
    '0.51',
    'Pan, Vino',
  ],
  [
    'half a cent rounds up',
    [
      ['Pan', 13, 4],
      ['Café', 0, 4],
    ],
    ['4.00 0.13 0.01'],
    '0.01',
    'Pan, Café',
  ],
  [
    'a voice order',
    [[PRODUCTO_TELEFONO, 1100]],
    ['10.00 10.00 1.00'],
    '1.00',
    'Venta de productos de hostelería',
  ],
  ['no lines', [], ['10.00 0.00 0.00'], '0.00', 'Venta de productos de hostelería'],
  ['a long description', [['x'.repeat(501), 0]], ['10.00 0.00 0.00'], '0.00', `${'x'.repeat(497)}...`],
])('amounts and description: %s', async (_caso, lineas, desglose, cuota, descripcion) => {
  facturarDirecto();
  const xml = await emitir(lineas);
  const [bases, cuotas] = [textos(xml, 'BaseImponibleOimporteNoSujeto'), textos(xml, 'CuotaRepercutida')];
  expect(textos(xml, 'TipoImpositivo').map((tipo, i) => `${tipo} ${bases[i]} ${cuotas[i]}`)).toEqual(
    desglose,
  );
  expect([...textos(xml, 'CuotaTotal'), ...textos(xml, 'DescripcionOperacion')]).toEqual([
    cuota,
    descripcion,
  ]);
});

test.each([
  ['verifactu_sistema_nif', '', 'Falta el NIF del productor del software en Ajustes > Veri*Factu.'],
  ['verifactu_sistema_nif', 'B1234', 'El NIF del productor del software debe tener 9 caracteres'],
  ['verifactu_nif_emisor', '', 'Falta el NIF del emisor en Ajustes > Veri*Factu.'],
  ['verifactu_certificado_ruta', '', 'No se encuentra el certificado'],
  ['verifactu_nif_emisor', 'ES89890001K', 'El NIF del emisor debe tener 9 caracteres'],
  ['verifactu_serie', 'S'.repeat(60), 'La serie de facturación es demasiado larga'],
  ['iva_porcentaje', '-5', 'no admite los tipos de IVA'],
  ['verifactu_certificado_password', 'otra', 'revisa la contraseña'],
])('with %s "%s" nothing is stored, and the retry takes the same number', async (clave, valor, mensaje) => {
  facturarDirecto({ verifactu_activo: 'si', [clave]: valor });
  local.db.exec('UPDATE productos SET iva_porcentaje = NULL');
  const id = await vender();
  await reabrir();
  for (let vez = 0; vez < 5; vez++) await ejecutarCicloReintentoFacturas(local.db, null);
  expect(getFactura(local.db, id)).toMatchObject({
    estado: 'error',
    ultimo_error: expect.stringContaining(mensaje),
  });
  expect(registros()).toEqual([]);
  facturarDirecto({ verifactu_serie: 'A', iva_porcentaje: '10' });
  await ejecutarCicloReintentoFacturas(local.db, null);
  expect(getFactura(local.db, id)).toMatchObject({
    estado: 'enviado',
    referencia_externa: 'A1',
    intentos: 1,
  });
});

test("a product's own rate reaches its record; without the switch, a path half set up leaves no trace", async () => {
  facturarDirecto({ verifactu_certificado_ruta: '' });
  const vino = crearProducto(local.db, {
    categoria_id: carta.bebidas.id,
    nombre: 'Vino',
    precio: 605,
    iva_porcentaje: 21,
  });
  const { id } = await ana.crearPedido({ items: [{ producto_id: vino.id, cantidad: 2 }] });
  await ana.cobrar(id);
  expect((await ana.pedido(id)).factura).toBeFalsy();
  facturarDirecto();
  await ana.lograr('POST', `/api/pedidos/${id}/refacturar`);
  expect(registros()).toMatchObject([{ importe_total: 1210, cuota_total: 210 }]);
});

test('the check of the certificate reads what is in the file now, or says what is wrong with it', async () => {
  const ruta = join(llavero, 'cambiante.p12');
  const exportar = (opciones: string) => () =>
    openssl(`pkcs12 -export -out ${ruta} -passout pass:${PASSWORD} ${opciones}`);
  openssl('req -x509 -key local.key -out sello.pem -subj /C=ES/O=Bar');
  facturarDirecto({ verifactu_certificado_ruta: ruta });
  const bueno = (titular: string) => ({ ok: true, titular, caducado: false });
  const malo = (error: string) => ({ ok: false, error: expect.stringContaining(error) });
  const pasos: [() => void, object][] = [
    [() => {}, malo(`No se encuentra el certificado en "${ruta}"`)],
    [() => copyFileSync(join(llavero, 'local.p12'), ruta), bueno(TITULAR)],
    [exportar('-legacy -in sello.pem -inkey local.key'), bueno('ES, Bar')],
    [exportar('-nokeys -in local.pem'), malo('no contiene el par clave privada + certificado')],
    [exportar('-keypbe NONE -in local.pem -inkey local.key'), bueno(TITULAR)],
    [() => ajustar({ verifactu_certificado_password: '' }), malo('revisa la contraseña')],
    [() => writeFileSync(ruta, 'hola'), malo('No se pudo leer el certificado')],
  ];
  for (const [preparar, cuerpo] of pasos) {
    preparar();
    const status = 'error' in cuerpo ? 400 : 200;
    expect(await ana.post('/api/verifactu/certificado/comprobar')).toMatchObject({ status, cuerpo });
  }
});

test('a record adds up to what was agreed for an order taken in words, and what it holds stays sold', async () => {
  facturarDirecto();
  const plato = { nombre: 'Paella', precio: 9.5 };
  const { id, items } = crearPedidoVoz(local.db, {
    tipo: 'mesa',
    pedidoTexto: [plato, plato],
    precioTotal: 17,
  });
  await ana.cobrar(id);
  await local.todoHecho();
  const xml = `${registros()[0]?.xml_firmado}`;
  const campos = ['BaseImponibleOimporteNoSujeto', 'CuotaRepercutida', 'CuotaTotal', 'ImporteTotal'];
  expect(campos.flatMap((campo) => textos(xml, campo))).toEqual(['15.45', '1.55', '1.55', '17.00']);

  const linea = `/api/pedidos/${id}/items/${items[0]?.id}`;
  const quitar = [await ana.delete(linea), await ana.patch(linea, { cantidad: 0 })];
  const error = 'El pedido ya está facturado: no se puede quitar nada de lo cobrado';
  expect(quitar).toMatchObject([409, 409].map((status) => ({ status, cuerpo: { error } })));
});
