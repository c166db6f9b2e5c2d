/*
 * Shows whether data is still waiting to reach the office or when it was last synchronised. The
 * state comes from two sources that write the same variable, a read every 20 seconds and an event
 * from the server, and the latest to arrive wins.
 */
import { Check, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { EstadoOficina } from '../../../comun/tipos/oficina.ts';
import { clases } from '../../utils/clases.ts';
import { horaDeServidor } from '../../utils/fechas.ts';
import { clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import estilos from './IndicadorOficina.module.css';

const PERIODO_MS = 20_000;

/** Whether the owner's office has everything; nothing where no office is linked. */
export function IndicadorOficina() {
  const [estado, ponerEstado] = useState<EstadoOficina | null>(null);
  useEffect(() => {
    // A failed read is dropped in silence and the last known state stays; the next turn tries
    // again.
    const leer = () => clienteApiDeFondo.getOficinaEstado().then(ponerEstado, () => {});
    // The interval first fires after 20 seconds, hence the separate read right below it.
    const reloj = setInterval(leer, PERIODO_MS);
    void leer();
    return () => clearInterval(reloj);
  }, []);
  usarEvento('oficina:estado', ponerEstado);

  if (!estado?.activa) return null;
  const { pendientes, ultimo_sync, error } = estado;
  // With 3 pending the text is «Pendiente de sincronizar (3)»; with 0 it is «Sincronizado», plus
  // the time if there has been a sync.
  const Icono = pendientes > 0 ? RefreshCw : Check;
  return (
    <div
      className={clases(estilos.oficina, pendientes > 0 && estilos.pendiente)}
      title={error ? `Último fallo: ${error}` : 'Sincronización con la oficina'}
    >
      <Icono aria-hidden />
      {pendientes > 0
        ? `Pendiente de sincronizar (${pendientes})`
        : `Sincronizado${ultimo_sync ? ` ${horaDeServidor(ultimo_sync)}` : ''}`}
    </div>
  );
}
