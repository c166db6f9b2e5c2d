// Lists that the cash dialogs choose from; each keeps itself current, and a failed load keeps what there was.
import { useMemo } from 'react';
import type { MotivoCaja } from '../../../comun/tipos/caja.ts';
import type { Proveedor } from '../../../comun/tipos/proveedor.ts';
import { usarDatos } from '../servidor/usarDatos.ts';
import { sinRepetidos } from '../sinRepetidos.ts';

export function usarProveedores(): { proveedores: readonly Proveedor[]; listos: boolean } {
  const { datos, cargando } = usarDatos((api) => api.getProveedores(), { ambitos: ['proveedores'] });
  return { proveedores: datos?.proveedores ?? [], listos: !cargando };
}

export function usarMotivosCaja(): { motivos: readonly MotivoCaja[]; recargar(): Promise<void> } {
  const { datos, recargar } = usarDatos((api) => api.getMotivosCaja(), {
    ambitos: ['motivos_caja'],
    eventos: ['caja:movimiento'],
  });
  return { motivos: datos?.motivos ?? [], recargar };
}

/** The waiters' names and then the users', each once. */
export function usarNombresPersonal(): readonly string[] {
  const { datos } = usarDatos(
    (api) =>
      Promise.all([
        api.getCamareros().then(
          ({ camareros }) => camareros,
          () => [],
        ),
        api.getUsuariosLista().then(
          ({ usuarios }) => usuarios,
          () => [],
        ),
      ]),
    { ambitos: ['camareros', 'usuarios'] },
  );
  return useMemo(() => sinRepetidos((datos ?? []).flat().map(({ nombre }) => nombre)), [datos]);
}
