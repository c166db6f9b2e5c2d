// The tills for the management web: each close-out with its count and reports, and what they hold right now.
import type { FilaDeRecuento } from '../../../../comun/tipos/caja.ts';
import { PRINCIPAL } from '../../../../comun/tipos/equipo.ts';
import type { FotoDelPeriodo } from '../../../../comun/tipos/informeCierre.ts';
import type { Base } from '../../../db/sqlite.ts';
import { leerJson, type Registro } from '../../../utils/json.ts';
import { recortar } from '../../../utils/recortar.ts';
import { detalleDeCierre } from '../../caja/arqueoService.ts';
import { generar, SECCIONES } from '../../caja/informesCierreService.ts';
import { type FilaCierre, leerCierre } from '../../caja/periodosCaja.ts';
import { leerHoras } from '../../config/jornadaService.ts';
import { construirRegistro, type RegistroDeOficina } from '../../oficina/oficinaPayloads.ts';
import { euros, isoZ, sinVacios } from '../../oficina/valores.ts';
import { rotuloDe } from './equipos.ts';

/**
 * Both sources are needed: the office's record gives the base fields and the till row gives the
 * amounts. If either is missing for this ref, the result is null rather than half a close-out.
 */
export function cierreGestion(db: Base, ref: string): RegistroDeOficina | null {
  const registro = construirRegistro(db, 'cierre_caja', ref);
  const fila = leerCierre(db, ref);
  if (!registro || !fila) return null;
  // An empty till name counts as the principal's, like a null one, hence || and not ??.
  const caja = fila.caja || PRINCIPAL;
  // The office's fields are spread first, so a key repeated below replaces theirs. A row without
  // its own jornada gets one from its closing time, moved back by finMin minutes: with finMin at
  // 300, a close at 02:30 in Madrid becomes 21:30 of the day before and takes that date.
  const item = sinVacios({
    ...registro.item,
    jornada: fila.jornada || jornadaEnMadrid(db, String(registro.item.fecha_hora)),
    pedidos_dia: fila.pedidos_dia,
    pedidos_noche: fila.pedidos_noche,
    ...recuentoDeCierre(fila),
    informes: informesDeCierre(fila),
    usuario: recortar(fila.usuario_nombre, 80),
    caja,
    terminal: rotuloDe(db, caja),
    desde: isoZ(fila.desde),
    esperado: euros(fila.efectivo_esperado),
    entradas: euros(fila.total_entradas),
    salidas: euros(fila.total_salidas),
    entregas: euros(fila.total_entregas),
  });
  return { ...registro, item };
}

/** For close-outs older than their own business day. Swedish dates are written YYYY-MM-DD. */
const jornadaEnMadrid = (db: Base, fin: string): string =>
  new Date(Date.parse(fin) - leerHoras(db).finMin * 60_000).toLocaleDateString('sv-SE', {
    timeZone: 'Europe/Madrid',
  });

/**
 * Without a count detail this gives an empty object, so the spread in cierreGestion adds nothing:
 * the change and the withdrawn amount are left out along with the notes and coins.
 */
function recuentoDeCierre(fila: FilaCierre): Registro {
  const detalle = detalleDeCierre(fila);
  if (!detalle) return {};
  // Only the face value and the amount are money; unidades is a number of pieces and must not pass
  // through euros.
  const enEuros = ({ valor, unidades, importe }: FilaDeRecuento) => ({
    valor: euros(valor),
    unidades,
    importe: euros(importe),
  });
  return {
    recuento: {
      billetes: detalle.billetes.map(enEuros),
      monedas: detalle.monedas.map(enEuros),
      total_billetes: euros(detalle.totalBilletes),
      total_monedas: euros(detalle.totalMonedas),
    },
    cambio_billetes: euros(fila.cambio_billetes),
    cambio_apertura: euros(fila.cambio_apertura),
    retirado: euros(fila.retirado),
  };
}

/**
 * Rebuilds the stored snapshot section by section, or gives null when there is none to read.
 */
function informesDeCierre({ informe_json }: FilaCierre): Registro | null {
  const foto = leerJson<Partial<FotoDelPeriodo>>(informe_json);
  if (!foto) return null;
  const secciones = SECCIONES.flatMap((nombre) => {
    // The arqueo section is skipped on purpose, and one absent from the snapshot is falsy too;
    // both end as an empty array, which flatMap drops.
    const seccion = nombre !== 'arqueo' && foto[nombre];
    return seccion
      ? [[nombre, { filas: seccion.filas.map(comoViaja), total: comoViaja(seccion.total) }]]
      : [];
  });
  return { ...Object.fromEntries(secciones), cobrado: euros(foto.cobrado), vendido: euros(foto.vendido) };
}

/**
 * Other fields of the row pass unchanged. A row without a date gets no fecha key at all, since
 * spreading undefined or an empty string adds nothing.
 */
const comoViaja = (fila: { importe: number; base: number; fecha?: string }): Registro => ({
  ...fila,
  importe: euros(fila.importe),
  base: euros(fila.base),
  ...(fila.fecha && { fecha: isoZ(fila.fecha) }),
});

/**
 * These names are both the keys read from each till row and the keys sent; as const lets the
 * compiler check them against the row.
 */
const IMPORTES = [
  'fondo',
  'efectivo',
  'tarjeta',
  'total',
  'entradas',
  'salidas',
  'entregas',
  'esperado',
] as const;

/** What each till holds since its last close-out. */
export function estadoCajaParaGestion(db: Base) {
  const { fin, noche } = leerHoras(db);
  // Only the arqueo section is requested; if none comes back, cajas is an empty list.
  const { hasta, jornada, arqueo } = generar(db, { modo: 'parcial', secciones: ['arqueo'] });
  return {
    hora: isoZ(hasta),
    jornada,
    jornada_fin: fin,
    jornada_noche: noche,
    cajas: (arqueo?.cajas ?? []).map((fila) =>
      sinVacios({
        caja: fila.caja,
        nombre: recortar(fila.nombre, 60),
        desde: isoZ(fila.desde),
        pedidos: fila.pedidos,
        pedidos_dia: fila.pedidos_dia,
        pedidos_noche: fila.pedidos_noche,
        ...Object.fromEntries(IMPORTES.map((campo) => [campo, euros(fila[campo])])),
      }),
    ),
  };
}
