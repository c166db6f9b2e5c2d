import { errorDeImporte } from '../../../comun/dinero.ts';
import { Campo } from '../Campo.tsx';
import { EntradaNumero } from '../EntradaNumero.tsx';

interface PropsDeImporte {
  rotulo: string;
  value: string;
  onChange(texto: string): void;
}

/** An amount of cash, which says when it cannot be read. */
export function CampoImporte({ rotulo, ...entrada }: PropsDeImporte) {
  const error = errorDeImporte(entrada.value);
  return (
    <Campo rotulo={rotulo} error={error}>
      <EntradaNumero placeholder="0,00" error={error} seReemplaza {...entrada} />
    </Campo>
  );
}
