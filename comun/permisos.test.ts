/*
 * Holds the permission rules to a table of requests. Each line is judged for all five roles twice,
 * first without and then with the owner's password confirmed, and the verdicts are joined into
 * letters to compare with the line. A new rule is covered by adding a line to the table.
 */
import { expect, test } from 'vitest';
import { evaluar } from './permisos.ts';
import type { Rol } from './tipos/usuario.ts';

/**
 * The order is that of the letters in each case, and the owner must stay first: the checks of the
 * flags read position 0.
 */
const ROLES: Rol[] = ['dueno', 'encargado', 'caja', 'cocina', 'repartidor'];

/**
 * One letter for each role, in the order above: S yes, N no, E the owner after confirming the password.
 * Flags: `m` the action needs a reason, `a` it goes to the action log.
 */
const CASOS = `
  SSSSS    GET    /api/pedidos
  SSSNN    POST   /api/pedidos
  SSSSS    PATCH  /api/pedidos/5/estado
  SSSNN    PUT    /api/pedidos/5/estado
  SSSNS    POST   /api/pedidos/5/cobros
  SSSNS    POST   /api/pedidos/5/marcar-pagado
  SSSNS    PUT    /api/pedidos/5/propina
  SSSSN    POST   /api/pedidos/5/reimprimir
  SSSSN    POST   /api/pedidos/5/liberar-cocina
  SSSSS    POST   /api/pedidos/9/edicion
  SSSSS    DELETE /api/pedidos/9/edicion
  ENNNN a  DELETE /api/pedidos/5
  ENNNN a  DELETE /api/pedidos/5/items/2
  ENNNN ma POST   /api/pedidos/5/items/2/invitacion
  ENNNN a  DELETE /api/pedidos/5/cobros
  ENNNN a  DELETE /api/pedidos/5/cobros/9
  ENNNN    POST   /api/pedidos/borrar-todos
  ENNNN    GET    /api/pedidos/borrados
  ENNNN    POST   /api/pedidos/borrados/12/recuperar
  NNNNN    DELETE /api/pedidos/%35
  NNNNN    DELETE /api/pedidos/5.0/cobros/9
  NNNNN    POST   /api/pedidos/5/items/0x2/invitacion
  SSNNN    POST   /api/productos
  SSSSS    GET    /api/productos
  SSSNN    GET    /api/caja
  SSNNN    POST   /api/caja/cierres
  SSSNN    PUT    /api/clientes/3
  SSNNN    GET    /api/analitica/resumen
  SSNNN    GET    /api/proveedores
  SSNNN    DELETE /api/proveedores/2
  SSSNS    GET    /api/repartidores
  SSNNS    POST   /api/repartidores/2/ha-vuelto
  SSNNN    DELETE /api/repartidores/2
  SSSSS    GET    /api/carta
  SSSNN    GET    /api/carta-archivo
  ENNNN    GET    /api/informes
  ENNNN    GET    /api/informes/ventas
  SSSSS    GET    /api/config
  ENNNN    PUT    /api/config/iva_porcentaje
  ENNNN    GET    /api/config/iva_porcentaje/valor
  ENNNN    GET    /api/configuracion/iva_porcentaje/valor
  ENNNN    PUT    /api/impresora
  ENNNN    POST   /api/twilio/test
  SSNNN    GET    /api/gestion-ajustes
  ENNNN    GET    /api/gestion-ajustes/clave
  ENNNN    POST   /api/gestion-ajustes/generar
  ENNNN    GET    /api/usuarios
  ENNNN    POST   /api/usuarios
  ENNNN    PUT    /api/usuarios/web-reparto/1
  SSSSS    GET    /api/usuarios/yo
  SSSSS    POST   /api/usuarios/logout
  SSNNN    POST   /api/usuarios/elevar
  SSSNN    POST   /api/pantalla-cliente/venta
  ENNNN    PUT    /api/pantalla-cliente/ajustes
  ENNNN    POST   /api/pantalla-cliente/codigo
  SSNNN    GET    /api/fichajes
  SSNNN    GET    /api/fichajes/camareros
  SSNNN    PUT    /api/fichajes/camareros/3/codigo
`
  .trim()
  .split('\n')
  .map((linea) => linea.trim());

// The line itself serves as the name of the test, so a failure shows the request and the letters
// expected.
test.each(CASOS)('%s', (caso) => {
  // The flags are optional and default to an empty text. A line that does not fit the pattern
  // gives null, and the destructuring then fails the test.
  const [, letras, marcas = '', metodo, ruta] = /^(\w{5})(?: +(m?a))? +([A-Z]+) +(\S+)$/.exec(
    caso,
  ) as string[];
  const veredictos = ROLES.map((rol) => evaluar({ rol, metodo: String(metodo), ruta: String(ruta) }));
  const letra = { ok: 'S', elevacion: 'E', denegado: 'N' };
  expect(veredictos.map((v) => letra[v.veredicto]).join('')).toBe(letras);

  // Confirmation is claimed for every role, to prove that it helps none but the owner.
  const elevadas = ROLES.map((rol) =>
    evaluar({ rol, metodo: String(metodo), ruta: String(ruta), elevada: true }),
  );
  // Replacing the first E is enough, since only the owner's letter can be one: ENNNN must become
  // SNNNN, and any other line must stay as it was.
  expect(elevadas.map((v) => letra[v.veredicto]).join('')).toBe(letras?.replace('E', 'S'));
  // A verdict leaves `anota` out when nothing is to be logged, hence the default.
  expect([elevadas[0]?.motivo, elevadas[0]?.anota ?? false]).toEqual([
    marcas.includes('m'),
    marcas.includes('a'),
  ]);
});

// `constructor` is a name that plain objects inherit, so a bare lookup in the table of roles would
// find something.
test('a role that does not exist may do nothing', () => {
  expect(evaluar({ rol: 'constructor', metodo: 'GET', ruta: '/api/pedidos' }).veredicto).toBe('denegado');
});
