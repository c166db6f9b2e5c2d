import { useEffect, useState } from 'react';
import type { EquipoEditando } from '../../../../comun/tipos/pedido.ts';
import { clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { sondear } from '../../../utils/usarSondeo.ts';

const INTERVALO_PRESENCIA_MS = 15_000;

/** Tells the server that this device has the order open, and gives the others that have. Nothing is locked. */
export function usarPresenciaEdicion(id: number): readonly EquipoEditando[] {
  const [otros, ponerOtros] = useState<EquipoEditando[]>([]);
  useEffect(() => {
    const parar = sondear(async (vigente) => {
      const marca = await clienteApiDeFondo.marcarEdicionPedido(id);
      if (vigente()) ponerOtros(marca.otros);
    }, INTERVALO_PRESENCIA_MS);
    return () => {
      parar();
      clienteApiDeFondo.liberarEdicionPedido(id).catch(() => {});
    };
  }, [id]);
  return otros;
}
