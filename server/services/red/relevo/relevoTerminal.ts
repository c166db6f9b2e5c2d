// A terminal watches its principal: it greets it, looks for it at another address and, when it is lost and the
// central server allows it, offers to take its place.
import type { DireccionEnRed, EstadoRelevo, RespuestaRelevo } from '../../../../comun/tipos/puente.ts';
import { mensajeDe } from '../../../utils/fallo.ts';
import { esRegistro, type Registro, textoDe } from '../../../utils/json.ts';
import { crearAlarma, type Reloj } from '../../../utils/reloj.ts';
import { enElActo } from '../../../utils/segundoPlano.ts';
import { PRINCIPAL_RECHAZADO } from '../../equipos/enlaceMaster.ts';
import { type Contestacion, codigoDe } from '../peticiones.ts';
import { leerPermiso, type Permiso } from './permisos.ts';
import { crearComprobadorDePin } from './pinDeRelevo.ts';
import { consultarEstado, type NegativaDeRelevo, type RelevoPendiente, solicitar } from './solicitud.ts';

export interface Guardado<T> {
  leer(): T | null;
  /** Null deletes it. */
  guardar(valor: T | null): void;
}

interface DependenciasDelVigilante {
  /** It reaches the central server. */
  fetchFn: typeof fetch;
  reloj: Reloj;
  contactar(): Promise<Contestacion>;
  permiso: Guardado<Permiso>;
  slaveIdPrincipal: Guardado<string>;
  descubrir(slaveId: string): Promise<DireccionEnRed | null>;
  /** This one and the next end with a restart of the program. */
  reconectar(donde: DireccionEnRed): Promise<void>;
  convertirEnPrincipal(pendiente: RelevoPendiente): Promise<void>;
  emitir(estado: EstadoRelevo): void;
}

const INTERVALO_MS = 20_000;
const INTENTOS_PARA_AUSENCIA = 3;
const AUSENCIA_MS = 60_000;
const INTENTOS_PARA_BUSCAR = 2;
const BUSCAR_PRINCIPAL_CADA_MS = 30_000;
const ESTADO_CADA_MS = 15_000;
const NUNCA = Number.NEGATIVE_INFINITY;

const SIN_PRINCIPAL = 'Sin conexión con el PC principal';
/** What a greeting is answered with when somebody else is at the principal's address. */
export const SIN_PRUEBA = 'SIN_PRUEBA';
const SIN_EL_SUYO: Readonly<Record<string, string>> = {
  [PRINCIPAL_RECHAZADO]: 'El PC principal de antes ya no lo es: buscando el nuevo',
  [SIN_PRUEBA]: 'En la dirección del PC principal contesta otro equipo: buscando el de este local',
};
const NO_DISPONIBLE = {
  ok: false,
  codigo: 'NO_DISPONIBLE',
  error: 'El relevo no está disponible ahora.',
} as const;

export type VigilanteRelevo = ReturnType<typeof crearVigilanteRelevo>;

export function crearVigilanteRelevo(dependencias: DependenciasDelVigilante) {
  const { fetchFn, reloj, permiso, slaveIdPrincipal } = dependencias;
  const alarma = crearAlarma(reloj);
  const comprobarPin = crearComprobadorDePin(reloj);
  let fase: EstadoRelevo['fase'] = 'normal';
  let mensaje = '';
  let ausencia = SIN_PRINCIPAL;
  /** The central server's last answer, while it allows the handover. */
  let datos: Registro = {};
  let fallos = 0;
  let ultimoOk = reloj.ahora();
  let ultimoEstado = NUNCA;
  let ultimaBusqueda = NUNCA;
  let enCiclo = false;
  let confirmando = false;

  const desde = (instante: number) => reloj.ahora() - instante;
  /** A cycle asks after each of its waits: a take-over may have begun meanwhile. */
  const sobra = () => fase === 'tomando' || !alarma.puesta();

  function latir(): void {
    alarma.poner(INTERVALO_MS, latir);
    if (enCiclo || sobra()) return;
    enCiclo = true;
    enElActo('relevo', () =>
      ciclo().finally(() => {
        enCiclo = false;
      }),
    );
  }

  async function ciclo(): Promise<void> {
    const saludo = await dependencias.contactar().catch(() => null);
    if (sobra()) return;
    const codigo = codigoDe(saludo?.json ?? null) ?? '';
    const sustituido = codigo === PRINCIPAL_RECHAZADO;
    // Any other answer, a refusal too, shows that the principal is alive.
    if (saludo?.status && !sustituido) {
      contestado(saludo.ok ? saludo.json : null);
      // It sells, but another may be the principal by now.
      if (saludo.json?.busca_otro === true) await mudarse();
      return;
    }

    fallos++;
    const ausente = sustituido || fallos >= INTENTOS_PARA_AUSENCIA || desde(ultimoOk) >= AUSENCIA_MS;
    ausencia = SIN_EL_SUYO[codigo] ?? SIN_PRINCIPAL;
    if (ausente && fase !== 'puede_relevar') poner('sin_principal', ausencia);
    const mudado = (ausente || fallos >= INTENTOS_PARA_BUSCAR) && (await mudarse());
    if (ausente && !mudado && !sobra()) await preguntarAlMaster();
  }

  /** Whether another PC is the principal of these premises now. */
  async function mudarse(): Promise<boolean> {
    const otro = await buscar();
    if (!otro || sobra()) return false;
    console.info(`[relevo] hay un principal de este local en ${otro.ip}:${otro.puerto}; reconectando`);
    await dependencias.reconectar(otro);
    return true;
  }

  function contestado(json: Registro | null): void {
    fallos = 0;
    ultimoOk = reloj.ahora();
    datos = {};
    if (fase !== 'normal') poner('normal', '');
    const local = textoDe(json?.slave_id);
    if (local) slaveIdPrincipal.guardar(local);
    // Only an outright null withdraws the permit: a principal that cannot tell leaves the field out.
    const recibido = leerPermiso(json?.relevo);
    if (recibido || json?.relevo === null) permiso.guardar(recibido);
  }

  async function buscar(): Promise<DireccionEnRed | null> {
    const local = slaveIdPrincipal.leer() ?? permiso.leer()?.slave_id;
    if (!local || desde(ultimaBusqueda) < BUSCAR_PRINCIPAL_CADA_MS) return null;
    ultimaBusqueda = reloj.ahora();
    return dependencias.descubrir(local).catch(() => null);
  }

  async function preguntarAlMaster(): Promise<void> {
    const vigente = permiso.leer();
    if (!vigente || desde(ultimoEstado) < ESTADO_CADA_MS) return;
    ultimoEstado = reloj.ahora();
    const { ok, status, json } = await consultarEstado(fetchFn, vigente);
    if (!status || sobra()) return;
    datos = ok && json?.permitido === true ? json : {};
    if (datos.permitido) poner('puede_relevar', '');
    else poner('sin_principal', ausencia);
  }

  /** It never fails, and one confirmation runs at a time, or PINs tried at once would dodge the lock. */
  async function tomar(pin?: string): Promise<RespuestaRelevo> {
    if (fase !== 'puede_relevar' || confirmando) return NO_DISPONIBLE;
    const vigente = permiso.leer();
    if (!vigente)
      return { ok: false, codigo: 'SIN_PERMISO', error: 'Este equipo no tiene permiso de relevo.' };
    confirmando = true;
    const negativa = await comprobarPin(vigente.pin_supervisor, pin);
    confirmando = false;
    if (negativa) return negativa;
    if (fase !== 'puede_relevar') return NO_DISPONIBLE;

    poner('tomando', 'Pidiendo el relevo…');
    const solicitud = await solicitar(dependencias, vigente);
    if (!solicitud.ok) return desistir(solicitud);
    poner('tomando', 'Convirtiendo este equipo en el PC principal…');
    try {
      await dependencias.convertirEnPrincipal(solicitud.pendiente);
      return { ok: true };
    } catch (error) {
      return desistir({ codigo: 'ERROR', error: mensajeDe(error) });
    }
  }

  function desistir({ codigo, error }: Pick<NegativaDeRelevo, 'codigo' | 'error'>): NegativaDeRelevo {
    ultimoEstado = NUNCA;
    poner(codigo === 'PRINCIPAL_ACTIVO' ? 'normal' : 'puede_relevar', error);
    return { ok: false, codigo, error };
  }

  function poner(nueva: EstadoRelevo['fase'], texto: string): void {
    if (nueva === fase && texto === mensaje) return;
    fase = nueva;
    mensaje = texto;
    dependencias.emitir(estado());
  }

  function estado(): EstadoRelevo {
    const vigente = permiso.leer();
    return {
      ...{ fase, mensaje, pinRequerido: !!vigente?.pin_supervisor, sinPermiso: !vigente },
      ausenteS: numeroONada(datos.principal_ausente_s) ?? Math.max(0, Math.round(desde(ultimoOk) / 1000)),
      minutos: numeroONada(datos.minutos) ?? vigente?.minutos ?? null,
      ultimaCopia: copiaDe(datos.ultima_copia),
    };
  }

  return { iniciar: latir, detener: alarma.quitar, tomar, estado };
}

const numeroONada = (valor: unknown): number | null => (Number.isFinite(valor) ? Number(valor) : null);

function copiaDe(copia: unknown): EstadoRelevo['ultimaCopia'] {
  if (!esRegistro(copia)) return null;
  const texto = (campo: string) => textoDe(copia[campo]) || null;
  return {
    tomada: texto('tomada'),
    recibida: texto('recibida'),
    origen: texto('origen'),
    bytes: numeroONada(copia.bytes),
  };
}
