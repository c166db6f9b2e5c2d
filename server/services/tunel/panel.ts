// The heartbeat to a monitoring panel at an address that the owner types. It needs no tunnel, and shares
// nothing with the central server's protocol.
import type { LatidoDelPanel, ResultadoPanel } from '../../../comun/tipos/enlace.ts';
import type { Base } from '../../db/sqlite.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { esRegistro } from '../../utils/json.ts';
import { conTope, type Reloj, relojDelSistema } from '../../utils/reloj.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { exigirOtroServidor } from '../equipos/origenPeticion.ts';
import { listarImpresoras } from '../impresion/impresoraDirecta.ts';
import { textoDelFallo } from './protocolo/peticionMaster.ts';
import { ultimoPedido } from './protocolo/puestaEnMarcha.ts';

const TIMEOUT_MS = 8000;
/** A print job stays failed for ever once its retries are used up. */
const VENTANA_ERROR_RECIENTE_MIN = 30;

export async function enviarHeartbeat(db: Base, reloj: Reloj = relojDelSistema): Promise<ResultadoPanel> {
  const url = getConfig(db, 'panel_url')?.trim();
  if (!url)
    return { ok: false, estado: 'sin_url', mensaje: 'No hay "URL del panel" configurada en Ajustes.' };
  const clave = getConfig(db, 'panel_api_key') ?? '';
  const payload = await construirLatido(db);
  console.log('[heartbeat] payload que se envía a', url, '→', JSON.stringify(payload));

  let contestacion: Awaited<ReturnType<typeof enviar>>;
  try {
    exigirOtroServidor(db, url);
    contestacion = await conTope(reloj, TIMEOUT_MS, (signal) => enviar(url, clave, payload, signal));
  } catch (error) {
    const mensaje = textoDelFallo(error, clave);
    console.error('[heartbeat] no se pudo enviar el heartbeat:', mensaje);
    return { ok: false, estado: 'sin_conexion', payload, mensaje };
  }

  const { ok, status, respuesta } = contestacion;
  const { config_pendiente, error } = esRegistro(respuesta) ? respuesta : {};
  aplicarConfigPendiente(db, config_pendiente);
  const queja = (typeof error === 'string' && error) || `El panel respondio ${status}`;
  const mensaje = ok ? 'El panel confirmo la recepcion.' : queja;
  return { ok, estado: ok ? 'enviado' : 'http_error', status, payload, respuesta, mensaje };
}

async function enviar(url: string, clave: string, payload: LatidoDelPanel, signal: AbortSignal) {
  const contestacion = await fetch(url, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...(clave ? { Authorization: `Bearer ${clave}` } : {}) },
    body: JSON.stringify(payload),
    redirect: 'manual',
    signal,
  });
  const { ok, status, statusText } = contestacion;
  const respuesta: unknown = await contestacion.json().catch(() => null);
  console.log(
    '[heartbeat] respuesta del panel:',
    status,
    statusText,
    respuesta ? JSON.stringify(respuesta) : '',
  );
  return { ok, status, respuesta };
}

async function construirLatido(db: Base): Promise<LatidoDelPanel> {
  const publica = getConfig(db, 'url_publica')?.trim() ?? '';
  console.log('[heartbeat] url_publica leída de Ajustes:', JSON.stringify(publica));
  const conectada = await impresoraConectada(getConfig(db, 'impresora_nombre'));
  return {
    local_id: getConfig(db, 'local_nombre') || null,
    printer_ok: conectada,
    tunnel_active: !!publica,
    tunnel_url: publica || null,
    last_order_at: ultimoPedido(db),
    error: conectada ? null : errorReciente(db),
  };
}

async function impresoraConectada(nombre: string | null): Promise<boolean> {
  if (!nombre) {
    console.log(
      '[heartbeat] impresora_nombre no está configurado en Ajustes — se reporta impresora_conectada=false',
    );
    return false;
  }
  try {
    const impresoras = await listarImpresoras();
    const vistas = impresoras.map(
      (una) => `${una.nombre} (conectada=${una.conectada}, estado=${una.estado})`,
    );
    console.log('[heartbeat] impresoras detectadas por Windows:', vistas.join(', '));
    console.log('[heartbeat] impresora seleccionada en Ajustes:', JSON.stringify(nombre));
    const elegida = impresoras.find((una) => una.nombre === nombre);
    if (!elegida) {
      console.log(
        '[heartbeat] ninguna impresora detectada coincide con el nombre guardado — revisa mayúsculas/espacios',
      );
    }
    return elegida?.conectada ?? false;
  } catch (error) {
    console.error('[heartbeat] listarImpresoras() falló al comprobar la impresora:', mensajeDe(error));
    return false;
  }
}

const errorReciente = (db: Base): string | null =>
  db.sql.get<{ error: string }>`SELECT ultimo_error AS error FROM impresiones
    WHERE estado = 'error' AND ultimo_error IS NOT NULL
      AND updated_at >= datetime('now', ${`-${VENTANA_ERROR_RECIENTE_MIN} minutes`})
    ORDER BY updated_at DESC LIMIT 1`?.error || null;

/** A panel can change the public address and nothing else. Customers' payment QRs are made from it. */
function aplicarConfigPendiente(db: Base, pendiente: unknown): void {
  for (const [clave, valor] of Object.entries(esRegistro(pendiente) ? pendiente : {})) {
    const url = typeof valor === 'string' ? valor.trim() : '';
    if (clave !== 'url_publica') {
      console.warn(`[heartbeat] el panel mando una clave de config no permitida, se ignora: "${clave}"`);
    } else if (url.length <= 500 && /^https?:\/\/\S+$/i.test(url) && URL.canParse(url)) {
      setConfig(db, clave, url);
      console.log(`[heartbeat] configuracion remota aplicada: ${clave} = ${JSON.stringify(url)}`);
    } else if (url) console.warn('[heartbeat] el panel mando una url_publica no valida, se ignora');
  }
}
