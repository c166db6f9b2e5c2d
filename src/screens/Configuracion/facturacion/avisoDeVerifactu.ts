// What the owner reads of his invoices' way to the tax agency. It is good news only when they do get there.
import { pluralizar } from '../../../../comun/textos.ts';
import type { SituacionVerifactu } from '../../../../comun/tipos/verifactu.ts';
import { fechaHoraServidor, fechaServidor } from '../../../utils/fechas.ts';

/**
 * The type sets the colour of the banner. The detail is left out where the headline says it all.
 */
interface AvisoDeVerifactu {
  tipo: 'bien' | 'ojo' | 'mal' | 'nota';
  titular: string;
  detalle?: string;
}

/** Records leave every minute: whatever waits longer is held up. */
const ESPERA_NORMAL_MS = 5 * 60_000;

const DESACTIVADO =
  'Veri*Factu DESACTIVADO: no se envía nada a la AEAT ni se enseña su QR. Cámbialo arriba (campo «Veri*Factu») cuando toque.';
const ELEGIR_DIRECTO =
  'Para enviarlas, elige «Directo a la AEAT» en «¿Quién factura?», más arriba, y guarda los cambios.';

/**
 * The checks go from what stops everything to what merely needs a remark, and the first that
 * matches wins, so their order is part of the result. The clock is a parameter in milliseconds.
 */
export function avisoDeVerifactu(situacion: SituacionVerifactu, ahora = Date.now()): AvisoDeVerifactu {
  const { activo, factura, impedimento, esperan, desde, ultimo_error, ultima } = situacion;
  const cuantas = pluralizar(esperan, 'factura espera', 'facturas esperan');
  // Stays empty when nothing waits, so the sentences below can append it without asking.
  const espera = esperan ? `${cuantas} desde el ${fechaHoraServidor(desde)}.` : '';
  const pruebas = situacion.entorno === 'pruebas';
  const agencia = pruebas ? 'al entorno de PRUEBAS de la AEAT' : 'a la AEAT';

  if (!activo) return { tipo: 'mal', titular: DESACTIVADO, detalle: espera };
  // Comes before the missing settings, which matter just when the invoices are meant to go to the
  // agency.
  if (factura !== 'aeat') {
    const quien = factura === 'local' ? 'Tavol hace las facturas sin registrarlas' : 'las factura Quaderno';
    return {
      tipo: 'ojo',
      titular: `Veri*Factu está activado, pero Tavol no envía las ventas a la AEAT: ${quien}.`,
      detalle: `${ELEGIR_DIRECTO} ${espera}`,
    };
  }
  if (impedimento) {
    const titular = `Las facturas no llegan ${agencia}: hay que completar estos ajustes.`;
    return { tipo: 'mal', titular, detalle: `${impedimento} ${espera}` };
  }
  // Both causes need something waiting. Without an error, a wait since 12:00:00 is still normal at
  // 12:05:00 and is reported from the next millisecond.
  if (desde && (ultimo_error || ahora - fechaServidor(desde).getTime() > ESPERA_NORMAL_MS)) {
    const error = ultimo_error ? ` Último error: ${ultimo_error}` : '';
    return {
      tipo: 'mal',
      titular: `Las facturas no están llegando ${agencia}.`,
      detalle: `${espera} Tavol lo sigue intentando.${error}`,
    };
  }
  if (ultima === 'rechazada') {
    return { tipo: 'mal', titular: 'La AEAT ha rechazado la última factura que se le ha enviado.' };
  }
  // In the test environment the good news below is out of reach, however well the sending goes.
  if (pruebas) {
    return {
      tipo: 'ojo',
      titular: `Las facturas se envían ${agencia}: no cuentan para Hacienda.`,
      detalle: 'Para que cuenten, elige «Producción» en «Entorno», más arriba, y guarda los cambios.',
    };
  }
  // Until a first invoice has an outcome there is nothing to confirm, hence a neutral note.
  return ultima
    ? { tipo: 'bien', titular: 'Veri*Factu ACTIVADO: las facturas se envían a la AEAT.' }
    : {
        tipo: 'nota',
        titular: 'Veri*Factu ACTIVADO: las facturas se enviarán a la AEAT. Todavía no ha llegado ninguna.',
      };
}
