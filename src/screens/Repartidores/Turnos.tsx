/*
 * Shows the two sides of a shift: buttons that put drivers on it, and the card of a driver already
 * working. FueraDeTurno remembers in local storage whether the float goes along, while EnTurno
 * derives what to show from the driver's state and the counts it is given. Neither calls the
 * server to change anything: the parent does so through the callbacks.
 */
import { Bike, LogIn, LogOut } from 'lucide-react';
import { useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { Repartidor } from '../../../comun/tipos/reparto.ts';
import { Boton } from '../../components/Boton.tsx';
import { Interruptor } from '../../components/Interruptor.tsx';
import { clases } from '../../utils/clases.ts';
import { minutosDesde } from '../../utils/fechas.ts';
import { guardarTextoLocal, leerTextoLocal } from '../../utils/memoria.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { usarSegunLaHora } from '../../utils/usarSegunLaHora.ts';
import type { cuentasDe } from './pedidosDeRepartidor.ts';
import estilos from './Repartidores.module.css';
import { duracion } from './resumenRepartos.ts';

/**
 * Local storage key; the value is "si" or "no".
 */
const CLAVE_FONDO = 'repartidores_turno_con_fondo';

interface PropsDeFuera {
  repartidores: readonly Repartidor[];
  /**
   * In cents. At 0 the switch is hidden, and 0 is passed on whichever way it was left.
   */
  fondoDiario: number;
  onPonerEnTurno(id: number, fondo: number): unknown;
}

/** Those who can be put on shift, with or without the daily float. */
export function FueraDeTurno({ repartidores, fondoDiario, onPonerEnTurno }: PropsDeFuera) {
  // Nothing stored counts as "si", so the float is on until somebody turns it off. The function
  // form reads the storage only on mount.
  const [conFondo, ponerConFondo] = useState(() => (leerTextoLocal(CLAVE_FONDO) ?? 'si') === 'si');
  // One check serves all the buttons, since hooks cannot be called inside a map whose length
  // changes. The path names driver 1, whichever drivers are listed.
  const impedido = usarImpedimento('POST', '/api/repartidores/1/turno');
  // Used as a yes or no: any reason that prevents reading the drivers hides the whole strip. Both
  // hooks come before that early return because React needs them called on every render.
  const sinLeer = usarImpedimento('GET', '/api/repartidores');
  const fuera = repartidores.filter(({ estado_turno }) => estado_turno === 'fuera_turno');
  // An empty list would tell a role that may not read it that there are no drivers.
  if (sinLeer) return null;
  return (
    <div className={estilos.fuera}>
      <b>Fuera de turno:</b>
      {fuera.length === 0 && (
        <span className={estilos.falta}>
          {repartidores.length
            ? 'Todos están en turno.'
            : 'Todavía no hay repartidores. Añádelos en Ajustes > Personal.'}
        </span>
      )}
      {fuera.map(({ id, nombre }) => (
        <Boton
          key={id}
          delicado
          icono={LogIn}
          impedido={impedido}
          onClick={() => onPonerEnTurno(id, conFondo ? fondoDiario : 0)}
        >
          Poner en turno a {nombre}
        </Boton>
      ))}
      {fuera.length > 0 && fondoDiario > 0 && (
        <Interruptor
          activo={conFondo}
          alCambiar={(activo) => {
            // The state redraws the switch now; the storage brings the choice back on the next
            // mount.
            ponerConFondo(activo);
            guardarTextoLocal(CLAVE_FONDO, activo ? 'si' : 'no');
          }}
        >
          con el fondo diario ({formatoEuros(fondoDiario)})
        </Interruptor>
      )}
    </div>
  );
}

interface PropsDeEnTurno {
  repartidor: Repartidor;
  /**
   * Taken from the function's own return type, so the counts cannot drift from what cuentasDe
   * produces.
   */
  cuentas: ReturnType<typeof cuentasDe>;
  avisoMinutos: number;
  onSalir(): unknown;
  onCerrarTurno(): void;
}

/** A driver on shift: the cash that he carries, and the one thing that he can do next. */
export function EnTurno({ repartidor, cuentas, avisoMinutos, onSalir, onCerrarTurno }: PropsDeEnTurno) {
  const { id, nombre, a_entregar, estado_turno, salida_at } = repartidor;
  const { porSalir, enLaCalle, sinCobrar } = cuentas;
  const impedido = usarImpedimento('POST', `/api/repartidores/${id}/salir`);
  // Either false or the text to show, and its truth also colours the card. The limit itself is not
  // late: with 45 allowed, 45 minutes give false and 50 give the text.
  const tardanza = usarSegunLaHora(() => {
    // Without a departure time he counts as 0 minutes out.
    const minutos = salida_at ? minutosDesde(salida_at) : 0;
    return minutos > avisoMinutos && `fuera ${duracion(minutos)}`;
  });
  // Three cases, in order. While out on delivery there is a text and no button, so his shift
  // cannot be closed from here. With orders waiting or on the street he gets the departure button,
  // and only with neither can he end the shift. If 0 wait and 2 are on the street, the button is
  // blocked with its reason, though a missing permission is named first. The distinct keys make
  // React mount a new button when one replaces the other, so no inner state carries over.
  return (
    <section className={clases(estilos.repartidor, tardanza && estilos.tarda)} aria-label={nombre}>
      <b>{nombre}</b>
      <b className={estilos.lleva}>{formatoEuros(a_entregar)}</b>
      {estado_turno === 'en_reparto' ? (
        <p
          className={estilos.enReparto}
          title="Se libera cuando todos sus pedidos estén entregados y cobrados"
        >
          <Bike aria-hidden />
          {conPuntos(
            'En reparto',
            enLaCalle > 0 && `${enLaCalle} en la calle`,
            sinCobrar > 0 && `${sinCobrar} sin cobrar`,
            tardanza,
          )}
        </p>
      ) : porSalir + enLaCalle > 0 ? (
        <Boton
          key="salir"
          tono="lleno"
          icono={Bike}
          ocupado="Saliendo…"
          impedido={impedido ?? (porSalir ? undefined : 'No tiene pedidos pendientes de salir')}
          onClick={onSalir}
        >
          Salir a repartir
        </Boton>
      ) : (
        <Boton key="cerrar" icono={LogOut} onClick={onCerrarTurno}>
          Fuera de turno
        </Boton>
      )}
    </section>
  );
}
