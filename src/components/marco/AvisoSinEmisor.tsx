/*
 * Warns that invoices go out without the issuer's name or tax number, and leads to the setting
 * that is missing. The server says which data are missing; two tables turn each one into its
 * wording and its settings key.
 */
import type { DatoDelEmisor } from '../../../comun/tipos/factura.ts';
import { clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarPermisoDePantalla } from '../../utils/sesion/almacenSesion.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';

const TEXTOS: Readonly<Record<DatoDelEmisor, string>> = { nombre: 'el nombre', nif: 'el NIF' };
/**
 * Keys handed to irAlCampo.
 */
const CAMPOS: Readonly<Record<DatoDelEmisor, string>> = { nombre: 'local_nombre', nif: 'local_nif' };

/** Stays while the restaurant's own invoices do not say who issues them. */
export function AvisoSinEmisor({ irAlCampo }: { irAlCampo(clave: string): void }) {
  const puedeAjustar = usarPermisoDePantalla('ajustes');
  const { datos } = usarDatos(() => clienteApiDeFondo.getFaltaDelEmisor(), { ambitos: ['config'] });
  const faltan = datos?.faltan ?? [];
  // With both missing, as nombre and nif, the text reads «sin el nombre ni el NIF» and the button
  // goes to local_nombre, the first of the list.
  const [primero] = faltan;
  if (!primero) return null;
  return (
    <Banda
      tipo="ojo"
      acciones={puedeAjustar && <Boton onClick={() => irAlCampo(CAMPOS[primero])}>Ponerlo ahora</Boton>}
    >
      Las facturas salen sin {faltan.map((dato) => TEXTOS[dato]).join(' ni ')} del restaurante.
    </Banda>
  );
}
