import { once } from 'node:events';
import { readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { basename, join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { abrirArchivo } from '../server/db/sqlite.ts';
import type { ServidorEnMarcha } from '../server/index.ts';
import { setConfig } from '../server/services/config/configService.ts';
import { fijarMotivoCierre } from '../server/services/tunel/motivoCierre.ts';
import { puertoLibre } from '../test/elenco/puertoLibre.ts';
import type { AjustesLocales } from './ajustes.ts';
import { type CascaronFalso, crearCascaronFalso } from './cascaron/cascaronFalso.ts';
import type { Cascaron } from './cascaron/tipos.ts';
import { PARTES, type Partes } from './partes.ts';
import { crearPrograma } from './programa.ts';

const abiertos: { cascaron: CascaronFalso; terminar(): void }[] = [];

afterEach(() => {
  fijarMotivoCierre('cierre_ordenado');
  for (const { cascaron, terminar } of abiertos.splice(0)) {
    terminar();
    cascaron.borrar();
  }
});

interface Equipo {
  ajustes?: AjustesLocales | string;
  /** What stands where the base should be. */
  base?: string | Buffer;
  pedirAsistente?: boolean;
  partes?: Partial<Partes>;
  cascaron?: Partial<Cascaron>;
}

/** A PC that starts the program; a principal gets a free port. */
async function encender({
  ajustes = {},
  base,
  pedirAsistente = false,
  partes = {},
  cascaron: cambios,
}: Equipo = {}) {
  const cascaron = crearCascaronFalso(cambios);
  const puerto = await puertoLibre();
  const fichero = join(cascaron.carpetaDatos, 'device-settings.json');
  writeFileSync(fichero, typeof ajustes === 'string' ? ajustes : JSON.stringify({ puerto, ...ajustes }));
  if (base) writeFileSync(join(cascaron.carpetaDatos, 'pos.db'), base);
  const url = 'http://tavol.localhost/';
  const programa = crearPrograma(cascaron, { pantallas: '', urlPantallas: url, pedirAsistente, partes });
  abiertos.push({ cascaron, terminar: programa.terminar });
  await programa.arrancar();
  const guardados = (): AjustesLocales => JSON.parse(readFileSync(fichero, 'utf8'));
  return { cascaron, puerto, guardados };
}

/** A central link whose notices are kept, plugged in where the handover gets the running server. */
function conEnlace() {
  const motivos: string[] = [];
  let servidor: ServidorEnMarcha | null = null;
  const partes: Partial<Partes> = {
    crearRelevoEscritorio: (contexto) => ({
      ...PARTES.crearRelevoEscritorio(contexto),
      alIniciado(iniciado) {
        servidor = iniciado;
        iniciado?.app.set('tunel', { cierreOrdenado: async (motivo: string) => motivos.push(motivo) });
      },
    }),
  };
  return { partes, motivos, baseAbierta: () => servidor?.db.isOpen };
}

test('a PC without a saved role is the principal and opens its window on its own server', async () => {
  const { cascaron, puerto } = await encender();

  expect(cascaron.ventanas[0]?.opciones.argumentos).toEqual([
    `--api-base-url=http://localhost:${puerto}`,
    '--canal=barra',
    '--modo=servidor',
    '--modo-pendiente=0',
  ]);
  const salud = await fetch(`http://localhost:${puerto}/api/health`);
  expect(await salud.json()).toEqual({ ok: true });
});

test.each([
  ['a new installation with the wizard asked for', {}, ['--modo=', '--modo-pendiente=1']],
  [
    'a saved terminal, whatever was asked for',
    { modo: 'cliente', ip_servidor: '192.168.1.5' },
    ['--modo=cliente', '--modo-pendiente=0'],
  ],
])('%s runs no server', async (_, ajustes, argumentos) => {
  const { cascaron, puerto } = await encender({ ajustes, pedirAsistente: true });

  expect(cascaron.ventanas[0]?.opciones.argumentos).toEqual(expect.arrayContaining(argumentos));
  await expect(fetch(`http://localhost:${puerto}/api/health`)).rejects.toThrow();
});

test('a factory reset that fails is told to the window', async () => {
  const aplicarResetPendiente = () => ({ aplicado: false, error: 'disco lleno' });
  const { cascaron } = await encender({ partes: { aplicarResetPendiente } });
  expect(cascaron.sincrono('sinAplicar')).toEqual({ cambio: 'reset', error: 'disco lleno' });
});

const RECUPERAR =
  /^Tavol no puede arrancar: la base de datos de este PC está dañada.*Copias de seguridad\n.*Restaurar desde una copia/s;

/** It opens, and fails when its orders are read. */
async function conUnaPaginaRota(): Promise<Buffer> {
  const { cascaron } = await encender();
  abiertos.pop()?.terminar();
  const ruta = join(cascaron.carpetaDatos, 'pos.db');
  const db = abrirArchivo(ruta);
  const { rootpage, tamano } = db.sql.get<{ rootpage: number; tamano: number }>`
    SELECT rootpage, (SELECT page_size FROM pragma_page_size) AS tamano FROM sqlite_master
    WHERE name = 'cobros_efectivo_master'` ?? { rootpage: 0, tamano: 0 };
  setConfig(db, 'backup_carpeta', 'E:\\copias');
  db.close();
  const base = readFileSync(ruta);
  cascaron.borrar();
  return base.fill('ruido', (rootpage - 1) * tamano, rootpage * tamano);
}

test('a principal whose port cannot be used opens without a server, and goes back to a port that can', async () => {
  const otro = createServer().listen(0);
  await once(otro, 'listening');
  const { port: ocupado } = otro.address() as AddressInfo;
  for (const [puerto, motivo] of [
    [ocupado, `El puerto ${ocupado} lo está usando otro programa`],
    [6000, 'Los navegadores no dejan usar el puerto 6000'],
  ] as const) {
    const { cascaron, guardados } = await encender({ ajustes: { puerto } });
    expect(cascaron.ventanas).toHaveLength(1);
    expect(cascaron.sincrono('sinPuerto')).toContain(motivo);

    const elegir = (otroPuerto: number) =>
      cascaron.llamar('posConfig.setDeviceSettings', { puerto: otroPuerto });
    await expect(elegir(puerto)).rejects.toThrow(motivo);
    const libre = await puertoLibre();
    await elegir(libre);
    expect(guardados().puerto).toBe(libre);
    await cascaron.llamar('posConfig.restartApp');
    expect(await cascaron.fin).toBe('reinicio');
  }
  otro.close();
});

test('a principal made a terminal without being paired still knows that it has a base', async () => {
  const { cascaron, guardados } = await encender();
  await cascaron.llamar('posConfig.setDeviceSettings', { modo: 'cliente', ip_servidor: '192.168.1.5' });
  expect(await cascaron.llamar('posConfig.getDeviceSettings')).toMatchObject({
    modo: 'cliente',
    terminal_dado_de_alta: false,
    tiene_base: true,
  });
  await cascaron.llamar('posConfig.elegirPrincipal');
  expect(guardados().modo).toBe('servidor');
});

test('a start that cannot go on says why and ends with a code', async () => {
  const casos: [Equipo, RegExp][] = [
    [{ ajustes: { modo: 'cliente' } }, /no tiene configurada la IP del servidor/],
    [{ ajustes: '{"modo":"cli' }, /ajustes de este equipo están dañados/],
    [{ base: 'ruido'.repeat(1000) }, RECUPERAR],
    [{ base: await conUnaPaginaRota() }, RECUPERAR],
    [{ base: await conUnaPaginaRota() }, /E:\\copias\ny, de los días .*Copias de seguridad\n/s],
  ];
  for (const [equipo, motivo] of casos) {
    const { cascaron } = await encender(equipo);
    expect(cascaron.avisos).toEqual([expect.stringMatching(motivo)]);
    expect(await cascaron.fin).toBe(1);
  }
});

test('without a browser the principal goes on and says which address to open', async () => {
  const sinNavegador = async () => {
    throw new Error('no hay ningún navegador instalado');
  };
  const { cascaron, puerto } = await encender({ cascaron: { abrirVentana: sinNavegador } });

  expect(cascaron.avisos).toEqual([expect.stringContaining(`http://localhost:${puerto}/`)]);
  expect((await fetch(`http://localhost:${puerto}/api/health`)).ok).toBe(true);
});

test('closing the window leaves the full copy in the documents folder of the shell', async () => {
  const { cascaron } = await encender();
  cascaron.ventanas[0]?.cerrarse('persona');
  await cascaron.fin;
  const copia = join(
    cascaron.carpetaDocumentos,
    'Tavol',
    'Copias de seguridad',
    'Tavol-copia-completa.tavol',
  );
  expect(statSync(copia).size).toBeGreaterThan(0);
});

test('closing the window holds the end back once, for the copy and the notice', async () => {
  const { partes, motivos, baseAbierta } = conEnlace();
  const copia = Promise.withResolvers<{ ok: boolean }>();
  const copiaAlCerrar = vi.fn(() => copia.promise);
  const { cascaron } = await encender({ partes: { ...partes, copiaAlCerrar } });

  cascaron.ventanas[0]?.cerrarse('persona');
  expect(copiaAlCerrar).toHaveBeenCalledOnce();
  expect(baseAbierta()).toBe(true);
  copia.reject(new Error('disco lleno'));

  expect(await cascaron.fin).toBe(0);
  expect(copiaAlCerrar).toHaveBeenCalledOnce();
  expect(motivos).toEqual(['cierre_ordenado']);
  expect(baseAbierta()).toBe(false);
  expect(statSync(join(cascaron.carpetaDatos, 'pos.db-wal'), { throwIfNoEntry: false })?.size ?? 0).toBe(0);
});

test('opened again while it is closing, it starts anew when the copy is done', async () => {
  const copia = Promise.withResolvers<{ ok: boolean }>();
  const { cascaron } = await encender({ partes: { copiaAlCerrar: () => copia.promise } });

  cascaron.ventanas[0]?.cerrarse('persona');
  cascaron.activar();
  copia.resolve({ ok: true });

  expect(await cascaron.fin).toBe('reinicio');
  expect(cascaron.ventanas).toHaveLength(1);
});

test('a restart and the end of the Windows session send the notice and make no copy', async () => {
  for (const [acabar, fin, motivo] of [
    [(c: CascaronFalso) => void c.llamar('posConfig.restartApp'), 'reinicio', 'reinicio'],
    [
      (c: CascaronFalso) => {
        c.terminarSesion();
        c.pedirSalir();
      },
      0,
      expect.any(String),
    ],
  ] as const) {
    const { partes, motivos, baseAbierta } = conEnlace();
    const copiaAlCerrar = vi.fn(async () => ({ ok: true }));
    const { cascaron } = await encender({ partes: { ...partes, copiaAlCerrar } });

    acabar(cascaron);

    expect(await cascaron.fin).toBe(fin);
    expect(motivos).toEqual([motivo]);
    expect(copiaAlCerrar).not.toHaveBeenCalled();
    expect(baseAbierta()).toBe(false);
  }
});

test('a browser that falls comes back, unless it never gets to work', async () => {
  const { cascaron } = await encender();
  const ahora = Date.now();
  const reloj = vi.spyOn(Date, 'now').mockReturnValue(ahora + 60_000);
  cascaron.ventanas[0]?.cerrarse('caida');
  await vi.waitFor(() => expect(cascaron.ventanas).toHaveLength(2));
  await Promise.resolve();

  cascaron.ventanas[1]?.cerrarse('caida');
  reloj.mockRestore();

  expect(cascaron.ventanas).toHaveLength(2);
  expect(cascaron.avisos).toEqual([expect.stringContaining('el navegador se cierra solo')]);
});

const ALTA = { ip: '192.168.1.5', puerto: 4000, codigo: 'ABC', nombre: 'Terraza' };

test('a PC that becomes a terminal keeps its token encrypted and gives it only to the bridge', async () => {
  const token = 'trm_secreto';
  const copiarAntesDeSalir = vi.fn(async () => 'copia.db');
  const { cascaron, guardados } = await encender({
    partes: {
      copiarAntesDeSalir,
      altaTerminalEnPrincipal: async () => ({
        ok: true,
        token,
        terminal: { id: 3, nombre: 'Terraza' },
        host: '192.168.1.5',
        puerto: 4100,
        local: 'Bar',
      }),
    },
  });

  const nombrePrincipal = ` ${'x'.repeat(70)}`;
  const respuesta = await cascaron.llamar('posConfig.altaTerminal', { ...ALTA, nombrePrincipal });

  expect(respuesta).toEqual({ ok: true, terminal: { id: 3, nombre: 'Terraza' }, local: 'Bar' });
  expect(copiarAntesDeSalir).toHaveBeenCalledOnce();
  expect(guardados()).toMatchObject({
    modo: 'cliente',
    ip_servidor: '192.168.1.5',
    puerto: 4100,
    principal_nombre: 'x'.repeat(60),
    terminal_token_cifrado: true,
  });
  expect(JSON.stringify(guardados())).not.toContain(token);
  expect(cascaron.sincrono('terminalToken')).toBe(token);

  await cascaron.llamar('posConfig.setDeviceSettings', { modo: 'servidor' });
  expect(cascaron.sincrono('terminalToken')).toBe('');
  await cascaron.llamar('posConfig.setDeviceSettings', { modo: 'cliente' });
  expect(cascaron.sincrono('terminalToken')).toBe(token);

  await cascaron.llamar('posConfig.olvidarTerminal');
  expect(cascaron.sincrono('terminalToken')).toBe('');
  expect(guardados().modo).toBeUndefined();
});

test('a refused pairing, or one whose token cannot be kept secret, changes no setting', async () => {
  const rechazo = { ok: false, codigo: 'CODIGO_CADUCADO', error: 'Código caducado', local: 'Bar' } as const;
  const sinCifrado = { disponible: () => false, cifrar: () => Buffer.alloc(0), descifrar: () => '' };
  const alta = { token: 'trm_secreto', terminal: { id: 1, nombre: 'T' }, host: '192.168.1.5', puerto: 4000 };
  const casos: [Equipo, object][] = [
    [{ partes: { altaTerminalEnPrincipal: async () => rechazo } }, rechazo],
    [
      {
        partes: { altaTerminalEnPrincipal: async () => ({ ...alta, ok: true, local: '' }) },
        cascaron: { cifrado: sinCifrado },
      },
      { ok: false, codigo: 'ERROR', error: expect.stringContaining('cifrado'), local: '' },
    ],
  ];
  for (const [equipo, respuesta] of casos) {
    const { cascaron, puerto, guardados } = await encender(equipo);
    expect(await cascaron.llamar('posConfig.altaTerminal', ALTA)).toEqual(respuesta);
    expect(guardados()).toEqual({ puerto });
  }
});

test('a print job goes to the printer it names, and an unknown one to none', async () => {
  const impresos: [string, string][] = [];
  const impresoras = vi.fn(async () => ({
    listarImpresoras: async () => [{ nombre: 'Barra', porDefecto: true, conectada: true, estado: '' }],
    comprobarImpresoraConectada: async () => {
      throw new Error('La impresora está apagada');
    },
    imprimirBuffer: async (nombre: string, datos: Buffer) => void impresos.push([nombre, datos.toString()]),
  }));
  const { cascaron } = await encender({
    ajustes: { modo: 'cliente', ip_servidor: '192.168.1.5' },
    partes: { impresoras },
  });
  const ejecutar = (trabajo: object) => cascaron.llamar('posImpresion.ejecutar', trabajo);

  await expect(ejecutar({ tipo: 'borrar' })).rejects.toThrow('Trabajo de impresión desconocido');
  expect(impresoras).not.toHaveBeenCalled();
  expect(await ejecutar({ tipo: 'listar' })).toMatchObject({ impresoras: [{ nombre: 'Barra' }] });
  const datos = Buffer.from('Café').toString('base64');
  expect(await ejecutar({ tipo: 'imprimir', impresora: 'Barra', datos })).toEqual({});
  expect(impresos).toEqual([['Barra', 'Café']]);
  await expect(ejecutar({ tipo: 'comprobar', impresora: 'Barra' })).rejects.toThrow('apagada');

  const abrir = vi.spyOn(cascaron, 'abrirFuera');
  await ejecutar({ tipo: 'abrir', nombre: '../A-2026-1', datos });
  const ruta = `${abrir.mock.calls[0]?.[0]}`;
  expect([basename(ruta), readFileSync(ruta, 'utf8')]).toEqual(['.._A-2026-1.pdf', 'Café']);
  rmSync(ruta);
});
