// Power cuts at moments that chance chooses. The test's name tells the seed; SEMILLA=7 cuts at those moments again.
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openDatabase } from '../server/db/connection.ts';
import { azarDe, semillas } from './elenco/azar.ts';
import { amueblarCarta, type Carta } from './elenco/carta.ts';
import { puertoLibre } from './elenco/puertoLibre.ts';
import { crearPersona } from './elenco/restaurante.ts';

const TERMINALES = 4;
const PEDIDOS_DE_CADA_UNO = 15;
const APAGONES = 12;
const [SEMILLA = 0] = semillas(Math.floor(Math.random() * 1_000_000));
/** One for each cut, from 0 to 1. */
const MOMENTOS = Array.from({ length: APAGONES }, azarDe(SEMILLA));

const carpeta = mkdtempSync(join(tmpdir(), 'apagones-'));
const dbPath = join(carpeta, 'pos.db');
let carta: Carta;
let puerto: number;
let servidor: ChildProcess;
let abierto = true;
let cortes = 0;

beforeAll(async () => {
  const db = openDatabase(dbPath);
  carta = amueblarCarta(db);
  db.close();
  puerto = await puertoLibre();
  encender();
});
afterAll(() => {
  abierto = false;
  servidor.kill('SIGKILL');
  rmSync(carpeta, { recursive: true, force: true });
});

/** Every other power cut comes right after a commit, the rest at any moment. */
function encender(): void {
  const programa = join(import.meta.dirname, 'elenco/servidorAparte.ts');
  const momento = MOMENTOS[cortes];
  const tras = momento !== undefined && cortes % 2 === 0 ? [String(1 + Math.floor(momento * 12))] : [];
  servidor = spawn(process.execPath, [programa, dbPath, String(puerto), ...tras], { stdio: 'ignore' });
  servidor.on('exit', () => {
    cortes++;
    if (abierto) encender();
  });
}

test(`cutting the power at any moment neither loses a save nor makes it twice: SEMILLA=${SEMILLA}`, async () => {
  let respondidas = 0;
  const cortar = () => {
    const momento = MOMENTOS[cortes];
    if (momento !== undefined && cortes % 2 === 1 && ++respondidas % 12 === 0) {
      setTimeout(() => servidor.kill('SIGKILL'), momento * 6);
    }
  };

  const terminal = async (n: number) => {
    const persona = crearPersona(`http://127.0.0.1:${puerto}`, `terminal ${n}`, {});
    /** As a terminal does it: again and again with the same key, until an answer arrives. */
    const guardar = async (clave: string, ruta: string, cuerpo: unknown) => {
      for (;;) {
        const respuesta = await persona
          .post(ruta, cuerpo, { 'Idempotency-Key': `${n}-${clave}` })
          .catch(() => null);
        if (respuesta && respuesta.cuerpo.codigo !== 'EN_CURSO') {
          cortar();
          expect(respuesta.status, JSON.stringify(respuesta.cuerpo)).toBeLessThan(300);
          return respuesta.cuerpo;
        }
      }
    };
    for (let i = 0; i < PEDIDOS_DE_CADA_UNO; i++) {
      const items = [{ producto_id: carta.agua.id, cantidad: 2 }];
      const pedido = await guardar(`pedido${i}`, '/api/pedidos', { tipo: 'mesa', items });
      expect(pedido).toMatchObject({ total: 300, items: [{ cantidad: 2 }] });
      for (const importe of [100, 200]) {
        await guardar(`cobro${i}-${importe}`, `/api/pedidos/${pedido.id}/cobros`, {
          importe,
          metodo: 'efectivo',
        });
      }
    }
  };
  await Promise.all(Array.from({ length: TERMINALES }, (_, n) => terminal(n)));

  expect(cortes).toBeGreaterThanOrEqual(APAGONES);
  // What hangs on the last payment is done before anything else is answered.
  await crearPersona(`http://127.0.0.1:${puerto}`, 'Ana', {}).lograr('GET', '/api/health');
  abierto = false;
  servidor.kill('SIGKILL');
  await once(servidor, 'exit');
  const db = openDatabase(dbPath);
  // Midnight may have passed, and the numbers begun again.
  const pedidos = db.sql.all<{ numero_dia: number; puesto: number; estado_pago: string }>`
    SELECT numero_dia, row_number() OVER (PARTITION BY date(created_at, 'localtime') ORDER BY numero_dia) AS puesto,
      estado_pago FROM pedidos`;
  const total = TERMINALES * PEDIDOS_DE_CADA_UNO;
  expect(pedidos).toHaveLength(total);
  expect(pedidos.map(({ numero_dia }) => numero_dia)).toEqual(pedidos.map(({ puesto }) => puesto));
  expect(pedidos.every((pedido) => pedido.estado_pago === 'pagado')).toBe(true);
  const cobrado = db.sql.get`SELECT count(*) AS cobros, sum(importe) AS importe FROM cobros_pedido`;
  expect(cobrado).toEqual({ cobros: total * 2, importe: total * 300 });
  const facturas = db.sql
    .get`SELECT count(*) AS n, count(DISTINCT pedido_id) AS pedidos, max(numero) AS ultima
    FROM fact_facturas`;
  expect(facturas).toEqual({ n: total, pedidos: total, ultima: total });
  db.close();
}, 180_000);
