// Addresses for a frame, a new window or a download: they send nothing by themselves.

import type { FiltrosAnalitica } from '../../../comun/tipos/analitica.ts';
import type { DiasDeCaja } from '../../../comun/tipos/caja.ts';
import { urlApi } from '../servidor/baseApi.ts';
import { conTokenUsuario } from '../sesion/almacenSesion.ts';
import { siHay } from './verbos.ts';

/**
 * Both ends are optional, so a range may be open on either side.
 */
type Rango = { desde?: string; hasta?: string };

/**
 * A frame or a download link cannot set request headers, so what identifies the user must be in
 * the address. The token step comes last and gets the full address, query included.
 */
const direccion = (ruta: string): string => conTokenUsuario(urlApi() + ruta);

export const direcciones = {
  // Picks the two dates by name, so other fields of the caller's object stay out.
  urlExportarHistorial: ({ desde, hasta }: Rango = {}) =>
    direccion(`/api/historial/exportar.csv${siHay({ desde, hasta })}`),
  urlCierresCsv: (filtros: DiasDeCaja) => direccion(`/api/caja/cierres.csv${siHay(filtros)}`),
  urlExportarRepartos: ({ desde, hasta }: Rango = {}) =>
    direccion(`/api/repartos/exportar.csv${siHay({ desde, hasta })}`),
  urlExportarAnalitica: ({ periodo, desde, hasta, comparar }: FiltrosAnalitica = {}) =>
    direccion(`/api/analitica/exportar.csv${siHay({ periodo, desde, hasta, comparar })}`),
};
