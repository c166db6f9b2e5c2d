/*
 * Exercises the key pair and the pinned host key on real files in a test folder, with the outside
 * tools replaced where a failure or a fixed answer is needed. The first tests cover making,
 * mending and replacing the pair; the later ones cover which host key gets pinned and how the
 * scanner and the ssh probe take turns. Most checks read the whole folder back, so a leftover
 * working file fails them too.
 */
import { readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { carpetaDePrueba } from '../../../../test/elenco/carpetaDePrueba.ts';
import { generarPar, huellaDe } from '../../../../test/elenco/ssh.ts';
import { asegurarPar, instalarPar, leerEstado, regenerarPar, restringirPermisos, rutas } from './claves.ts';
import { keyscanPorDefecto, prepararKnownHosts } from './hostKey.ts';

const par = generarPar();
/**
 * A comment, a key of another type and the wanted ed25519 key, with Windows line ends: only the
 * last may be pinned.
 */
const ESCANEO = `# master.example:22 SSH-2.0\r\nmaster.example ssh-rsa AAAA\r\nmaster.example ${par.publica}\r\n`;
/**
 * Stands in for a tool that rejects, with the given fields, such as `code` or `stderr`, on the
 * error.
 */
const falla = (datos: object) => () => Promise.reject(Object.assign(new Error('no pudo'), datos));

test('the pair is made once, and a public file that is missing or foreign is mended', async () => {
  const dir = carpetaDePrueba();
  const { privada, publica } = rutas(dir);
  expect(await asegurarPar(dir)).toEqual({ creada: true });
  expect(readdirSync(dir)).toEqual(['id_ed25519', 'id_ed25519.pub']);
  const estado = leerEstado(dir);
  expect(estado).toMatchObject({ existe: true, huella: huellaDe(privada) });

  // The public file is first deleted, then overwritten with another pair's line. The state must
  // come back equal, creation time included, which holds only if the private key was left alone.
  for (const estropear of [() => rmSync(publica), () => writeFileSync(publica, par.publica)]) {
    estropear();
    expect(await asegurarPar(dir)).toEqual({ creada: false });
    expect(leerEstado(dir)).toEqual(estado);
  }
});

test('a new pair that fails leaves the old one, and key text only enters a restricted file', async () => {
  const dir = carpetaDePrueba();
  const alRestringir: number[] = [];
  // Records the file's size at the moment of restriction; 0 proves that the key text was not yet
  // inside.
  const restringir = async (ruta: string) => void alRestringir.push(statSync(ruta).size);
  await instalarPar(dir, par.privada, ` ${par.publica}`, { restringir });
  expect(alRestringir).toEqual([0]);

  await expect(regenerarPar(dir, { ejecutar: falla({ code: 'ENOENT' }) })).rejects.toMatchObject({
    codigo: 'SSH_NO_DISPONIBLE',
  });
  // Only the restriction is replaced here, so the real ssh-keygen makes a pair that must then be
  // thrown away.
  await expect(regenerarPar(dir, { restringir: falla({}) })).rejects.toThrow('no pudo');
  await expect(instalarPar(dir, 'otra', 'otra', { restringir: falla({}) })).rejects.toThrow('no pudo');
  // Passing `win32` takes the icacls branch on whatever system runs the test.
  await expect(restringirPermisos('clave', falla({}), 'win32')).rejects.toThrow(/restringir .*: no pudo$/);
  // Exactly two files with the old contents: the failed attempts left no working folder behind.
  // The blank before the public line was trimmed and a line end added.
  expect(readdirSync(dir).map((nombre) => readFileSync(`${dir}/${nombre}`, 'utf8'))).toEqual([
    par.privada,
    `${par.publica}\n`,
  ]);
});

const fijada = (donde: string) => `${donde} ssh-ed25519 ${par.publica.split(' ')[1]}\n`;
/**
 * Had this scanner been asked, the cause would be `no_alcanzable`; any other cause shows that the
 * settings were refused first.
 */
const sinPreguntar = { keyscan: falla({}) };

// Each row gives the changes to the query, part of the result, and the text of known_hosts
// afterwards, where `antes` means untouched. An empty port counts as 22, and the fingerprint is
// accepted without its prefix and with blanks around it.
test.each([
  [{ port: '' }, { ok: true, huella: par.huella }, fijada('master.example')],
  [{ port: 2222, huellaEsperada: ` ${par.huella.slice(7)} ` }, { ok: true }, fijada('[master.example]:2222')],
  [
    { huellaEsperada: 'A'.repeat(43) },
    { causa: 'host_key_no_coincide', huellaRecibida: par.huella },
    'antes',
  ],
  [{ keyscan: async () => `#x ${par.publica}` }, { causa: 'no_alcanzable' }, 'antes'],
  [{ keyscan: falla({ stderr: 'uno\ndos\n' }) }, { causa: 'no_alcanzable', detalle: 'dos' }, 'antes'],
  [{ host: ' ', ...sinPreguntar }, { causa: 'sin_configurar' }, 'antes'],
  [{ host: '-oProxyCommand', ...sinPreguntar }, { causa: 'config_invalida' }, 'antes'],
  [{ port: '70000', ...sinPreguntar }, { causa: 'config_invalida' }, 'antes'],
  [{ huellaEsperada: 'SHA256:corta', ...sinPreguntar }, { causa: 'config_invalida' }, 'antes'],
])('only the expected host key is pinned (case %#)', async (cambios, resultado, archivo) => {
  const dir = carpetaDePrueba();
  writeFileSync(rutas(dir).knownHosts, 'antes');
  const consulta = { host: 'master.example', huellaEsperada: par.huella, dir, keyscan: async () => ESCANEO };
  expect(await prepararKnownHosts({ ...consulta, ...cambios })).toMatchObject(resultado);
  expect(readdirSync(dir).map((nombre) => readFileSync(`${dir}/${nombre}`, 'utf8'))).toEqual([archivo]);
});

test.each([
  ['works', async () => ESCANEO, ESCANEO, 'escanea escanea'],
  ['finds no key', async () => '# nada', ESCANEO, 'escanea sondea escanea sondea'],
  [
    'cannot agree',
    falla({ stderr: 'choose_kex: unsupported KEX method x' }),
    ESCANEO,
    'escanea sondea sondea',
  ],
  [
    'cannot agree, nor can ssh',
    falla({ stderr: 'Unable to negotiate' }),
    '',
    'escanea sondea falla escanea sondea falla',
  ],
  ['is not answered', falla({ stderr: 'Connection refused' }), ESCANEO, 'escanea falla escanea falla'],
])('two readings of the host key when the scanner %s', async (_caso, escanear, sondeado, esperado) => {
  const pasos: string[] = [];
  const anotar = (paso: string, hacer: () => Promise<string>) => () => {
    pasos.push(paso);
    return hacer();
  };
  // Both readings share `recordar`, which is how the second can go straight to the probe after the
  // scanner could not agree. When the probe found nothing either, the scanner is tried again.
  const medios = {
    ejecutar: anotar('escanea', escanear),
    sondeo: anotar('sondea', async () => sondeado),
    recordar: new Set<string>(),
  };
  for (const _vez of [1, 2])
    await keyscanPorDefecto({ host: 'm', port: 22 }, medios).catch(() => pasos.push('falla'));
  expect(pasos.join(' ')).toBe(esperado);
});
