/*
 * Draws one setting as the control that its schema entry asks for: a badge, a masked secret, a
 * list, a time picker or a plain text box. The value belongs to the parent: each control receives
 * it as text and reports a new text through `onChange` with the field's key. Nothing is saved
 * here. Only the secret field talks to the server, to read a stored key on request, and it hands
 * that key to the parent as well, keeping just whether it is visible.
 */
import { Eye, EyeOff } from 'lucide-react';
import { useState } from 'react';
import { Boton } from '../../components/Boton.tsx';
import { BotonCopiar } from '../../components/BotonCopiar.tsx';
import { Campo, Entrada } from '../../components/Campo.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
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
  /** A secret has been shown and emptied: saving removes it. */
  seQuita: boolean;
  onChange(clave: string, texto: string): void;
  /** The stored secret has been read. */
  onRevelar(clave: string, valor: string): void;
  soloLectura?: boolean;
  /** Why the server refused the value. */
  error?: string;
}

/** One field of the schema. */
export function CampoAjuste(props: PropsDeCampoAjuste) {
  const { campo, value, yaConfigurado, onChange, soloLectura, error } = props;
  const { clave, label, ayuda, placeholder } = campo;
  // This comes before the other kinds so that a read-only field, secret or not, shows only whether
  // it has arrived and never its value.
  if (soloLectura) {
    // A stored secret comes with an empty value, so `yaConfigurado` has to count as well.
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
  // Tested before `tipo`, so a secret is masked whatever type it declares.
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
  if (campo.tipo === 'hora') return <CampoHora {...props} />;
  return (
    <Campo rotulo={label} ayuda={ayuda} error={error}>
      <Entrada
        id={clave}
        aria-label={label}
        inputMode={campo.teclado}
        placeholder={placeholder}
        value={value}
        error={error}
        onChange={(evento) => onChange(clave, evento.target.value)}
      />
    </Campo>
  );
}

/**
 * Builds the options as multiples of `paso`, padded to two digits: `dosCifras(12, 5)` gives "00",
 * "05" and so on up to "55".
 */
const dosCifras = (cuantas: number, paso: number) =>
  Array.from({ length: cuantas }, (_, i) => String(i * paso).padStart(2, '0')).map((value) => ({
    value,
    label: value,
  }));
const HORAS = dosCifras(24, 1);
/**
 * A stored time may have minutes outside these steps, such as "07". The selector is therefore also
 * given the current minutes as its `textoVacio`.
 */
const MINUTOS = dosCifras(12, 5);

/** Hour and minutes, each at a touch: the on-screen keyboard cannot serve the browser's time field. */
function CampoHora({ campo, value, onChange, error }: PropsDeCampoAjuste) {
  const { clave, label } = campo;
  // With no value the placeholder is shown, and with neither, 00:00. A placeholder is not reported
  // until something is touched: with "13:00" showing, choosing minutes "15" sends "13:15".
  const [hora = '00', minutos = '00'] = (value || campo.placeholder)?.split(':') ?? [];
  return (
    <Campo rotulo={label} ayuda={campo.ayuda} error={error}>
      <Linea>
        <SelectorTactil
          rejilla
          ariaLabel={`${label}: hora`}
          opciones={HORAS}
          value={hora}
          onChange={(otra) => onChange(clave, `${otra}:${minutos}`)}
        />
        :
        <SelectorTactil
          rejilla
          ariaLabel={`${label}: minutos`}
          opciones={MINUTOS}
          value={minutos}
          textoVacio={minutos}
          onChange={(otros) => onChange(clave, `${hora}:${otros}`)}
        />
      </Linea>
    </Campo>
  );
}

function CampoSecreto(props: PropsDeCampoAjuste) {
  const { campo, value, yaConfigurado, seQuita, onChange, error } = props;
  const { clave, label } = campo;
  // Visibility concerns this field alone, so it stays here while the text itself lives in the
  // parent.
  const [visible, ponerVisible] = useState(false);
  // What was shown on request is masked again once it has been saved or emptied.
  if (visible && value === '') ponerVisible(false);
  // Holds the failure of the read, apart from `error`, which is the server's refusal of a value.
  const lectura = usarAccion();

  const revelar = () =>
    lectura.ejecutar(async () => {
      const guardada = await clienteApi.revelarConfig(clave);
      // A refusal can come inside a normal answer. Throwing it lets `lectura` treat it like a
      // failed call, and stops an unusable value from reaching the parent.
      if (guardada.error) throw new Error(guardada.error);
      // The parent must have the text by the time `visible` is drawn as true; with the value still
      // empty, the check above would mask the field again at once.
      props.onRevelar(clave, guardada.valor);
      ponerVisible(true);
    });

  // The error of the value goes first. The one from reading shows only while the field is empty,
  // since typing a new key makes it irrelevant. The button that reads the stored key follows the
  // same rule, so it cannot overwrite what has been typed.
  return (
    <Campo rotulo={label} ayuda={campo.ayuda} error={error || (value === '' ? lectura.error : '')}>
      <Linea>
        <Entrada
          id={clave}
          aria-label={label}
          type={visible ? 'text' : 'password'}
          placeholder={
            seQuita ? 'Se quitará al guardar' : yaConfigurado ? '•••••••• (ya configurada)' : 'Sin configurar'
          }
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
    // The array has one element, so the 0 is there for the type checker only.
    const [azar = 0] = crypto.getRandomValues(new Uint8Array(1));
    // An `x` takes any hex digit; a `y` takes 8, 9, a or b, as a version 4 UUID requires. A byte
    // of 7 gives "7" for `x` and 8 + 3 = 11, "b", for `y`. Both 16 and 4 divide 256, so each digit
    // is equally likely.
    return (hueco === 'x' ? azar % 16 : 8 + (azar % 4)).toString(16);
  });
