/*
 * Shows the figures stored with a close-out and can send its ticket to print again. The expected
 * amount, the difference and the breakdown are taken from the record and not recalculated, so the
 * view matches what was saved. The only state is the outcome of the last print; the parents give
 * each close-out its own `key`, which keeps that message from showing under another one.
 */
import { Printer } from 'lucide-react';
import { useState } from 'react';
import type { CierreCaja } from '../../../../comun/tipos/caja.ts';
import { Boton } from '../../../components/Boton.tsx';
import { mensajeDeError } from '../../../utils/errores.ts';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import comunes from '../caja.module.css';
import { informesAlCerrar, leerPreferenciasInformes } from '../informes/preferencias.ts';
import { Dato, Panel, Resultado } from '../piezas.tsx';
import { eurosONada, type Mensaje, TICKET_ENVIADO } from '../textosCaja.ts';
import { RecuentoGuardado } from './ContarCaja.tsx';
import estilos from './cierre.module.css';
import { AvisoDiferencia, DesgloseEsperado, TurnosDiaNoche } from './cifras.tsx';

/** A close-out as it was made, and its ticket again. */
export function DetalleCierre({ cierre }: { cierre: CierreCaja }) {
  // Null both before the first print and while one is under way.
  const [mensaje, ponerMensaje] = useState<Mensaje | null>(null);

  // Reports success and failure in the same place, and catches the error so that the button's
  // action does not reject.
  async function imprimir() {
    // Clears the earlier outcome first, so that an old success is not read as the answer to this
    // press.
    ponerMensaje(null);
    // Read at the moment of printing, so a change in the preferences made after this view was
    // drawn still counts.
    const preferencias = leerPreferenciasInformes();
    // Here the user has asked for the ticket, so the switch for printing at closing is taken as
    // on, whatever its saved value. The copy changes only this call, not the preference.
    const secciones = informesAlCerrar({ ...preferencias, imprimirAlCerrar: true });
    try {
      await clienteApi.imprimirCierreCaja(cierre.id, { secciones, iva: preferencias.iva });
      ponerMensaje({ ok: true, texto: TICKET_ENVIADO });
    } catch (fallo) {
      ponerMensaje({ ok: false, texto: mensajeDeError(fallo) });
    }
  }

  // The notes and coins, and the split into change and withdrawal, appear only for a close-out
  // saved with a detailed count; one made from a typed total has no `recuento`.
  return (
    <Panel
      titulo="Cierre de caja"
      ayuda={`Cerrada el ${fechaHoraServidor(cierre.hasta)}${cierre.usuario_nombre ? ` por ${cierre.usuario_nombre}` : ''}`}
      acciones={
        <Boton icono={Printer} ocupado="Imprimiendo…" onClick={imprimir}>
          Imprimir
        </Boton>
      }
      visor={
        <div className={estilos.cifras}>
          <Dato de="Fondo de caja inicial" valor={cierre.efectivo_inicial} />
          <Dato de="Debería haber" valor={cierre.efectivo_esperado} />
          <Dato de="Efectivo contado" valor={cierre.efectivo_contado} />
          <AvisoDiferencia diferencia={cierre.descuadre} />
        </div>
      }
    >
      <Resultado mensaje={mensaje} />
      <TurnosDiaNoche jornada={cierre.jornada} dia={cierre.pedidos_dia} noche={cierre.pedidos_noche} />
      {cierre.recuento && (
        <>
          <RecuentoGuardado recuento={cierre.recuento} />
          <div className={comunes.datos}>
            <Dato de="Billetes de cambio" valor={eurosONada(cierre.cambio_billetes)} />
            <Dato de="Cambio para abrir" valor={eurosONada(cierre.cambio_apertura)} />
            <Dato de="Retirado en billetes" valor={eurosONada(cierre.retirado)} />
          </div>
        </>
      )}
      <DesgloseEsperado
        fondo={cierre.efectivo_inicial}
        ventasEfectivo={cierre.ventas_efectivo}
        totalEntradas={cierre.total_entradas}
        totalSalidas={cierre.total_salidas}
        totalEntregas={cierre.total_entregas}
        esperado={cierre.efectivo_esperado}
        diferencia={cierre.descuadre}
      />
      <p>
        <b>Observaciones:</b> {cierre.notas || '—'}
      </p>
    </Panel>
  );
}
