// Who may do what, judged by method and raw path. A new rule is one line of a table.
import type { IdPantalla } from './tipos/sesion.ts';
import type { Rol } from './tipos/usuario.ts';

/**
 * Any method outside this list, not just GET, is judged as a read by `puedeOperar`.
 */
const ESCRITURA: readonly string[] = ['POST', 'PUT', 'PATCH', 'DELETE'];

/**
 * A method (`*` any, `escritura` any write, or several with blanks between) and a path below `/api/`, where
 * `:n` is a number, `:x` any one segment and a final `/**` the whole area: the path itself and all below it.
 */
type Regla = readonly [metodo: string, ruta: string];

/**
 * The first rule that fits decides, flags included, so a narrow rule with flags must stand before
 * a wider one.
 */
interface ReglaDeDueno {
  regla: Regla;
  /** The user must give a reason. */
  motivo?: true;
  /** The action goes to the action log. */
  anota?: true;
}

/**
 * Used twice: as rules of the owner, and with looser numbers to catch ids written in an odd way. A
 * rule added here gets both.
 */
const ANULACIONES: readonly ReglaDeDueno[] = [
  { regla: ['DELETE', 'pedidos/:n'], anota: true },
  { regla: ['DELETE', 'pedidos/:n/items/:n'], anota: true },
  { regla: ['POST', 'pedidos/:n/items/:n/invitacion'], anota: true, motivo: true },
  { regla: ['DELETE', 'pedidos/:n/cobros'], anota: true },
  { regla: ['DELETE', 'pedidos/:n/cobros/:n'], anota: true },
];

/**
 * Only writing in these areas is reserved to the owner. Reading them depends on the role's own
 * table, save for the few paths listed apart in `DEL_DUENO`.
 */
const AREAS_DE_CONFIGURACION = [
  'config',
  'configuracion',
  'backup',
  'tunel',
  'red',
  'impresora',
  'cocinas',
  'canales',
  'cartaweb',
  'cargos',
  'verifactu',
  'telefono',
  'twilio',
  'actualizaciones',
  'panel',
  'terminal',
  'equipos',
  'impresion-pedidos',
  'supervisores',
  'copia-nube',
  'gestion-ajustes',
  'reset-fabrica',
  'pantalla-cliente/ajustes',
  'pantalla-cliente/imagen',
  'pantalla-cliente/codigo',
  'pantalla-cliente/pantallas',
];

/** The owner's, once the password is confirmed. User administration is judged apart. */
const DEL_DUENO: readonly ReglaDeDueno[] = [
  { regla: ['*', 'informes/**'] },
  { regla: ['GET HEAD', 'config/:x/valor'] },
  { regla: ['GET HEAD', 'configuracion/:x/valor'] },
  { regla: ['GET HEAD', 'gestion-ajustes/clave'] },
  { regla: ['GET HEAD', 'red/token'] },
  ...ANULACIONES,
  { regla: ['POST', 'pedidos/borrar-todos'] },
  { regla: ['*', 'pedidos/borrados/**'] },
  ...AREAS_DE_CONFIGURACION.map((area): ReglaDeDueno => ({ regla: ['escritura', `${area}/**`] })),
];

/**
 * Compared as whole paths: `/api/usuarios/yo` is free, but anything below it counts as user
 * administration.
 */
const RUTAS_LIBRES_DE_USUARIOS = ['lista', 'login', 'logout', 'yo', 'elevar', 'primer-dueno'].map(
  (ruta) => `/api/usuarios/${ruta}`,
);

interface PermisosDeRol {
  /** Read areas; with `todoMenos` every other one. */
  lee: readonly string[] | { todoMenos: readonly string[] };
  /**
   * Rules of method and path, not areas: a role may be able to read an area and change just one
   * thing in it.
   */
  escribe: readonly Regla[];
}

const OPERACION: Record<Rol, PermisosDeRol | 'todo'> = {
  dueno: 'todo',
  encargado: 'todo',
  caja: {
    lee: {
      todoMenos: [
        'informes',
        'analitica',
        'backup',
        'tunel',
        'panel',
        'verifactu',
        'fichajes',
        'gestion-ajustes',
        'proveedores',
      ],
    },
    escribe: [
      ['escritura', 'pedidos/**'],
      ['escritura', 'clientes/**'],
      ['escritura', 'cliente/**'],
      ['escritura', 'pedidos-retell/**'],
      ['escritura', 'pantalla-cliente/venta/**'],
      ['escritura', 'pantalla-cliente/cobro/**'],
      ['escritura', 'pantalla-cliente/gracias/**'],
      ['escritura', 'pantalla-cliente/cancelar/**'],
    ],
  },
  cocina: {
    lee: [
      'pedidos',
      'categorias',
      'productos',
      'cocinas',
      'config',
      'configuracion',
      'canales',
      'usuarios',
      'carta',
      'clientes',
      'actualizaciones/arranque',
    ],
    escribe: [
      ['PATCH', 'pedidos/:n/estado'],
      ['POST', 'pedidos/:n/liberar-cocina'],
      ['POST', 'pedidos/:n/imprimir-pendientes'],
      ['POST', 'pedidos/:n/reimprimir'],
      ['POST', 'pedidos/cocina-lo-sabe'],
      ['POST DELETE', 'pedidos/:n/edicion'],
    ],
  },
  repartidor: {
    lee: [
      'pedidos',
      'categorias',
      'productos',
      'repartidores',
      'repartos',
      'clientes',
      'config',
      'configuracion',
      'canales',
      'usuarios',
      'carta',
      'cocinas',
    ],
    escribe: [
      ['PATCH', 'pedidos/:n/estado'],
      ['POST', 'pedidos/:n/marcar-pagado'],
      ['POST', 'pedidos/:n/cobros'],
      ['POST', 'pedidos/:n/cobro-qr'],
      ['PUT', 'pedidos/:n/propina'],
      ['POST DELETE', 'pedidos/:n/edicion'],
      ['POST PUT PATCH', 'repartidores/**'],
    ],
  },
};

/** Entries of the side menu; null means all. */
export const PANTALLAS_POR_ROL: Record<Rol, readonly IdPantalla[] | null> = {
  dueno: null,
  encargado: [
    'nuevo-pedido',
    'pedidos',
    'mesas',
    'historial',
    'caja',
    'fichajes',
    'facturas',
    'analitica',
    'clientes',
    'productos',
    'actualizaciones',
  ],
  caja: ['nuevo-pedido', 'pedidos', 'mesas', 'historial', 'clientes', 'fichajes'],
  cocina: ['pedidos'],
  repartidor: ['pedidos'],
};

/**
 * What a request demands, whoever makes it. `nadie` refuses even the owner.
 */
interface Nivel {
  nivel: 'dueno_elevado' | 'operacion' | 'nadie';
  motivo?: true;
  anota?: true;
}

/**
 * `elevacion` means that the owner may do it after confirming the password; `denegado` is final
 * for that role.
 */
interface Veredicto {
  veredicto: 'ok' | 'elevacion' | 'denegado';
  motivo: boolean;
  anota?: true;
}

interface Accion {
  rol: string;
  metodo: string;
  /**
   * Still encoded, as it was sent, and without a query: the patterns run from `/api/` to the very
   * end, so an addition would keep an exact rule from fitting.
   */
  ruta: string;
  /** The owner's confirmation of the password is in force. */
  elevada?: boolean;
}

/**
 * First finds what the request demands, then whether the role meets it. Confirmation counts only
 * at the owner's level; it adds nothing to an ordinary operation.
 */
export function evaluar({ rol, metodo, ruta, elevada = false }: Accion): Veredicto {
  const { nivel, motivo = false, anota } = nivelRequerido(metodo, ruta);
  if (nivel === 'operacion') return { veredicto: puedeOperar(rol, metodo, ruta) ? 'ok' : 'denegado', motivo };
  if (nivel === 'nadie' || rol !== 'dueno') return { veredicto: 'denegado', motivo };
  return { veredicto: elevada ? 'ok' : 'elevacion', motivo, ...(anota ? { anota } : {}) };
}

/**
 * The order matters: user administration first, then disguised ids, then the owner's rules, and
 * what is left is an ordinary operation.
 */
function nivelRequerido(metodo: string, ruta: string): Nivel {
  if (esAdminUsuarios(ruta)) return { nivel: 'dueno_elevado' };
  // `DELETE /api/pedidos/%35` fits no rule with `:n`; without this step it would pass as an
  // ordinary write to `pedidos`, which the `caja` role is allowed.
  if (esAnulacionDisfrazada(metodo, ruta)) return { nivel: 'nadie' };
  const deDueno = DEL_DUENO.find(({ regla }) => cumple(regla, metodo, ruta));
  if (!deDueno) return { nivel: 'operacion' };
  const { motivo, anota } = deDueno;
  return { nivel: 'dueno_elevado', ...(motivo ? { motivo } : {}), ...(anota ? { anota } : {}) };
}

const esAnulacion = (metodo: string, ruta: string): boolean =>
  ANULACIONES.some(({ regla }) => cumple(regla, metodo, ruta));

/** Routes would also read «%35» or «5.0» as the number 5, past the rules and the action log. */
const esAnulacionDisfrazada = (metodo: string, ruta: string): boolean =>
  !esAnulacion(metodo, ruta) &&
  ANULACIONES.some(({ regla: [metodos, exacta] }) =>
    cumple([metodos, exacta.replaceAll(':n', ':x')], metodo, ruta),
  );

export const esAdminUsuarios = (ruta: string): boolean =>
  enArea('usuarios', ruta) && !RUTAS_LIBRES_DE_USUARIOS.includes(ruta);

function puedeOperar(rol: string, metodo: string, ruta: string): boolean {
  // An unknown role gets nothing, and neither does a name that the table merely inherits.
  if (!Object.hasOwn(OPERACION, rol)) return false;
  // Stands before the tables because three of the roles have no write rule for `usuarios` and
  // could not log out.
  if (metodo === 'POST' && ruta === '/api/usuarios/logout') return true;
  const permisos = OPERACION[rol as Rol];
  if (permisos === 'todo') return true;
  const { lee, escribe } = permisos;
  // Writes end here: being able to read an area never opens a write to it.
  if (ESCRITURA.includes(metodo)) return escribe.some((regla) => cumple(regla, metodo, ruta));
  return 'todoMenos' in lee
    ? !lee.todoMenos.some((area) => enArea(area, ruta))
    : lee.some((area) => enArea(area, ruta));
}

/**
 * The area must end there or go on with a slash, so `carta` does not cover `carta-archivo`.
 */
const enArea = (area: string, ruta: string): boolean => patron(`${area}/**`).test(ruta);

/**
 * A list such as `POST DELETE` is split at its blank, so that whole method names are compared.
 */
function cumple([metodos, ruta]: Regla, metodo: string, pedida: string): boolean {
  const vale =
    metodos === '*' ||
    (metodos === 'escritura' ? ESCRITURA.includes(metodo) : metodos.split(' ').includes(metodo));
  return vale && patron(ruta).test(pedida);
}

/**
 * The keys come from the tables above and not from requests, so the map stops growing.
 */
const patrones = new Map<string, RegExp>();

function patron(ruta: string): RegExp {
  const conocido = patrones.get(ruta);
  if (conocido) return conocido;
  const cuerpo = ruta.replace('/**', '(/.*)?').replaceAll(':n', '\\d+').replaceAll(':x', '[^/]+');
  // The `s` flag lets the open end of an area match line breaks too. There is no `g` flag, which
  // would make a shared expression remember its position between calls.
  const nuevo = new RegExp(`^/api/${cuerpo}$`, 's');
  patrones.set(ruta, nuevo);
  return nuevo;
}
