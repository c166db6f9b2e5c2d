import { Armchair } from 'lucide-react';
import { normalizarMesa } from '../../../comun/mesas.ts';
import { mesasLibres, usarMesasAbiertas, usarZonasMesas } from '../../utils/pedido/mesas.ts';
import { SelectorTactil } from '../SelectorTactil.tsx';
import estilos from './CampoMesa.module.css';

interface PropsDeCampo {
  /** Table code; empty for none. */
  valor: string | null | undefined;
  onChange(codigo: string): void;
  /** The order being edited: its own table stays on offer. */
  ignorarPedidoId?: number | null;
  placeholder?: string;
  disabled?: boolean;
}

/** The free tables, by zone. */
export function CampoMesa({
  valor,
  onChange,
  ignorarPedidoId = null,
  placeholder = 'Mesa (opcional)',
  disabled = false,
}: PropsDeCampo) {
  const zonas = mesasLibres(usarZonasMesas(), usarMesasAbiertas(), ignorarPedidoId);
  const actual = normalizarMesa(valor);
  const suelta = actual !== '' && !zonas.some(({ mesas }) => mesas.includes(actual));
  const opcion = (codigo: string) => ({ value: codigo, label: codigo });
  return (
    <SelectorTactil
      rejilla
      ariaLabel="Mesa"
      className={actual ? undefined : estilos.vacio}
      icono={actual ? Armchair : undefined}
      disabled={disabled}
      value={actual}
      onChange={onChange}
      opciones={[
        { value: '', label: placeholder, clase: estilos.ninguna },
        ...(suelta ? [opcion(actual)] : []),
        ...zonas.flatMap(({ titulo, mesas }) => [{ cabecera: titulo }, ...mesas.map(opcion)]),
      ]}
    />
  );
}
