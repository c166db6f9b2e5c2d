// What a record says, as the texts that it will carry. A record never changes, so whatever the agency's schema
// would refuse is mended or refused here.
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import type { LineaPedido, PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';
import { textoUtc } from '../../utils/fechas.ts';
import { leerJson } from '../../utils/json.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { ivaLocal, leerDato } from '../config/datosLocal.ts';
import { leerAjustes } from '../facturacion/ajustes.ts';
import { ivaDeLinea } from '../facturacion/pedidoEnFactura.ts';
import type { NumerosPerdidos } from '../facturacion/registroFacturas.ts';
import { lineasCobradas } from '../pedidos/lineas/lineasCobradas.ts';
import { calcularDesglosePorTipo, conIvaFacturado } from './lineas.ts';
import { textoXml } from './xml.ts';

export const MAX_NOMBRE = 120;
const MAX_DESCRIPCION = 500;
const MAX_NUMERO = 60;
const MAX_TIPOS_DE_IVA = 12;
const SISTEMA = 'Tavol';
const K_NUMEROS = 'verifactu_numeros_anteriores';

export function emisorYSistema(db: Base) {
  const nifEmisor = leerNif(db, 'verifactu_nif_emisor', 'NIF del emisor');
  return {
    nifEmisor,
    nombreRazonEmisor: textoXml(leerAjustes(db).nombre, MAX_NOMBRE) || nifEmisor,
    sistemaInformatico: {
      nombreRazon: textoXml(leerDato(db, 'verifactu_sistema_nombre'), MAX_NOMBRE) || SISTEMA,
      nif: leerNif(db, 'verifactu_sistema_nif', 'NIF del productor del software'),
      nombreSistema: SISTEMA,
      version: '1.0',
      numeroInstalacion: nifEmisor,
    },
  };
}

function leerNif(db: Base, clave: string, rotulo: string): string {
  const nif = textoXml(leerDato(db, clave));
  if (!nif) throw fallo(`Falta el ${rotulo} en Ajustes > Veri*Factu.`, 400);
  if ([...nif].length !== 9) throw fallo(`El ${rotulo} debe tener 9 caracteres (Ajustes > Veri*Factu).`, 400);
  return nif;
}

export function siguienteNumero(db: Base): { serie: string; numero: number; numSerieFactura: string } {
  const serie = textoXml(leerDato(db, 'verifactu_serie')) || 'A';
  const numero = ultimoNumero(db, serie) + 1;
  const numSerieFactura = `${serie}${numero}`;
  if (numSerieFactura.length > MAX_NUMERO) {
    throw fallo(
      `La serie de facturación es demasiado larga: con el número no puede pasar de ${MAX_NUMERO} caracteres (Ajustes > Veri*Factu).`,
      400,
    );
  }
  if (yaUsado(db, numSerieFactura)) {
    throw fallo(
      `El número ${numSerieFactura} ya se usó con otra serie: cambia la serie de facturación (Ajustes > Veri*Factu).`,
      400,
    );
  }
  return { serie, numero, numSerieFactura };
}

/** The last number of each series that was given in bases that copies have replaced. */
const numerosDeOtrasBases = (db: Base): Record<string, number> => leerJson(getConfig(db, K_NUMEROS)) ?? {};

function ultimoNumero(db: Base, serie: string): number {
  const ultimo = db.sql.get<{ numero: number | null }>`
    SELECT max(numero) AS numero FROM verifactu_registros WHERE serie = ${serie}`;
  return Math.max(ultimo?.numero ?? 0, numerosDeOtrasBases(db)[serie] ?? 0);
}

/** By series, those of replaced bases too. */
export function ultimosRegistrados(db: Base): Record<string, number> {
  const usadas = db.sql.all<{ serie: string }>`SELECT DISTINCT serie FROM verifactu_registros`;
  const series = [...usadas.map(({ serie }) => serie), ...Object.keys(numerosDeOtrasBases(db))];
  return Object.fromEntries(series.map((serie) => [serie, ultimoNumero(db, serie)]));
}

/** As `continuarNumeracion`, for the records of the tax agency. */
export function continuarSeries(db: Base, otra: Base): NumerosPerdidos[] {
  const numeros = numerosDeOtrasBases(db);
  const perdidos = Object.entries(ultimosRegistrados(otra)).flatMap(([serie, ultimo]) => {
    const conocido = ultimoNumero(db, serie);
    if (ultimo <= conocido) return [];
    numeros[serie] = ultimo;
    return { primero: `${serie}${conocido + 1}`, ultimo: `${serie}${ultimo}` };
  });
  if (perdidos.length) setConfig(db, K_NUMEROS, JSON.stringify(numeros));
  return perdidos;
}

/**
 * Series «A» and «A1» both give «A11», and the agency would refuse the second one as a duplicate. Every cut of the
 * text is looked up by series and number, which have an index.
 */
const yaUsado = (db: Base, texto: string): boolean =>
  [...texto.matchAll(/[1-9](?=\d*$)/g)].some(
    ({ index }) => db.sql.get`SELECT 1 FROM verifactu_registros
      WHERE serie = ${texto.slice(0, index)} AND numero = ${Number(texto.slice(index))}`,
  );

/** Both are in this PC's time zone. */
export function fechasDe(instante: Date): { fechaExpedicion: string; fechaHoraHusoGenRegistro: string } {
  const adelanto = -instante.getTimezoneOffset() * 60_000;
  const [dia = '', hora] = textoUtc(new Date(instante.getTime() + adelanto)).split(' ');
  const huso = textoUtc(new Date(Math.abs(adelanto))).slice(11, 16);
  return {
    fechaExpedicion: dia.split('-').reverse().join('-'),
    fechaHoraHusoGenRegistro: `${dia}T${hora}${adelanto < 0 ? '-' : '+'}${huso}`,
  };
}

/** The order's lines, each with the rate that the record gives it. */
export function lineasDeRegistro(db: Base, { items }: PedidoCompleto): LineaPedido[] {
  const ajustes = { ...leerAjustes(db), ivaDefecto: ivaLocal(db) };
  return conIvaFacturado(items, (linea) => ivaDeLinea(linea, ajustes));
}

/** Every text is rounded once from its own sum, so the total quota may miss the rates' quotas by a cent. */
export function importesDe(db: Base, pedido: PedidoCompleto) {
  const lineas = lineasCobradas(pedido).map(({ iva_facturado, importe }) => ({
    iva_porcentaje: iva_facturado,
    importe,
  }));
  // The schema wants one entry at least.
  const grupos = calcularDesglosePorTipo(lineas.length ? lineas : [{ importe: 0 }], ivaLocal(db));
  if (grupos.length > MAX_TIPOS_DE_IVA || grupos.some(({ tipo }) => tipo < 0 || tipo > 999)) {
    throw fallo(
      'La AEAT no admite los tipos de IVA de este pedido: revisa el IVA en Ajustes y en los productos.',
      400,
    );
  }
  const cuota = Math.round(grupos.reduce((suma, grupo) => suma + grupo.cuota, 0));
  return {
    cuota,
    cuotaTotal: importeTexto(cuota),
    importeTotal: importeTexto(pedido.total),
    desglosePorTipo: grupos.map((grupo) => ({
      tipoImpositivo: grupo.tipo.toFixed(2),
      baseImponible: importeTexto(grupo.base),
      cuotaRepercutida: importeTexto(grupo.cuota),
    })),
  };
}

const importeTexto = (centimos: number): string => (Math.round(centimos) / 100).toFixed(2);

export function descripcionOperacion({ items }: PedidoCompleto): string {
  const nombres = new Set(items.map(({ producto_nombre }) => textoXml(producto_nombre)));
  const texto = [...nombres].filter((nombre) => nombre && nombre !== PRODUCTO_TELEFONO).join(', ');
  if (texto.length > MAX_DESCRIPCION) return `${textoXml(texto, MAX_DESCRIPCION - 3)}...`;
  return texto || 'Venta de productos de hostelería';
}
