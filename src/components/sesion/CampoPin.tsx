import { Campo } from '../Campo.tsx';
import { EntradaDigitos } from '../EntradaNumero.tsx';
import { LARGO_PIN } from './TecladoPin.tsx';

interface PropsDeCampoPin {
  rotulo: string;
  value: string;
  onChange(pin: string): void;
  error?: string;
  /** It takes the focus when its dialog opens. */
  conFoco?: boolean;
}

/** A masked field for a new PIN. */
export function CampoPin({ rotulo, error, conFoco, value, onChange }: PropsDeCampoPin) {
  return (
    <Campo rotulo={rotulo} error={error}>
      <EntradaDigitos
        oculta
        data-foco={conFoco}
        placeholder={`${LARGO_PIN} cifras`}
        error={error}
        value={value}
        onChange={(cifras) => onChange(cifras.slice(0, LARGO_PIN))}
      />
    </Campo>
  );
}
