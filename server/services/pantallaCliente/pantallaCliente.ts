// The customer displays of the premises: each till's state, who may see it, and the wait for its next change.
import { hash, randomBytes } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { PRINCIPAL } from '../../../comun/tipos/equipo.ts';
import type { AjustesDePantalla, RespuestaAPantalla } from '../../../comun/tipos/pantallaCliente.ts';
import { transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { obtenerIpLocal } from '../../utils/network.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { equipoDeReq } from '../equipos/equiposService.ts';
import { autenticar } from '../equipos/terminalesService.ts';
import { leerAspecto } from './ajustes.ts';
import { cajasConPantalla, crearEmparejamiento, listarPantallas } from './emparejamiento.ts';
import { carpetaPromos } from './imagenes.ts';
import { crearMostrador, type DependenciasDeMostrador, EN_ESPERA, type Mostrador } from './mostrador.ts';

const MAX_ESPERA_MS = 25_000;

/** What a display brings with each question. */
interface Credenciales {
  tokenPantalla: string | undefined;
  tokenTerminal: string | undefined;
  /** It asks from the principal PC itself. */
  local: boolean;
  ip: string | null;
}

export type PantallaCliente = ReturnType<typeof crearPantallaCliente>;

export function crearPantallaCliente(dependencias: DependenciasDeMostrador & { carpeta: string }) {
  const { db, reloj, carpeta, puerto } = dependencias;
  const { crearCodigo, emparejar, reconocer } = crearEmparejamiento(db, reloj);
  const arranque = randomBytes(4).toString('hex');
  const mostradores = new Map<string, Mostrador>();
  const esperas = new Set<{ caja: string; acabar(): void }>();
  let detenida = false;

  const mostrador = (caja: string): Mostrador =>
    mostradores.getOrInsertComputed(caja, () => crearMostrador(dependencias, () => despertar(caja)));

  /** Waits while there is nothing newer than `version`. Null when nobody is left to answer, or to be answered. */
  async function preguntar(
    quien: Credenciales,
    version: unknown,
    corte: AbortSignal,
  ): Promise<RespuestaAPantalla | null> {
    const ahora = responder(quien);
    if (ahora.version !== version) return ahora;
    await esperarCambio(ahora.caja, corte);
    return detenida || corte.aborted ? null : responder(quien);
  }

  function responder(quien: Credenciales): RespuestaAPantalla {
    const caja = cajaDe(quien);
    if (!caja) throw fallo('Esta pantalla no está emparejada.', 401, 'PANTALLA_NO_EMPAREJADA');
    const ajustes = leerAspecto(db, carpeta);
    const { estado, cambios } = mostrador(caja).leer();
    // A digest of the look also notices images dropped by hand and a new name of the premises.
    const version = `${arranque}-${caja}-${cambios}-${hash('sha256', JSON.stringify(ajustes)).slice(0, 12)}`;
    return { version, activa: ajustes.activa, caja, estado: ajustes.activa ? estado : EN_ESPERA, ajustes };
  }

  function cajaDe({ tokenPantalla, tokenTerminal, local, ip }: Credenciales): string | undefined {
    if (tokenPantalla) return reconocer(tokenPantalla, ip)?.caja;
    if (!tokenTerminal) return local ? PRINCIPAL : undefined;
    const visto = autenticar(db, tokenTerminal, { ip });
    return visto.ok ? equipoDeReq(visto) : undefined;
  }

  function esperarCambio(caja: string, corte: AbortSignal): Promise<void> {
    return new Promise((seguir) => {
      const espera = {
        caja,
        acabar() {
          cancelar();
          esperas.delete(espera);
          seguir();
        },
      };
      const cancelar = reloj.programar(MAX_ESPERA_MS, espera.acabar);
      corte.addEventListener('abort', espera.acabar);
      esperas.add(espera);
    });
  }

  /** Without a till, every display. */
  function despertar(caja?: string): void {
    for (const espera of esperas) if (!caja || espera.caja === caja) espera.acabar();
  }

  function ajustes(equipo: string): AjustesDePantalla {
    const promos = carpetaPromos(carpeta);
    // The owner is told that images can be dropped there.
    intentar('[pantalla] no se pudo crear la carpeta de promociones:', () =>
      mkdirSync(promos, { recursive: true }),
    );
    return {
      ajustes: { ...leerAspecto(db, carpeta), carpeta_promos: promos },
      cajas: cajasConPantalla(db),
      pantallas: listarPantallas(db),
      url_red: `http://${obtenerIpLocal()}:${puerto()}/pantalla-cliente`,
      caja_de_este_equipo: equipo,
    };
  }

  return {
    carpeta,
    mostrador,
    preguntar,
    crearCodigo,
    emparejar,
    ajustes,
    /** Makes a change of settings, images or paired displays, which the open displays get at once. */
    cambiar(equipo: string, cambio: () => void): AjustesDePantalla {
      const respuesta = transaccion(db, () => {
        cambio();
        return ajustes(equipo);
      });
      despertar();
      return respuesta;
    },
    alCambiarPedido(pedidoId: number): void {
      for (const uno of mostradores.values()) uno.alCambiarPedido(pedidoId);
    },
    detener(): void {
      detenida = true;
      for (const uno of mostradores.values()) uno.detener();
      despertar();
    },
  };
}
