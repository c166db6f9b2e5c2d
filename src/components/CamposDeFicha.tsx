import type { ComponentProps, ReactNode } from 'react';
import { Campo, Entrada } from './Campo.tsx';
import estilos from './CamposDeFicha.module.css';

/** Some fields of a long form, side by side under their heading. */
export const GrupoDeCampos = ({ titulo, children }: { titulo?: string; children: ReactNode }) => (
  <fieldset className={estilos.grupo}>
    {titulo && <legend>{titulo}</legend>}
    {children}
  </fieldset>
);

/** Takes a whole row of its group. */
export const aLoAncho = estilos.ancho;

/** Gives the function that draws a text field of that form. */
export const camposDe =
  <C extends string>(valores: Readonly<Record<C, string>>, cambiar: (campo: C, texto: string) => void) =>
  (campo: C, rotulo: string, { className, ...entrada }: ComponentProps<typeof Entrada> = {}) => (
    <Campo rotulo={rotulo} className={className}>
      <Entrada {...entrada} value={valores[campo]} onChange={({ target }) => cambiar(campo, target.value)} />
    </Campo>
  );
