import { fechaHoraServidor } from '../../utils/fechas.ts';
import { recordarEstado } from '../../utils/memoria.ts';
import { clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { Banda } from '../Banda.tsx';

const CADA_MS = 60_000;

/** A principal whose clock has fallen back would date its invoices wrongly, and its window hides Windows' own clock. */
export function AvisoReloj() {
  const atrasado = usarDatos(() => clienteApiDeFondo.getReloj(), { cadaMs: CADA_MS }).datos?.atrasado;
  const [cerrado, cerrar] = recordarEstado('reloj_avisado', '');
  if (!atrasado || atrasado.ultimo === cerrado) return null;
  return (
    <Banda tipo="ojo" alCerrar={() => cerrar(atrasado.ultimo)}>
      El reloj del PC principal marca {fechaHoraServidor(atrasado.reloj)}, pero lo último que se guardó es del{' '}
      {fechaHoraServidor(atrasado.ultimo)}. Comprueba la fecha y la hora de Windows: las facturas llevan las
      del reloj.
    </Banda>
  );
}
