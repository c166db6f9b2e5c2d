/*
 * Exercises users, sessions, PINs and time clocks through HTTP clients with different headers.
 * Until an owner exists the API asks for no session; activarUsuarios creates Eva as user 1 and
 * from then on requests need her token or one like it. The tests on a full disk make the database
 * read-only partway through, so whatever they prepare has to be written before that.
 */
import { expect, test, vi } from 'vitest';
import { abrirEnCadaPrueba, local } from '../elenco/escena.ts';
import { activarUsuarios, contratar, PASSWORD, PIN } from '../elenco/personal.ts';
import { emparejar } from '../elenco/terminales.ts';
import { abrirCentral } from '../terceros/central.ts';

abrirEnCadaPrueba();

test('the owner switches the users on from this PC only, and administers them', async () => {
  const nadie = local.persona('nadie');
  expect((await nadie.get('/api/usuarios/lista')).cuerpo).toEqual({ requiere: false, usuarios: [] });
  const datos = { nombre: 'Intruso', pin: PIN, password: PASSWORD };
  // The forwarded address makes the request count as coming from another machine; the same client
  // without it counts as this PC.
  const deFuera = await nadie.post('/api/usuarios/primer-dueno', datos, {
    'X-Forwarded-For': '192.168.1.50',
  });
  expect(deFuera).toMatchObject({ status: 403, cuerpo: { codigo: 'SOLO_EN_ESTE_EQUIPO' } });

  const cocina = { nombre: 'Leo', rol: 'cocina', pin: PIN };
  // The ordinary route for creating users must not be a way round the rule, whether the first one
  // asked for is a cook or an owner.
  const intentos = [cocina, { ...datos, rol: 'dueno' }];
  for (const primero of intentos)
    expect((await nadie.post('/api/usuarios', primero, { 'X-Forwarded-For': '192.168.1.50' })).status).toBe(
      403,
    );
  expect((await nadie.post('/api/usuarios', cocina)).cuerpo.error).toBe(
    'El primer usuario tiene que ser un dueño',
  );

  const eva = await activarUsuarios(local);
  const enviados: unknown[] = [];
  // Set after Eva exists, so only Leo is recorded. The PIN is queued before the list, and the
  // failure of the second call must not undo the creation or reach the answer.
  local.servidor.app.set('usuariosSync', {
    encolarPin: (usuario: { nombre: string }, pin: string) => enviados.push([usuario.nombre, pin]),
    encolarUsuario: () => {
      enviados.push('lista');
      throw new Error('sin enlace');
    },
  });
  const leo = await eva.lograr('POST', '/api/usuarios', { nombre: 'Leo', rol: 'repartidor', pin: '0007' });
  expect(enviados).toEqual([['Leo', '0007'], 'lista']);
  expect(JSON.stringify((await eva.get('/api/usuarios')).cuerpo)).not.toMatch(/hash|0007/);
  // Deleting only deactivates, so the row keeps its id and Luis gets 3 further down. Eva, the one
  // owner, cannot be removed.
  expect((await eva.delete(`/api/usuarios/${leo.id}`)).cuerpo.activo).toBe(false);
  expect((await eva.delete('/api/usuarios/1')).status).toBe(409);

  const luis = await contratar(local, eva, 'Luis', 'caja');
  expect((await luis.get('/api/usuarios/yo')).cuerpo).toEqual({
    usuario: { id: 3, nombre: 'Luis', rol: 'caja' },
    elevada_hasta: null,
    pantallas: ['nuevo-pedido', 'pedidos', 'mesas', 'historial', 'clientes', 'fichajes'],
  });
  expect((await luis.post('/api/usuarios/logout')).cuerpo).toEqual({ ok: true });
  expect((await luis.get('/api/usuarios/yo')).status).toBe(401);
});

test('users without an owner, as older versions could leave them, lock nobody out', async () => {
  // Written by SQL because the API refuses a first user who is not an owner. As long as there is
  // none, the list reports that no login is needed and the settings stay open; creating the owner
  // closes them.
  local.db.sql
    .run`INSERT INTO usuarios (uuid, nombre, rol, pin_hash) VALUES ('u-1', 'Intruso', 'cocina', 'x')`;
  const nadie = local.persona('nadie');
  expect((await nadie.get('/api/usuarios/lista')).cuerpo).toEqual({ requiere: false, usuarios: [] });
  expect((await nadie.get('/api/config')).status).toBe(200);
  const eva = await activarUsuarios(local);
  expect((await nadie.get('/api/config')).status).toBe(401);
  expect((await eva.delete('/api/usuarios/1')).cuerpo).toMatchObject({ nombre: 'Intruso', activo: false });
});

test('with a full disk, whoever is in goes on reading: this screen, a terminal and a customer display', async () => {
  const eva = await activarUsuarios(local);
  const barra = await emparejar(local, await abrirCentral(local), 'Barra');
  // The terminal carries Eva's session on top of its own identity, so its requests depend on two
  // records.
  barra.cabeceras['X-Usuario-Token'] = eva.cabeceras['X-Usuario-Token'] ?? '';
  const { codigo } = await eva.lograr('POST', '/api/pantalla-cliente/codigo', { caja: 'principal' });
  const { token } = await eva.lograr('POST', '/api/pantalla-cliente/publico/emparejar', { codigo });
  // Moves the marks of last use into the past, so that the requests below have reason to renew
  // them.
  local.db.sql.run`UPDATE sesiones_usuario SET ultimo_uso = ultimo_uso - 120000`;
  local.db.sql.run`UPDATE terminales SET ultimo_visto = NULL`;

  // SQLite now refuses every write and goes on answering reads. Failing to note the last use must
  // not cost anyone the request.
  local.db.exec('PRAGMA query_only = ON');
  for (const quien of [eva, barra]) expect((await quien.get('/api/pedidos')).status).toBe(200);
  const tablet = local.persona('Tablet', { 'X-Forwarded-For': '192.168.1.60', 'X-Pantalla-Token': token });
  expect((await tablet.get('/api/pantalla-cliente/publico/estado')).status).toBe(200);
  // The live connection is tested apart from HTTP, since it identifies the terminal by its own
  // means.
  expect((await local.pantalla({ terminalToken: barra.token }, barra.cabeceras)).socket.connected).toBe(true);
  local.db.exec('PRAGMA query_only = OFF');
});

test('with a full disk people still come and go, and nobody guesses a PIN', async () => {
  const eva = await activarUsuarios(local);
  // Returns the headers of the new session or, if refused, the bare status, so that attempts can
  // be compared as a list.
  const entrar = async (pin: string) => {
    const { status, cuerpo } = await eva.post('/api/usuarios/login', { usuario_id: 1, pin });
    return status === 200 ? { 'X-Usuario-Token': String(cuerpo.token) } : status;
  };
  const verPedidos = async (sesion: object) =>
    (await local.persona('Eva', { ...sesion }).get('/api/pedidos')).status;

  local.db.exec('PRAGMA query_only = ON');
  await eva.lograr('POST', '/api/usuarios/logout');
  // The logout cannot be written down, yet the old token has to stop working at once.
  expect(await verPedidos(eva.cabeceras)).toBe(401);
  const sesion = await entrar(PIN);
  // Replaces the token that was logged out, so Eva's later requests use the new session.
  Object.assign(eva.cabeceras, sesion);
  expect(await verPedidos(eva.cabeceras)).toBe(200);
  // A new session starts without elevation, and reports ask for the password even while nothing
  // can be stored.
  expect((await eva.get('/api/informes/ventas')).cuerpo.codigo).toBe('ELEVACION_REQUERIDA');
  await eva.lograr('POST', '/api/usuarios/elevar', { password: PASSWORD });
  expect((await eva.get('/api/informes/ventas')).cuerpo.codigo).toBeUndefined();
  const intentos = [];
  // One after another, since the order matters: four wrong PINs give 401, and from the fifth on
  // the answer is 429, even for the right one. The count has to work without the database.
  for (const pin of ['1111', '2222', '3333', '4444', '5555', PIN]) intentos.push(await entrar(pin));
  expect(intentos).toEqual([401, 401, 401, 401, 429, 429]);
  local.db.exec('PRAGMA query_only = OFF');
});

test('waiters and their codes: the supervisor PIN guards the codes, the clock is open to all', async () => {
  const eva = await activarUsuarios(local);
  // Connected before the waiter is created, so that the notice of it can arrive.
  const pantalla = await local.pantalla();
  const { id } = await eva.lograr('POST', '/api/camareros', { nombre: 'Ana' });
  expect(await pantalla.espera('camarero:actualizado')).toEqual({ id, nombre: 'Ana', activo: true });

  const { codigo } = await eva.lograr('GET', '/api/fichajes/camareros/codigo-sugerido');
  await eva.lograr('POST', '/api/supervisores/supervisor', { pin: '1111' });
  const ruta = `/api/fichajes/camareros/${id}/codigo`;
  // The refusal names which PIN is missing; the same request with the supervisor's header then
  // passes.
  expect((await eva.put(ruta, { codigo })).cuerpo).toMatchObject({
    codigo: 'PIN_REQUERIDO',
    pin: 'supervisor',
  });
  await eva.lograr('PUT', ruta, { codigo }, { 'X-Pin-Supervisor': '1111' });

  const alguien = local.persona('alguien');
  // Whoever clocks in has no session: the code alone identifies the waiter.
  const { status, cuerpo } = await alguien.post('/api/fichajes/camareros/fichar', { codigo });
  expect([status, cuerpo.estado.estado]).toEqual([201, 'dentro']);
  expect(await pantalla.espera('fichaje:camarero')).toMatchObject({
    camarero_id: id,
    nombre: 'Ana',
    equipo: 'principal',
  });
  const aviso = { nombre: 'datos:cambio', datos: { ambito: 'fichajes', equipo: 'principal' } };
  // The general notice of a change may come later than the one about the clocking, so the test
  // waits for it among all the events received.
  await vi.waitFor(() => expect(pantalla.eventos).toContainEqual(aviso));
  expect((await eva.get('/api/fichajes/camareros')).cuerpo).toMatchObject({
    fichajes: [{ camarero_nombre: 'Ana', equipo_nombre: 'PC principal' }],
    resumen: { camareros: [{ turnos: 1, en_curso: true }] },
  });
  // The open clock does not open the records: reading them without a session is refused.
  expect((await alguien.get('/api/fichajes/camareros')).status).toBe(401);
});

test('staff clock in with their PIN before anybody has logged in', async () => {
  await activarUsuarios(local);
  const alguien = local.persona('alguien');
  const fichar = { usuario_id: 1, pin: PIN, tipo: 'entrada' };
  const respuesta = await alguien.post('/api/fichajes/fichar', fichar, { 'Idempotency-Key': 'f1' });
  expect(respuesta).toMatchObject({
    status: 201,
    cuerpo: { fichaje: { terminal: 'PC principal', origen: 'pin' } },
  });
  // The same key brings back the first answer in full, id of the record included, so a repeated
  // tap does not clock in twice.
  const repetida = await alguien.post('/api/fichajes/fichar', fichar, { 'Idempotency-Key': 'f1' });
  expect(repetida.cuerpo).toEqual(respuesta.cuerpo);
  // Somebody already working is offered a break or the way out, not another entry.
  expect((await alguien.get('/api/fichajes/lista')).cuerpo).toMatchObject({
    requiere: true,
    usuarios: [{ nombre: 'Eva', estado: 'trabajando', acciones: ['pausa_inicio', 'salida'] }],
  });
  expect((await alguien.get('/api/fichajes')).status).toBe(401);
});
