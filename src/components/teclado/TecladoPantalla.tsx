/*
 * Draws an on-screen keyboard for the text field in use and types into that field directly.
 * usarCampoServido decides which field is served and usarSitio where the panel stands; the panel
 * picks digits or letters from the mode noted on the field. Each key ends in one function that
 * writes the value, places the caret and works out the capitals again. The keys must not take the
 * focus, since the field has to keep it and its selection while they are pressed.
 */
import { ArrowBigUp, Delete, KeyboardOff } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { usarAjustes } from '../../utils/ajustes/ajustes.ts';
import { clases } from '../../utils/clases.ts';
import {
  admiteTeclado,
  borrarAtras,
  type CampoDeTexto,
  CLASE_TECLADO,
  type Edicion,
  enviarComoIntro,
  escribirValor,
  esNumeroParcial,
  insertarTexto,
  mayusculaAutomatica,
  seleccionDe,
  TECLAS_LETRAS,
  TECLAS_SIMBOLOS,
  type TipoDeTeclado,
} from '../../utils/teclado.ts';
import { Boton } from '../Boton.tsx';
import estilos from './TecladoPantalla.module.css';
import { usarCampoServido } from './usarCampoServido.ts';
import { usarSitio } from './usarSitio.ts';

const OPCION_TECLADO = 'app_teclado_pantalla';

/** One keyboard for every field of the window. */
export function TecladoPantalla() {
  // A missing or blank setting leaves the keyboard on; otherwise only "si" does.
  const opcion = usarAjustes()[OPCION_TECLADO]?.trim();
  const { servido, soltar } = usarCampoServido(!opcion || opcion === 'si');
  // Each taking has a new number, so the panel is mounted afresh for another field, or for the
  // same one taken again, and starts with letters and newly judged capitals.
  return servido && <Panel key={servido.toma} campo={servido.campo} soltar={soltar} />;
}

function Panel({ campo, soltar }: { campo: CampoDeTexto; soltar(): void }) {
  const tipo = campo.type;
  // Judged from the text before the caret: in "Hola" with the caret at 2, from "Ho". Where the
  // field tells no caret, the whole value counts.
  const [mayusculas, ponerMayusculas] = useState(() =>
    mayusculaAutomatica(tipo, campo.value.slice(0, seleccionDe(campo)[0] ?? undefined)),
  );
  const [simbolos, ponerSimbolos] = useState(false);
  // The layout is passed along because switching between letters and symbols can change the
  // height, and the place is then worked out again.
  const { panel, estilo, alArrastrar } = usarSitio(campo, simbolos);

  // Every change to the field passes here. A null edit does nothing, and a number field refuses
  // text that could not become a number; in both cases the capitals stay as they were.
  function aplicar(edicion: Edicion | null) {
    if (!edicion || (tipo === 'number' && !esNumeroParcial(edicion.valor))) return;
    escribirValor(campo, edicion.valor);
    try {
      if (edicion.posicion !== null) campo.setSelectionRange(edicion.posicion, edicion.posicion);
    } catch {
      // Some fields hold no caret that can be placed.
    }
    // Runs after each edit that was written, so capitals set by hand last for one character unless
    // the text itself calls for more.
    ponerMayusculas(mayusculaAutomatica(tipo, edicion.valor.slice(0, edicion.posicion ?? undefined)));
  }
  // Value and selection are read from the field at each press, so text that came from a physical
  // keyboard or a moved caret is respected.
  const escribir = (texto: string) =>
    aplicar(insertarTexto(campo.value, ...seleccionDe(campo), texto, campo.maxLength));
  const borrar = () => aplicar(borrarAtras(campo.value, ...seleccionDe(campo)));

  // In a text area it writes a line break. Elsewhere it imitates the key: the handlers of the page
  // hear it first, and the form is sent only if none of them prevented it. A scripted key event
  // does not make the browser submit, hence the separate call.
  function pulsarIntro() {
    if (campo instanceof HTMLTextAreaElement) {
      escribir('\n');
      return;
    }
    const admitido = campo.dispatchEvent(eventoIntro('keydown'));
    campo.dispatchEvent(eventoIntro('keyup'));
    if (admitido && campo.form) enviarComoIntro(campo.form);
    // The keyboard follows the focus: to the next field, or to one that the form still lacks.
    const siguiente = document.activeElement;
    // The handlers have already run, so a focus they moved shows here. Still the same field, or
    // something that takes no typing, means the work is done and the keyboard goes.
    if (siguiente === campo || !admiteTeclado(siguiente)) soltar();
  }

  // usarCampoServido writes this mode on the field before it hands the field over, which the cast
  // relies on.
  const clase = campo.dataset.modoTeclado as TipoDeTeclado;
  const numerico = clase !== 'texto';
  const ultimas = (
    <>
      <Tecla nombre="Intro" clase={estilos.ancha} lleno alPulsar={pulsarIntro}>
        {campo instanceof HTMLTextAreaElement ? 'Intro' : 'Aceptar'}
      </Tecla>
      <Tecla nombre="Ocultar el teclado" mando alPulsar={soltar}>
        <KeyboardOff aria-hidden />
      </Tecla>
    </>
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: a keyboard is no set of form fields.
    <div
      ref={panel}
      style={estilo}
      className={clases(
        CLASE_TECLADO,
        estilos.teclado,
        numerico && `${CLASE_TECLADO}--numerico`,
        numerico && estilos.numerico,
      )}
      role="group"
      aria-label={numerico ? 'Teclado numérico' : 'Teclado en pantalla'}
      onMouseDown={(evento) => {
        evento.preventDefault(); // the field keeps the focus
        // Handlers further up do not see the press, but the capture listeners that
        // usarCampoServido has on the document have already run by then.
        evento.stopPropagation();
      }}
      onPointerDown={noSubir}
      onTouchStart={noSubir}
    >
      <div className={estilos.asa} title="Arrastra para mover el teclado" onPointerDown={alArrastrar} />
      {numerico ? (
        <Cifras
          extra={{ telefono: '+', entero: '', decimal: tipo === 'number' ? '.' : ',' }[clase]}
          conGuion={clase === 'telefono' || 'conSigno' in campo.dataset}
          {...{ escribir, borrar, ultimas }}
        />
      ) : (
        <Letras
          deCorreo={tipo === 'email'}
          {...{ escribir, borrar, ultimas, mayusculas, ponerMayusculas, simbolos, ponerSimbolos }}
        />
      )}
    </div>
  );
}

interface PropsDeDistribucion {
  escribir(texto: string): void;
  borrar(): void;
  /** Enter and hide, which end both layouts. */
  ultimas: ReactNode;
}

interface PropsDeCifras extends PropsDeDistribucion {
  /** The key at the left of the 0; empty for none. */
  extra: string;
  /**
   * Adds a minus key: for telephone fields and for those with data-con-signo, whatever its value.
   */
  conGuion: boolean;
}

/**
 * Without an extra key an empty span fills its place, so the 0 does not move to the left.
 */
const Cifras = ({ extra, conGuion, escribir, borrar, ultimas }: PropsDeCifras) => (
  <>
    <Teclas de="123456789" escribir={escribir} />
    {extra ? <Teclas de={extra} escribir={escribir} /> : <span />}
    <Teclas de="0" escribir={escribir} />
    <TeclaBorrar borrar={borrar} />
    <div className={estilos.columna}>
      {conGuion && <Teclas de="-" escribir={escribir} />}
      {ultimas}
    </div>
  </>
);

interface PropsDeLetras extends PropsDeDistribucion {
  deCorreo: boolean;
  mayusculas: boolean;
  ponerMayusculas(mayusculas: boolean): void;
  simbolos: boolean;
  ponerSimbolos(simbolos: boolean): void;
}

function Letras({ escribir, borrar, ultimas, mayusculas, simbolos, ...props }: PropsDeLetras) {
  // Symbols ignore the capitals, which are kept for the return to letters. The first three rows
  // stand alone; the fourth shares its line with the shift and delete keys.
  const filas = (simbolos ? TECLAS_SIMBOLOS : TECLAS_LETRAS).map((fila) => (
    <Teclas key={fila} de={fila} mayusculas={mayusculas && !simbolos} escribir={escribir} />
  ));
  return (
    <>
      {filas.slice(0, 3).map((fila) => (
        <div key={fila.key} className={estilos.fila}>
          {fila}
        </div>
      ))}
      <div className={estilos.fila}>
        {!simbolos && (
          <Tecla
            nombre="Mayúsculas"
            clase={estilos.ancha}
            mando
            pulsada={mayusculas}
            alPulsar={() => props.ponerMayusculas(!mayusculas)}
          >
            <ArrowBigUp aria-hidden />
          </Tecla>
        )}
        {filas[3]}
        <TeclaBorrar mando borrar={borrar} />
      </div>
      <div className={estilos.fila}>
        <Tecla
          nombre={simbolos ? 'Letras' : 'Números y símbolos'}
          clase={estilos.ancha}
          mando
          alPulsar={() => props.ponerSimbolos(!simbolos)}
        >
          {simbolos ? 'ABC' : '?123'}
        </Tecla>
        <Teclas de={props.deCorreo ? '@_' : ','} escribir={escribir} />
        <Tecla nombre="Espacio" clase={estilos.espacio} alPulsar={() => escribir(' ')} />
        <Teclas de="." escribir={escribir} />
        {ultimas}
      </div>
    </>
  );
}

interface PropsDeTeclas {
  de: string;
  mayusculas?: boolean;
  escribir(texto: string): void;
}

/** A key for each character. It stays the same key in capitals: a new one would be deaf to a quick second touch. */
const Teclas = ({ de, mayusculas, escribir }: PropsDeTeclas) =>
  [...de].map((caracter) => {
    const texto = mayusculas ? caracter.toLocaleUpperCase('es') : caracter;
    return (
      <Tecla key={caracter} alPulsar={() => escribir(texto)}>
        {texto}
      </Tecla>
    );
  });

const TeclaBorrar = ({ borrar, mando }: { borrar(): void; mando?: boolean }) => (
  <Tecla nombre="Borrar" clase={estilos.ancha} mando={mando} alPulsar={borrar}>
    <Delete aria-hidden />
  </Tecla>
);

interface PropsDeTecla {
  /**
   * The accessible name, for keys that show an icon or nothing; without it the visible text is the
   * name.
   */
  nombre?: string;
  clase?: string;
  mando?: boolean;
  lleno?: boolean;
  pulsada?: boolean;
  alPulsar(): void;
  children?: ReactNode;
}

/** A key that never takes the focus. */
const Tecla = ({ nombre, clase, mando, lleno, pulsada, alPulsar, children }: PropsDeTecla) => (
  <Boton
    tabIndex={-1}
    aria-label={nombre}
    pulsado={pulsada}
    tono={lleno ? 'lleno' : undefined}
    className={clases(estilos.tecla, (mando || lleno) && estilos.mando, clase)}
    onClick={alPulsar}
  >
    {children}
  </Boton>
);

const noSubir = (evento: { stopPropagation(): void }): void => evento.stopPropagation();

/**
 * It must bubble for handlers above the field to hear it, and be cancelable, or preventDefault
 * would have no effect and dispatchEvent would always give true.
 */
const eventoIntro = (tipo: 'keydown' | 'keyup'): KeyboardEvent =>
  new KeyboardEvent(tipo, { key: 'Enter', code: 'Enter', keyCode: 13, bubbles: true, cancelable: true });
