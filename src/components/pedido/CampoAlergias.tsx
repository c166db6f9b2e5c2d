/*
 * Shows the customer's allergies as a button that opens a panel to change them. The list belongs
 * to the parent: the panel keeps only the text being typed and hands over a whole new list through
 * onChange at each touch. Changes therefore apply at once, and closing the panel does not undo
 * them. Known allergens travel as keys and anything else as free text, both in the same list.
 */
import { ChevronDown } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import { ALERGENOS, NOMBRE_ALERGENO, nombreAlergeno, normalizarAlergias } from '../../../comun/alergenos.ts';
import { SIMBOLO_ALERGENO } from '../../utils/catalogo/ingredientes.ts';
import { clases } from '../../utils/clases.ts';
import { Boton } from '../Boton.tsx';
import { Entrada } from '../Campo.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import estilos from './CampoAlergias.module.css';

interface PropsDeCampo {
  /** Allergen keys and free texts. */
  valor: readonly string[];
  onChange(alergias: string[]): void;
  /** In a bar, where a label already says what it is about. */
  enBarra?: boolean;
}

/** What the customer must not eat. */
export function CampoAlergias({ valor, onChange, enBarra = false }: PropsDeCampo) {
  const [abierto, abrir] = useState(false);
  // An empty list gives an empty string, which selects the texts for no allergies and the empty
  // style below.
  const nombres = valor.map(nombreAlergeno).join(', ');
  const rotulo = enBarra
    ? nombres || 'Sin alergias'
    : nombres
      ? `Alergias: ${nombres}`
      : 'Alergias del cliente (opcional)';
  return (
    <>
      <button
        type="button"
        className={clases(estilos.campo, !nombres && estilos.vacio)}
        aria-haspopup="dialog"
        aria-expanded={abierto}
        onClick={() => abrir(true)}
      >
        <span>{rotulo}</span>
        <ChevronDown aria-hidden />
      </button>
      {abierto && <PanelDeAlergias {...{ valor, onChange }} onCerrar={() => abrir(false)} />}
    </>
  );
}

/**
 * It is mounted only while open, so the text field starts empty each time.
 */
function PanelDeAlergias({ valor, onChange, onCerrar }: PropsDeCampo & { onCerrar(): void }) {
  const [otra, ponerOtra] = useState('');
  const quitar = (alergia: string) => onChange(valor.filter((una) => una !== alergia));
  // Whatever has no entry among the known allergens is free text; it gets its own button below, as
  // no button of the grid could remove it.
  const libres = valor.filter((alergia) => !NOMBRE_ALERGENO[alergia]);

  function anadir(evento?: FormEvent) {
    // Without this the browser would submit the form and reload the page. There is no event when
    // cerrar calls this function.
    evento?.preventDefault();
    if (!otra.trim()) return;
    // Commas and semicolons separate several allergies typed together: "kiwi; fresa" gives two
    // pieces, which are normalised along with those already in the list.
    onChange(normalizarAlergias([...valor, ...otra.split(/[,;]/)]));
    ponerOtra('');
  }

  /** What is typed and not yet added counts too: nobody types an allergy to leave it out. */
  function cerrar() {
    // This must come before onCerrar, which unmounts the panel and with it the typed text. With an
    // empty field it does nothing.
    anadir();
    onCerrar();
  }

  return (
    <Modal
      titulo="Alergias del cliente"
      arriba
      alCerrar={cerrar}
      pie={
        <Boton tecla tono="lleno" className={alFinal} onClick={cerrar}>
          Listo
        </Boton>
      }
    >
      <div className={estilos.rejilla}>
        {ALERGENOS.map(([clave, nombre]) => (
          <Boton
            key={clave}
            pulsado={valor.includes(clave)}
            onClick={() => (valor.includes(clave) ? quitar(clave) : onChange([...valor, clave]))}
          >
            <span aria-hidden>{SIMBOLO_ALERGENO[clave]}</span>
            {nombre}
          </Boton>
        ))}
      </div>
      {libres.length > 0 && (
        <div className={estilos.libres}>
          {libres.map((texto) => (
            <Boton key={texto} title="Quitar" onClick={() => quitar(texto)}>
              {texto} ✕
            </Boton>
          ))}
        </div>
      )}
      <form className={estilos.otra} onSubmit={anadir}>
        <Entrada
          value={otra}
          maxLength={60}
          placeholder="Otra alergia (texto libre)"
          aria-label="Otra alergia del cliente"
          onChange={(evento) => ponerOtra(evento.target.value)}
        />
        <Boton type="submit" disabled={!otra.trim()}>
          Añadir
        </Boton>
      </form>
    </Modal>
  );
}
