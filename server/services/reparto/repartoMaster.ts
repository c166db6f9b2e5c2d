// Feeds the central server's delivery web: the marked orders go out one at a time, each as it is by then.
import { setImmediate as otroTurno } from 'node:timers/promises';
import type { EstadoEnvioReparto, PasadaDeReparto } from '../../../comun/tipos/webReparto.ts';
import { enFila } from '../../utils/enFila.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { crearAlarma } from '../../utils/reloj.ts';
import { enElActo } from '../../utils/segundoPlano.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import { crearBloqueadosWeb, type DependenciasDeBloqueados } from './bloqueadosWeb.ts';
import { type DependenciasDeEnvio, type Envio, enviarPedido, type OpcionesDeEnvio } from './envioPedido.ts';
import {
  estaActivo,
  inicioJornadaUtc,
  marcar,
  marcarDesde,
  marcarDudosos,
  sincronizarActivacion,
} from './marcasReparto.ts';

const VIGILANCIA_MS = 10_000;
const PRIMERA_ESPERA_MS = 5000;
const ESPERA_MAX_MS = 60_000;

const CUENTAS = { ok: 'enviados', omitido: 'omitidos', permanente: 'rechazados' } as const;

export type RepartoMaster = ReturnType<typeof crearRepartoMaster>;

export function crearRepartoMaster(dependencias: DependenciasDeEnvio & DependenciasDeBloqueados) {
  const { db, log, reloj } = dependencias;
  const vigilancia = crearAlarma(reloj);
  let enPasada = false;
  let repetir = false;
  let detenido = false;
  let reenviado = false;
  let fallos = 0;
  let esperarHasta = 0;
  /** The order whose mark is off while it is being sent. */
  let enVuelo: number | null = null;

  const activo = () => estaActivo(db) && masterConfigurado(db);

  /** A payment link may ask for an order that a pass is sending: the older body must not arrive last. */
  const sincronizarPedido = (id: number, opciones?: OpcionesDeEnvio): Promise<Envio> =>
    enFila(db, `reparto:${id}`, () => enviarPedido(dependencias, id, opciones));

  /** `forzar` skips the wait that follows a failure. */
  async function procesar({ forzar = false } = {}): Promise<PasadaDeReparto> {
    if (enPasada) {
      repetir = true;
      return { ocupado: true };
    }
    if (detenido || !activo()) return { enviados: 0 };
    if (!forzar && reloj.ahora() < esperarHasta) return { esperando: true };
    enPasada = true;
    try {
      return await pasada();
    } finally {
      enPasada = false;
    }
  }

  async function pasada(): Promise<PasadaDeReparto> {
    const cuentas = { enviados: 0, omitidos: 0, rechazados: 0 };
    do {
      repetir = false;
      const marcas = db.sql.all<{
        id: number;
      }>`SELECT pedido_id AS id FROM reparto_marcas ORDER BY creada_at, pedido_id`;
      for (const { id } of marcas) {
        const envio = await enviarMarca(id);
        if (envio === 'reintentar') {
          esperarHasta = reloj.ahora() + Math.min(ESPERA_MAX_MS, PRIMERA_ESPERA_MS * 2 ** fallos++);
          return { ...cuentas, error: 'sin conexión con el master' };
        }
        if (envio === 'ok') [fallos, esperarHasta] = [0, 0];
        cuentas[CUENTAS[envio]]++;
        // Orders that need no sending wait for nothing: a day of them would hold up every screen.
        await otroTurno();
      }
    } while (repetir && !detenido);
    return { ...cuentas, error: null };
  }

  /** The mark goes first, so that a change made during the sending leaves a new one. */
  async function enviarMarca(id: number): Promise<Envio> {
    if (detenido) return 'reintentar';
    db.sql.run`DELETE FROM reparto_marcas WHERE pedido_id = ${id}`;
    enVuelo = id;
    const envio = await sincronizarPedido(id).catch((error): Envio => {
      log.error(`reparto: pedido ${id}: ${mensajeDe(error)}`);
      return 'reintentar';
    });
    enVuelo = null;
    if (envio === 'reintentar' && !detenido) marcar(db, [id]);
    return envio;
  }

  /** Only what differs from what the central server last took really goes out. */
  const reenviarHoy = (): number => marcarDesde(db, inicioJornadaUtc(reloj.ahora()));

  /** Its first round makes up for a mark that a power cut took in the middle of a sending. */
  function vigilar(): void {
    vigilancia.poner(VIGILANCIA_MS, vigilar);
    enElActo('reparto', async () => {
      try {
        if (!sincronizarActivacion(db, reloj.ahora())) return;
        if (!reenviado) {
          reenviarHoy();
          marcarDudosos(db);
        }
        reenviado = true;
        await procesar();
      } catch (error) {
        log.error(`reparto: ${mensajeDe(error)}`);
      }
    });
  }

  function detener(): void {
    detenido = true;
    vigilancia.quitar();
    if (enVuelo) marcar(db, [enVuelo]);
  }

  function estado(): EstadoEnvioReparto {
    const cuentas = db.sql.get`SELECT (SELECT count(*) FROM reparto_marcas) AS pendientes,
      (SELECT count(*) FROM reparto_master WHERE enviado <> '') AS mandados` as {
      pendientes: number;
      mandados: number;
    };
    const ultimo = db.sql.get<EstadoEnvioReparto['ultimo']>`SELECT pedido_id, enviado_at FROM reparto_master
      WHERE enviado <> '' ORDER BY enviado_at DESC LIMIT 1`;
    return { activo: activo(), ...cuentas, ultimo: ultimo ?? null };
  }

  return {
    ...crearBloqueadosWeb(dependencias),
    sincronizarPedido,
    procesar,
    reenviarHoy,
    vigilar,
    detener,
    estado,
  };
}
