/*
 * Lays out the drivers tab: those off shift, a card for each available one, and two panels with
 * the orders on the street and delivered. Drivers and orders come from the parent, and only the
 * failed route sheet and the shift being closed are kept here. Actions run through ejecutar, and
 * those that change a shift or send a driver out finish by calling onCambio, so that the parent's
 * data catches up.
 */
import { Printer } from 'lucide-react';
import { useState } from 'react';
import type { PedidoListado } from '../../../comun/tipos/pedido.ts';
import type { Repartidor } from '../../../comun/tipos/reparto.ts';
import { Banda } from '../../components/Banda.tsx';
import { Boton } from '../../components/Boton.tsx';
import { repartidorDisponible } from '../../utils/pedido/repartidores.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import type { Ejecutar } from '../../utils/usarAccion.ts';
import { ModalCierreTurno } from './ModalCierreTurno.tsx';
import { PanelReparto } from './PanelReparto.tsx';
import { cuentasDe, listasRepartos } from './pedidosDeRepartidor.ts';
import estilos from './Repartidores.module.css';
import { EnTurno, FueraDeTurno } from './Turnos.tsx';

interface PropsDePestana {
  /** All of the board's, whatever their tab. */
  pedidos: readonly PedidoListado[];
  repartidores: readonly Repartidor[];
  /**
   * In cents; handed to FueraDeTurno, which offers it as the float.
   */
  fondoDiario: number;
  /**
   * Minutes out after which a driver's card is marked as late.
   */
  avisoMinutos: number;
  busqueda: string;
  /** Shows a failure in the board's banner. */
  ejecutar: Ejecutar;
  /** Loads the board again. */
  onCambio(): Promise<void>;
  onEditar(pedido: PedidoListado): void;
  onBorrar(pedidos: readonly PedidoListado[], columna: string): void;
}

/** The drivers of today: who is on shift and what he carries, and their orders on the street and delivered. */
export function PestanaRepartidores({
  pedidos,
  fondoDiario,
  avisoMinutos,
  ejecutar,
  onCambio,
  ...props
}: PropsDePestana) {
  const { repartidores } = props;
  // The driver whose route sheet failed to print, with the reason. It holds one failure at a time,
  // so a later departure replaces or clears it, even that of another driver.
  const [sinHoja, ponerSinHoja] = useState<{ id: number; error: string } | null>(null);
  // The driver as he was when the button was clicked. Later reloads do not change this copy, of
  // which the modal reads just the id and the name.
  const [cerrando, ponerCerrando] = useState<Repartidor | null>(null);
  const { enCurso, entregados } = listasRepartos(pedidos);

  // The reload is chained inside the action, so a failure in it reaches ejecutar as well.
  const ponerEnTurno = (id: number, fondo: number) =>
    ejecutar(() => clienteApi.setTurnoRepartidor(id, true, fondo).then(onCambio));

  const salir = (id: number) =>
    ejecutar(async () => {
      // A failed print comes back inside a successful answer and not as a rejection: the driver's
      // departure went through, and only the paper is missing.
      const { impresion } = await clienteApi.salirARepartir(id);
      ponerSinHoja(impresion.ok ? null : { id, error: impresion.error });
      // Runs whether or not the sheet was printed, since the orders have changed either way.
      await onCambio();
    });

  // The banner goes only once the request resolves; after a failure it stays, with its button to
  // try again. Nothing is reloaded, as a reprint moves no order.
  const reimprimir = (id: number) =>
    ejecutar(() => clienteApi.reimprimirHojaRuta(id).then(() => ponerSinHoja(null)));

  // Both panels receive the remaining props by spread: drivers, search, and the callbacks to edit
  // and delete. Cards use cuentasDe over all the orders, so the search does not alter their
  // counts.
  return (
    <>
      {sinHoja && (
        <Banda
          tipo="mal"
          acciones={
            <>
              <Boton icono={Printer} ocupado="Imprimiendo…" onClick={() => reimprimir(sinHoja.id)}>
                Reimprimir
              </Boton>
              <Boton onClick={() => ponerSinHoja(null)}>Cerrar</Boton>
            </>
          }
        >
          No se pudo imprimir la hoja de ruta: {sinHoja.error}
        </Banda>
      )}
      <div className={estilos.turnos}>
        <FueraDeTurno repartidores={repartidores} fondoDiario={fondoDiario} onPonerEnTurno={ponerEnTurno} />
        <div className={estilos.enTurno}>
          {repartidores.filter(repartidorDisponible).map((repartidor) => (
            <EnTurno
              key={repartidor.id}
              repartidor={repartidor}
              cuentas={cuentasDe(repartidor, pedidos)}
              avisoMinutos={avisoMinutos}
              onSalir={() => salir(repartidor.id)}
              onCerrarTurno={() => ponerCerrando(repartidor)}
            />
          ))}
        </div>
      </div>
      <div className={estilos.paneles}>
        <PanelReparto
          titulo="En curso"
          estado="en_reparto"
          peso={2}
          vacio="No hay pedidos en curso"
          pedidos={enCurso}
          {...props}
        />
        <PanelReparto
          titulo="Entregados"
          estado="entregado"
          peso={1}
          vacio="Aún no hay pedidos entregados"
          pedidos={entregados}
          {...props}
        />
      </div>
      {cerrando && (
        <ModalCierreTurno
          repartidor={cerrando}
          onClose={() => ponerCerrando(null)}
          onCerrado={() => {
            // The modal is taken away before the reload starts, so it does not wait for it. The
            // promise is left unawaited on purpose, with ejecutar in charge of any failure.
            ponerCerrando(null);
            void ejecutar(onCambio);
          }}
        />
      )}
    </>
  );
}
