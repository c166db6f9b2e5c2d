/*
 * Serves the text field that the user pressed with a keyboard drawn on the page. Listeners on the
 * document decide which field is served and hand it to a panel; each key works out an edit from
 * the field's value and selection, writes it back and sets the caret. The browser's focus has to
 * stay in the field all the while, so the panel cancels its own mouse presses. While a field is
 * served its `inputmode` is `none`, and releasing it puts the former value back. A second hook
 * places the panel clear of the field or where it was dragged.
 */
import { ArrowBigUp, Delete, KeyboardOff } from 'lucide-react';
import {
  type CSSProperties,
  type PointerEvent,
  type ReactNode,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { leerAjustes, usarAjustes } from '../utils/ajustes.ts';
import { clases } from '../utils/clases.ts';
import {
  admiteTeclado,
  borrarAtras,
  type CampoDeTexto,
  CLASE_TECLADO,
  type Edicion,
  escribirValor,
  esNumeroParcial,
  insertarTexto,
  mayusculaAutomatica,
  seleccionDe,
  TECLAS_LETRAS,
  TECLAS_SIMBOLOS,
  type TipoDeTeclado,
  tipoDeTeclado,
  vaArriba,
} from '../utils/teclado.ts';
import { Boton } from './Boton.tsx';
import estilos from './TecladoPantalla.module.css';

const OPCION_TECLADO = 'app_teclado_pantalla';
const FRESCURA_OPCION_MS = 60_000;
/** A field focused longer than this after the last press was focused by the program. */
const TRAS_UN_TOQUE_MS = 700;
/**
 * A focus on its way to another field is nowhere for a moment; the field is let go only if that
 * lasts longer than this.
 */
const REPOSO_DEL_FOCO_MS = 150;
const VIGILIA_MS = 400;
const RECOLOCAR_MS = 80;

/** One keyboard for every field of the window. */
export function TecladoPantalla() {
  const opcion = usarAjustes()[OPCION_TECLADO]?.trim();
  // A missing or blank setting counts as on; any text other than «si» turns the keyboard off.
  const activo = !opcion || opcion === 'si';
  const [campo, soltar] = usarCampoServido(activo);
  // The key changes with the field, so shift and the symbols layout start afresh instead of
  // passing from one field to the next.
  return campo && <Panel key={claveDe(campo)} campo={campo} soltar={soltar} />;
}

/**
 * Weak, so that numbering a field does not keep it in memory once it has left the page.
 */
const claves = new WeakMap<CampoDeTexto, number>();
let ultimaClave = 0;
/** A fresh panel for each field taken. */
function claveDe(campo: CampoDeTexto): number {
  const clave = claves.get(campo) ?? ++ultimaClave;
  claves.set(campo, clave);
  return clave;
}

/** The field being served, or null: taken by a press, kept while the focus goes from field to field. */
function usarCampoServido(activo: boolean): [CampoDeTexto | null, () => void] {
  const [campo, ponerCampo] = useState<CampoDeTexto | null>(null);
  // The real release lives inside the effect below, which fills this in; callers go through the
  // ref and reach the one in force.
  const soltar = useRef(() => {});

  useEffect(() => {
    if (!activo) return;
    // Kept in the closure as well as in state: the listeners need the present value at once, while
    // the state only makes the panel draw.
    let servido: { campo: CampoDeTexto; modo: string | null } | null = null;
    let ultimoToque = 0;
    let reposo: ReturnType<typeof setTimeout> | undefined;

    const soltarCampo = () => {
      if (!servido) return;
      const { campo, modo } = servido;
      // Null means the attribute was absent, so it is removed rather than left behind empty.
      if (modo === null) campo.removeAttribute('inputmode');
      else campo.setAttribute('inputmode', modo);
      servido = null;
      ponerCampo(null);
    };
    const tomar = (nuevo: CampoDeTexto) => {
      if (servido?.campo === nuevo) return;
      // The former field gets its `inputmode` back before `servido` is overwritten; afterwards its
      // old value would be lost and the field would stay at `none`.
      soltarCampo();
      const modo = nuevo.getAttribute('inputmode');
      // Worked out from the field's own `inputmode`, so it has to come before that is set to
      // `none`. The panel reads the result from the data attribute.
      nuevo.dataset.modoTeclado = tipoDeTeclado(
        nuevo.getAttribute('type') ?? '',
        modo ?? '',
        nuevo.getAttribute('step') ?? '',
      );
      nuevo.setAttribute('inputmode', 'none'); // keeps the system's own keyboard closed
      servido = { campo: nuevo, modo };
      ponerCampo(nuevo);
    };
    const alTocar = () => {
      ultimoToque = Date.now();
    };
    const alTeclear = ({ key }: KeyboardEvent) => {
      // Moving by Tab counts as a press, so the field it reaches is taken too.
      if (key === 'Tab') alTocar();
    };
    const alPulsar = ({ target }: MouseEvent) => {
      alTocar();
      const elemento = target as Element | null;
      // Tapping a field that already has the focus raises no `focusin`; this brings the keyboard
      // back after it was hidden.
      if (elemento === document.activeElement && admiteTeclado(elemento)) tomar(elemento);
    };
    const alEnfocar = ({ target }: FocusEvent) => {
      const elemento = target as Element | null;
      if (!admiteTeclado(elemento)) return;
      // With nothing served, a focus 300 ms after a press is taken and one after 900 ms is not.
      // Once a field is served, the keyboard follows the focus however it moved.
      if (servido || Date.now() - ultimoToque < TRAS_UN_TOQUE_MS) tomar(elemento);
      void leerAjustes(FRESCURA_OPCION_MS);
    };
    const alDesenfocar = () => {
      clearTimeout(reposo);
      // At `focusout` the next element does not have the focus yet, so the decision waits and then
      // looks at where it ended up.
      reposo = setTimeout(() => {
        const enfocado = document.activeElement;
        if (!servido || admiteTeclado(enfocado)) return;
        // Focus that landed on the keyboard itself is sent back to the field; anywhere else ends
        // the service.
        if (enfocado?.closest(`.${CLASE_TECLADO}`)) servido.campo.focus();
        else soltarCampo();
      }, REPOSO_DEL_FOCO_MS);
    };
    // A field taken out of the page may leave without a `focusout`, so its presence is checked at
    // intervals.
    const vigilia = setInterval(() => {
      if (servido && !servido.campo.isConnected) soltarCampo();
    }, VIGILIA_MS);

    soltar.current = soltarCampo;
    // In the capture phase, so a press is noted even when a handler further in stops it. Presses
    // on the keyboard's own keys count as well.
    document.addEventListener('pointerdown', alTocar, true);
    document.addEventListener('keydown', alTeclear, true);
    document.addEventListener('click', alPulsar, true);
    document.addEventListener('focusin', alEnfocar);
    document.addEventListener('focusout', alDesenfocar);
    return () => {
      clearInterval(vigilia);
      clearTimeout(reposo);
      document.removeEventListener('pointerdown', alTocar, true);
      document.removeEventListener('keydown', alTeclear, true);
      document.removeEventListener('click', alPulsar, true);
      document.removeEventListener('focusin', alEnfocar);
      document.removeEventListener('focusout', alDesenfocar);
      // Switching the keyboard off or unmounting also gives the field its `inputmode` back.
      soltarCampo();
    };
  }, [activo]);

  return [campo, () => soltar.current()];
}

interface PropsDePanel {
  campo: CampoDeTexto;
  soltar(): void;
}

function Panel({ campo, soltar }: PropsDePanel) {
  const tipo = campo.getAttribute('type') ?? '';
  // Judged by the text before the caret; where the field reports no caret, by the whole value.
  const [mayusculas, ponerMayusculas] = useState(() =>
    mayusculaAutomatica(tipo, campo.value.slice(0, seleccionDe(campo)[0] ?? undefined)),
  );
  const [simbolos, ponerSimbolos] = useState(false);
  const { panel, estilo, alArrastrar } = usarSitio(campo, simbolos);

  function aplicar(edicion: Edicion | null) {
    // An edit that would leave a number field with something `esNumeroParcial` rejects is dropped
    // whole: value, caret and shift stay as they were.
    if (!edicion || (tipo === 'number' && !esNumeroParcial(edicion.valor))) return;
    escribirValor(campo, edicion.valor);
    try {
      // After the value, because the position refers to the new text.
      if (edicion.posicion !== null) campo.setSelectionRange(edicion.posicion, edicion.posicion);
    } catch {
      // Some fields hold no caret that can be placed.
    }
    // Reckoned again after each edit, so a shift tapped by hand does not outlast the next key
    // unless the text calls for a capital.
    ponerMayusculas(mayusculaAutomatica(tipo, edicion.valor.slice(0, edicion.posicion ?? undefined)));
  }
  // The selection is read at the moment of the press, since the user may have moved the caret.
  // `maxLength` is -1 on a field without a limit.
  const escribir = (texto: string) =>
    aplicar(insertarTexto(campo.value, ...seleccionDe(campo), texto, campo.maxLength));
  const borrar = () => aplicar(borrarAtras(campo.value, ...seleccionDe(campo)));

  function pulsarIntro() {
    if (campo instanceof HTMLTextAreaElement) {
      escribir('\n');
      return;
    }
    // False when a handler called `preventDefault`; the form is then not sent.
    const admitido = campo.dispatchEvent(eventoIntro('keydown'));
    campo.dispatchEvent(eventoIntro('keyup'));
    const { form } = campo;
    // A made-up Enter does not submit a form by itself. It is done here only when the form has a
    // single field for this keyboard; with two, Intro just raises the events and closes.
    // `requestSubmit` keeps validation and the submit event.
    if (admitido && form && [...form.elements].filter(admiteTeclado).length === 1) form.requestSubmit();
    soltar();
  }

  const marco = {
    ref: panel,
    style: estilo,
    onMouseDown: (evento: { preventDefault(): void; stopPropagation(): void }) => {
      evento.preventDefault(); // the field keeps the focus
      evento.stopPropagation();
    },
    onPointerDown: noSubir,
    onTouchStart: noSubir,
  };
  const asa = (
    <div className={estilos.asa} title="Arrastra para mover el teclado" onPointerDown={alArrastrar} />
  );
  const teclaBorrar = (mando: boolean) => (
    <Tecla nombre="Borrar" clase={estilos.ancha} mando={mando} alPulsar={borrar}>
      <Delete aria-hidden />
    </Tecla>
  );
  const teclaIntro = (
    <Tecla nombre="Intro" clase={estilos.ancha} lleno alPulsar={pulsarIntro}>
      {campo instanceof HTMLTextAreaElement ? 'Intro' : 'Aceptar'}
    </Tecla>
  );
  const teclaOcultar = (
    <Tecla nombre="Ocultar el teclado" mando alPulsar={soltar}>
      <KeyboardOff aria-hidden />
    </Tecla>
  );

  const clase = campo.dataset.modoTeclado as TipoDeTeclado;
  if (clase !== 'texto') {
    // A number field takes the point as its decimal sign, other decimal fields the comma. Whole
    // numbers have no extra key, and an empty span holds its place so that 0 does not shift.
    const extra = { telefono: '+', entero: '', decimal: tipo === 'number' ? '.' : ',' }[clase];
    return (
      // biome-ignore lint/a11y/useSemanticElements: a keyboard is no set of form fields.
      <div
        {...marco}
        className={clases(CLASE_TECLADO, `${CLASE_TECLADO}--numerico`, estilos.teclado, estilos.numerico)}
        role="group"
        aria-label="Teclado numérico"
      >
        {asa}
        {[...'123456789'].map((cifra) => (
          <Tecla key={cifra} alPulsar={() => escribir(cifra)}>
            {cifra}
          </Tecla>
        ))}
        {extra ? <Tecla alPulsar={() => escribir(extra)}>{extra}</Tecla> : <span />}
        <Tecla alPulsar={() => escribir('0')}>0</Tecla>
        {teclaBorrar(false)}
        <div className={estilos.columna}>
          {clase === 'telefono' && <Tecla alPulsar={() => escribir('-')}>-</Tecla>}
          {teclaIntro}
          {teclaOcultar}
        </div>
      </div>
    );
  }

  const filas = simbolos ? TECLAS_SIMBOLOS : TECLAS_LETRAS;
  const teclasDe = (fila: string | undefined) =>
    [...(fila ?? '')].map((letra) => {
      // The React key stays the plain letter, so changing shift relabels the same button instead
      // of replacing it.
      const texto = mayusculas && !simbolos ? letra.toLocaleUpperCase('es') : letra;
      return (
        <Tecla key={letra} alPulsar={() => escribir(texto)}>
          {texto}
        </Tecla>
      );
    });
  return (
    // biome-ignore lint/a11y/useSemanticElements: a keyboard is no set of form fields.
    <div
      {...marco}
      className={clases(CLASE_TECLADO, estilos.teclado)}
      role="group"
      aria-label="Teclado en pantalla"
    >
      {asa}
      {filas.slice(0, 3).map((fila) => (
        <div key={fila} className={estilos.fila}>
          {teclasDe(fila)}
        </div>
      ))}
      <div className={estilos.fila}>
        {!simbolos && (
          <Tecla
            nombre="Mayúsculas"
            clase={estilos.ancha}
            mando
            pulsada={mayusculas}
            alPulsar={() => ponerMayusculas(!mayusculas)}
          >
            <ArrowBigUp aria-hidden />
          </Tecla>
        )}
        {teclasDe(filas[3])}
        {teclaBorrar(true)}
      </div>
      <div className={estilos.fila}>
        <Tecla
          nombre={simbolos ? 'Letras' : 'Números y símbolos'}
          clase={estilos.ancha}
          mando
          alPulsar={() => ponerSimbolos(!simbolos)}
        >
          {simbolos ? 'ABC' : '?123'}
        </Tecla>
        {tipo === 'email' && <Tecla alPulsar={() => escribir('@')}>@</Tecla>}
        <Tecla alPulsar={() => escribir(',')}>,</Tecla>
        <Tecla nombre="Espacio" clase={estilos.espacio} alPulsar={() => escribir(' ')} />
        <Tecla alPulsar={() => escribir('.')}>.</Tecla>
        {teclaIntro}
        {teclaOcultar}
      </div>
    </div>
  );
}

interface PropsDeTecla {
  nombre?: string;
  clase?: string | undefined;
  mando?: boolean;
  lleno?: boolean;
  pulsada?: boolean;
  alPulsar(): void;
  children?: ReactNode;
}

/** A key that never takes the focus. */
function Tecla({ nombre, clase, mando, lleno, pulsada, alPulsar, children }: PropsDeTecla) {
  // `tabIndex` only takes the key out of the Tab order; what stops a press from focusing it is the
  // panel's `onMouseDown`.
  return (
    <Boton
      tabIndex={-1}
      aria-label={nombre}
      pulsado={pulsada}
      tono={lleno ? 'lleno' : undefined}
      className={clases(estilos.tecla, (mando || lleno) && estilos.mando, clase)}
      onClick={() => {
        alPulsar();
      }}
    >
      {children}
    </Boton>
  );
}

const noSubir = (evento: { stopPropagation(): void }): void => evento.stopPropagation();

/**
 * It bubbles so that handlers on outer elements hear it, and is cancelable so that `pulsarIntro`
 * can learn of a refusal.
 */
const eventoIntro = (tipo: 'keydown' | 'keyup'): KeyboardEvent =>
  new KeyboardEvent(tipo, { key: 'Enter', code: 'Enter', keyCode: 13, bubbles: true, cancelable: true });

/** Where the user dragged the keyboard; it stays there until the window is loaded again. */
let posicionArrastrada: { left: number; top: number } | undefined;

/**
 * A dragged place wins over the computed one; with neither, the style sheet decides. A change of
 * `distribucion` makes it measure again.
 */
function usarSitio(campo: CampoDeTexto, distribucion: unknown) {
  const panel = useRef<HTMLDivElement>(null);
  const [arriba, ponerArriba] = useState(false);
  const [arrastrada, ponerArrastrada] = useState(posicionArrastrada);

  // biome-ignore lint/correctness/useExhaustiveDependencies: another layout has another height.
  useLayoutEffect(() => {
    if (!panel.current) return;
    const { top, bottom } = campo.getBoundingClientRect();
    ponerArriba(
      vaArriba({
        altoVentana: window.innerHeight,
        altoPanel: panel.current.offsetHeight,
        arribaCampo: top,
        abajoCampo: bottom,
      }),
    );
    // Measured again after a pause, once the new place has been drawn; if panel and field still
    // meet, the page scrolls the field to the middle.
    const reloj = setTimeout(() => {
      if (panel.current && seTocan(campo, panel.current)) campo.scrollIntoView({ block: 'center' });
    }, RECOLOCAR_MS);
    return () => clearTimeout(reloj);
  }, [campo, distribucion]);

  function alArrastrar(evento: PointerEvent<HTMLDivElement>) {
    const marco = panel.current;
    if (!marco) return;
    const asa = evento.currentTarget;
    const { left, top, width, height } = marco.getBoundingClientRect();
    // Where in the panel it was gripped, so that it does not jump to the pointer.
    const [dx, dy] = [evento.clientX - left, evento.clientY - top];
    // With a window of 1000 and a panel of 600 there are 400 free: 450 becomes 400 and -20 becomes
    // 0. A panel larger than the window stays at 0.
    const dentro = (valor: number, libre: number) => Math.max(0, Math.min(valor, libre));
    const mover = ({ clientX, clientY }: globalThis.PointerEvent) => {
      // The module variable is for the next panel, the state below redraws this one.
      posicionArrastrada = {
        left: dentro(clientX - dx, window.innerWidth - width),
        top: dentro(clientY - dy, window.innerHeight - height),
      };
      ponerArrastrada(posicionArrastrada);
    };
    // With the capture, moves keep reaching the handle when the pointer leaves it, and losing the
    // capture ends the drag however it came about.
    asa.setPointerCapture(evento.pointerId);
    asa.addEventListener('pointermove', mover);
    asa.addEventListener('lostpointercapture', () => asa.removeEventListener('pointermove', mover), {
      once: true,
    });
  }

  const estilo: CSSProperties | undefined = arrastrada
    ? { ...arrastrada, bottom: 'auto', translate: 'none' }
    : arriba
      ? { top: 'var(--e2)', bottom: 'auto' }
      : undefined;
  return { panel, estilo, alArrastrar };
}

const MARGEN_CAMPO = 4;

/**
 * Sideways the boxes must truly overlap; up and down the margin is added. A field ending at 500
 * touches a panel that starts at 503, but not one that starts at 504.
 */
function seTocan(campo: Element, panel: Element): boolean {
  const [a, b] = [campo.getBoundingClientRect(), panel.getBoundingClientRect()];
  return (
    a.left < b.right && a.right > b.left && a.top < b.bottom + MARGEN_CAMPO && a.bottom > b.top - MARGEN_CAMPO
  );
}
