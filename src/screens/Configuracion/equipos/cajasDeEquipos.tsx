// Whose till takes the money of a device that has none.
import type { CambiosDeEquipo, EquipoConectado } from '../../../../comun/tipos/equipo.ts';
import { Eleccion } from '../piezas/Controles.tsx';

/** The terminals that can receive the principal's money. */
const candidatasDe = (equipos: readonly EquipoConectado[]): EquipoConectado[] =>
  equipos.filter(({ principal, cajaPropia, estado }) => !principal && cajaPropia && estado !== 'revocado');

/** The principal cannot give up its till while no terminal could take its money. */
export const estaSinRelevo = (equipo: EquipoConectado, equipos: readonly EquipoConectado[]): boolean =>
  equipo.principal && equipo.cajaPropia && candidatasDe(equipos).length === 0;

export const nombreDeCaja = (equipos: readonly EquipoConectado[], id: string | undefined): string =>
  equipos.find((equipo) => equipo.id === id)?.nombre ?? id ?? '';

/** «la caja de «Barra»»; undefined while the principal has its own. */
export function cajaQueRecibe(equipos: readonly EquipoConectado[]): string | undefined {
  const principal = equipos.find((equipo) => equipo.principal);
  if (!principal || principal.cajaPropia) return undefined;
  return `la caja de «${nombreDeCaja(equipos, principal.cajaDestino)}»`;
}

export interface PropsDeCaja {
  equipo: EquipoConectado;
  equipos: readonly EquipoConectado[];
  disabled: boolean;
  cambiar(cambios: CambiosDeEquipo): void;
}

export function SelectorCajaDestino({ equipo, equipos, disabled, cambiar }: PropsDeCaja) {
  return (
    <Eleccion
      rotulo="Su dinero va a"
      ariaLabel="Caja a la que va el dinero del PC principal"
      opciones={candidatasDe(equipos).map(({ id, nombre }) => ({ value: id, label: nombre }))}
      value={equipo.cajaDestino ?? ''}
      disabled={disabled}
      onChange={(caja_destino) => cambiar({ caja_destino })}
    />
  );
}
