// Who issues the invoices, their series and their VAT. An empty setting falls back to the restaurant's own data.

import { MAX_IVA } from '../../../comun/calculoFactura.ts';
import { validarNif } from '../../../comun/nif.ts';
import { pluralizar } from '../../../comun/textos.ts';
import type {
  AjustesFactura,
  ComprobacionFactura,
  DatoDelEmisor,
  RespuestaAjustesFactura,
} from '../../../comun/tipos/factura.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { numeroDe } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { leerDato, leerIva } from '../config/datosLocal.ts';
import { tienePin } from '../personal/supervisorService.ts';
import { registrar } from './auditoria.ts';

const CLAVES_SERIES = ['fact_serie_simplificada', 'fact_serie_completa', 'fact_serie_rectificativa'] as const;
const CLAVES_IVA = ['fact_iva_defecto', 'fact_iva_envio', 'fact_iva_bolsa'] as const;

const CLAVES = [
  'fact_emisor_nombre',
  'fact_emisor_nif',
  'fact_emisor_direccion',
  'fact_emisor_telefono',
  'fact_emisor_email',
  ...CLAVES_SERIES,
  ...CLAVES_IVA,
  'fact_modo_verifactu',
  'fact_pie',
] as const;
type Clave = (typeof CLAVES)[number];

const POR_DEFECTO = {
  fact_serie_simplificada: 'A',
  fact_serie_completa: 'F',
  fact_serie_rectificativa: 'R',
  fact_iva_envio: '10',
  fact_iva_bolsa: '10',
  fact_modo_verifactu: 'no',
  fact_pie: '',
} as const;

const es = <C extends string>(claves: readonly C[], clave: string): clave is C =>
  (claves as readonly string[]).includes(clave);

/** The VAT rate on invoices of what has none of its own. */
const ivaGeneral = (db: Base): number => leerIva(db, 'fact_iva_defecto', 'iva_porcentaje');

export function leerAjustes(db: Base): AjustesFactura {
  const leer = (...claves: string[]): string => leerDato(db, ...claves);
  const conDefecto = (clave: keyof typeof POR_DEFECTO): string => leer(clave) || POR_DEFECTO[clave];
  return {
    nombre: leer('fact_emisor_nombre', 'local_nombre'),
    nif: leer('fact_emisor_nif', 'local_nif', 'verifactu_nif_emisor'),
    direccion: leer('fact_emisor_direccion', 'local_direccion'),
    telefono: leer('fact_emisor_telefono'),
    email: leer('fact_emisor_email'),
    serieSimplificada: conDefecto('fact_serie_simplificada').toUpperCase(),
    serieCompleta: conDefecto('fact_serie_completa').toUpperCase(),
    serieRectificativa: conDefecto('fact_serie_rectificativa').toUpperCase(),
    ivaDefecto: ivaGeneral(db),
    ivaEnvio: leerIva(db, 'fact_iva_envio'),
    ivaBolsa: leerIva(db, 'fact_iva_bolsa'),
    modoVerifactu: getConfig(db, 'fact_modo_verifactu') === 'si',
    pie: leer('fact_pie'),
  };
}

/** Without these an invoice is not valid. */
export function faltaDelEmisor(db: Base): DatoDelEmisor[] {
  const emisor = leerAjustes(db);
  return (['nombre', 'nif'] as const).filter((dato) => !emisor[dato]);
}

const valoresGuardados = (db: Base): Record<Clave, string> =>
  Object.fromEntries(CLAVES.map((clave) => [clave, leerDato(db, clave)])) as Record<Clave, string>;

/** Warnings for the settings screen: nothing is ever refused because one of them fails. */
function comprobaciones(db: Base): ComprobacionFactura[] {
  const ajustes = leerAjustes(db);
  const { nombre, direccion, telefono, email, ivaDefecto } = ajustes;
  const nif = validarNif(ajustes.nif);
  const detalleNif = nif.valido ? nif.nif : nif.motivo;
  const series = [ajustes.serieSimplificada, ajustes.serieCompleta, ajustes.serieRectificativa];
  const { sinIva } = db.sql.get<{ sinIva: number }>`
    SELECT count(*) AS sinIva FROM productos WHERE iva_porcentaje IS NULL` as { sinIva: number };
  const comprobacion = (clave: string, etiqueta: string, ok: boolean, detalle: string) => ({
    clave,
    etiqueta,
    ok,
    detalle,
  });
  return [
    comprobacion(
      'fact_emisor_nombre',
      'Nombre o razón social',
      nombre !== '',
      nombre || 'Falta: es obligatorio en la factura',
    ),
    comprobacion(
      'fact_emisor_nif',
      'NIF / CIF',
      nif.valido,
      ajustes.nif ? detalleNif : 'Falta: la factura debe llevar el NIF del emisor',
    ),
    comprobacion(
      'fact_emisor_direccion',
      'Dirección',
      direccion !== '',
      direccion || 'Falta la dirección del local',
    ),
    comprobacion(
      'fact_emisor_contacto',
      'Teléfono o email de contacto',
      Boolean(telefono || email),
      telefono || email || 'Pon al menos un teléfono o un email',
    ),
    comprobacion(
      'fact_series',
      'Series',
      series.every((serie) => /^[A-Z]{1,3}$/.test(serie)) && new Set(series).size === series.length,
      `Simplificadas: ${series[0]} · Completas: ${series[1]} · Rectificativas: ${series[2]}`,
    ),
    comprobacion(
      'fact_iva_defecto',
      'IVA por defecto',
      ivaDefecto >= 0 && ivaDefecto <= MAX_IVA,
      `${ivaDefecto} %`,
    ),
    comprobacion(
      'fact_iva_productos',
      'IVA de los productos',
      sinIva === 0,
      sinIva === 0
        ? 'Todos los productos tienen su IVA'
        : `${pluralizar(sinIva, 'producto', 'productos')} sin IVA propio (usan el IVA por defecto)`,
    ),
    comprobacion(
      'fact_pin',
      'PIN de facturas',
      tienePin(db, 'facturas'),
      'Protege modificar y anular facturas y cambiar estos ajustes (Ajustes > Supervisores)',
    ),
  ];
}

type CambiosDeAjustes = Partial<Record<Clave, { antes: string; despues: string }>>;

/** All or nothing: one bad value saves none. */
function guardarAjustes(db: Base, datos: Record<string, unknown>): { cambios: CambiosDeAjustes } {
  const errores: string[] = [];
  const cambios: CambiosDeAjustes = {};
  for (const clave of CLAVES) {
    if (!(clave in datos)) continue;
    const leido = leerValor(clave, String(datos[clave] ?? '').trim());
    const antes = leerDato(db, clave);
    if ('error' in leido) errores.push(leido.error);
    else if (leido.valor !== antes) cambios[clave] = { antes, despues: leido.valor };
  }
  if (errores.length) throw fallo(errores.join('. '), 400);
  if (CLAVES_SERIES.some((clave) => cambios[clave])) exigirSeriesDistintas(db, cambios);
  transaccion(db, () => {
    for (const [clave, cambio] of Object.entries(cambios)) setConfig(db, clave, cambio.despues);
  });
  return { cambios };
}

function leerValor(clave: Clave, texto: string): { valor: string } | { error: string } {
  if (clave === 'fact_modo_verifactu') {
    return texto === 'si' || texto === 'no'
      ? { valor: texto }
      : { error: 'El modo Veri*Factu es «si» o «no»' };
  }
  if (!texto) return { valor: '' };
  if (clave === 'fact_emisor_nif') {
    const nif = validarNif(texto);
    return nif.valido ? { valor: nif.nif } : { error: `NIF: ${nif.motivo}` };
  }
  if (es(CLAVES_SERIES, clave)) {
    return /^[A-Za-z]{1,3}$/.test(texto)
      ? { valor: texto.toUpperCase() }
      : { error: 'Las series son de 1 a 3 letras' };
  }
  if (es(CLAVES_IVA, clave)) {
    const valor = texto.replace(',', '.');
    const iva = numeroDe(valor);
    return iva >= 0 && iva <= MAX_IVA ? { valor } : { error: 'El IVA tiene que estar entre 0 y 30' };
  }
  return { valor: texto };
}

function exigirSeriesDistintas(db: Base, cambios: CambiosDeAjustes): void {
  const series = CLAVES_SERIES.map((clave) =>
    ((cambios[clave]?.despues ?? leerDato(db, clave)) || POR_DEFECTO[clave]).toUpperCase(),
  );
  if (new Set(series).size === series.length) return;
  throw fallo(
    'Las series de las facturas simplificadas, de las completas y de las rectificativas tienen que ser distintas (cada una lleva su propia numeración)',
    400,
  );
}

export const respuestaAjustes = (db: Base): RespuestaAjustesFactura => ({
  valores: valoresGuardados(db),
  efectivos: leerAjustes(db),
  comprobaciones: comprobaciones(db),
});

/** Saves, leaves its trail, and gives the settings as they are afterwards. */
export function cambiarAjustes(db: Base, datos: Record<string, unknown>): RespuestaAjustesFactura {
  return transaccion(db, () => {
    const cambios = Object.entries(guardarAjustes(db, datos).cambios);
    if (cambios.length) {
      registrar(db, 'ajustes', null, {
        motivo: `Ajustes de facturación: ${cambios.map(([clave]) => clave).join(', ')}`,
        antes: Object.fromEntries(cambios.map(([clave, { antes }]) => [clave, antes])),
        despues: Object.fromEntries(cambios.map(([clave, { despues }]) => [clave, despues])),
      });
    }
    return respuestaAjustes(db);
  });
}
