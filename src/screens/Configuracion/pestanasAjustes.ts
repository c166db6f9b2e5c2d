// Where each block stands. A block keeps its column, so that one that grows never moves another under a finger.

export type ClaveDeSeccion =
  | 'cargos'
  | 'personales'
  | 'usuarios'
  | 'reset'
  | 'repartidores'
  | 'camareros'
  | 'supervisores'
  | 'acceso_repartidores'
  | 'impresora'
  | 'equipos'
  | 'cocinas'
  | 'impresion_pedidos'
  | 'conexion'
  | 'voz'
  | 'red'
  | 'modo'
  | 'terminales'
  | 'cartaweb'
  | 'gestion'
  | 'pantalla_cliente'
  | 'telefono'
  | 'tiempo_entrega'
  | 'mensaje_de_prueba'
  | 'facturacion'
  | 'estado_verifactu'
  | 'copias';

/** A section by its key, or a group of the schema with the section that ends its block. */
export type ContenidoDePestana = { clave: ClaveDeSeccion } | { grupo: string; final?: ClaveDeSeccion };

export interface PestanaDeAjustes {
  /**
   * A name space apart from the section keys, even where the words match: the tab `repartidores`
   * also holds the section `camareros`.
   */
  id: string;
  titulo: string;
  /** Blocks as wide as the screen, above the columns. */
  arriba?: readonly ContenidoDePestana[];
  /**
   * The outer list holds the columns and each inner one its blocks in order, so a tab with a
   * single column still needs both pairs of brackets.
   */
  columnas: readonly (readonly ContenidoDePestana[])[];
}

/**
 * Each `ClaveDeSeccion` stands here once, either as a `clave` or as the `final` of a group. The
 * compiler rejects an unknown key but not a forgotten one, which would belong to no tab. Group
 * names are plain strings, so a misspelt one compiles too.
 */
export const PESTANAS_AJUSTES: readonly PestanaDeAjustes[] = [
  {
    id: 'datos',
    titulo: 'Datos',
    columnas: [
      [{ grupo: 'local' }, { clave: 'cargos' }, { grupo: 'jornada' }],
      [{ grupo: 'inventario' }, { clave: 'personales' }, { clave: 'usuarios' }, { clave: 'reset' }],
    ],
  },
  {
    id: 'repartidores',
    titulo: 'Personal',
    columnas: [[{ grupo: 'reparto', final: 'repartidores' }], [{ clave: 'camareros' }]],
  },
  {
    id: 'supervisores',
    titulo: 'Supervisores',
    columnas: [[{ clave: 'supervisores' }], [{ clave: 'acceso_repartidores' }]],
  },
  {
    id: 'impresoras',
    titulo: 'Impresoras',
    columnas: [
      [{ clave: 'impresora' }, { clave: 'equipos' }, { clave: 'impresion_pedidos' }],
      [{ clave: 'cocinas' }],
    ],
  },
  {
    id: 'conexiones',
    titulo: 'Conexiones',
    arriba: [{ clave: 'conexion' }, { clave: 'voz' }],
    columnas: [
      [{ grupo: 'acceso_remoto' }, { clave: 'red' }, { clave: 'modo' }, { clave: 'terminales' }],
      [{ clave: 'cartaweb' }, { clave: 'gestion' }],
    ],
  },
  { id: 'pantalla_cliente', titulo: 'Pantalla', columnas: [[{ clave: 'pantalla_cliente' }]] },
  {
    id: 'telefono',
    titulo: 'Teléfono y avisos',
    columnas: [
      [{ grupo: 'retell' }, { clave: 'telefono' }],
      [{ clave: 'tiempo_entrega' }, { grupo: 'twilio', final: 'mensaje_de_prueba' }],
    ],
  },
  {
    id: 'pagos',
    titulo: 'Pagos y facturación',
    columnas: [
      [{ grupo: 'redsys' }, { clave: 'facturacion' }],
      [{ grupo: 'quaderno' }, { grupo: 'verifactu', final: 'estado_verifactu' }],
    ],
  },
  {
    id: 'actualizaciones',
    titulo: 'Actualizaciones y copias',
    columnas: [[{ grupo: 'actualizaciones' }], [{ grupo: 'backup', final: 'copias' }]],
  },
];

/**
 * Flattens a tab into one list, `arriba` first and then column by column: `conexiones` gives its 2
 * wide blocks, then 4 and 2 more, 8 in all. A `final` stays inside its group's entry, so whoever
 * looks for a section here must check both `clave` and `final`.
 */
export const contenidoDe = (pestana: PestanaDeAjustes): ContenidoDePestana[] => [
  ...(pestana.arriba ?? []),
  ...pestana.columnas.flat(),
];
