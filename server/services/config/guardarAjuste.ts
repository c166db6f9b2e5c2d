// The few settings whose value must have a given form are checked here before they are stored.

import { MAX_IVA } from '../../../comun/calculoFactura.ts';
import { CLAVES_ZONAS } from '../../../comun/mesas.ts';
import { validarNifLibre } from '../../../comun/nif.ts';
import { FONDO_MAX } from '../../../comun/tipos/reparto.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { textoEscrito } from '../../utils/entradas.ts';
import { fallo } from '../../utils/fallo.ts';
import { setConfig } from './configService.ts';
import { CLAVE_FIN, CLAVE_NOCHE, validarHora } from './jornadaService.ts';
import { sincronizarTotalMesas, validarCantidadZona } from './mesasService.ts';

type Valor = string | number | null | undefined;

/** Amounts, counts, minutes, days and ports; an empty one means its default. */
const ENTEROS = /_(centimos|cantidad|minutos|dias|port|puerto_asignado)$/;

/** Settings of the invoicing provider, of the tax register and of own invoicing. */
export const pideClaveDeFacturas = (clave: string): boolean => /^(quaderno_|verifactu_|fact_)/.test(clave);

export function guardarAjuste(db: Base, clave: string, valor: unknown, opciones: { secret: boolean }): void {
  const limpio = comprobar(clave, textoONumero(valor));
  transaccion(db, () => {
    setConfig(db, clave, limpio, opciones);
    if (CLAVES_ZONAS.includes(clave)) sincronizarTotalMesas(db);
    return { ok: true };
  });
}

function textoONumero(valor: unknown): Valor {
  if (valor === null || valor === undefined || typeof valor === 'string') return valor;
  if (typeof valor === 'number') return valor;
  throw fallo('El valor de un ajuste debe ser un texto o un número.', 400);
}

function comprobar(clave: string, valor: Valor): Valor {
  if (clave === 'repartidor_fondo_diario') return comprobarFondoDiario(valor);
  if (clave === CLAVE_FIN || clave === CLAVE_NOCHE) return validarHora(valor);
  if (clave === 'local_nif') return comprobarNif(valor);
  if (clave === 'iva_porcentaje') return comprobarIva(valor);
  if (clave === 'url_publica') return comprobarUrlPublica(valor);
  if (clave === 'backup_retener_dias' && /^0+$/.test(textoEscrito(valor)))
    throw fallo('Tiene que ser 1 o más.', 400);
  if (CLAVES_ZONAS.includes(clave)) return validarCantidadZona(valor);
  if (ENTEROS.test(clave) && !/^\d*$/.test(textoEscrito(valor)))
    throw fallo('Escribe un número entero.', 400);
  return valor;
}

function comprobarFondoDiario(valor: Valor): Valor {
  if (!/^\d+$/.test(textoEscrito(valor)) || Number(valor) > FONDO_MAX) {
    throw fallo('El fondo diario debe ser un importe en céntimos entre 0 y 100000.', 400);
  }
  return valor;
}

/** Stored with a point: tickets, till and sale records read it as a number. */
function comprobarIva(valor: Valor): string {
  const iva = textoEscrito(valor).replace(',', '.');
  if (iva !== '' && !(/^\d+(\.\d+)?$/.test(iva) && Number(iva) <= MAX_IVA)) {
    throw fallo(`El IVA tiene que estar entre 0 y ${MAX_IVA}`, 400);
  }
  return iva;
}

/** Customers' phones open it: without its beginning the payment QR would be no link. */
function comprobarUrlPublica(valor: Valor): Valor {
  if (textoEscrito(valor) !== '' && !/^https?:\/\/[^/\s]/i.test(textoEscrito(valor))) {
    throw fallo('La URL pública tiene que empezar por https:// o http://', 400);
  }
  return valor;
}

function comprobarNif(valor: Valor): string {
  if (textoEscrito(valor) === '') return '';
  const resultado = validarNifLibre(valor);
  if (!resultado.valido) throw fallo(`NIF / CIF: ${resultado.motivo}`, 400);
  return resultado.nif;
}
