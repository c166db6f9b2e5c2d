// Which reports this device prints with a close-out; kept across restarts.
import { useState } from 'react';
import { type IvaPorSeccion, SECCIONES, type Seccion } from '../../../../comun/tipos/informeCierre.ts';
import { guardarLocal, leerLocal } from '../../../utils/memoria.ts';

const CLAVE = 'tavol_caja_informes';

/** The reports that can be read without VAT. */
export const CON_IVA: readonly Seccion[] = ['articulos', 'familias', 'anulaciones'];

interface PreferenciasInformes {
  marcadas: Seccion[];
  iva: IvaPorSeccion;
  imprimirAlCerrar: boolean;
  conInformes: boolean;
}

type Guardadas = Partial<PreferenciasInformes> | null | undefined;

export const leerPreferenciasInformes = (): PreferenciasInformes =>
  normalizarPreferenciasInformes(leerLocal<Guardadas>(CLAVE));

function normalizarPreferenciasInformes(guardadas: Guardadas): PreferenciasInformes {
  const { marcadas, iva, imprimirAlCerrar, conInformes } = guardadas ?? {};
  return {
    marcadas: Array.isArray(marcadas) ? SECCIONES.filter((id) => marcadas.includes(id)) : ['arqueo'],
    iva: Object.fromEntries(CON_IVA.map((id) => [id, iva?.[id] !== false])),
    imprimirAlCerrar: imprimirAlCerrar !== false,
    conInformes: conInformes === true,
  };
}

/** The preferences, and what stores a change at once. */
export function usarPreferenciasInformes() {
  const [preferencias, poner] = useState(leerPreferenciasInformes);
  function cambiar(cambios: Partial<PreferenciasInformes>) {
    // Read again: the dialog and the close-out change different fields while both are on show.
    const nuevas = normalizarPreferenciasInformes({ ...leerPreferenciasInformes(), ...cambios });
    guardarLocal(CLAVE, nuevas);
    poner(nuevas);
  }
  return [preferencias, cambiar] as const;
}

export const informesAlCerrar = ({
  imprimirAlCerrar,
  conInformes,
  marcadas,
}: PreferenciasInformes): Seccion[] =>
  imprimirAlCerrar ? SECCIONES.filter((id) => id === 'arqueo' || (conInformes && marcadas.includes(id))) : [];
