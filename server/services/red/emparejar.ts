// The terminal's side of pairing: its code goes to the chosen principal and to nobody else.
import { esDireccion, esPuerto, PUERTO_POR_DEFECTO } from '../../../comun/direccionDeRed.ts';
import type {
  ComprobacionCodigo,
  DireccionEnRed,
  DireccionPrincipal,
  FalloTerminal,
} from '../../../comun/tipos/puente.ts';
import { esRegistro, textoDe } from '../../utils/json.ts';
import type { EquipoPropio } from '../../utils/network.ts';
import { type Contestacion, pedirInfo, postJson, urlDeTerminal } from './peticiones.ts';

interface Intento extends DireccionPrincipal {
  codigo: string;
  propio: EquipoPropio;
}

export interface AltaEnPrincipal {
  ok: true;
  token: string;
  /** A principal that is too old gives none. */
  secreto?: string;
  terminal: { id: number; nombre: string };
  host: string;
  puerto: number;
  local: string;
}

/**
 * The keys are the codes that callers receive, and `no` pairs each with its text.
 */
const MENSAJES = {
  DIRECCION_INVALIDA: 'La dirección del PC principal no es válida (p. ej. 192.168.1.10).',
  PUERTO_INVALIDO: 'El puerto no es válido (normalmente 4000).',
  ES_ESTE_EQUIPO: 'Esa dirección es la de este mismo equipo: un PC no puede ser terminal de sí mismo.',
  SIN_PRINCIPAL:
    'No se puede conectar con el PC principal. Comprueba que está encendido y en la misma red, y vuelve a intentarlo con el mismo código.',
  NO_ES_PRINCIPAL: 'En esa dirección no contesta un PC principal de Tavol.',
  PRINCIPAL_SIN_ACTIVAR: 'Ese PC principal no está activado con el master: actívalo antes o elige otro.',
  PRINCIPAL_RECHAZADO: 'Ese PC ya no es el principal de su local: el master ha retirado su conexión.',
  PRINCIPAL_ANTIGUO: 'Ese PC principal tiene una versión de Tavol que no sabe reconocer códigos.',
  CODIGO_INVALIDO: 'El servidor no reconoce ese código.',
  RESPUESTA_INVALIDA: 'El PC principal ha contestado algo que no se entiende.',
};

const no = (codigo: keyof typeof MENSAJES, local = ''): FalloTerminal => ({
  ok: false,
  codigo,
  error: MENSAJES[codigo],
  local,
});

/** It spends the code, so it first makes sure of who is at that address. */
export async function altaTerminalEnPrincipal(
  intento: Intento & { nombre: string; equipo: string },
): Promise<AltaEnPrincipal | FalloTerminal> {
  // The address is checked before anything is sent; a bad one costs no request.
  const donde = destinoDe(intento);
  // Only a failure has an `ok` field, a destination has just `ip` and `puerto`, so this tells them
  // apart.
  if ('ok' in donde) return donde;
  const { status, json: info } = await pedirInfo(fetch, donde, 6000);
  // `pedirInfo` does not reject: a refused connection and a timeout both arrive as status 0.
  if (!status) return no('SIN_PRINCIPAL');
  if (info?.principal !== true) return no('NO_ES_PRINCIPAL');
  const local = textoDe(info.local);
  // This catches this same PC when it was reached by a name or an address that `destinoDe` could
  // not recognise. An empty `eq` matches nothing.
  if (info.eq && info.eq === intento.propio.eq) return no('ES_ESTE_EQUIPO', local);
  if (info.motivo === 'sin_activar') return no('PRINCIPAL_SIN_ACTIVAR', local);
  if (info.motivo === 'rechazado') return no('PRINCIPAL_RECHAZADO', local);

  const { codigo, nombre, equipo } = intento;
  const url = urlDeTerminal(donde, 'alta');
  // The code leaves this PC here for the first time, after every check above has passed.
  const alta = await postJson(fetch, url, { codigo, nombre, equipo }, { timeoutMs: 15_000 });
  if (!alta.ok) return negativa(alta, local);
  const { token, secreto, terminal } = alta.json ?? {};
  // Without a token or a terminal the pairing is useless, so a successful status is not enough. A
  // missing `secreto` is accepted.
  if (!textoDe(token) || !esRegistro(terminal)) return no('RESPUESTA_INVALIDA', local);
  // The host and port are those that were just asked, not anything the reply says.
  return {
    ...{ ok: true, token: textoDe(token), secreto: textoDe(secreto) },
    ...{ host: donde.ip, puerto: donde.puerto, local },
    terminal: { id: Number(terminal.id), nombre: textoDe(terminal.nombre) },
  };
}

/** It never spends the code. */
export async function comprobarCodigoEnPrincipal(intento: Intento): Promise<ComprobacionCodigo> {
  const donde = destinoDe(intento);
  if ('ok' in donde) return donde;
  const url = urlDeTerminal(donde, 'comprobar');
  // No question about who is there comes first, since checking leaves the code unspent.
  const respuesta = await postJson(fetch, url, { codigo: intento.codigo }, { timeoutMs: 7000 });
  const { ok, status, json } = respuesta;
  if (!status) return no('SIN_PRINCIPAL');
  if (ok && json?.valido === true) {
    return {
      ...{ ok, valido: true, expira: textoDe(json.expira) || null, terminales: json.terminales ?? null },
      ...{ local: textoDe(json.local), reintento: json.reintento === true },
    };
  }
  // A refusal does not name its restaurant.
  const local = textoDe((await pedirInfo(fetch, donde, 2000)).json?.local);
  // A 404 means that the principal has no such route, not that the code is wrong.
  if (status === 404) return no('PRINCIPAL_ANTIGUO', local);
  // A successful reply without `valido` set to true is a plain no to the code; other statuses keep
  // the principal's own explanation.
  return ok ? no('CODIGO_INVALIDO', local) : negativa(respuesta, local);
}

function destinoDe({ ip: escrita, puerto: escrito, propio }: Intento): DireccionEnRed | FalloTerminal {
  const ip = textoDe(escrita).trim();
  // Null, undefined and an empty text take the default port. A 0 does not: it goes on to
  // `esPuerto` as written.
  const puerto = (escrito ?? '') === '' ? PUERTO_POR_DEFECTO : escrito;
  if (!esDireccion(ip)) return no('DIRECCION_INVALIDA');
  if (!esPuerto(puerto)) return no('PUERTO_INVALIDO');
  // It compares the text as written and resolves no names.
  if (ip.toLowerCase() === 'localhost' || propio.ips.includes(ip)) return no('ES_ESTE_EQUIPO');
  // The port may come as text from a form: '4000' leaves here as 4000.
  return { ip, puerto: Number(puerto) };
}

/**
 * The principal's own code and wording win. A 500 without a JSON body gives 'ERROR' and a message
 * that ends in (500).
 */
function negativa({ status, json }: Contestacion, local: string): FalloTerminal {
  // The principal may have answered the first request and then gone silent, so its `local` is kept
  // here.
  if (!status) return no('SIN_PRINCIPAL', local);
  const error = textoDe(json?.error) || `El PC principal ha contestado con un error (${status}).`;
  return { ok: false, codigo: textoDe(json?.codigo) || 'ERROR', error, local };
}
