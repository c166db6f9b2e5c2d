// Schema 1 of the remote configuration: what a document may hold, and which settings it changes.
// A message names the field and never its value: it goes to logs, to events and to the central server.
import { esRegistro, type Registro } from '../../../utils/json.ts';

/**
 * Each name is both the key in the document and the name of the setting, and the order here is the
 * order of the writes. A name outside the list is reported as ignored and does not make the
 * document fail.
 */
const CLAVES_API = [
  'retell_api_key',
  'retell_firma_api_key',
  'voz_token',
  'github_token',
  'twilio_account_sid',
  'twilio_auth_token',
  'quaderno_api_key',
  'redsys_secret_key',
];
/** It stands apart: the setting of this name is the owner's own key, and is never written from outside. */
const CLAVE_GESTION = 'gestion_clave';
const SECCIONES = ['api_keys', 'verifactu', 'blocked_urls', 'printer_monitoring', 'network'];
/**
 * The message of the port rule repeats this number as text, so the two have to change together.
 */
const PUERTO_WEBHOOK_MIN = 1024;

/** A document that passed the validation. */
export interface ConfigV1 {
  /**
   * Names that validation ignored may still be in here; planDeAplicacion looks keys up by name and
   * so passes over them.
   */
  api_keys?: Record<string, string | null>;
  verifactu?: { activo?: boolean };
  blocked_urls?: string[];
  /**
   * Null is not accepted in this section: its settings can be replaced but not deleted.
   */
  printer_monitoring?: { enabled?: boolean; printer_name?: string; check_interval_s?: number };
  network?: { public_url?: string | null; webhook_remote_port?: number | null };
}

/** A null value deletes the setting. */
interface Operacion {
  clave: string;
  valor: string | null;
  secret?: true;
  /**
   * The value goes to gestion.aplicarClaveMaster instead of setConfig, and the operation is
   * dropped when no gestion is given.
   */
  gestionMaster?: true;
}

type Regla = readonly [vale: (valor: unknown) => boolean, mensaje: string];

const texto = (max: number) => (valor: unknown) => typeof valor === 'string' && valor.length <= max;
const palabra = (min: number, max: number) => (valor: unknown) =>
  typeof valor === 'string' && valor.length >= min && valor.length <= max && !/\s/.test(valor);
/**
 * Number.isInteger is false for text, so '30' is refused and not converted.
 */
const entero = (min: number, max: number) => (valor: unknown) =>
  Number.isInteger(valor) && Number(valor) >= min && Number(valor) <= max;
const oNull = (vale: Regla[0]) => (valor: unknown) => valor === null || vale(valor);
/**
 * URL.parse gives null for text that is no URL, so the comparison fails without throwing.
 */
const esHttps = (valor: unknown) => texto(500)(valor) && URL.parse(String(valor))?.protocol === 'https:';

const BOOLEANO: Regla = [(valor) => typeof valor === 'boolean', 'debe ser booleano'];
const CLAVE_API: Regla = [oNull(texto(500)), 'debe ser texto de hasta 500 caracteres o null'];
const CLAVE_DE_GESTION: Regla = [
  oNull(palabra(16, 128)),
  'debe ser texto de 16 a 128 caracteres sin espacios, o null',
];

/**
 * Gathers every error it finds instead of stopping at the first, since the caller joins them into
 * one message. A caller must not build the plan while errores has entries; ignoradas alone does
 * not prevent it.
 */
export function validarConfigV1(
  documento: unknown,
  { puertoAsignado }: { puertoAsignado?: number } = {},
): { errores: string[]; ignoradas: string[] } {
  if (!esRegistro(documento)) return { errores: ['config: debe ser un objeto'], ignoradas: [] };
  const errores: string[] = [];
  const ignoradas = Object.keys(documento).filter((nombre) => !SECCIONES.includes(nombre));
  const exigir = (ruta: string, valor: unknown, [vale, mensaje]: Regla) => {
    // Undefined means that the document does not carry the field, which is valid everywhere; null
    // has to be allowed by the rule itself.
    if (valor !== undefined && !vale(valor)) errores.push(`${ruta}: ${mensaje}`);
  };
  // A missing or malformed section gives an empty object, so the code after it can go on; a
  // malformed one adds a single error and none for its fields.
  const seccion = (nombre: string, reglas: Record<string, Regla> = {}): Registro => {
    const valores = documento[nombre];
    exigir(nombre, valores, [esRegistro, 'debe ser un objeto']);
    if (!esRegistro(valores)) return {};
    for (const [campo, regla] of Object.entries(reglas)) exigir(`${nombre}.${campo}`, valores[campo], regla);
    return valores;
  };

  // This section is walked by the document's own names, not by a table of rules, because unknown
  // ones have to be reported.
  for (const [nombre, valor] of Object.entries(seccion('api_keys'))) {
    if (nombre === CLAVE_GESTION) exigir(`api_keys.${nombre}`, valor, CLAVE_DE_GESTION);
    else if (CLAVES_API.includes(nombre)) exigir(`api_keys.${nombre}`, valor, CLAVE_API);
    else ignoradas.push(`api_keys.${nombre}`);
  }
  seccion('verifactu', { activo: BOOLEANO });

  const urls = documento.blocked_urls;
  exigir('blocked_urls', urls, [Array.isArray, 'debe ser una lista']);
  if (Array.isArray(urls)) {
    if (urls.length > 200) errores.push('blocked_urls: máximo 200 entradas');
    for (const [i, url] of urls.entries()) {
      // The index tells which entry is wrong: ['a.example', ''] gives blocked_urls[1].
      exigir(`blocked_urls[${i}]`, url, [palabra(1, 500), 'texto de 1 a 500 caracteres sin espacios']);
    }
  }

  seccion('printer_monitoring', {
    enabled: BOOLEANO,
    printer_name: [texto(200), 'texto de hasta 200 caracteres'],
    check_interval_s: [entero(10, 3600), 'entero entre 10 y 3600'],
  });
  const esPuerto = entero(PUERTO_WEBHOOK_MIN, 65_535);
  const red = seccion('network', {
    public_url: [oNull(esHttps), 'debe ser una URL https o null'],
    webhook_remote_port: [oNull(esPuerto), 'debe ser un puerto entero entre 1024 y 65535 o null'],
  });
  // The port check comes first because both sides may be undefined, and they would then count as
  // equal in a document without a port.
  if (esPuerto(red.webhook_remote_port) && red.webhook_remote_port === puertoAsignado) {
    errores.push('network.webhook_remote_port: no puede ser el mismo puerto que el del túnel principal');
  }
  return { errores, ignoradas };
}

/** Only what the document carries is touched, and always in this order. */
export function planDeAplicacion(documento: ConfigV1): Operacion[] {
  const { api_keys: claves, verifactu, blocked_urls, printer_monitoring: monitor, network } = documento;
  // Gives a list of none or one, so absent fields vanish when the lists are spread. Null does give
  // an operation, the one that deletes.
  const operacion = (clave: string, valor: unknown, marcas: Partial<Operacion> = {}): Operacion[] =>
    valor === undefined ? [] : [{ clave, valor: comoAjuste(valor), ...marcas }];
  return [
    ...CLAVES_API.flatMap((clave) => operacion(clave, claves?.[clave], { secret: true })),
    ...operacion('gestion_clave_master', claves?.[CLAVE_GESTION], { gestionMaster: true }),
    ...operacion('verifactu_activo', verifactu?.activo),
    ...operacion('urls_bloqueadas', blocked_urls),
    ...operacion('monitor_impresora_activa', monitor?.enabled),
    ...operacion('monitor_impresora_nombre', monitor?.printer_name),
    ...operacion('monitor_impresora_intervalo_s', monitor?.check_interval_s),
    ...operacion('url_publica', network?.public_url),
    ...operacion('tunel_webhook_port', network?.webhook_remote_port),
  ];
}

function comoAjuste(valor: unknown): string | null {
  // Settings are kept as text: true becomes 'si', 10 becomes '10' and ['a.example'] becomes
  // '["a.example"]'. Strings are stored without quotes, and null has to be caught before
  // JSON.stringify, which would turn it into the text 'null' and lose the deletion.
  if (typeof valor === 'boolean') return valor ? 'si' : 'no';
  return valor === null || typeof valor === 'string' ? valor : JSON.stringify(valor);
}
