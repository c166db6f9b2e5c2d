import { type Base, transaccion } from '../../db/sqlite.ts';
import { setConfig } from './configService.ts';

const VALORES: Record<string, string> = {
  asistente_pendiente: 'si',
  cargo_bolsa_activo: 'no',
  cargo_domicilio_activo: 'no',
  repartidor_fondo_diario: '0',
  app_mostrar_avisador: 'no',
  mesas_terraza: '10',
  mesas_salon: '20',
  mesas_barra: '6',
  mesas_cantidad: '36',
  // Kitchens print nothing by themselves until the owner switches them on.
  ...Object.fromEntries(
    ['mesa', 'delivery', 'recogida'].flatMap((tipo) =>
      [1, 2].map((cocina) => [`impresion_${tipo}_cocina${cocina}_cuando`, 'no']),
    ),
  ),
};

/** Only for a base that has just been created: an existing one keeps its owner's settings. */
export function aplicarValoresDeFabrica(db: Base): void {
  transaccion(db, () => {
    for (const [clave, valor] of Object.entries(VALORES)) setConfig(db, clave, valor);
  });
}
