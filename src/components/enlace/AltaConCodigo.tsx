/*
 * Takes a pasted panel link and starts an enrolment with it through usarAlta, whose vista decides
 * what appears under the field: a question about changing server, a one-line result, or the steps
 * of the operation. The pasted text lives only in this component's state and is emptied when it is
 * sent. A confirmation therefore sends the package kept in vista, with true as a second argument
 * that the first attempt leaves out.
 */
import { Link } from 'lucide-react';
import { useState } from 'react';
import { esEnlaceV2, PREFIJO_ENLACE } from '../../../comun/alta.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { Campo, TextoLargo } from '../Campo.tsx';
import estilos from './Alta.module.css';
import { textoCambioDeServidor, textoEspera } from './conexionTextos.ts';
import { EsperaConContador } from './EsperaConContador.tsx';
import { ResultadoAlta } from './ResultadoAlta.tsx';
import { type PropsDeAlta, usarAlta } from './usarAlta.ts';

/** Where the owner pastes the panel's link to enrol this PC, or to move it to another server. */
export function AltaConCodigo(props: PropsDeAlta) {
  const [texto, ponerTexto] = useState('');
  const { vista, enMarcha, enviarAlta, cancelar } = usarAlta(props);
  // A text here shows the counter and marks the button as working. It also keeps the button from
  // being disabled for its empty field, since conectar has just emptied it.
  const espera = textoEspera(vista.fase === 'enviando', enMarcha);

  function conectar() {
    // The link holds a private key: it does not stay on the screen.
    ponerTexto('');
    // Still the whole link: ponerTexto only asks for a new render, and texto keeps the value of
    // the render in which the button was pressed.
    void enviarAlta(texto);
  }

  return (
    <div className={estilos.alta}>
      <Campo rotulo="Pega aquí el enlace que te ha dado el panel">
        <TextoLargo
          id="enlace-panel"
          placeholder={`${PREFIJO_ENLACE}…`}
          spellCheck={false}
          autoComplete="off"
          value={texto}
          onChange={(evento) => ponerTexto(evento.target.value)}
        />
      </Campo>
      <div className={estilos.linea}>
        <Boton
          tono="lleno"
          icono={Link}
          trabajando={!!espera}
          ocupado="Conectando…"
          disabled={!espera && !texto.trim()}
          onClick={conectar}
        >
          Conectar
        </Boton>
        <span className={estilos.nota}>No compartas este enlace ni este código con nadie.</span>
      </div>
      {espera && <EsperaConContador texto={espera} />}
      {vista.fase === 'pregunta' && (
        <div role="alertdialog" aria-label="Cambiar de servidor" className={estilos.pregunta}>
          <b>{textoCambioDeServidor(vista.cambio)}</b>
          {/* Only a link is ever undone. */}
          {esEnlaceV2(vista.paquete) && (
            <span className={estilos.nota}>Si la conexión nueva no funciona, se deja todo como estaba.</span>
          )}
          <div className={estilos.linea}>
            <Boton onClick={cancelar}>Cancelar</Boton>
            <Boton tono="lleno" delicado onClick={() => enviarAlta(vista.paquete, true)}>
              Sí, cambiar
            </Boton>
          </div>
        </div>
      )}
      {vista.fase === 'resultado' && <Banda tipo={vista.tipo}>{vista.texto}</Banda>}
      {vista.fase === 'pasos' && (
        <ResultadoAlta operacion={vista.operacion} estadoActual={props.estadoActual} />
      )}
    </div>
  );
}
