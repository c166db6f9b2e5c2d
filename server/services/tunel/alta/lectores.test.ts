import { expect, test } from 'vitest';
import { comoEnlace, enlaceCon, generarPar, PAQUETE } from '../../../../test/elenco/ssh.ts';
import { sinOpenSsh } from '../ssh/ssh.ts';
import { interpretarEnlace } from './enlaceV2.ts';
import { interpretarPaquete } from './enrolamiento.ts';

const par = generarPar();
const otro = generarPar();
const con = (campos: object) => enlaceCon(par, campos);

/** The key's block after a change to its bytes. */
function alterada(cambiar: (bytes: Buffer) => Buffer): string {
  const [apertura, ...resto] = par.privada.trim().split('\n');
  const cierre = resto.pop();
  const cuerpo = cambiar(Buffer.from(resto.join(''), 'base64')).toString('base64');
  return con({ ssh_private_key: [apertura, cuerpo, cierre].join('\n') });
}
const conOtroByte = (posicion: number) =>
  alterada((bytes) => bytes.fill(bytes.readUInt8(posicion) ^ 2, posicion, posicion + 1));

test('a package is read from a fenced block, with ports as texts', () => {
  const json = JSON.stringify({ ...PAQUETE, ssh_port: ' 0022', slave_id: 12345, otro: 1 }, null, 2);
  const paquete = interpretarPaquete(` \`\`\`JSON\n${json}\n\`\`\`\n`);
  expect(paquete.ok && paquete.valores.map(({ valor }) => valor)).toEqual([
    ...['master.example', '22', PAQUETE.host_key_fingerprint, '12345', PAQUETE.token, '9001', '3001'],
  ]);
});

test.each([
  [' ', ['Pega el paquete']],
  ['{"token": "secreto', ['no es un JSON válido']],
  ['null', ['debe ser un objeto']],
  [[], ['debe ser un objeto']],
  [
    { ...PAQUETE, master_host: '<host>', ssh_port: 0, token: null },
    ['"master_host" está sin rellenar', 'Falta el campo "token".'],
  ],
  [
    {
      master_host: '-oX',
      ssh_port: '22x',
      host_key_fingerprint: 'MD5:aa',
      slave_id: '../x',
      token: ['largo-de-sobra'],
      remote_port: 70000,
      master_api_port: true,
    },
    Object.keys(PAQUETE).map((campo) => `"${campo}" `),
  ],
])('the package %j is refused', (entrada, errores) => {
  expect(interpretarPaquete(entrada)).toEqual({
    ok: false,
    errores: errores.map((e) => expect.stringContaining(e)),
  });
});

test('a link is read also when it comes in pieces, and gives the key as OpenSSH wants it', async () => {
  const enlace = con({ ssh_private_key: par.privada.replaceAll('\n', '\r\n'), webhook_remote_port: '20001' });
  const leido = await interpretarEnlace(`\uFEFF ${enlace.replace(/.{10}/g, '$&\r\n')}`);
  expect(leido).toMatchObject({
    clavePrivada: par.privada,
    clavePublica: par.publica,
    resumen: { webhookPort: 20001 },
  });
  expect(leido.ok && leido.valores.slice(7)).toEqual([
    { clave: 'tunel_ssh_user', valor: 'tunnel' },
    { clave: 'tunel_webhook_port', valor: '20001' },
  ]);
});

test.each([
  ['No es un enlace', con({}).toLowerCase()],
  ['demasiado largo', con({ relleno: 'x'.repeat(13_000) })],
  ['vacío tras el prefijo', comoEnlace('')],
  ['(base64url)', `${con({})}=`],
  ['no es un JSON válido', comoEnlace(`{"token":"${PAQUETE.token}`)],
  ['no es un objeto JSON', comoEnlace('null')],
  ['Versión de enlace', con({ format_version: '2' })],
  ['"token" está sin rellenar', con({ token: `<${PAQUETE.token}>` })],
  ['"ssh_user" no es válido', con({ ssh_user: '-oX' })],
  [
    'Falta el campo "ssh_user". Falta el campo "ssh_public_key".',
    con({ ssh_user: null, ssh_public_key: ' ' }),
  ],
  ['entre 1024 y 65535', con({ webhook_remote_port: 80 })],
  ['entre 1024 y 65535', con({ webhook_remote_port: '' })],
  ['el mismo puerto', con({ webhook_remote_port: 9001 })],
  ['demasiado grande', con({ ssh_private_key: par.privada.repeat(12) })],
  ['no tiene el formato OpenSSH', con({ ssh_private_key: PAQUETE.token })],
  ['openssh-key-v1', conOtroByte(0)],
  ['passphrase', enlaceCon(generarPar('-N', 'contraseña', '-a', '1'))],
  ['exactamente una clave', conOtroByte(38)],
  ['no es ed25519', enlaceCon(generarPar('-t', 'ecdsa'))],
  ['marcas internas', conOtroByte(98)],
  ['no son coherentes', conOtroByte(130)],
  ['no corresponde a la secreta', conOtroByte(170)],
  ['dañada o incompleta', alterada((bytes) => bytes.subarray(0, 150))],
  ['OpenSSH no acepta', alterada((bytes) => Buffer.concat([bytes, Buffer.from('sobra')]))],
  ['no es una clave pública', con({ ssh_public_key: `${par.publica} más` })],
  ['no corresponde a su clave privada.', con({ ssh_public_key: otro.publica })],
])('a link is refused with «%s», and nothing of it is repeated', async (queja, enlace) => {
  const leido = await interpretarEnlace(enlace);
  expect(leido).toEqual({ ok: false, errores: expect.any(Array) });
  const dicho = leido.ok ? '' : leido.errores.join(' ');
  expect(dicho).toContain(queja);
  expect(dicho).not.toMatch(/token-del|[A-Za-z0-9+/]{20}/);
});

test('OpenSSH has the last word on the key, and its absence is told apart', async () => {
  const leer = (derivarPublica: () => Promise<string>) => interpretarEnlace(con({}), { derivarPublica });
  expect(await leer(async () => otro.publica)).toMatchObject({
    errores: [expect.stringContaining('según OpenSSH')],
  });
  expect(await leer(() => Promise.reject(sinOpenSsh(null)))).toMatchObject({ codigo: 'SSH_NO_DISPONIBLE' });
});
