import { useEffect, useRef } from 'react';
import { PRINCIPAL, TODAS } from '../../../comun/tipos/equipo.ts';
import { recordarEstado } from '../../utils/memoria.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { type CajaConNombre, nombrarEquipos, sumar } from './textosCaja.ts';

/** An invoice that is cancelled or corrected may give cash back. */
export const EVENTOS_DE_MOVIMIENTOS = ['caja:movimiento', 'caja:cerrada', 'factura:cambiada'] as const;

/** Whatever may change the cash in a drawer. */
export const EVENTOS_DE_CAJA = [...EVENTOS_DE_MOVIMIENTOS, 'pedido:actualizado'] as const;

export type Cajas = ReturnType<typeof usarCajas>;

/** The tills, what each holds now, and which one is being looked at. */
export function usarCajas() {
  const [elegida, ponerElegida] = recordarEstado<string | null>('caja_cual', null);
  const [conTodas, ponerTodas] = recordarEstado('caja_todas', false);
  const cambiosDeEquipos = useRef(0);
  usarEvento('equipos:cambio', () => cambiosDeEquipos.current++);
  const { datos, error, recargar } = usarDatos(
    async (api) => ({ cambios: cambiosDeEquipos.current, ...(await api.getCajas()) }),
    { eventos: [...EVENTOS_DE_CAJA, 'equipos:cambio'] },
  );
  const { equipos = [], yo } =
    usarDatos((api) => api.getEquipos(), { eventos: ['equipos:cambio'] }).datos ?? {};
  const { cajas = [], resumen = [], fueraDeLista = [], miCaja } = datos ?? {};
  const saldos = [...resumen, ...fueraDeLista];

  // An unlisted till vanishes when it is closed, and must stay on show with its close-out.
  // biome-ignore lint/correctness/useExhaustiveDependencies: only opening and a change of devices check the choice.
  useEffect(() => {
    if (miCaja && !saldos.some(({ caja }) => caja === elegida)) ponerElegida(miCaja);
  }, [datos?.cambios]);

  const nombreEquipo = nombrarEquipos(equipos);
  const lista: CajaConNombre[] =
    elegida && cajas.length > 0 && !cajas.some(({ id }) => id === elegida)
      ? [...cajas, { id: elegida, nombre: nombreEquipo(elegida) }]
      : cajas;
  const sueltas = fueraDeLista.filter(({ caja }) => !lista.some(({ id }) => id === caja));
  return {
    lista,
    elegida,
    todas: conTodas && lista.length > 1,
    conSelector: lista.some(({ id }) => id !== PRINCIPAL),
    /** Where this device books its money. */
    miCaja,
    /** The till that this device carries, if it has one. */
    deEsteEquipo: miCaja === yo ? miCaja : undefined,
    paraCerrar: [...lista, ...sueltas.map(({ caja, nombre }) => ({ id: caja, nombre }))],
    resumen,
    fueraDeLista,
    efectivoEn: (cual: string) =>
      sumar(saldos, ({ caja, efectivoEsperado }) => (cual === TODAS || cual === caja ? efectivoEsperado : 0)),
    equipos,
    nombreEquipo,
    /** Only while there is nothing to show. */
    error: datos ? '' : error,
    recargar,
    elegir(caja: string) {
      ponerTodas(caja === TODAS);
      if (caja !== TODAS) ponerElegida(caja);
    },
  };
}
