// The kit's controls with the label and help that they carry in a section.
import { type ComponentProps, type ReactNode, useId, useState } from 'react';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { type OpcionDeSelector, SelectorTactil } from '../../../components/SelectorTactil.tsx';
import { sinGuardar } from './BotonGuardar.tsx';
import { anotarGuardado } from './guardadosPropios.ts';

interface PropsDeEleccion<V> {
  rotulo: string;
  /** Its name for those who cannot see it, where the label alone would not tell it from others. */
  ariaLabel?: string;
  ayuda?: ReactNode;
  error?: string;
  opciones: readonly OpcionDeSelector<V>[];
  value: V;
  onChange(valor: V): void;
  textoVacio?: string;
  disabled?: boolean;
}

/** One of a list. */
export function Eleccion<V>({ rotulo, ayuda, error, ariaLabel = rotulo, ...selector }: PropsDeEleccion<V>) {
  return (
    <Campo rotulo={rotulo} ayuda={ayuda} error={error}>
      <SelectorTactil ariaLabel={ariaLabel} {...selector} />
    </Campo>
  );
}

interface PropsAlSalir extends Omit<ComponentProps<typeof Entrada>, 'value' | 'onChange' | 'onBlur'> {
  /** The stored value, as it is shown. */
  value: string;
  alSalir(texto: string): unknown;
}

/**
 * A field that saves itself when it is left or with Enter, and then shows the stored value again. A refused text
 * stays typed for as long as `error` tells why.
 */
export function EntradaAlSalir({ value, alSalir, ...resto }: PropsAlSalir) {
  const id = useId();
  const [escrito, ponerEscrito] = useState<{ texto: string; enviado?: true }>();
  const aLaVista = escrito && (!escrito.enviado || resto.error) ? escrito.texto : value;

  async function salir() {
    if (!escrito || escrito.enviado) return;
    await anotarGuardado(Promise.resolve(alSalir(escrito.texto)));
    ponerEscrito((ahora) => (ahora === escrito ? { ...escrito, enviado: true } : ahora));
  }

  return (
    <Entrada
      id={id}
      {...sinGuardar(aLaVista !== value, 'corrige lo que has escrito')}
      {...resto}
      value={aLaVista}
      onChange={(evento) => ponerEscrito({ texto: evento.target.value })}
      onBlur={salir}
      onKeyDown={(evento) => evento.key === 'Enter' && evento.currentTarget.blur()}
    />
  );
}
