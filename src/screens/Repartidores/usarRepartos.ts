/*
 * Loads the deliveries of a span of days and keeps the list current as orders come, change or go.
 * With few days usarDatos follows the events itself; with many it is paused, and releer asks for
 * the changed order's day alone. Those days are laid over the loaded list and count only while
 * that same list stands.
 */
import { useMemo, useRef, useState } from 'react';
import type { FilaDeReparto } from '../../../comun/tipos/pedido.ts';
import { fechaIso, fechaServidor } from '../../utils/fechas.ts';
import { esLargo, type RangoDeDias } from '../../utils/rangoDeDias.ts';
import { clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';

const EVENTOS = ['pedido:nuevo', 'pedido:actualizado', 'pedido:eliminado'] as const;
/**
 * One shared empty list: a new [] in each render would look like new data to useMemo and to
 * releidos.de.
 */
const NINGUNO: readonly FilaDeReparto[] = [];

const diaDe = ({ created_at }: Pick<FilaDeReparto, 'created_at'>): string =>
  fechaIso(fechaServidor(created_at));

/** The deliveries of some days, kept current. Of many days, a changed order brings only its own again. */
export function usarRepartos({ desde, hasta }: RangoDeDias) {
  const largo = esLargo({ desde, hasta });
  const { datos = NINGUNO, ...carga } = usarDatos((api) => api.getRepartos({ desde, hasta }), {
    claves: [desde, hasta],
    eventos: EVENTOS,
    pausa: largo,
  });
  /** The latest request for each day: an older one may be answered after it. */
  const pedidas = useRef(new Map<string, symbol>());
  const [releidos, ponerReleidos] = useState({ de: datos, dias: new Map<string, FilaDeReparto[]>() });

  async function releer(cambiado?: Pick<FilaDeReparto, 'created_at'>) {
    // An empty day sorts before desde, so the next line stops short spans and orders that were not
    // found.
    const dia = largo && cambiado ? diaDe(cambiado) : '';
    if (dia < desde || dia > hasta) return;
    const esta = Symbol(dia);
    pedidas.current.set(dia, esta);
    const suyos = await clienteApiDeFondo.getRepartos({ desde: dia, hasta: dia }).catch(() => undefined);
    // A failed request keeps the rows there were, and an answer overtaken by a later request for
    // its day is dropped.
    if (!suyos || pedidas.current.get(dia) !== esta) return;
    ponerReleidos(({ de, dias }) => ({ de: datos, dias: new Map(de === datos ? dias : []).set(dia, suyos) }));
  }
  const repartos = useMemo(() => {
    const { de, dias } = releidos;
    if (de !== datos || !dias.size) return datos;
    // Fresh rows go to the end, whatever their day; a day that came back empty loses its rows.
    return [...datos.filter((reparto) => !dias.has(diaDe(reparto))), ...[...dias.values()].flat()];
  }, [datos, releidos]);
  usarEvento('pedido:nuevo', releer);
  usarEvento('pedido:actualizado', releer);
  // A deletion is known here by its id alone, so the day comes from the row still in the list.
  usarEvento('pedido:eliminado', ({ pedido_id }) => releer(repartos.find(({ id }) => id === pedido_id)));
  return { repartos, ...carga };
}
