// The enrolment link: a package, the login user and a key pair that the panel has registered already.
// It holds secrets, so nothing here logs, and no message repeats anything that was received.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PREFIJO_ENLACE } from '../../../../comun/alta.ts';
import type { ResumenEnlace } from '../../../../comun/tipos/tunel.ts';
import type { Fallo } from '../../../utils/fallo.ts';
import { esRegistro, type Registro } from '../../../utils/json.ts';
import { escribirSecreto } from '../ssh/claves.ts';
import { ejecutarPrograma, faltaElPrograma, rutaBinario, SSH_NO_DISPONIBLE, sinOpenSsh } from '../ssh/ssh.ts';
import { type Entrada, esJson, interpretarPaquete, puertoDe, type Rechazo, rechazo } from './enrolamiento.ts';
import { analizarPrivada, analizarPublica } from './formatoDeClaves.ts';

/**
 * The two keys travel beside `valores`, not inside it: `instalar` hands them to `instalarPar`,
 * while `valores` goes to the settings table.
 */
export interface Enlace {
  ok: true;
  valores: Entrada[];
  resumen: ResumenEnlace;
  clavePrivada: string;
  clavePublica: string;
}

/**
 * `codigo` is there only when OpenSSH could not be run, so the enroller can report `sin_ssh` and
 * not blame the link.
 */
type LecturaEnlace = Enlace | (Rechazo & { codigo?: typeof SSH_NO_DISPONIBLE });

/**
 * One character plus up to 19 more gives the limit of 20. The first class lacks "-", so "-oX" is
 * refused and cannot pass for an ssh option.
 */
const RE_USUARIO_SSH = /^[\w.][\w.-]{0,19}$/;

/**
 * The checks go from cheap to costly: unpacking, fields, key format, and last a run of ssh-keygen.
 * The field faults come back together; after them the first fault ends the reading. Nothing is
 * stored here, and `derivarPublica` can be replaced to do without the real program.
 */
export async function interpretarEnlace(
  texto: string,
  { derivarPublica = derivarPublicaConSshKeygen } = {},
): Promise<LecturaEnlace> {
  const contenido = abrirEnlace(texto);
  if (typeof contenido === 'string') return rechazo(contenido);

  // It gets an object here, so the text cleaning is skipped. The package reader looks up its own
  // field names and ignores the rest, such as `ssh_user`.
  const paquete = interpretarPaquete(contenido);
  // Both lists are joined so that the person sees all the field faults in one go. When the package
  // is refused there is no assigned port, and the webhook port is not compared with it.
  const errores = [
    ...(paquete.ok ? [] : paquete.errores),
    ...fallosPropios(contenido, paquete.ok ? paquete.resumen.puertoAsignado : undefined),
  ];
  if (!paquete.ok || errores.length) return rechazo(...errores);

  // Ends up with LF line ends and exactly one final newline, whatever the JSON carried. This same
  // text is tested by ssh-keygen and later installed.
  const clavePrivada = `${String(contenido.ssh_private_key).replaceAll('\r\n', '\n').trim()}\n`;
  if (clavePrivada.length > 4096)
    return rechazo('La clave privada es demasiado grande para ser una ed25519.');
  const privada = analizarPrivada(clavePrivada);
  if ('error' in privada) return rechazo(privada.error);
  const publica = analizarPublica(String(contenido.ssh_public_key));
  if (!publica) return rechazo('"ssh_public_key" no es una clave pública ssh-ed25519 válida.');
  // Compares the 32 raw bytes, so a different comment on the public line does not matter.
  if (!publica.clave.equals(privada.clave)) {
    return rechazo('La clave pública del enlace no corresponde a su clave privada.');
  }

  try {
    // The default deriver gives an empty text when ssh-keygen refuses the key; `analizarPublica`
    // finds no key type in it and returns nothing.
    const derivada = analizarPublica(await derivarPublica(clavePrivada));
    if (!derivada) return rechazo('OpenSSH no acepta la clave privada del enlace.');
    if (!derivada.clave.equals(publica.clave)) {
      return rechazo('La clave pública del enlace no corresponde a su clave privada (según OpenSSH).');
    }
  } catch (error) {
    // A missing OpenSSH keeps its own message and code. Other errors, such as a temporary file
    // that cannot be written, get a general message, so their text is not passed on.
    const { codigo, message } = error as Fallo;
    return codigo === SSH_NO_DISPONIBLE
      ? { ...rechazo(message), codigo }
      : rechazo('No se pudo comprobar la clave privada con OpenSSH.');
  }

  const sshUser = String(contenido.ssh_user);
  // `fallosPropios` has already refused a bad port, so nothing here means that the link brought
  // none. In that case the setting is left out of `valores` and a port stored earlier stays;
  // `seguirSinWebhook` deals with it if the server refuses it.
  const webhookPort = puertoDe(contenido.webhook_remote_port);
  return {
    ok: true,
    valores: [
      ...paquete.valores,
      { clave: 'tunel_ssh_user', valor: sshUser },
      ...(webhookPort ? [{ clave: 'tunel_webhook_port', valor: String(webhookPort) }] : []),
    ],
    resumen: { ...paquete.resumen, sshUser, formato: 2, ...(webhookPort && { webhookPort }) },
    clavePrivada,
    clavePublica: publica.linea,
  };
}

/** What the link carries, or why it cannot be read. Copied from a screen, it may come split into lines. */
function abrirEnlace(texto: string): Registro | string {
  const enlace = texto.replace(/\s/g, '');
  if (!enlace.startsWith(PREFIJO_ENLACE))
    return `No es un enlace de enrolamiento: debe empezar por ${PREFIJO_ENLACE}`;
  if (enlace.length > 16_384) return 'El enlace es demasiado largo para ser válido.';
  const carga = enlace.slice(PREFIJO_ENLACE.length);
  if (!carga) return 'El enlace está vacío tras el prefijo: cópialo entero.';
  // `Buffer.from` does not fail on characters outside the alphabet, so they have to be caught
  // before decoding. Padding with "=" is refused as well.
  if (/[^\w-]/.test(carga)) {
    return 'El enlace no es válido (base64url): faltan o sobran caracteres. Cópialo entero, sin cambios.';
  }
  const json = Buffer.from(carga, 'base64url').toString();
  if (!esJson(json)) return 'El contenido del enlace no es un JSON válido: está incompleto o alterado.';
  const contenido: unknown = JSON.parse(json);
  if (!esRegistro(contenido)) return 'El contenido del enlace no es un objeto JSON.';
  return contenido.format_version === 2
    ? contenido
    : 'Versión de enlace no soportada (format_version distinto de 2).';
}

/** The faults of the members that a package does not have. */
function* fallosPropios(contenido: Registro, puertoAsignado: number | undefined): Generator<string> {
  const usuario = contenido.ssh_user ?? '';
  if (usuario === '') yield 'Falta el campo "ssh_user".';
  else if (typeof usuario !== 'string' || !RE_USUARIO_SSH.test(usuario)) {
    yield '"ssh_user" no es válido (1-20 caracteres: letras, números, . _ -; sin empezar por "-").';
  }
  for (const campo of ['ssh_private_key', 'ssh_public_key']) {
    const clave = contenido[campo];
    if (typeof clave !== 'string' || !clave.trim()) yield `Falta el campo "${campo}".`;
  }
  // Missing and null both mean no webhooks. A 0 or a blank text is not absent: it goes on and is
  // refused as a port.
  if ((contenido.webhook_remote_port ?? null) === null) return;
  const webhook = puertoDe(contenido.webhook_remote_port, 1024);
  if (!webhook) yield '"webhook_remote_port" debe ser un puerto entero entre 1024 y 65535.';
  else if (webhook === puertoAsignado)
    yield '"webhook_remote_port" no puede ser el mismo puerto que "remote_port".';
}

/** A well-formed key is not enough: the client that opens the tunnel has to accept it. Empty when it does not. */
async function derivarPublicaConSshKeygen(pem: string): Promise<string> {
  const carpeta = mkdtempSync(join(tmpdir(), 'tavol-enlace-'));
  const archivo = join(carpeta, 'k');
  try {
    await escribirSecreto(archivo, pem);
    // The `await` matters: without it `finally` would delete the folder while ssh-keygen still
    // needs the key file. With `-y` the program prints the public key of the private one.
    return await ejecutarPrograma(rutaBinario('ssh-keygen'), ['-y', '-f', archivo], 10_000).catch((error) => {
      if (faltaElPrograma(error)) throw sinOpenSsh(error);
      return '';
    });
  } finally {
    // Runs on success and on failure alike, so the copy of the private key does not outlive the
    // check.
    rmSync(carpeta, { recursive: true, force: true });
  }
}
