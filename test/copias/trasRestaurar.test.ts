// The morning after a restore: what has moved on since the copy was made stays as it is.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { Base } from '../../server/db/sqlite.ts';
import { getConfig, setConfig } from '../../server/services/config/configService.ts';
import { aplicarRestauracionPendiente } from '../../server/services/copias/aplicarRestauracion.ts';
import { olvidarEnlace } from '../../server/services/equipos/enlaceMaster.ts';
import { siguienteNumero } from '../../server/services/verifactu/contenidoRegistro.ts';
import { abrirOtroPc } from '../elenco/copias.ts';
import { abrirEnCadaPrueba, ana, local, reabrir, servirMesa } from '../elenco/escena.ts';
import { EMPRESA } from '../elenco/facturacion.ts';
import { emparejar, type Terminal } from '../elenco/terminales.ts';
import { abrirCentral, type Central } from '../terceros/central.ts';

abrirEnCadaPrueba();

let central: Central;
let tablet: Terminal;
const DE_FUERA = { 'X-Forwarded-For': '192.168.1.50' };
const RESTAURAR = '/api/backup/completa/restaurar';

const ajustar = (ajustes: Record<string, string>) => {
  for (const [clave, valor] of Object.entries(ajustes)) setConfig(local.db, clave, valor);
};
const facturas = () =>
  local.db.sql.all<{ n: string }>`SELECT numero_texto AS n FROM fact_facturas ORDER BY id`.map(({ n }) => n);
const avisos = (db: Base): string[] => getConfig(db, 'avisos_tras_restaurar')?.split('\n') ?? [];

/** How the tablet is received, wherever the principal listens now. */
const entrar = async () => (await local.persona('Tablet', tablet.cabeceras).get('/api/pedidos')).status;

async function vender(): Promise<void> {
  await ana.cobrar((await servirMesa()).id);
  await local.todoHecho();
}

function registrar(numero: number): void {
  local.db.sql
    .run`INSERT INTO verifactu_registros (pedido_id, serie, numero, num_serie_factura, fecha_expedicion,
      cuota_total, importe_total, huella_actual, fecha_hora_huso_gen_registro, xml_firmado, qr_url)
    VALUES (1, 'A', ${numero}, ${`A${numero}`}, '', 0, 0, '', '', '', '')`;
}

/** Something happens between the end of the program and its next start. */
function alCerrar(hacer: () => unknown): void {
  const { servidor } = local;
  const cerrar = servidor.close;
  servidor.close = () => {
    cerrar();
    hacer();
  };
}

/** The power goes when the copy has just taken the place of the base. */
function cortarArranque(): void {
  const { aplicada } = aplicarRestauracionPendiente(join(local.carpeta, 'pos.db'), '');
  expect(aplicada).toBe(true);
}

beforeEach(async () => {
  central = await abrirCentral(local);
  tablet = await emparejar(local, central, 'Tablet');
  ajustar({
    local_nif: 'B12345674',
    cartaweb_huella_carta: 'la de entonces',
    carta_actual_hash: 'la de entonces',
    carta_master_version: '3',
    carta_master_version_web: '8',
  });
  await vender();
  registrar(1);
});

test.each([
  ['/api/backup/completa/ahora', 'at once', () => {}],
  ['/api/backup/ahora', 'after a start that was cut short', cortarArranque],
])(
  'a copy made with %s and applied %s brings back no link, terminal, number or menu of the past',
  async (copiar, _, antesDeAbrir) => {
    const { secreto } = local.db.sql.get<{ secreto: string }>`SELECT secreto FROM terminales` ?? {};
    local.db.exec('UPDATE terminales SET secreto = NULL');
    const epoca = getConfig(local.db, 'gestion_epoca');
    const { ruta } = await ana.lograr('POST', copiar);

    local.db.sql.run`UPDATE terminales SET secreto = ${secreto as string}`;
    central.credenciales.token = 'token-nuevo';
    central.enlazar(local);
    await ana.lograr('POST', `/api/terminal/1/revocar`);
    await vender();
    await vender();
    await ana.lograr('POST', '/api/facturas/completa-de-pedido', { pedido_id: 3, cliente: EMPRESA });
    registrar(7);
    local.db.exec("UPDATE verifactu_registros SET estado = 'SYNCHRONIZED', csv_rvs = 'CSV' || id");
    ajustar({ carta_master_version: '5', master_config_version: '9', master_config_fallida: '10' });
    local.db.exec('DELETE FROM cartaweb_fotos');

    await ana.lograr('POST', RESTAURAR, { ruta });
    alCerrar(antesDeAbrir);
    await reabrir();
    expect(facturas()).toHaveLength(1);
    expect(getConfig(local.db, 'slave_token')).toBe('token-nuevo');
    expect(await entrar()).toBe(403);
    expect(local.db.sql.get`SELECT secreto FROM terminales`).toEqual({ secreto });
    const claves = ['carta_master_version', 'carta_master_version_web', 'master_config_version'];
    expect(claves.map((clave) => getConfig(local.db, clave))).toEqual(['5', '8', null]);
    expect(['master_config_fallida', 'carta_actual_hash'].map((clave) => getConfig(local.db, clave))).toEqual(
      [null, null],
    );
    expect(getConfig(local.db, 'cartaweb_huella_carta')).toBe('desconocida');
    expect(getConfig(local.db, 'gestion_epoca')).not.toBe(epoca);
    expect(siguienteNumero(local.db).numero).toBe(8);
    expect(local.db.sql.all`SELECT estado, csv_rvs FROM verifactu_registros`).toEqual([
      { estado: 'SYNCHRONIZED', csv_rvs: 'CSV1' },
    ]);
    await vender();
    expect(facturas().map((numero) => numero.slice(-5))).toEqual(['00001', '00004']);
    const anio = new Date().getFullYear();
    expect(avisos(local.db)).toEqual([
      expect.stringContaining(
        `después de la copia: de A-${anio}-00002 a A-${anio}-00003, F-${anio}-00001, de A2 a A7. `,
      ),
    ]);
  },
);

test('a copy of all that was invoiced leaves nothing to tell', async () => {
  const { ruta } = await ana.lograr('POST', '/api/backup/completa/ahora');
  await ana.lograr('POST', RESTAURAR, { ruta });
  await reabrir();
  expect(avisos(local.db)).toEqual([]);
});

test('a terminal that was paired again after its revocation stays', async () => {
  await ana.lograr('POST', '/api/terminal/1/revocar');
  local.db.exec("UPDATE terminales SET revocado_at = datetime('now', '-1 hour')");
  const vieja = (await ana.lograr('POST', '/api/backup/ahora')).ruta;
  local.db.exec("UPDATE terminales SET estado = 'activo'");
  const { ruta } = await ana.lograr('POST', '/api/backup/completa/ahora');
  for (const copia of [vieja, ruta]) {
    await ana.lograr('POST', RESTAURAR, { ruta: copia });
    await reabrir();
  }
  expect(await entrar()).toBe(200);
});

test('a device token that was replaced after the copy stays out, with a link or without', async () => {
  const entra = async (token: string) =>
    (await local.persona('Móvil', { ...DE_FUERA, 'X-Dispositivo-Token': token }).get('/api/pedidos')).status;
  const robado = (await ana.lograr('POST', '/api/red/token')).token;
  local.db.exec("UPDATE configuracion SET updated_at = datetime('now', '-1 day')");
  const { ruta } = await ana.lograr('POST', '/api/backup/completa/ahora');
  const { token } = await ana.lograr('POST', '/api/red/token');
  for (const conEnlace of [true, false]) {
    if (!conEnlace) olvidarEnlace(local.db);
    await ana.lograr('POST', RESTAURAR, { ruta });
    await reabrir();
    expect([await entra(robado), await entra(token)]).toEqual([401, 200]);
  }
});

test.each(['/api/backup/completa/ahora', '/api/backup/ahora'])(
  'another PC is told what it cannot know or read in a copy of %s, and keeps strangers out',
  async (copiar) => {
    setConfig(local.db, 'redsys_secret_key', 'secreta', { secret: true });
    setConfig(local.db, 'cartaweb_token', 'secreto', { secret: true });
    ajustar({ cartaweb_activa: 'si', verifactu_certificado_ruta: '/no/esta.p12' });
    local.db.sql.run`INSERT INTO facturas (pedido_id, estado) VALUES (${(await servirMesa()).id}, 'error')`;
    await ana.lograr('POST', '/api/red/token');
    local.db.exec('DELETE FROM terminales');
    const { ruta } = await ana.lograr('POST', copiar);
    const otro = {
      disponible: () => true,
      cifrar: (texto: string) => Buffer.from(texto),
      descifrar(): string {
        throw new Error('de otro PC');
      },
    };
    const pc = await abrirOtroPc({ cifrado: otro });
    await pc.local.persona('Eva').lograr('POST', RESTAURAR, { ruta });
    for (let vez = 0; vez < 2; vez++) {
      await pc.reabrir();
      expect(avisos(pc.local.db)).toEqual([
        expect.stringMatching(
          /^La copia es del \d+\/\d+\/\d{4} a las \d\d:\d\d: las facturas emitidas después/,
        ),
        expect.stringMatching(/^Facturas sin confirmar: pedido 2 \(\d+\/\d+\/\d{4}\)\. Búscalas/),
        expect.stringMatching(/^La carta web se ha parado/),
        expect.stringMatching(/^Falta el certificado/),
        expect.stringMatching(/: Redsys\./),
        expect.stringMatching(/^Los móviles y tablets no pueden entrar/),
      ]);
      expect((await pc.local.persona('Extraño', DE_FUERA).get('/api/clientes')).status).toBe(401);
    }
  },
);

test('an old PC of the restaurant, whose own invoices end before the copy, cannot know how many came after it', async () => {
  const viejo = await abrirOtroPc();
  for (let vez = 0; vez < 2; vez++) {
    const { ruta } = await ana.lograr('POST', '/api/backup/ahora');
    await viejo.local.persona('Eva').lograr('POST', RESTAURAR, { ruta });
    await viejo.reabrir();
    expect(avisos(viejo.local.db)).toEqual([
      expect.stringMatching(/^La copia es del .* pon una serie nueva/),
    ]);
    await vender();
  }
});

test('a replaced base that cannot be read does not stop the restore', async () => {
  const { ruta } = await ana.lograr('POST', '/api/backup/completa/ahora');
  await vender();
  await ana.lograr('POST', RESTAURAR, { ruta });
  alCerrar(() => writeFileSync(join(local.carpeta, 'pos.db'), 'ruido'.repeat(1000)));
  await reabrir();
  expect([facturas().length, getConfig(local.db, 'cartaweb_huella_carta')]).toEqual([1, 'desconocida']);
  expect(avisos(local.db)).toEqual([expect.stringContaining('las facturas emitidas después')]);
});
