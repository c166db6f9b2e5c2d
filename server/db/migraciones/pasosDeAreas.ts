// The areas' own steps at every opening, in the order in which they must run. Tables and columns come from
// schema.sql; a step here makes triggers or changes data once.
import { asegurarFamiliasPorCocina } from '../../services/cocinas/familiasCocina.ts';
import { asegurarMesasPorZonas } from '../../services/config/mesasService.ts';
import { asegurarEsquema as asegurarDestinosDeEnvio } from '../../services/facturacion/documentos/destinosEnvio.ts';
import {
  asegurarEsquema as asegurarGestion,
  asegurarTriggersGestion,
} from '../../services/gestion/esquema.ts';
import { asegurarTriggersOficina } from '../../services/oficina/oficinaTriggers.ts';
import { asegurarEsquema as asegurarAnulaciones } from '../../services/pedidos/borrados/anulacionesService.ts';
import { asegurarEsquema as asegurarFichajesDeCamareros } from '../../services/personal/fichajesCamarerosService.ts';
import { asegurarEsquema as asegurarFichajes } from '../../services/personal/fichajesService.ts';
import { asegurarTriggersReparto } from '../../services/reparto/repartoTriggers.ts';
import { asegurarSinInventario } from '../../services/stock/sinInventarioService.ts';
import { asegurarCategorias } from '../../services/stock/stockService.ts';
import type { Base } from '../sqlite.ts';
import type { Columnas } from './columnas.ts';

export const PASOS_DE_AREAS: ((db: Base, anteriores: Columnas) => void)[] = [
  asegurarMesasPorZonas,
  asegurarGestion,
  asegurarAnulaciones,
  asegurarTriggersOficina,
  // Built from the office's triggers.
  asegurarTriggersGestion,
  asegurarFichajesDeCamareros,
  asegurarFichajes,
  asegurarTriggersReparto,
  asegurarFamiliasPorCocina,
  asegurarCategorias,
  asegurarDestinosDeEnvio,
  // Last: it needs every column of the stock.
  asegurarSinInventario,
];
