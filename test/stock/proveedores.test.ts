/*
 * Runs the supplier sheets through the HTTP API, and the two service functions that the API cases
 * do not reach directly: the IBAN check and the lookup used by a till. Ana's client sends the
 * requests, while till movements are written straight into the local database, so their dates can
 * be chosen. The test of sums then reads them back through the supplier routes. A case builds on
 * the rows it has made itself, in the order of its steps.
 */
import { expect, test } from 'vitest';
import { paraCaja, validarIban } from '../../server/services/stock/proveedoresService.ts';
import { abrirEnCadaPrueba, ana, local } from '../elenco/escena.ts';

abrirEnCadaPrueba();

/**
 * Puts a till movement in with its own date, which the totals by year and by day depend on.
 * Amounts are whole cents.
 */
const movimiento = (id: number, tipo: string, importe: number, cuando: string) =>
  local.db.sql
    .run`INSERT INTO salidas_caja (concepto, tipo, importe, proveedor_id, proveedor_nombre, created_at)
    VALUES ('Pago', ${tipo}, ${importe}, ${id}, 'X', ${cuando})`;

test('a sheet is cleaned, changed in part, deactivated and brought back by its name', async () => {
  const alta = await ana.lograr('POST', '/api/proveedores', {
    nombre: '  Café y  Té del Puerto ',
    nif: 'b-12 345',
    iban: 'es91 2100 0418 4502 0005 1332',
    telefono: '600',
    plazo_pago_dias: '30',
    pedido_minimo: 6000,
  });
  expect(alta).toMatchObject({
    nombre: 'Café y Té del Puerto',
    nif: 'B12345',
    iban: 'ES9121000418450200051332',
    plazo_pago_dias: 30,
    activo: true,
    movimientos: [],
  });
  // Names are compared without regard to case, accents or repeated blanks, and the refusal quotes
  // the stored spelling, not the one just sent.
  expect(await ana.post('/api/proveedores', { nombre: 'cafe y te del puerto' })).toMatchObject({
    status: 409,
    cuerpo: { error: 'Ya hay un proveedor llamado «Café y Té del Puerto»' },
  });
  // Zero days is a real value, not a missing one. The phone is not in the body, so it has to stay
  // as it was.
  const cambio = await ana.lograr('PUT', `/api/proveedores/${alta.id}`, { plazo_pago_dias: 0 });
  expect(cambio).toMatchObject({ plazo_pago_dias: 0, telefono: '600' });
  await ana.lograr('DELETE', `/api/proveedores/${alta.id}`);
  expect((await ana.get('/api/proveedores')).cuerpo.proveedores).toEqual([]);
  expect((await ana.get('/api/proveedores?todos=1')).cuerpo.proveedores).toMatchObject([{ activo: false }]);
  // Creating a retired name again wakes the old row instead of adding one. The id and the phone
  // survive, and the spelling becomes the new one.
  const vuelta = await ana.lograr('POST', '/api/proveedores', { nombre: 'CAFÉ Y TE DEL PUERTO' });
  expect(vuelta).toMatchObject({
    id: alta.id,
    telefono: '600',
    activo: true,
    nombre: 'CAFÉ Y TE DEL PUERTO',
  });
});

test('one that was retired does not come back beside an active namesake', async () => {
  const crear = (nombre: string) => ana.lograr('POST', '/api/proveedores', { nombre });
  const [uno, otro] = [await crear('Pan Sol'), await crear('Panadería')];
  await ana.lograr('DELETE', `/api/proveedores/${uno.id}`);
  // A retired sheet does not reserve its name, so the active one may take it. From then on the
  // retired one can return only under another name, which may come in the same request.
  await ana.lograr('PUT', `/api/proveedores/${otro.id}`, { nombre: 'Pan Sol' });
  expect(await ana.put(`/api/proveedores/${uno.id}`, { activo: true })).toMatchObject({
    status: 409,
    cuerpo: { error: 'Ya hay un proveedor llamado «Pan Sol»' },
  });
  await ana.lograr('PUT', `/api/proveedores/${uno.id}`, { activo: true, nombre: 'Pan Luna' });
});

// Each row is laid over a valid name, so one field at a time is at fault. The first IBAN is the
// good one from above with its last digit changed from 2 to 3, which leaves the length right.
test.each([
  [{ nombre: '  ' }, 'El nombre del proveedor es obligatorio'],
  [{ iban: 'ES9121000418450200051333' }, 'El IBAN no es válido: revisa que esté completo y bien escrito'],
  [{ iban: 'ES91' }, 'El IBAN no es válido: revisa que esté completo y bien escrito'],
  [{ email: 'ana.es' }, 'El email no es válido'],
  [{ forma_pago: 'trueque' }, 'La forma de pago no es válida'],
  [{ plazo_pago_dias: 400 }, 'El plazo de pago son días entre 0 y 365'],
  [{ pedido_minimo: -1 }, 'El pedido mínimo no es válido'],
  [{ nif: '??' }, 'NIF / CIF: El NIF/CIF solo puede llevar letras y números (entre 3 y 20 caracteres)'],
  [{ codigo_postal: '1'.repeat(13) }, 'El campo «codigo postal» admite hasta 12 caracteres'],
])('%j is refused and stores nothing', async (campos, error) => {
  expect(await ana.post('/api/proveedores', { nombre: 'Uno', ...campos })).toMatchObject({
    status: 400,
    cuerpo: { error },
  });
  // Asks for the retired ones too, so that a row stored but switched off would also be noticed.
  expect((await ana.get('/api/proveedores?todos=1')).cuerpo.proveedores).toEqual([]);
});

test('an IBAN of another country may be shorter', () => {
  // This one has 22 characters, where a Spanish IBAN has 24.
  expect(validarIban('gb82 west 1234 5698 7654 32')).toBe('GB82WEST12345698765432');
});

test('what the tills paid is added up over the days asked for', async () => {
  const { id } = await ana.lograr('POST', '/api/proveedores', { nombre: 'Panadería' });
  const anio = new Date().getFullYear();
  movimiento(id, 'salida', 1000, '2020-05-01 10:00:00');
  movimiento(id, 'salida', 250, `${anio}-01-02 10:00:00`);
  movimiento(id, 'entrada', 90, `${anio}-01-03 10:00:00`);
  // 1000 + 250 = 1250 paid in all, of which 250 this year. The 90 that came back is reported apart
  // and not subtracted, and the movements come newest first.
  expect(await ana.lograr('GET', `/api/proveedores/${id}`)).toMatchObject({
    pagado: 1250,
    pagado_anio: 250,
    devuelto_anio: 90,
    ultima_forma_pago: 'efectivo',
    movimientos: [{ tipo: 'entrada' }, { importe: 250 }, { importe: 1000 }],
  });
  const lista = async (consulta: string) =>
    (await ana.lograr('GET', `/api/proveedores?${consulta}`)).proveedores[0];
  // A lone `desde` does not run on to today: this year's 250 is left out. A lone `hasta` does not
  // reach back either, as the payment of the day before is missing below.
  expect(await lista('desde=2020-05-01')).toMatchObject({ pagado: 1000, ultimo_pago: '2020-05-01 10:00:00' });
  expect(await lista('hasta=2020-05-02')).toMatchObject({
    pagado: 0,
    ultimo_pago: null,
    ultima_forma_pago: null,
  });
  expect((await ana.get('/api/proveedores?desde=ayer')).status).toBe(400);
});

test('a till names its supplier by id or by a typed name', async () => {
  const { db } = local;
  const enCaja = (proveedorNombre: string, soloComprobar = false) =>
    paraCaja(db, { proveedorId: '', proveedorNombre }, { soloComprobar });
  // A mere check creates nothing, hence the null id. The same call without the flag stores the
  // supplier.
  expect(enCaja('Frutas Paco', true)).toEqual({ id: null, nombre: 'Frutas Paco' });
  const paco = enCaja('Frutas Paco');
  await ana.lograr('DELETE', `/api/proveedores/${paco?.id}`);
  expect(() => paraCaja(db, { proveedorId: paco?.id })).toThrow('Ese proveedor está dado de baja');
  // A typed name brings the retired supplier back, while its id alone was refused above. That is
  // why the id works again on the next line, where it also wins over a different name.
  expect(enCaja('frutas  PACO')).toEqual(paco);
  expect(paraCaja(db, { proveedorId: paco?.id, proveedorNombre: 'Otro' })).toEqual(paco);
  expect(() => paraCaja(db, { proveedorId: 999 })).toThrow('Ese proveedor no existe');
  expect(paraCaja(db, {})).toBeNull();
});
