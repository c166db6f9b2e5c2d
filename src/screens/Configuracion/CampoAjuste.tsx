import { Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { Boton } from '../../components/Boton.tsx';
import { BotonCopiar } from '../../components/BotonCopiar.tsx';
import { Campo, Entrada } from '../../components/Campo.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import type { CampoDeAjuste } from './esquema/tipos.ts';
import { Linea } from './piezas/Bloque.tsx';
import { Eleccion } from './piezas/Controles.tsx';

export interface PropsDeCampoAjuste {
  campo: CampoDeAjuste;
  /** Empty for a secret that is stored and has been neither typed nor revealed. */
  value: string;
  /** A secret is stored. */
  yaConfigurado: boolean;
  onChange(clave: string, texto: string): void;
  soloLectura?: boolean;
  /** Why the server refused the value. */
  error?: string;
}

/** One field of the schema. */
export function CampoAjuste(props: PropsDeCampoAjuste) {
  const { campo, value, yaConfigurado, onChange, soloLectura, error } = props;
  const { clave, label, ayuda, placeholder } = campo;
  if (soloLectura) {
    const recibido = yaConfigurado || value !== '';
    return (
      <Campo rotulo={label}>
        <Linea>
          <Insignia tono={recibido ? 'bien' : undefined}>
            {recibido
              ? 'Recibido del master ✓'
              : 'Aún no recibido del master (llega solo con su configuración)'}
          </Insignia>
        </Linea>
      </Campo>
    );
  }
  if (campo.secret) return <CampoSecreto {...props} />;
  if (campo.tipo === 'select') {
    return (
      <Eleccion
        rotulo={label}
        ayuda={ayuda}
        error={error}
        opciones={[{ value: '', label: 'Selecciona…' }, ...(campo.opciones ?? [])]}
        textoVacio="Selecciona…"
        value={value}
        onChange={(valor) => onChange(clave, valor)}
      />
    );
  }
  const hora = campo.tipo === 'hora';
  return (
    <Campo rotulo={label} ayuda={ayuda} error={error}>
      <Entrada
        id={clave}
        aria-label={label}
        type={hora ? 'time' : 'text'}
        inputMode={campo.teclado}
        placeholder={placeholder}
        value={hora ? value || placeholder : value}
        error={error}
        onChange={(evento) => onChange(clave, evento.target.value)}
      />
    </Campo>
  );
}

function CampoSecreto({ campo, value, yaConfigurado, onChange, error }: PropsDeCampoAjuste) {
  const { clave, label } = campo;
  const [visible, ponerVisible] = useState(false);
  // What was shown on request is masked again once it has been saved or emptied.
  if (visible && value === '') ponerVisible(false);
  const lectura = usarAccion();

  const revelar = () =>
    lectura.ejecutar(async () => {
      const guardada = await clienteApi.revelarConfig(clave);
      if (guardada.error) throw new Error(guardada.error);
      onChange(clave, guardada.valor);
      ponerVisible(true);
    });

  return (
    <Campo rotulo={label} ayuda={campo.ayuda} error={error || (value === '' ? lectura.error : '')}>
      <Linea>
        <Entrada
          id={clave}
          aria-label={label}
          type={visible ? 'text' : 'password'}
          placeholder={yaConfigurado ? '•••••••• (ya configurada)' : 'Sin configurar'}
          value={value}
          error={error}
          onChange={(evento) => onChange(clave, evento.target.value)}
        />
        {yaConfigurado && value === '' && (
          <Boton ocupado="Cargando…" onClick={revelar}>
            Ver clave guardada
          </Boton>
        )}
        {value !== '' && (
          <>
            <Boton
              icono={visible ? EyeOff : Eye}
              aria-label={visible ? 'Ocultar clave' : 'Mostrar clave'}
              onClick={() => ponerVisible(!visible)}
            />
            <BotonCopiar soloIcono texto={value} aria-label="Copiar clave" />
          </>
        )}
        {campo.generable && <Boton onClick={() => onChange(clave, claveAleatoria())}>Generar</Boton>}
      </Linea>
    </Campo>
  );
}

/** A random UUID. `crypto.randomUUID` is missing on a page that another PC serves over plain HTTP. */
const claveAleatoria = (): string =>
  'xxxxxxxx-xxxx-4xxx-yxxx-xxxxxxxxxxxx'.replace(/[xy]/g, (hueco) => {
    const [azar = 0] = crypto.getRandomValues(new Uint8Array(1));
    return (hueco === 'x' ? azar % 16 : 8 + (azar % 4)).toString(16);
  });
