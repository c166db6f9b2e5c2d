// The register of drivers and their shifts. A driver is never deleted: orders and close-outs keep naming him.
import {
  ESTADOS_PRE_SALIDA,
  type FilaRepartidor,
  FONDO_MAX,
  type ListaDeRepartidores,
  type PagosDeRepartidor,
  type Repartidor,
} from '../../../comun/tipos/reparto.ts';
import { type Base, lista, transaccion } from '../../db/sqlite.ts';
import { numeroDe, sinValor, textoRecortado } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { nowUtc } from '../../utils/fechas.ts';
import { getConfig } from '../config/configService.ts';
import { liberarRepartidoresOciosos } from '../pedidos/cambios/liberarRepartidor.ts';
import { turnoDe, turnosDe } from './liquidacion.ts';
import { pagosDelDia } from './pagosRepartidor.ts';

const FONDO_DIARIO_POR_DEFECTO = 7000;
const AVISO_MINUTOS_POR_DEFECTO = 45;

interface Datos {
  nombre?: unknown;
  telefono?: unknown;
}

export function listarRepartidores(db: Base, { incluirBajas = false } = {}): ListaDeRepartidores {
  liberarRepartidoresOciosos(db);
  const filas = db.sql.all<FilaRepartidor>`SELECT * FROM repartidores
    WHERE activo = 1 OR ${incluirBajas ? 1 : 0} ORDER BY nombre COLLATE NOCASE, id`;
  const entero = (clave: string) => Number.parseInt(getConfig(db, clave) ?? '', 10);
  const fondo = entero('repartidor_fondo_diario');
  return {
    repartidores: detallar(db, filas),
    aviso_minutos: entero('repartidor_aviso_minutos') || AVISO_MINUTOS_POR_DEFECTO,
    fondo_diario: fondo >= 0 && fondo <= FONDO_MAX ? fondo : FONDO_DIARIO_POR_DEFECTO,
  };
}

/** What the event `repartidor:actualizado` carries; null for an unknown driver. */
export const getRepartidorDetallado = (db: Base, id: number): Repartidor | null =>
  detallar(db, db.sql.all<FilaRepartidor>`SELECT * FROM repartidores WHERE id = ${id}`)[0] ?? null;

export function obtener(db: Base, id: number): FilaRepartidor {
  const fila = db.sql.get<FilaRepartidor>`SELECT * FROM repartidores WHERE id = ${id}`;
  if (!fila) throw fallo('repartidor no encontrado', 404);
  return fila;
}

function detallar(db: Base, filas: readonly FilaRepartidor[]): Repartidor[] {
  const enMano = db.sql.all<{ id: number; cuantos: number; salida_at: string | null }>`
    SELECT repartidor_id AS id, count(*) AS cuantos, min(iif(estado = 'en_reparto', hora_salida, NULL)) AS salida_at
    FROM pedidos WHERE repartidor_id IN (SELECT value FROM json_each(${lista(filas.map(({ id }) => id))}))
      AND estado IN (SELECT value FROM json_each(${lista([...ESTADOS_PRE_SALIDA, 'en_reparto'])}))
    GROUP BY repartidor_id`;
  return turnosDe(db, filas).map(({ repartidor, liquidacion, pagos: { totales } }) => {
    const suyos = enMano.find(({ id }) => id === repartidor.id);
    const { propinas, ...pagos } = totales;
    const lleva = repartidor.fondo_turno + liquidacion.efectivoTotal;
    return {
      ...repartidor,
      salida_at: suyos?.salida_at ?? null,
      pedidos_activos: suyos?.cuantos ?? 0,
      efectivo_a_liquidar: liquidacion.efectivoTotal,
      pedidos_turno: liquidacion.pedidosContados,
      a_entregar: lleva - liquidacion.entregado,
      a_entregar_total: lleva,
      efectivo_entregado: liquidacion.entregado,
      pagos,
      propinas,
    };
  });
}

export function pagosDe(
  db: Base,
  id: number,
  opciones: { alcance?: unknown; fecha?: string },
): PagosDeRepartidor {
  const fila = obtener(db, id);
  const repartidor = { id, nombre: fila.nombre };
  const alcance = opciones.alcance || 'turno';
  if (alcance === 'dia') return { repartidor, alcance, ...pagosDelDia(db, id, opciones.fecha) };
  if (alcance !== 'turno') throw fallo('alcance debe ser "turno" o "dia"', 400);
  return { repartidor, alcance, desde: fila.turno_inicio, hasta: nowUtc(), ...turnoDe(db, fila).pagos };
}

// ---- The register

export function crearRepartidor(db: Base, datos: Datos): Repartidor {
  const { nombre, telefono } = leerDatos(datos);
  return transaccion(db, () => {
    const alta = db.sql.run`INSERT INTO repartidores (nombre, telefono) VALUES (${nombre}, ${telefono})`;
    return getRepartidorDetallado(db, alta.lastInsertRowid) as Repartidor;
  });
}

export const actualizarRepartidor = (db: Base, id: number, datos: Datos): Repartidor =>
  cambiar(db, id, () => leerDatos(datos));

export const darDeBaja = (db: Base, id: number): Repartidor =>
  cambiar(db, id, (fila) => {
    exigirSinPedidos(db, fila, 'Tiene pedidos asignados: reasígnalos antes de darlo de baja.');
    exigirSinLiquidar(db, fila, 'Tiene efectivo por liquidar: haz antes su cierre de turno.');
    return { ...SIN_TURNO, activo: 0 };
  });

function leerDatos(datos: Datos): Pick<FilaRepartidor, 'nombre' | 'telefono'> {
  const nombre = textoRecortado(datos.nombre, 'El nombre');
  if (!nombre) throw fallo('El nombre del repartidor es obligatorio', 400);
  return { nombre, telefono: textoRecortado(datos.telefono, 'El teléfono') };
}

// ---- Shifts

const SIN_TURNO = { estado_turno: 'fuera_turno', turno_inicio: null, fondo_turno: 0 } as const;

/** A driver who is already on shift keeps its start, and his float unless another is given. */
export const ponerEnTurno = (db: Base, id: number, fondo?: unknown): Repartidor =>
  cambiar(db, id, ({ activo, estado_turno }) => {
    if (!activo) throw fallo('El repartidor está dado de baja', 409);
    return {
      ...(estado_turno === 'fuera_turno' && {
        estado_turno: 'disponible',
        turno_inicio: nowUtc(),
        fondo_turno: 0,
      }),
      ...(!sinValor(fondo) && { fondo_turno: validarFondo(fondo) }),
    };
  });

export const ponerFondo = (db: Base, id: number, importe: unknown): Repartidor =>
  cambiar(db, id, ({ turno_inicio }) => {
    const fondo_turno = validarFondo(importe);
    if (!turno_inicio) throw fallo('Ponlo en turno antes de darle el fondo.', 409);
    return { fondo_turno };
  });

/** Whoever has taken orders out leaves his shift through its close-out, so that his cash is accounted for. */
export const ponerFueraDeTurno = (db: Base, id: number): Repartidor =>
  cambiar(db, id, (fila) => {
    if (fila.estado_turno === 'fuera_turno') return {};
    exigirSinPedidos(db, fila, 'Tiene pedidos asignados: reasígnalos primero.');
    exigirSinLiquidar(
      db,
      fila,
      'Ha hecho pedidos en este turno: usa "Cierre de turno" para sacarlo de turno.',
    );
    return SIN_TURNO;
  });

function validarFondo(valor: unknown): number {
  if (sinValor(valor) || typeof valor === 'boolean')
    throw fallo('Indica el importe del fondo (en céntimos)', 400);
  const fondo = Math.round(numeroDe(valor));
  if (!(fondo >= 0 && fondo <= FONDO_MAX)) throw fallo('El fondo debe ser un importe entre 0 y 1.000 €', 400);
  return fondo;
}

/** Nothing of his is on the street or waiting for him; `siEsperan` is the refusal for the latter. */
export function exigirSinPedidos(db: Base, { id, estado_turno }: FilaRepartidor, siEsperan: string): void {
  if (estado_turno === 'en_reparto') throw fallo('Está en reparto: espera a que vuelva.', 409);
  if (pedidosPendientesDe(db, id).length) throw fallo(siEsperan, 409);
}

function exigirSinLiquidar(db: Base, fila: FilaRepartidor, motivo: string): void {
  if (turnoDe(db, fila).liquidacion.pedidosContados) throw fallo(motivo, 409);
}

/** The ids of his orders that have not left, oldest first. */
export const pedidosPendientesDe = (db: Base, repartidorId: number): number[] =>
  db.sql.all<{ id: number }>`SELECT id FROM pedidos WHERE repartidor_id = ${repartidorId}
    AND estado IN (SELECT value FROM json_each(${lista(ESTADOS_PRE_SALIDA)}))
    ORDER BY +created_at, id`.map(({ id }) => id);

/** Writes the columns that `decidir` gives, and answers the driver as he is then. */
function cambiar(
  db: Base,
  id: number,
  decidir: (fila: FilaRepartidor) => Partial<FilaRepartidor>,
): Repartidor {
  return transaccion(db, () => {
    const antes = obtener(db, id);
    const cambios = decidir(antes);
    const { nombre, telefono, activo, estado_turno, turno_inicio, fondo_turno } = { ...antes, ...cambios };
    if (Object.keys(cambios).length) {
      db.sql.run`UPDATE repartidores SET nombre = ${nombre}, telefono = ${telefono}, activo = ${activo},
        estado_turno = ${estado_turno}, turno_inicio = ${turno_inicio}, fondo_turno = ${fondo_turno},
        updated_at = datetime('now') WHERE id = ${id}`;
    }
    return getRepartidorDetallado(db, id) as Repartidor;
  });
}
