import { Armchair, TriangleAlert } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { normalizarMesa } from '../../../comun/mesas.ts';
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import { avisar } from '../../utils/avisos.ts';
import { mesasLibres, usarMesasAbiertas, usarZonasMesas } from '../../utils/pedido/mesas.ts';
import { SelectorTactil } from '../SelectorTactil.tsx';
import estilos from './CampoMesa.module.css';

interface PropsDeCampo {
  /** Table code; empty for none. */
  valor: string | null | undefined;
  onChange(codigo: string): void;
  /** The order being edited: its own table stays on offer. */
  ignorarPedidoId?: number | null;
  /** For an order that is not sent yet: tells when another one has taken its table. */
  avisarSiSeOcupa?: boolean;
  placeholder?: string;
  disabled?: boolean;
}

/** The free tables, by zone. */
export function CampoMesa({
  valor,
  onChange,
  ignorarPedidoId = null,
  avisarSiSeOcupa = false,
  placeholder = 'Mesa (opcional)',
  disabled = false,
}: PropsDeCampo) {
  const deMesas = usarMesasAbiertas();
  const zonas = mesasLibres(usarZonasMesas(), deMesas.abiertos, ignorarPedidoId);
  const actual = normalizarMesa(valor);
  const ocupada = usarMesaOcupada(avisarSiSeOcupa ? actual : '', deMesas);
  const suelta = actual !== '' && !zonas.some(({ mesas }) => mesas.includes(actual));
  const opcion = (codigo: string) => ({ value: codigo, label: codigo });
  return (
    <SelectorTactil
      rejilla
      ariaLabel="Mesa"
      className={ocupada ? estilos.ocupada : actual ? undefined : estilos.vacio}
      icono={ocupada ? TriangleAlert : actual ? Armchair : undefined}
      disabled={disabled}
      value={actual}
      onChange={onChange}
      opciones={[
        { value: '', label: placeholder, clase: estilos.ninguna },
        ...(ocupada
          ? [{ value: actual, label: `${actual}: ya tiene pedido`, clase: estilos.ninguna }]
          : suelta
            ? [opcion(actual)]
            : []),
        ...zonas.flatMap(({ titulo, mesas }) => [{ cabecera: titulo }, ...mesas.map(opcion)]),
      ]}
    />
  );
}

/** Whether an open order holds the table. One that takes it while it is chosen here is also announced. */
function usarMesaOcupada(
  mesa: string,
  { abiertos, cargando }: ReturnType<typeof usarMesasAbiertas>,
): boolean {
  const otro = mesa && abiertos.find(({ mesa_numero }) => normalizarMesa(mesa_numero) === mesa);
  const numero = otro ? numeroDePedido(otro) : null;
  const vistaLibre = useRef('');
  useEffect(() => {
    if (cargando) return;
    if (numero !== null && vistaLibre.current === mesa) {
      avisar(
        'error',
        `La mesa ${mesa} ya tiene el pedido #${numero}, de otro equipo. Si es la misma cuenta, añádelo allí.`,
      );
    }
    vistaLibre.current = numero === null ? mesa : '';
  }, [cargando, mesa, numero]);
  return Boolean(otro);
}
