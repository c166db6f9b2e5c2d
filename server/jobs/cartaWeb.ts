// All the background work of the online menu. Whatever fails here changes only the state that the settings show.
import type { EstadoCartaWeb, FaseCartaWeb, SubidaDeCarta } from '../../comun/tipos/cartaWeb.ts';
import type { Base } from '../db/sqlite.ts';
import { tiempoPorCarga } from '../services/cartaWeb/cartaWebCarga.ts';
import {
  type ClienteCartaWeb,
  crearCliente,
  ErrorCartaWeb,
  leerConfiguracion,
} from '../services/cartaWeb/cartaWebCliente.ts';
import { procesarPedidoWeb, reintentarAcks } from '../services/cartaWeb/importarPedidosWeb.ts';
import { crearSubidaDeCarta } from '../services/cartaWeb/subidaDeCarta.ts';
import { dudaDePrincipal, TEXTO_PRINCIPAL_RECHAZADO } from '../services/equipos/enlaceMaster.ts';
import { contarPendientes } from '../services/telefono/cargaDeCocina.ts';
import { mensajeDe } from '../utils/fallo.ts';
import type { ServidorIo } from '../utils/io.ts';
import { esRegistro } from '../utils/json.ts';
import { crearAlarma, type Reloj } from '../utils/reloj.ts';
import { enElActo } from '../utils/segundoPlano.ts';

const PRIMERA_PASADA_MS = 3000;
/** From the end of one pass to the start of the next. The service closes the shop after 60 s without a poll. */
const INTERVALO_MS = 12_000;

interface Dependencias {
  db: Base;
  io: ServidorIo;
  reloj: Reloj;
  uploadsDir: string;
  puerto(): number;
}

export function iniciarCartaWeb({ db, io, reloj, uploadsDir, puerto }: Dependencias) {
  const estado: EstadoCartaWeb = {
    estado: 'apagada',
    mensaje: null,
    ultimoLatido: null,
    local: null,
    pedidosImportados: 0,
    carta: {
      ultimaSubida: null,
      error: null,
      productos: 0,
      categorias: 0,
      advertencias: [],
      pendiente: false,
    },
  };
  const subida = crearSubidaDeCarta({ db, reloj, uploadsDir, carta: estado.carta });
  const alarma = crearAlarma(reloj);
  let emitido = JSON.stringify(estado);
  let detenido = false;
  /** The shop of the previous pass; null when that pass found the link off or incomplete. */
  let destino: string | null = null;
  /** Undefined until the service has taken one, so that even null corrects what it kept from before. */
  let tiempoEnviado: number | null | undefined;

  async function pasada(): Promise<void> {
    const config = leerConfiguracion(db);
    if (!config.activa || !config.url || !config.token) return quedarParada(config);
    // An order that is fetched here is lost to the PC that may be the principal now.
    const duda = dudaDePrincipal(db);
    if (duda) return duda === 'rechazado' ? fijar('error', TEXTO_PRINCIPAL_RECHAZADO) : undefined;
    const cliente = crearCliente(config, reloj);
    if (cliente.destino !== destino) {
      destino = cliente.destino;
      tiempoEnviado = undefined;
      subida.darPorPendiente();
    }
    const { pedidos, estado: local } = await cliente.pedidos();
    if (detenido) return;
    estado.ultimoLatido = new Date(reloj.ahora()).toISOString();
    estado.local = esRegistro(local) ? local : null;
    fijar('conectada');
    for (const web of Array.isArray(pedidos) ? pedidos : []) await importar(cliente, web);
    emitir();
    await reintentarAcks(db, cliente).catch(() => {});
    await enviarTiempoCarga(cliente).catch((error) => anotar('[cartaweb] tiempo por carga:', error));
    await subida.subirSiToca(cliente).catch((error) => anotar('[cartaweb] carta:', error));
  }

  function quedarParada({ activa, url, urlEscrita }: ReturnType<typeof leerConfiguracion>): void {
    destino = null;
    if (activa) {
      const rechazada = urlEscrita && !url;
      fijar(
        'sin_configurar',
        rechazada ? 'La URL debe empezar por https://' : 'Falta la URL o el token de zoved-uvi',
      );
    } else {
      Object.assign(estado, { ultimoLatido: null, local: null });
      fijar('apagada');
    }
  }

  /** An order that fails is not acknowledged, so the next poll brings it again. */
  async function importar(cliente: ClienteCartaWeb, recibido: unknown): Promise<void> {
    const web = esRegistro(recibido) ? recibido : {};
    try {
      if ((await procesarPedidoWeb(db, io, cliente, web, puerto())).nuevo) estado.pedidosImportados++;
    } catch (error) {
      anotar(`[cartaweb] no se pudo importar el pedido ${nombreDe(web.id)}:`, error);
      estado.mensaje = `No se pudo importar el pedido ${nombreDe(web.codigo || web.id)}: ${mensajeDe(error)}`;
    }
  }

  async function enviarTiempoCarga(cliente: ClienteCartaWeb): Promise<void> {
    const minutos = tiempoPorCarga(contarPendientes(db));
    if (minutos === tiempoEnviado) return;
    await cliente.fijarTiempoCarga(minutos);
    tiempoEnviado = minutos;
  }

  function fijar(fase: FaseCartaWeb, mensaje: string | null = null): void {
    Object.assign(estado, { estado: fase, mensaje });
  }

  function emitir(): void {
    const texto = JSON.stringify(estado);
    if (texto === emitido || detenido) return;
    emitido = texto;
    io.emit('cartaweb:estado', estado);
  }

  /** The service's failures are told by the state, and those after the stop come of a closed base. */
  function anotar(texto: string, error: unknown): void {
    if (!(error instanceof ErrorCartaWeb) && !detenido) console.error(texto, mensajeDe(error));
  }

  function programar(ms: number): void {
    alarma.poner(ms, () =>
      enElActo('cartaweb', async () => {
        await pasada().catch((error) => {
          anotar('[cartaweb]', error);
          fijar(...faseDeFallo(error));
        });
        if (!detenido) programar(INTERVALO_MS);
        emitir();
      }),
    );
  }

  programar(PRIMERA_PASADA_MS);
  return {
    estado: (): EstadoCartaWeb => estado,
    marcarCartaCambiada: subida.marcarCartaCambiada,
    /** A client for the stored settings, whether the link is on or off. */
    cliente: (): ClienteCartaWeb => crearCliente(leerConfiguracion(db), reloj),
    async sincronizarAhora(): Promise<SubidaDeCarta> {
      const config = leerConfiguracion(db);
      if (!config.activa || !config.url || !config.token) {
        throw new ErrorCartaWeb(
          'La integración con zoved-uvi no está activada o le falta la URL o el token',
          'sin_configurar',
        );
      }
      const resultado = await subida.subirAhora(crearCliente(config, reloj));
      emitir();
      return resultado;
    },
    detener(): void {
      detenido = true;
      alarma.quitar();
    },
  };
}

export type CartaWeb = ReturnType<typeof iniciarCartaWeb>;

function faseDeFallo(error: unknown): [FaseCartaWeb, string] {
  if (!(error instanceof ErrorCartaWeb)) return ['error', mensajeDe(error)];
  if (error.status === 401) return ['token_invalido', 'zoved-uvi no acepta el token (revísalo en Ajustes)'];
  if (error.status === 429) return ['error', 'zoved-uvi pide esperar (demasiadas peticiones)'];
  return [error.red ? 'sin_conexion' : 'error', error.message];
}

const nombreDe = (valor: unknown): string =>
  typeof valor === 'string' || typeof valor === 'number' ? String(valor) : '?';
