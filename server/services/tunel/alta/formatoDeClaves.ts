// Reads OpenSSH's two forms of an Ed25519 key: the private block (openssh-key-v1) and the public line.
import { createPrivateKey, createPublicKey } from 'node:crypto';

const TIPO = 'ssh-ed25519';
const marca = (extremo: string) => `-----${extremo} OPENSSH PRIVATE KEY-----`;
const MAGIA = Buffer.from('openssh-key-v1\0');
const RE_BASE64 = /^[A-Za-z0-9+/]+={0,2}$/;
/** What stands before the seed in a PKCS#8 file of an Ed25519 key. */
const CABECERA_PKCS8 = Buffer.from('302e020100300506032b657004220420', 'hex');

type Privada = { clave: Buffer } | { error: string };

/** Gives the 32 bytes of the public key that belongs to the block, or its first fault. */
export function analizarPrivada(pem: string): Privada {
  const lineas = pem
    .split('\n')
    .map((linea) => linea.trim())
    .filter(Boolean);
  const cuerpo = lineas.slice(1, -1).join('');
  if (lineas[0] !== marca('BEGIN') || lineas.at(-1) !== marca('END') || !RE_BASE64.test(cuerpo)) {
    return mal(`no tiene el formato OpenSSH (${marca('BEGIN')})`);
  }
  const bytes = Buffer.from(cuerpo, 'base64');
  if (!bytes.subarray(0, MAGIA.length).equals(MAGIA)) return mal('no es del formato openssh-key-v1');
  try {
    return leerBloque(crearLector(bytes.subarray(MAGIA.length)));
  } catch {
    return mal('está dañada o incompleta');
  }
}

const mal = (porque: string): Privada => ({ error: `La clave privada ${porque}.` });

function leerBloque(bloque: Lector): Privada {
  if (bloque.texto() !== 'none' || bloque.texto() !== 'none') {
    return mal('está protegida con contraseña (passphrase): el panel debe generarla sin ella');
  }
  // The options of the key derivation, which is none.
  bloque.cadena();
  if (bloque.uint32() !== 1) return mal('debe contener exactamente una clave');
  const clave = leerClave(crearLector(bloque.cadena()));
  if (!clave) return mal('no es ed25519');

  const privada = crearLector(bloque.cadena());
  const control = privada.uint32();
  if (privada.uint32() !== control) return mal('está dañada (no coinciden sus marcas internas)');
  if (privada.texto() !== TIPO) return mal('no es ed25519');
  const copia = privada.cadena();
  const secreto = privada.cadena();
  if (!copia.equals(clave) || !secreto.subarray(32).equals(clave)) {
    return mal('está dañada (sus partes no son coherentes)');
  }
  return publicaDe(secreto.subarray(0, 32)).equals(clave)
    ? { clave }
    : mal('está dañada (su parte pública no corresponde a la secreta)');
}

function publicaDe(semilla: Buffer): Buffer {
  const key = Buffer.concat([CABECERA_PKCS8, semilla]);
  const privada = createPrivateKey({ key, format: 'der', type: 'pkcs8' });
  return createPublicKey(privada).export({ format: 'der', type: 'spki' }).subarray(-32);
}

/** Gives the key's 32 bytes and the line with single blanks; nothing for any other kind of line. */
export function analizarPublica(linea: string): { clave: Buffer; linea: string } | undefined {
  const partes = linea.trim().split(/\s+/);
  const [tipo, base64 = '', comentario = ''] = partes;
  if (tipo !== TIPO || partes.length > 3 || !RE_BASE64.test(base64) || !/^[!-~]{0,128}$/.test(comentario))
    return;
  try {
    const lector = crearLector(Buffer.from(base64, 'base64'));
    const clave = leerClave(lector);
    return clave && lector.agotado() ? { clave, linea: partes.join(' ') } : undefined;
  } catch {
    return undefined;
  }
}

function leerClave(lector: Lector): Buffer | undefined {
  if (lector.texto() !== TIPO) return;
  const clave = lector.cadena();
  return clave.length === 32 ? clave : undefined;
}

type Lector = ReturnType<typeof crearLector>;

/** A cursor over SSH's wire form; it throws when fewer bytes are left than it needs. */
function crearLector(bytes: Buffer) {
  let posicion = 0;
  const tomar = (largo: number) => {
    if (largo > bytes.length - posicion) throw new RangeError('faltan bytes');
    posicion += largo;
    return bytes.subarray(posicion - largo, posicion);
  };
  const uint32 = () => tomar(4).readUInt32BE();
  const cadena = () => tomar(uint32());
  return { uint32, cadena, texto: () => cadena().toString(), agotado: () => posicion === bytes.length };
}
