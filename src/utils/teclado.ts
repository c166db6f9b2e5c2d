// Rules of the on-screen keyboard: which fields it serves, and what a key does to their text.

export type CampoDeTexto = HTMLInputElement | HTMLTextAreaElement;
export type TipoDeTeclado = 'telefono' | 'decimal' | 'entero' | 'texto';
type Posicion = number | null;

const TIPOS_CON_TECLADO = ['text', 'search', 'email', 'tel', 'url', 'password', 'number'];
const TIPOS_SIN_MAYUSCULA = ['email', 'url', 'password', 'search', 'number', 'tel'];

export const TECLAS_LETRAS = ['1234567890', 'qwertyuiop', 'asdfghjklñ', 'zxcvbnm'];
export const TECLAS_SIMBOLOS = ['1234567890', '@#€%&*-+=/', `()!?:;"'¡¿`, 'áéíóúüç_'];

/** The keyboard's own panel; dialogs know it by this class too. */
export const CLASE_TECLADO = 'teclado-pantalla';

export function admiteTeclado(elemento: Element | null): elemento is CampoDeTexto {
  if (elemento instanceof HTMLTextAreaElement) return esServible(elemento);
  return (
    elemento instanceof HTMLInputElement &&
    TIPOS_CON_TECLADO.includes((elemento.getAttribute('type') || 'text').toLowerCase()) &&
    esServible(elemento)
  );
}

const esServible = (campo: CampoDeTexto): boolean =>
  !campo.disabled && !campo.readOnly && !campo.closest(`.${CLASE_TECLADO}`);

export function tipoDeTeclado(tipo = '', modo = '', paso = ''): TipoDeTeclado {
  const [t, m, p] = [tipo, modo, paso].map((texto) => texto.toLowerCase());
  if (t === 'tel' || m === 'tel') return 'telefono';
  if (m === 'decimal') return 'decimal';
  if (m === 'numeric') return 'entero';
  if (t !== 'number') return 'texto';
  return p === 'any' || (p && !Number.isInteger(Number(p))) ? 'decimal' : 'entero';
}

/** Whether the next letter begins a sentence. */
export const mayusculaAutomatica = (tipo: string, textoAntes: string): boolean =>
  !TIPOS_SIN_MAYUSCULA.includes(tipo.toLowerCase()) && /(^|[.!?]\s)\s*$/.test(textoAntes);

export interface Edicion {
  valor: string;
  /** Where the caret goes; null when the field does not tell where it was. */
  posicion: Posicion;
}

function extremos(
  valor: string,
  inicio: Posicion,
  fin: Posicion,
): [inicio: number, fin: number, sabido: boolean] {
  if (inicio === null || fin === null) return [valor.length, valor.length, false];
  return [Math.min(inicio, fin), Math.max(inicio, fin), true];
}

/** Null when the text would not fit; `maximo` 0 is no limit. */
export function insertarTexto(
  valor: string,
  inicio: Posicion,
  fin: Posicion,
  texto: string,
  maximo = 0,
): Edicion | null {
  const [desde, hasta, sabido] = extremos(valor, inicio, fin);
  const nuevo = valor.slice(0, desde) + texto + valor.slice(hasta);
  if (maximo > 0 && [...nuevo].length > maximo) return null;
  return { valor: nuevo, posicion: sabido ? desde + texto.length : null };
}

/** Deletes the selection, or the character before the caret; null when there is nothing to delete. */
export function borrarAtras(valor: string, inicio: Posicion, fin: Posicion): Edicion | null {
  const [desde, hasta, sabido] = extremos(valor, inicio, fin);
  if (desde === hasta && desde === 0) return null;
  const anterior = [...valor.slice(0, desde)].at(-1)?.length ?? 0;
  const corte = desde === hasta ? desde - anterior : desde;
  return { valor: valor.slice(0, corte) + valor.slice(hasta), posicion: sabido ? corte : null };
}

/** Every beginning of a decimal number being typed. */
export const esNumeroParcial = (texto: string): boolean =>
  /^-?\d*\.?\d*$/.test(texto) && texto !== '.' && texto !== '-.';

interface Colocacion {
  altoVentana: number;
  altoPanel: number;
  arribaCampo: number;
  abajoCampo: number;
}

const HOLGURA = 24;

/** The panel goes to the top only when it would cover the field at the bottom and not there. */
export const vaArriba = ({ altoVentana, altoPanel, arribaCampo, abajoCampo }: Colocacion): boolean =>
  abajoCampo > altoVentana - altoPanel - HOLGURA && arribaCampo > altoPanel + HOLGURA;

/** Writes as typing does: the native setter and an `input` event, so that React hears of it. */
export function escribirValor(campo: CampoDeTexto, valor: string): void {
  const prototipo = campo instanceof HTMLTextAreaElement ? HTMLTextAreaElement : HTMLInputElement;
  Object.getOwnPropertyDescriptor(prototipo.prototype, 'value')?.set?.call(campo, valor);
  campo.dispatchEvent(new Event('input', { bubbles: true }));
}

/**
 * Enter in a field presses the form's first submit button; a form without one is sent when it has no other field. One
 * that only its own button sends is left as it is, but for going to a field that it still lacks.
 */
export function enviarComoIntro(formulario: HTMLFormElement): void {
  if ('soloConBoton' in formulario.dataset) return void formulario.reportValidity();
  const controles = [...formulario.elements];
  const boton = controles.find((control) => control.matches('button[type=submit], button:not([type])'));
  if (boton instanceof HTMLElement) boton.click();
  else if (controles.filter(admiteTeclado).length === 1) formulario.requestSubmit();
}

/** Number fields expose no selection. */
export function seleccionDe(campo: CampoDeTexto): [Posicion, Posicion] {
  try {
    return [campo.selectionStart, campo.selectionEnd];
  } catch {
    return [null, null];
  }
}
