// The display's settings: one JSON value, cleaned when it is written and again when it is read.
import {
  COLORES_AUTOMATICOS,
  COLORES_DEFECTO,
  ESPERA_DEFECTO,
  FUENTE_DEFECTO,
  TAMANOS_VENTA_DEFECTO,
} from '../../../comun/pantallaCliente.ts';
import type {
  AjustesGuardados,
  AspectoPantalla,
  FuentePantalla,
} from '../../../comun/tipos/pantallaCliente.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { leerJson, registroDe } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { nombreLocal } from '../config/datosLocal.ts';
import { listarImagenes } from './imagenes.ts';
import { enteroEntre, textoHasta } from './valores.ts';

/**
 * Reads and writes the display's settings through one function, conCambios, which lays untrusted
 * data over a complete set of known values. Reading starts from the factory values and ignores bad
 * data; writing starts from the current settings and turns a bad colour or font into a 400 error.
 * leerAspecto then joins the settings with the images found on disk and the name of the premises,
 * which is what a display receives.
 */
const CLAVE = 'pantalla_cliente_ajustes';
const MAX_NOMBRE = 80;

/**
 * These values reach conCambios as `antes`, which it returns unchecked, so a wrong one here would
 * go straight to the displays.
 */
const DE_FABRICA: AjustesGuardados = {
  activa: true,
  nombre: '',
  bienvenida: '',
  segundos_carrusel: 8,
  mostrar_hora: true,
  mostrar_desglose: true,
  mostrar_qr_pago: true,
  escalas: TAMANOS_VENTA_DEFECTO,
  fondo: { ...COLORES_DEFECTO, oscurecer: 35 },
  espera: ESPERA_DEFECTO,
};

/** Only fonts that devices already have: a display downloads nothing. */
const FUENTES: readonly FuentePantalla[] = [
  { clave: 'predeterminada', nombre: 'Predeterminada', css: FUENTE_DEFECTO },
  { clave: 'moderna', nombre: 'Moderna', css: "'Century Gothic', Futura, 'Trebuchet MS', sans-serif" },
  { clave: 'clasica', nombre: 'Clásica', css: "Georgia, 'Times New Roman', serif" },
  { clave: 'elegante', nombre: 'Elegante', css: "'Palatino Linotype', Palatino, 'Book Antiqua', serif" },
  {
    clave: 'redondeada',
    nombre: 'Redondeada',
    css: "'Arial Rounded MT Bold', ui-rounded, 'Comic Sans MS', sans-serif",
  },
  { clave: 'maquina', nombre: 'Máquina de escribir', css: "'Courier New', Courier, monospace" },
  { clave: 'firme', nombre: 'Grande y firme', css: "'Arial Black', Impact, sans-serif" },
];

export const leerAjustes = (db: Base): AjustesGuardados =>
  conCambios(DE_FABRICA, leerJson(getConfig(db, CLAVE)), () => {});

export function guardarAjustes(db: Base, cambios: unknown): void {
  // A rejection throws out of conCambios before anything is stored, so one bad colour discards the
  // whole change. Sending only { segundos_carrusel: 20 } stores complete settings with the other
  // values as they were.
  const nuevos = conCambios(leerAjustes(db), cambios, (motivo) => {
    throw fallo(motivo, 400);
  });
  setConfig(db, CLAVE, JSON.stringify(nuevos));
}

/**
 * The caller hashes this object into the version that displays wait on. A field that differed on
 * each read would end every wait at once.
 */
export function leerAspecto(db: Base, carpeta: string): AspectoPantalla {
  const ajustes = leerAjustes(db);
  const { logo, foto, promos } = listarImagenes(carpeta);
  const delLocal = textoHasta(nombreLocal(db), MAX_NOMBRE);
  return {
    ...ajustes,
    nombre_del_local: delLocal,
    nombre_local: ajustes.nombre || delLocal,
    logo,
    promos,
    fondo: { ...ajustes.fondo, foto },
    fuentes: FUENTES,
  };
}

/** What is absent or cannot be read stays as it was; a bad colour or font is told to `rechazar` first. */
function conCambios(
  antes: AjustesGuardados,
  datos: unknown,
  rechazar: (motivo: string) => void,
): AjustesGuardados {
  const cambios = registroDe(datos);
  const fondo = registroDe(cambios.fondo);
  const espera = registroDe(cambios.espera);

  // Missing keeps the current colour, while '' or null resets it to `siVacio`: the default for the
  // background, null for the waiting screen. '#FFAA00' becomes '#ffaa00'; '#fff' is rejected.
  function color<V>(valor: unknown, actual: V, siVacio: V): string | V {
    if (valor === undefined) return actual;
    if (valor === '' || valor === null) return siVacio;
    if (typeof valor === 'string' && /^#[0-9a-f]{6}$/i.test(valor)) return valor.toLowerCase();
    rechazar('El color no es válido (#rrggbb)');
    // Reached on reading, where `rechazar` does nothing; on writing it has already thrown.
    return actual;
  }

  const fuente = FUENTES.find(({ clave }) => clave === espera.fuente)?.clave;
  if (espera.fuente !== undefined && !fuente) rechazar('El tipo de letra no es válido');
  // A null `colores` resets the whole group, whereas a missing one changes nothing. Stored null is
  // expanded to the full set of keys first, because cadaUno walks the keys of its first argument.
  const colores = cadaUno<string | null, keyof typeof COLORES_AUTOMATICOS>(
    antes.espera.colores ?? COLORES_AUTOMATICOS,
    espera.colores === null ? COLORES_AUTOMATICOS : espera.colores,
    (valor, actual) => color(valor, actual, null),
  );

  // Fields are listed one by one, so unknown keys in the data are dropped. Numbers fall back with
  // ?? and not ||, which keeps a valid 0 in `oscurecer`.
  return {
    activa: siONo(cambios.activa, antes.activa),
    nombre: texto(cambios.nombre, antes.nombre, MAX_NOMBRE),
    bienvenida: texto(cambios.bienvenida, antes.bienvenida, 200),
    segundos_carrusel: enteroEntre(cambios.segundos_carrusel, 3, 120) ?? antes.segundos_carrusel,
    mostrar_hora: siONo(cambios.mostrar_hora, antes.mostrar_hora),
    mostrar_desglose: siONo(cambios.mostrar_desglose, antes.mostrar_desglose),
    mostrar_qr_pago: siONo(cambios.mostrar_qr_pago, antes.mostrar_qr_pago),
    escalas: cadaUno(antes.escalas, cambios.escalas, escalaHasta(200)),
    fondo: {
      color: color(fondo.color, antes.fondo.color, COLORES_DEFECTO.color),
      acento: color(fondo.acento, antes.fondo.acento, COLORES_DEFECTO.acento),
      oscurecer: enteroEntre(fondo.oscurecer, 0, 80) ?? antes.fondo.oscurecer,
    },
    espera: {
      escalas: cadaUno(antes.espera.escalas, espera.escalas, escalaHasta(250)),
      colores: Object.values(colores).some(Boolean) ? colores : null,
      fuente: fuente ?? antes.espera.fuente,
      fuente_todo: siONo(espera.fuente_todo, antes.espera.fuente_todo),
      negrita_nombre: siONo(espera.negrita_nombre, antes.espera.negrita_nombre),
    },
  };
}

const siONo = (valor: unknown, actual: boolean): boolean => (typeof valor === 'boolean' ? valor : actual);

/**
 * Only undefined keeps the old text, so an empty string can clear a name; leerAspecto then shows
 * that of the premises.
 */
const texto = (valor: unknown, actual: string, largo: number): string =>
  valor === undefined ? actual : textoHasta(valor, largo);

const escalaHasta = (maximo: number) => (valor: unknown, actual: number) =>
  enteroEntre(valor, 50, maximo) ?? actual;

/**
 * Walks the keys of `antes`, so the result has exactly those keys whatever `cambios` brings. It
 * writes on a copy because `antes` may be the shared default object.
 */
function cadaUno<V, K extends string>(
  antes: Record<K, V>,
  cambios: unknown,
  leer: (valor: unknown, actual: V) => V,
): Record<K, V> {
  const nuevos = { ...antes };
  for (const clave in antes) nuevos[clave] = leer(registroDe(cambios)[clave], antes[clave]);
  return nuevos;
}
