/*
 * Pairs this PC with a principal found on the network or typed by hand. The code, the search and
 * the checks live in the store made by crearFormularioDeAlta; the name and the progress of the
 * submission are local state. Principales changes that store, Veredicto tells how the checks went,
 * and destinoDelAlta derives from it the principal to join. Submitting asks for confirmation,
 * pairs, and restarts only if the pairing succeeded.
 */
import { RefreshCw } from 'lucide-react';
import { type FormEvent, useState } from 'react';
import type { PosConfig } from '../../../../comun/tipos/puente.ts';
import { usarAlmacen } from '../../../utils/almacen.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { Banda } from '../../Banda.tsx';
import { Boton } from '../../Boton.tsx';
import { Campo, Entrada } from '../../Campo.tsx';
import { Esperando } from '../TarjetaDeArranque.tsx';
import {
  CAUSAS_SIN_PRINCIPAL,
  estadoDeFila,
  mensajeDeAlta,
  nombreDelPrincipal,
  type Principal,
  respuestaDe,
  resumenComprobacion,
  textoDeConfirmacion,
  textoIgnorados,
} from './altaTerminalEnRed.ts';
import {
  completo,
  crearFormularioDeAlta,
  destinoDelAlta,
  type EstadoDelFormulario,
  type FormularioDeAlta,
  filasEnUso,
} from './formularioDeAlta.ts';
import { DireccionAMano, ListaDePrincipales } from './ListaDePrincipales.tsx';
import estilos from './Terminal.module.css';

/** Makes this PC a terminal of the principal that recognises its code. It ends with a restart. */
export function AltaDeTerminal({ posConfig }: { posConfig: PosConfig }) {
  // The initialiser function runs once, so one store lasts as long as the component. Creating it
  // in every render would lose the code and the results.
  const [formulario] = useState(() => crearFormularioDeAlta(posConfig));
  const estado = usarAlmacen(formulario.almacen);
  const [nombre, ponerNombre] = useState('');
  // preguntando only blocks a second submission, while activando also disables the whole fieldset.
  // undefined means that nothing is under way.
  const [paso, ponerPaso] = useState<'preguntando' | 'activando'>();
  const destino = destinoDelAlta(estado);

  async function darDeAlta(principal: Principal) {
    // A summary that cannot be read becomes null and the question is still asked, so this failure
    // does not stop the pairing.
    const texto = textoDeConfirmacion(principal, await posConfig.resumenSalida().catch(() => null));
    // Declining is not an error: the function just ends, and finally in enviar makes the form
    // usable again.
    if (!(await preguntar({ titulo: 'Activar este PC como terminal', texto, seguir: 'Continuar' }))) return;
    ponerPaso('activando');
    const { ip, puerto, nombre: nombrePrincipal } = principal;
    // The code and the name are those of the render in which the form was submitted, so typing
    // during the question does not change what is sent.
    const alta = await posConfig.altaTerminal({
      ip,
      puerto,
      codigo: estado.codigo,
      nombre: nombre.trim(),
      nombrePrincipal,
    });
    // A refusal arrives as a value. Throwing it takes it to the catch in enviar and skips the
    // restart.
    if (!alta.ok) throw new Error(mensajeDeAlta(alta, principal));
    await posConfig.restartApp();
  }

  function enviar(evento: FormEvent) {
    evento.preventDefault();
    // Repeats the button's condition for submissions that do not come from it, and ignores a
    // second one while the first is still asking or activating.
    if (!destino || paso) return;
    if (!nombre.trim())
      return formulario.poner({ error: 'Ponle un nombre a este terminal (p. ej. «Barra» o «Terraza»).' });
    // Removes the previous failure, so an old message does not stay beside a new attempt.
    formulario.poner({ error: '' });
    ponerPaso('preguntando');
    // The catch puts the failure in the store, where the banner reads it, and finally clears paso
    // on success, refusal and cancellation alike.
    darDeAlta(destino)
      .catch((error) => formulario.poner({ error: mensajeDeError(error) }))
      .finally(() => ponerPaso(undefined));
  }

  return (
    <form onSubmit={enviar}>
      <fieldset className={estilos.pila} disabled={paso === 'activando'}>
        <p className={estilos.nota}>
          Escribe el código de terminal que genera el master («Equipos y usuarios › Generar código de
          terminal»). Al completarlo se buscan en tu red los PC principales dados de alta y cada uno comprueba
          el código con el master (sin gastarlo): tiene que estar encendido, con Tavol abierto, en la misma
          red y con conexión con el master.
        </p>
        <div className={estilos.dos}>
          <Campo rotulo="Nombre de este terminal">
            <Entrada
              placeholder="Barra, Terraza…"
              maxLength={40}
              value={nombre}
              onChange={(evento) => ponerNombre(evento.target.value)}
            />
          </Campo>
          <Campo rotulo="Código de terminal">
            <Entrada
              placeholder="K7M2QX9A"
              spellCheck={false}
              value={estado.codigo}
              onChange={(evento) => formulario.escribirCodigo(evento.target.value)}
            />
          </Campo>
        </div>
        <Principales formulario={formulario} estado={estado} />
        <Veredicto estado={estado} />
        <div className={estilos.linea}>
          <span className={estilos.nota}>{notaDelAlta(destino, paso === 'activando')}</span>
          <Boton
            tecla
            tono="lleno"
            type="submit"
            trabajando={paso === 'activando'}
            ocupado="Activando…"
            disabled={!destino}
          >
            Activar este PC como terminal
          </Boton>
        </div>
        {estado.error && <Banda tipo="mal">{estado.error}</Banda>}
      </fieldset>
    </form>
  );
}

function notaDelAlta(destino: Principal | undefined, activando: boolean): string {
  const plazo = 'El código sirve una sola vez y caduca a las 24 h.';
  // Without a destination the button is disabled, so the note says what would enable it.
  if (!destino) return `Se habilita cuando un PC principal reconoce el código. ${plazo}`;
  const nombre = nombreDelPrincipal(destino);
  return activando
    ? `Dando de alta este PC en el PC principal ${nombre}…`
    : `Se activará como terminal de ${nombre}. ${plazo}`;
}

function Principales({ formulario, estado }: { formulario: FormularioDeAlta; estado: EstadoDelFormulario }) {
  // filaAMano with r null means that the typed address is being checked. Editing the address sets
  // filaAMano itself to null, so the answer for the old address is not taken for the new one.
  const { lista, buscando, aMano, direccion, filas, filaAMano } = estado;
  // Zero is used when there has been no search yet.
  const ignorados = textoIgnorados(lista?.ignorados ?? 0);

  function detalleDe(principal: Principal) {
    // Before any check there are no rows and the text is empty. Once there are some, a principal
    // without an answer of its own still gets a text from estadoDeFila, but only one that answered
    // ok can be chosen.
    const r = respuestaDe(filas, principal);
    return { texto: filas.length ? estadoDeFila(r) : '', elegible: !!r?.ok };
  }

  return (
    <>
      <header className={estilos.cabeza}>
        <h2>PC principal de tu local</h2>
        <Boton
          icono={RefreshCw}
          trabajando={buscando}
          ocupado="Buscando…"
          onClick={() => void formulario.buscarYComprobar()}
        >
          {lista ? 'Buscar de nuevo' : 'Buscar PC principal'}
        </Boton>
        <Boton pulsado={aMano} onClick={() => formulario.poner({ aMano: !aMano })}>
          {aMano ? 'Usar la lista' : 'Escribir IP a mano'}
        </Boton>
      </header>
      {buscando && <Esperando>Buscando PC principales en la red…</Esperando>}
      {!buscando && !lista && (
        <p className={estilos.nota}>
          Al completar el código se buscan solos los PC principales dados de alta en tu red wifi y se
          comprueba el código en cada uno.
        </p>
      )}
      {!buscando && !!lista?.principales.length && (
        <ListaDePrincipales
          etiqueta="PC principal de tu local"
          principales={lista.principales}
          elegido={aMano ? undefined : estado.elegido}
          detalleDe={detalleDe}
          alElegir={(elegido) => formulario.poner({ elegido, aMano: false, error: '' })}
        />
      )}
      {!buscando && lista?.principales.length === 0 && (
        <div className={estilos.nota}>
          No se ve ningún PC principal dado de alta en la red. Las causas más probables:
          <ul className={estilos.causas}>
            {CAUSAS_SIN_PRINCIPAL.map((causa) => (
              <li key={causa}>{causa}</li>
            ))}
          </ul>
          Si está encendido y en la misma red, escribe abajo su IP y pulsa «Comprobar código». El código no se
          ha gastado.
        </div>
      )}
      {!buscando && ignorados && (
        <p className={estilos.nota}>{ignorados} Con esos solo vale escribir la IP a mano.</p>
      )}
      {aMano && (
        <DireccionAMano
          placeholder="IP del PC principal, p. ej. 192.168.1.10"
          value={direccion}
          onChange={(nueva) => formulario.poner({ direccion: nueva, filaAMano: null })}
        >
          <Boton
            trabajando={filaAMano?.r === null}
            ocupado="Comprobando…"
            disabled={!direccion.ip.trim() || !completo(estado)}
            onClick={() => void formulario.comprobarEnIpManual()}
          >
            Comprobar código
          </Boton>
        </DireccionAMano>
      )}
    </>
  );
}

function Veredicto({ estado }: { estado: EstadoDelFormulario }) {
  // Judges only the rows that filasEnUso picks from the state, so this must follow the same choice
  // between list and typed address as the rest of the form.
  const { estado: como, mensaje } = resumenComprobacion(filasEnUso(estado));
  if (!mensaje) return null;
  // Finished checks get a banner, red for an error and green for any other result; only
  // comprobando goes on to the waiting line.
  if (como !== 'comprobando') return <Banda tipo={como === 'error' ? 'mal' : 'bien'}>{mensaje}</Banda>;
  // With a typed address a single PC is being asked, so the text is in the singular instead of the
  // summary's message.
  return <Esperando>{estado.aMano ? 'Comprobando el código en el PC principal…' : mensaje}</Esperando>;
}
