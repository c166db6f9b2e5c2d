// The devices that sell: this PC (`principal`) and the paired terminals (`t<id>`), and the till of each.
import {
  type AjustesDeEquipo,
  type Caja,
  type CambiosDeEquipo,
  type Equipo,
  PRINCIPAL,
  TODAS,
} from '../../../comun/tipos/equipo.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { nowUtc } from '../../utils/fechas.ts';
import { getConfig, setConfig } from '../config/configService.ts';

/** Origins of money that comes without a device; they carry no till. */
const ORIGEN_MASTER = 'master';
const ORIGEN_ONLINE = 'online';

/** The terminal till that receives the principal's money while the principal has no till. */
const CLAVE_DESTINO = 'caja_principal_destino';
const CLAVE_SIN_DESDE = 'caja_principal_sin_desde';
const MAX_IMPRESORA = 200;

export const equipoDeReq = (req: { terminal?: { id: number } }): string =>
  req.terminal ? `t${req.terminal.id}` : PRINCIPAL;

export const esTerminal = (equipo: unknown): equipo is string =>
  typeof equipo === 'string' && /^t\d+$/.test(equipo);

export const idDeTerminal = (equipo: unknown): number | null =>
  esTerminal(equipo) ? Number(equipo.slice(1)) || null : null;

// ---- Which till receives money

interface OrigenDeCobro {
  equipo: string;
  caja: string;
}

/** The device and till that a payment row stores. */
export function origenDeCobro(
  db: Base,
  { origen, fuente, equipo }: { origen?: string | null; fuente?: string | null; equipo?: string | null } = {},
): OrigenDeCobro {
  const deDonde = origen === 'redsys' ? ORIGEN_ONLINE : fuente ? ORIGEN_MASTER : equipo || PRINCIPAL;
  return { equipo: deDonde, caja: cajaDe(db, deDonde) };
}

/** `fecha` asks for the till that counted that instant. */
export const cajaDe = (db: Base, equipo?: string | null, fecha?: string | null): string =>
  lectorDeCajas(db)(equipo, fecha);

/** Where the money of the principal, of the origins and of terminals without a till counts. */
export const cajaBase = (db: Base, fecha?: string | null): string => cajaDe(db, PRINCIPAL, fecha);

/** As `cajaDe` for many records: it reads the settings once. */
export function lectorDeCajas(db: Base): (equipo?: string | null, fecha?: string | null) => string {
  const sinCaja = new Set(
    db.sql.all<{ equipo: string }>`SELECT equipo FROM equipos_ajustes WHERE caja_propia = 0`.map(
      ({ equipo }) => equipo,
    ),
  );
  const destino = destinoSinPrincipal(db);
  const sinDesde = destino ? (getConfig(db, CLAVE_SIN_DESDE) ?? '') : '';
  return (equipo, fecha) => {
    if (esTerminal(equipo) && !sinCaja.has(equipo)) return equipo;
    return !destino || (fecha && fecha < sinDesde) ? PRINCIPAL : destino;
  };
}

/** A destination that was revoked, deleted or lost its till no longer counts. */
function destinoSinPrincipal(db: Base): string | null {
  const destino = getConfig(db, CLAVE_DESTINO);
  return puedeRecibir(db, destino) ? destino : null;
}

function puedeRecibir(db: Base, equipo: unknown): equipo is string {
  const id = idDeTerminal(equipo);
  if (id === null) return false;
  const terminal = db.sql.get<{ estado: string }>`SELECT estado FROM terminales WHERE id = ${id}`;
  return terminal?.estado === 'activo' && ajustesDe(db, String(equipo)).cajaPropia;
}

// ---- Names, settings and lists

const NOMBRES = new Map([
  ['', 'PC principal'],
  [PRINCIPAL, 'PC principal'],
  [ORIGEN_MASTER, 'Master / repartidor'],
  [ORIGEN_ONLINE, 'Pago online'],
]);

/** Also names terminals that were revoked or taken off the list. */
export function nombreDeEquipo(db: Base, equipo: string | null | undefined): string {
  const id = equipo ?? '';
  const terminal = idDeTerminal(id);
  if (terminal === null) return NOMBRES.get(id) ?? id;
  return db.sql.get<{ nombre: string }>`SELECT nombre FROM terminales WHERE id = ${terminal}`?.nombre ?? id;
}

/** As `nombreDeEquipo` for many records: it looks up each name once. */
export function lectorDeNombres(db: Base): (equipo: string) => string {
  const nombres = new Map<string, string>();
  return (equipo) => nombres.getOrInsertComputed(equipo, () => nombreDeEquipo(db, equipo));
}

interface FilaAjustes {
  caja_propia: number | null;
  imprime_tickets: number | null;
  impresora_nombre: string | null;
}

/** A terminal without saved settings has its own till and no printer of its own. */
const ajustesDeFila = (equipo: string, fila: FilaAjustes | undefined): AjustesDeEquipo => ({
  equipo,
  cajaPropia: (fila?.caja_propia ?? 1) === 1,
  imprimeTickets: fila?.imprime_tickets === 1,
  impresora: fila?.impresora_nombre || null,
});

export function ajustesDe(db: Base, equipo: string | null | undefined): AjustesDeEquipo {
  if (esTerminal(equipo)) {
    return ajustesDeFila(
      equipo,
      db.sql.get<FilaAjustes>`SELECT * FROM equipos_ajustes WHERE equipo = ${equipo}`,
    );
  }
  const cajaDestino = destinoSinPrincipal(db);
  return {
    equipo: PRINCIPAL,
    cajaPropia: !cajaDestino,
    imprimeTickets: true,
    impresora: null,
    ...(cajaDestino ? { cajaDestino } : {}),
  };
}

/** Terminals taken off the list are here too: their tills may still hold money. */
export function listarEquipos(db: Base): Equipo[] {
  const terminales = db.sql.all<
    FilaAjustes & { id: number; nombre: string; estado: Caja['estado']; ultimo_visto: string | null }
  >`SELECT t.id, t.nombre, t.estado, t.ultimo_visto, a.caja_propia, a.imprime_tickets, a.impresora_nombre
    FROM terminales t LEFT JOIN equipos_ajustes a ON a.equipo = 't' || t.id ORDER BY t.estado, t.nombre`;
  return [
    {
      id: PRINCIPAL,
      nombre: nombreDeEquipo(db, PRINCIPAL),
      principal: true,
      estado: 'activo',
      ...ajustesDe(db, PRINCIPAL),
    },
    ...terminales.map((fila) => ({
      id: `t${fila.id}`,
      nombre: fila.nombre,
      principal: false,
      estado: fila.estado,
      ultimoVisto: fila.ultimo_visto,
      ...ajustesDeFila(`t${fila.id}`, fila),
    })),
  ];
}

/** The tills of the till screen. */
export const listarCajas = (db: Base): Caja[] =>
  listarEquipos(db)
    .filter(({ cajaPropia, estado }) => cajaPropia && estado === 'activo')
    .map(({ id, nombre, principal, estado }) => ({ id, nombre, principal, estado }));

/** Any till that ever existed: one that left the list can still be seen and closed. */
function cajaValida(db: Base, caja: unknown): boolean {
  if (caja === PRINCIPAL) return true;
  const id = idDeTerminal(caja);
  return id !== null && db.sql.get`SELECT 1 FROM terminales WHERE id = ${id}` !== undefined;
}

/** The till that a caller names; none or every one stands for the principal's. */
export function cajaElegida(db: Base, caja: unknown): string {
  if (!caja || caja === TODAS) return PRINCIPAL;
  const nombrada = String(caja);
  if (!cajaValida(db, nombrada)) throw fallo('Esa caja no existe', 404);
  return idCanonico(nombrada);
}

/** «t07» is terminal 7: its money must not count in a till of its own. */
export const idCanonico = (equipo: string): string => {
  const id = idDeTerminal(equipo);
  return id === null ? equipo : `t${id}`;
};

// ---- Saving

type EquipoGuardado = Equipo & { principalRecupera?: true };

export function guardarAjustes(db: Base, equipo: string, cambios: CambiosDeEquipo = {}): EquipoGuardado {
  const deImpresora = 'imprime_tickets' in cambios || 'impresora_nombre' in cambios;
  const deCaja = 'caja_propia' in cambios || 'caja_destino' in cambios;
  if (equipo === PRINCIPAL && deCaja && !deImpresora) return guardarCajaPrincipal(db, cambios);
  if (!esTerminal(equipo)) {
    throw fallo('El PC principal usa sus ajustes de siempre (Ajustes > Impresoras)', 400);
  }
  if (!cajaValida(db, equipo)) throw fallo('Ese terminal no existe', 404);
  const actual = ajustesDe(db, equipo);
  const cajaPropia = 'caja_propia' in cambios ? !!cambios.caja_propia : actual.cajaPropia;
  const imprime = 'imprime_tickets' in cambios ? !!cambios.imprime_tickets : actual.imprimeTickets;
  const impresora =
    'impresora_nombre' in cambios
      ? String(cambios.impresora_nombre ?? '')
          .trim()
          .slice(0, MAX_IMPRESORA) || null
      : actual.impresora;
  if (imprime && !impresora) {
    throw fallo('Elige la impresora de este equipo para que imprima sus tickets', 400);
  }
  return transaccion(db, () => {
    const recibia = destinoSinPrincipal(db) === equipo;
    db.sql.run`INSERT INTO equipos_ajustes (equipo, caja_propia, imprime_tickets, impresora_nombre)
      VALUES (${equipo}, ${Number(cajaPropia)}, ${Number(imprime)}, ${impresora})
      ON CONFLICT (equipo) DO UPDATE SET caja_propia = excluded.caja_propia,
        imprime_tickets = excluded.imprime_tickets, impresora_nombre = excluded.impresora_nombre,
        updated_at = datetime('now')`;
    const principalRecupera = recibia && !cajaPropia;
    if (principalRecupera) devolverCajaPrincipal(db);
    return { ...buscarEquipo(db, equipo), ...(principalRecupera ? { principalRecupera } : {}) };
  });
}

function guardarCajaPrincipal(db: Base, cambios: CambiosDeEquipo): Equipo {
  const actual = destinoSinPrincipal(db);
  const sinCaja = 'caja_propia' in cambios ? !cambios.caja_propia : actual !== null || !!cambios.caja_destino;
  return transaccion(db, () => {
    if (sinCaja) quitarCajaPrincipal(db, actual, cambios.caja_destino);
    else devolverCajaPrincipal(db);
    return buscarEquipo(db, PRINCIPAL);
  });
}

function quitarCajaPrincipal(db: Base, actual: string | null, pedido: unknown): void {
  const destino = pedido || actual || listarCajas(db).find(({ principal }) => !principal)?.id;
  if (!destino) {
    throw fallo('Para quitar la caja del PC principal, marca antes «Lleva su caja» en un terminal', 400);
  }
  if (!puedeRecibir(db, destino)) throw fallo('Elige la caja de un terminal activo que lleve su caja', 400);
  if (!actual) setConfig(db, CLAVE_SIN_DESDE, nowUtc());
  setConfig(db, CLAVE_DESTINO, idCanonico(destino));
}

function devolverCajaPrincipal(db: Base): void {
  setConfig(db, CLAVE_DESTINO, '');
  setConfig(db, CLAVE_SIN_DESDE, '');
}

const buscarEquipo = (db: Base, equipo: string): Equipo =>
  listarEquipos(db).find(({ id }) => id === equipo) as Equipo;
