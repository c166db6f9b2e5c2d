import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openDatabase } from '../connection.ts';
import { abrirArchivo, type Base } from '../sqlite.ts';
import { rehacerTabla } from './rehacerTabla.ts';

const ESQUEMA = readFileSync(join(import.meta.dirname, '../schema.sql'), 'utf8');

/** A base from before deliveries, online orders, kiosks and many columns. */
const ANTIGUA = `
  CREATE TABLE configuracion (clave TEXT PRIMARY KEY, valor TEXT, cifrado INTEGER NOT NULL DEFAULT 0,
    updated_at TEXT NOT NULL DEFAULT (datetime('now')));
  CREATE TABLE categorias (id INTEGER PRIMARY KEY AUTOINCREMENT, nombre TEXT NOT NULL, orden INTEGER NOT NULL DEFAULT 0,
    activo INTEGER NOT NULL DEFAULT 1, created_at TEXT NOT NULL DEFAULT (datetime('now')),
    updated_at TEXT NOT NULL DEFAULT (datetime('now')));
  CREATE TABLE productos (id INTEGER PRIMARY KEY AUTOINCREMENT, nombre TEXT NOT NULL, precio INTEGER NOT NULL,
    categoria_id INTEGER REFERENCES categorias(id) ON DELETE RESTRICT, disponible INTEGER NOT NULL DEFAULT 1,
    canal_barra INTEGER NOT NULL DEFAULT 1, orden INTEGER NOT NULL DEFAULT 0,
    created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now')));
  CREATE TABLE clientes (id INTEGER PRIMARY KEY AUTOINCREMENT, nombre TEXT, telefono TEXT UNIQUE,
    created_at TEXT NOT NULL DEFAULT (datetime('now')));
  CREATE TABLE pedidos (id INTEGER PRIMARY KEY AUTOINCREMENT,
    cliente_id INTEGER REFERENCES clientes(id) ON DELETE SET NULL,
    tipo TEXT NOT NULL CHECK (tipo IN ('mesa', 'recogida', 'delivery')), mesa_numero TEXT,
    estado TEXT NOT NULL DEFAULT 'pendiente' CHECK (estado IN ('pendiente', 'aceptado', 'en_preparacion', 'listo', 'entregado', 'cancelado')),
    estado_pago TEXT NOT NULL DEFAULT 'pendiente' CHECK (estado_pago IN ('pendiente', 'pagado')),
    total INTEGER NOT NULL DEFAULT 0, notas TEXT,
    origen TEXT NOT NULL DEFAULT 'tpv' CHECK (origen IN ('tpv', 'retell')),
    created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now')));
  CREATE TABLE items_pedido (id INTEGER PRIMARY KEY AUTOINCREMENT,
    pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
    producto_id INTEGER NOT NULL REFERENCES productos(id) ON DELETE RESTRICT,
    cantidad INTEGER NOT NULL DEFAULT 1, precio_unitario INTEGER NOT NULL, notas TEXT);
  CREATE TABLE pagos (id INTEGER PRIMARY KEY AUTOINCREMENT,
    pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
    importe INTEGER NOT NULL, estado TEXT NOT NULL DEFAULT 'pendiente',
    created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now')));
  CREATE TABLE impresiones (id INTEGER PRIMARY KEY AUTOINCREMENT,
    pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
    estado TEXT NOT NULL DEFAULT 'pendiente', intentos INTEGER NOT NULL DEFAULT 0, ultimo_error TEXT,
    created_at TEXT NOT NULL DEFAULT (datetime('now')), updated_at TEXT NOT NULL DEFAULT (datetime('now')));

  INSERT INTO categorias (nombre) VALUES ('Bocadillos');
  INSERT INTO productos (nombre, precio, categoria_id, canal_barra) VALUES ('Lomo', 550, 1, 1), ('Tortilla', 450, 1, 0);
  INSERT INTO clientes (nombre, telefono) VALUES ('Ana', '600000001');
  INSERT INTO pedidos (id, cliente_id, tipo, estado, estado_pago, total, origen, created_at, updated_at) VALUES
    (1, 1, 'recogida', 'entregado', 'pagado', 550, 'retell', '2024-05-01 12:00:00', '2024-05-01 12:30:00'),
    (2, NULL, 'mesa', 'entregado', 'pagado', 450, 'tpv', '2024-05-01 13:00:00', '2024-05-01 13:40:00'),
    (3, NULL, 'mesa', 'pendiente', 'pendiente', 0, 'tpv', '2024-05-01 14:00:00', '2024-05-01 14:00:00'),
    (9, NULL, 'mesa', 'pendiente', 'pendiente', 0, 'tpv', '2024-05-01 15:00:00', '2024-05-01 15:00:00');
  DELETE FROM pedidos WHERE id = 9;
  INSERT INTO items_pedido (pedido_id, producto_id, cantidad, precio_unitario) VALUES (1, 1, 1, 550), (2, 2, 1, 450);
  INSERT INTO pagos (pedido_id, importe, estado) VALUES (1, 550, 'autorizado');
  INSERT INTO impresiones (pedido_id, estado) VALUES (1, 'enviado');`;

let carpeta: string;
let ruta: string;
const abiertas: Base[] = [];

const abrir = (): Base => {
  const db = openDatabase(ruta);
  abiertas.push(db);
  return db;
};

beforeEach(() => {
  carpeta = mkdtempSync(join(tmpdir(), 'migrar-'));
  ruta = join(carpeta, 'datos', 'pos.db');
});

afterEach(() => {
  for (const db of abiertas.splice(0)) if (db.isOpen) db.close();
  rmSync(carpeta, { recursive: true, force: true });
});

function crearAntigua(): void {
  openDatabase(ruta).close();
  rmSync(ruta);
  const antigua = abrirArchivo(ruta);
  antigua.exec(ANTIGUA);
  antigua.close();
}

/** Every definition and every row, to tell whether an opening changed anything. */
function retrato(db: Base): unknown {
  const objetos = db.sql.all<{ type: string; name: string }>`
    SELECT type, name, sql FROM sqlite_schema ORDER BY type, name`;
  const filas = objetos
    .filter(({ type }) => type === 'table')
    .map(({ name }) => [name, db.prepare(`SELECT * FROM ${name}`).all()]);
  return { objetos, filas };
}

test('an old base opens with all its rows and admits what is new', () => {
  crearAntigua();
  const db = abrir();

  expect(db.esNueva).toBe(false);
  expect(
    db.sql.all`SELECT id, metodo_pago, pagado_at, origen, estado_actualizado_en FROM pedidos ORDER BY id`,
  ).toEqual([
    {
      id: 1,
      metodo_pago: 'tarjeta',
      pagado_at: '2024-05-01 12:30:00',
      origen: 'retell',
      estado_actualizado_en: '2024-05-01 12:00:00',
    },
    {
      id: 2,
      metodo_pago: 'efectivo',
      pagado_at: '2024-05-01 13:40:00',
      origen: 'tpv',
      estado_actualizado_en: '2024-05-01 13:00:00',
    },
    {
      id: 3,
      metodo_pago: null,
      pagado_at: null,
      origen: 'tpv',
      estado_actualizado_en: '2024-05-01 14:00:00',
    },
  ]);
  expect(db.sql
    .get`SELECT (SELECT count(*) FROM items_pedido) AS lineas, (SELECT count(*) FROM pagos) AS pagos,
    (SELECT count(*) FROM impresiones) AS impresiones`).toEqual({ lineas: 2, pagos: 1, impresiones: 1 });
  expect(db.sql.all`SELECT canal_domicilio, eliminado, iva_porcentaje FROM productos ORDER BY id`).toEqual([
    { canal_domicilio: 1, eliminado: 0, iva_porcentaje: 10 },
    { canal_domicilio: 0, eliminado: 0, iva_porcentaje: 10 },
  ]);
  expect(db.sql.get`PRAGMA foreign_keys`).toEqual({ foreign_keys: 1 });
  expect(db.sql.all`PRAGMA foreign_key_check`).toEqual([]);
  expect(existsSync(`${ruta}.antes-repartidores.bak`)).toBe(true);

  db.exec(`UPDATE pedidos SET estado = 'en_reparto' WHERE id = 3`);
  // The id of the order deleted long ago stays used.
  db.exec(
    `INSERT INTO pedidos (tipo, origen) VALUES ('mesa', 'kiosko'), ('recogida', 'web'), ('mesa', 'camarero')`,
  );
  expect(db.sql.all`SELECT id FROM pedidos WHERE id > 3`).toEqual([{ id: 10 }, { id: 11 }, { id: 12 }]);
  db.exec('DELETE FROM pedidos WHERE id = 1');
  expect(db.sql.all`SELECT id FROM pagos`).toEqual([]);
});

test('an old base ends with the same tables, indexes and triggers as a new one', () => {
  crearAntigua();
  const vieja = abrir();
  const nueva = openDatabase(':memory:');
  abiertas.push(nueva);
  const formas = (db: Base) => ({
    otros: db.sql.all`SELECT name FROM sqlite_schema WHERE type <> 'table' ORDER BY name`,
    columnas: db.sql.all`SELECT t.name AS tabla, c.name FROM sqlite_schema t JOIN pragma_table_info(t.name) c
      WHERE t.type = 'table' ORDER BY 1, 2`,
  });
  expect(formas(vieja)).toEqual(formas(nueva));
});

test('a base with every link and trigger admits new origins and kinds of change without losing a row', () => {
  const db = abrir();
  db.exec(`INSERT INTO pedidos (id, tipo, numero_dia, estado_pago) VALUES (4, 'mesa', 7, 'pagado');
    INSERT INTO cobros_pedido (pedido_id, importe, metodo) VALUES (4, 100, 'efectivo');
    INSERT INTO gestion_cambios (seq, tipo, registro_id, payload) VALUES (12, 'ventas', 'T-4', '{}')`);
  const antes = db.sql.all`SELECT name FROM sqlite_schema WHERE type = 'trigger' ORDER BY name`;
  const anterior = ESQUEMA.replace(", 'web', 'kiosko', 'camarero')", ')').replace(/, 'facturas'\)/, ')');
  db.exec('PRAGMA foreign_keys = OFF; DROP VIEW cobrado');
  rehacerTabla(db, anterior, 'pedidos');
  rehacerTabla(db, anterior, 'gestion_cambios');
  expect(() => db.exec("INSERT INTO pedidos (tipo, origen) VALUES ('mesa', 'web')")).toThrow('CHECK');
  db.close();

  const actual = abrir();
  actual.exec(`INSERT INTO pedidos (tipo, origen) VALUES ('mesa', 'web'), ('mesa', 'camarero');
    INSERT INTO gestion_cambios (seq, tipo, registro_id, payload) VALUES (13, 'facturas', 'F-1', '{}')`);
  expect(actual.sql.get`SELECT numero_dia FROM pedidos WHERE id = 4`).toEqual({ numero_dia: 7 });
  expect(actual.sql.all`SELECT seq FROM gestion_cambios ORDER BY seq`).toEqual([{ seq: 12 }, { seq: 13 }]);
  expect(actual.sql.all`SELECT pedido_id FROM cobros_pedido`).toEqual([{ pedido_id: 4 }]);
  expect(actual.sql.all`SELECT name FROM sqlite_schema WHERE type = 'trigger' ORDER BY name`).toEqual(antes);
  expect(readdirSync(join(carpeta, 'datos')).filter((nombre) => nombre.endsWith('.bak'))).toEqual([
    'pos.db.antes-origen-web.bak',
  ]);
});

test('the web orders of an older base stay, and another shop may use their ids', () => {
  const db = abrir();
  db.exec(`DROP TABLE pedidos_web;
    CREATE TABLE pedidos_web (id INTEGER PRIMARY KEY AUTOINCREMENT, externo_id INTEGER NOT NULL UNIQUE,
      created_at TEXT, updated_at TEXT);
    INSERT INTO pedidos_web (externo_id) VALUES (7)`);
  db.close();

  const actual = abrir();
  actual.exec("INSERT INTO pedidos_web (externo_id, destino) VALUES (7, 'otra')");
  expect(actual.sql.all`SELECT destino FROM pedidos_web ORDER BY id`).toEqual([
    { destino: '' },
    { destino: 'otra' },
  ]);
});

test('opening again changes nothing', () => {
  crearAntigua();
  const primera = abrir();
  const antes = retrato(primera);
  primera.close();
  const copias = readdirSync(join(carpeta, 'datos'));
  const segunda = abrir();
  expect(retrato(segunda)).toEqual(antes);
  expect(readdirSync(join(carpeta, 'datos'))).toEqual([...copias, 'pos.db-shm', 'pos.db-wal'].sort());
});

test('a new base says so once and holds the whole schema, or nothing when it was cut off', () => {
  const cortar = () => {
    throw new Error('sin luz');
  };
  expect(() => openDatabase(ruta, cortar)).toThrow('sin luz');
  const nueva = abrir();
  expect(nueva.esNueva).toBe(true);
  expect(existsSync(join(carpeta, 'datos', 'uploads'))).toBe(true);
  const antes = retrato(nueva);
  nueva.close();
  const otraVez = abrir();
  expect(otraVez.esNueva).toBe(false);
  expect(retrato(otraVez)).toEqual(antes);
});

test('lowering a line takes away first the units that the kitchen has not printed', () => {
  const db = openDatabase(':memory:');
  abiertas.push(db);
  db.exec(`INSERT INTO categorias (nombre) VALUES ('Bocadillos');
    INSERT INTO productos (categoria_id, nombre, precio) VALUES (1, 'Lomo', 550);
    INSERT INTO pedidos (id, tipo) VALUES (1, 'mesa');
    INSERT INTO items_pedido (pedido_id, producto_id, precio_unitario, cantidad, pendiente_cocina) VALUES (1, 1, 550, 3, 2)`);
  const pendientes = [4, 2, 1].map((cantidad) => {
    db.sql
      .run`UPDATE items_pedido SET cantidad = ${cantidad}, pendiente_cocina = pendiente_cocina + max(0, ${cantidad} - cantidad)`;
    return db.sql.get`SELECT pendiente_cocina FROM items_pedido`?.pendiente_cocina;
  });
  expect(pendientes).toEqual([3, 1, 0]);
});
