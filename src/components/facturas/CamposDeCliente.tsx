/*
 * Shows the tax data of a customer as controlled fields, with the parent holding the values. An
 * edit sends up a whole new customer object through alCambiar and nothing is stored here. The tax
 * id is checked again on each render, and the outcome appears under its field as a hint, an error
 * or a confirmation.
 */
import { validarNifLibre } from '../../../comun/nif.ts';
import type { ClienteEscrito } from '../../utils/facturas/clienteEscrito.ts';
import { Campo, Entrada } from '../Campo.tsx';
import estilos from './CamposDeCliente.module.css';

interface PropsDeCampos {
  cliente: ClienteEscrito;
  alCambiar(cliente: ClienteEscrito): void;
  /** Under the tax id while it is empty. */
  pistaDeNif: string;
  /** Says so under the name and the address. */
  obligatorios?: boolean;
  disabled?: boolean;
}

/** The customer's tax data; the e-mail shows only for a customer that has that field. */
export function CamposDeCliente({ cliente, alCambiar, pistaDeNif, obligatorios, disabled }: PropsDeCampos) {
  // Gives a field its value and its handler, so an input needs only the field's name. cliente_id
  // is left out because it is not typed; the spread carries it along unchanged.
  const de = (campo: Exclude<keyof ClienteEscrito, 'cliente_id'>) => ({
    value: cliente[campo],
    // Only the tax id is put in capitals, so "b12" is stored as "B12"; other fields keep what was
    // typed.
    onChange: ({ target }: { target: HTMLInputElement }) =>
      alCambiar({ ...cliente, [campo]: campo === 'nif' ? target.value.toUpperCase() : target.value }),
  });
  // Blank text is not checked, so an empty field shows the hint and no error.
  const nif = cliente.nif.trim() ? validarNifLibre(cliente.nif) : undefined;
  const error = nif && !nif.valido ? nif.motivo : undefined;
  // A valid id can still bring a warning, which then replaces the "correcto" text and changes its
  // style. For an invalid one this is false and the error shows instead.
  const comprobado = nif?.valido && (
    <span className={nif.aviso ? estilos.ojo : estilos.bien}>{nif.aviso ?? `${nif.tipo} correcto`}</span>
  );
  return (
    <fieldset className={estilos.campos} disabled={disabled}>
      <Campo rotulo="NIF / CIF" ayuda={nif ? comprobado : pistaDeNif} error={error}>
        <Entrada aria-label="NIF o CIF" error={error} {...de('nif')} />
      </Campo>
      <Campo rotulo="Razón social o nombre" ayuda={obligatorios && 'Obligatorio'} className={estilos.doble}>
        <Entrada maxLength={120} {...de('razon_social')} />
      </Campo>
      <Campo rotulo="Dirección" ayuda={obligatorios && 'Obligatoria'} className={estilos.entero}>
        <Entrada maxLength={250} {...de('direccion')} />
      </Campo>
      <Campo rotulo="Código postal">
        <Entrada inputMode="numeric" maxLength={10} {...de('cp')} />
      </Campo>
      <Campo rotulo="Localidad">
        <Entrada maxLength={80} {...de('localidad')} />
      </Campo>
      <Campo rotulo="Provincia">
        <Entrada maxLength={80} {...de('provincia')} />
      </Campo>
      {cliente.email !== undefined && (
        <Campo rotulo="Email" className={estilos.entero}>
          <Entrada inputMode="email" maxLength={120} {...de('email')} />
        </Campo>
      )}
    </fieldset>
  );
}
