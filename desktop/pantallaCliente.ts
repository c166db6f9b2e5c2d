// The customer display's window on this PC's second monitor.
import type { RespuestaAPantalla } from '../comun/tipos/pantallaCliente.ts';
import type { CambiosPantallaCliente, EstadoPantallaCliente } from '../comun/tipos/puente.ts';
import { mensajeDe } from '../server/utils/fallo.ts';
import { cadaCierto } from '../server/utils/segundoPlano.ts';
import type { Ajustes } from './ajustes.ts';
import type { Cascaron, Monitor, Ventana } from './cascaron/tipos.ts';
import { atenderObjeto } from './puente/atender.ts';

const MIRAR_MONITORES_MS = 2000;
const PREGUNTAR_MS = 60_000;
const TOPE_DE_PREGUNTA_MS = 4000;

interface Dependencias {
  cascaron: Cascaron;
  ajustes: Ajustes;
  urlBase(): string;
  ventanaTpv(): Ventana | null;
}

export type PantallaCliente = ReturnType<typeof crearGestorPantallaCliente>;

export function crearGestorPantallaCliente({ cascaron, ajustes, urlBase, ventanaTpv }: Dependencias) {
  let leerToken = () => '';
  /** The principal's last answer: the display is on for the premises. */
  let activa = false;
  let monitores: Monitor[] = [];
  let abierta: { ventana: Ventana; lugar: string } | null = null;
  let cerrado = false;
  let paradas: (() => void)[] = [];
  let turno = Promise.resolve();

  /** Opens, moves or closes the window, as things stand; one such change at a time. */
  function colocar(): Promise<void> {
    turno = turno
      .then(async () => {
        monitores = await cascaron.monitores();
        const monitor = activa && ventanaTpv() ? monitorQueToca() : undefined;
        if (!monitor) await quitar();
        else if (!abierta) await abrir(monitor);
        else if (abierta.lugar !== JSON.stringify(monitor)) {
          abierta.lugar = JSON.stringify(monitor);
          await abierta.ventana.ponerEn(monitor);
          await enfocarTpv();
        }
      })
      .catch((error) => {
        // Each try takes the till's focus for an instant: the next waits until the principal answers again.
        if (!abierta) activa = false;
        console.error('[pantalla] no se pudo colocar la pantalla de cliente:', mensajeDe(error));
      });
    return turno;
  }

  async function abrir(monitor: Monitor): Promise<void> {
    const ventana = await cascaron.abrirVentana({
      url: `${urlBase()}/pantalla-cliente`,
      argumentos: [],
      monitor,
      conFoco: false,
      remota: { 'posConfig.reenfocarVentana': enfocarTpv },
    });
    abierta = { ventana, lugar: JSON.stringify(monitor) };
    ventana.alCerrar((causa) => {
      if (abierta?.ventana !== ventana) return;
      abierta = null;
      // The shell closed it because it did not load again: the next try waits for the principal's answer.
      if (causa === 'programa') activa = false;
      // An installer or the end of the session may ask this window alone: the whole program has to go.
      if (causa === 'persona')
        ventanaTpv()
          ?.cerrar()
          .catch(() => {});
    });
  }

  async function quitar(): Promise<void> {
    const ventana = abierta?.ventana;
    abierta = null;
    await ventana?.cerrar();
  }

  async function enfocarTpv(): Promise<boolean> {
    const tpv = ventanaTpv();
    await tpv?.enfocar();
    return tpv !== null;
  }

  /** The chosen one, else the smallest that is not the till's; none where this PC is to show no display. */
  function monitorQueToca(): Monitor | undefined {
    const { pantalla_cliente_ventana: ventana, pantalla_cliente_monitor: elegido } = ajustes.leer();
    if (cerrado || ventana === 'no' || monitores.length < 2) return undefined;
    const libres = monitores
      .filter(({ principal }) => !principal)
      .sort((a, b) => a.ancho * a.alto - b.ancho * b.alto);
    return libres.find(({ id }) => id === elegido) ?? libres[0];
  }

  async function revisar(): Promise<EstadoPantallaCliente> {
    const token = leerToken();
    try {
      const respuesta = await fetch(`${urlBase()}/api/pantalla-cliente/publico/estado`, {
        headers: token ? { 'X-Terminal-Token': token } : {},
        redirect: 'error',
        signal: AbortSignal.timeout(TOPE_DE_PREGUNTA_MS),
      });
      const cuerpo = (await respuesta.json()) as RespuestaAPantalla;
      if (respuesta.ok) activa = cuerpo.activa === true;
    } catch {
      // A principal that cannot be asked changes nothing.
    }
    await colocar();
    return estado();
  }

  /** The shell has no event for monitors. The principal is asked only when there is one to show the display on. */
  async function mirarMonitores(): Promise<void> {
    const habia = monitorQueToca();
    await colocar();
    if (!habia && monitorQueToca()) await revisar();
  }

  async function estado(): Promise<EstadoPantallaCliente> {
    const { pantalla_cliente_ventana: ventana, pantalla_cliente_monitor: monitor = null } = ajustes.leer();
    const todos = await cascaron.monitores();
    return {
      ventana: ventana === 'no' ? 'no' : 'auto',
      monitor,
      monitores: todos.map(({ id, ancho, alto, principal }, i) => ({
        id,
        etiqueta: `Monitor ${i + 1} — ${ancho} × ${alto}${principal ? ' (el del TPV)' : ''}`,
        principal,
        elegido: id === monitor,
      })),
      hay_segundo_monitor: todos.length > 1,
      abierta: abierta !== null,
    };
  }

  async function cambiar({ ventana, monitor }: CambiosPantallaCliente = {}): Promise<EstadoPantallaCliente> {
    ajustes.guardar({
      ...(ventana !== undefined && { pantalla_cliente_ventana: ventana === 'no' ? 'no' : 'auto' }),
      ...(monitor !== undefined && { pantalla_cliente_monitor: monitor ? String(monitor) : undefined }),
    });
    await colocar();
    return revisar();
  }

  atenderObjeto(cascaron, 'posConfig', {
    getPantallaCliente: estado,
    setPantallaCliente: (_, cambios) => cambiar(cambios),
    revisarPantallaCliente: revisar,
  });

  return {
    iniciar({ leerTokenTerminal }: { leerTokenTerminal(): string }): void {
      leerToken = leerTokenTerminal;
      paradas = [
        cadaCierto('pantalla', MIRAR_MONITORES_MS, mirarMonitores),
        cadaCierto('pantalla', PREGUNTAR_MS, () => monitorQueToca() && revisar()),
      ];
      void mirarMonitores();
    },
    cerrar(): void {
      cerrado = true;
      for (const parar of paradas) parar();
      void colocar();
    },
  };
}
