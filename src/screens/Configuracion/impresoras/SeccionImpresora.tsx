/*
 * Chooses and tests the Windows printer used for tickets, shows where the ticket template lives
 * and sets how many pagers the venue has. The printer list is polled every second, while the
 * chosen name is a separate saved setting; matching one against the other tells whether the choice
 * is present and ready. Choosing, detecting and testing share one save state, so their messages
 * come out in the same place. The template path and the pager count load on their own, and the
 * pager field keeps its own errors.
 */
import { Circle, CircleDot, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { enteroDeTexto } from '../../../../comun/numeros.ts';
import type { ImpresoraWindows } from '../../../../comun/tipos/puente.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { BotonCopiar } from '../../../components/BotonCopiar.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { guardarAjuste } from '../../../utils/ajustes/ajustes.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import { clienteApi, clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarSondeo } from '../../../utils/usarSondeo.ts';
import { Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { EntradaAlSalir } from '../piezas/Controles.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import { EstadoDeImpresora, PRUEBA_ENVIADA } from './EstadoDeImpresora.tsx';
import estilos from './impresoras.module.css';

const CLAVE = 'impresora_nombre';
const SONDEO_MS = 1000;
const MAX_AVISADORES = 200;

/** The ticket printer of the PC that runs the server. */
export function SeccionImpresora() {
  // A setting that is not in the configuration becomes an empty string, which the rest of the
  // block treats as no printer chosen.
  const guardada = usarDatos(
    async (api) => (await api.getConfig()).find(({ clave }) => clave === CLAVE)?.valor ?? '',
  );
  // Undefined means that no answer has come yet, and an empty array that Windows reported no
  // printers; each has its own message.
  const [lista, ponerLista] = useState<ImpresoraWindows[]>();
  // Drawn only while there is no list at all. Once one has arrived, a failed poll leaves the last
  // list on screen.
  const [sinLista, ponerSinLista] = useState('');
  const guardado = usarGuardado();
  const elegida = guardada.datos ?? '';
  // This is the very object from lista, so the radio buttons can compare by identity. It is
  // undefined when the saved printer is no longer listed, and then no button is checked and a note
  // names the missing printer.
  const enLista = lista?.find(({ nombre }) => nombre === elegida);

  // Poll failures go to sinLista and not to guardado, so a repeated background error does not
  // replace the result of something the user did.
  usarSondeo(
    () =>
      clienteApiDeFondo.listarImpresoras().then(ponerLista, (fallo) => ponerSinLista(mensajeDeError(fallo))),
    SONDEO_MS,
  );

  // The setting is stored first and the local value follows, so a failed save leaves the previous
  // printer marked.
  const elegir = (nombre: string) =>
    guardado.guardar(async () => {
      await guardarAjuste(CLAVE, nombre);
      guardada.poner(() => nombre);
    });

  return (
    <Bloque
      titulo="Impresora de tickets"
      ayuda="Impresión directa a la impresora térmica conectada a este equipo (USB), sin depender de ningún servicio en la nube. Selecciona cuál es de la lista de impresoras que Windows tiene instaladas."
    >
      {!lista &&
        (sinLista ? <Banda tipo="mal">{sinLista}</Banda> : <Vacio cargando>Buscando impresoras…</Vacio>)}
      {lista?.length === 0 && <Vacio>No se ha detectado ninguna impresora instalada en Windows.</Vacio>}
      <div role="radiogroup" aria-label="Impresoras de Windows" className={estilos.lista}>
        {lista?.map((impresora) => (
          <Boton
            key={impresora.nombre}
            role="radio"
            aria-checked={impresora === enLista}
            icono={impresora === enLista ? CircleDot : Circle}
            onClick={() => elegir(impresora.nombre)}
          >
            <b>{impresora.nombre}</b>
            {impresora.porDefecto && <Insignia>Predeterminada</Insignia>}
            <EstadoDeImpresora {...impresora} />
          </Boton>
        ))}
      </div>
      <Linea>
        <Boton
          icono={RefreshCw}
          ocupado="Buscando…"
          onClick={() => guardado.guardar(() => clienteApi.listarImpresoras().then(ponerLista))}
        >
          Detectar impresoras
        </Boton>
        <Boton
          ocupado="Probando…"
          disabled={!elegida}
          onClick={() => guardado.guardar(() => clienteApi.probarImpresora(elegida), PRUEBA_ENVIADA)}
        >
          Probar conexión
        </Boton>
      </Linea>
      {!elegida && !guardada.cargando && (
        <Banda tipo="ojo">Elige una impresora de la lista para poder imprimir comandas.</Banda>
      )}
      {elegida && lista && !enLista && (
        <Ayuda>La impresora elegida, «{elegida}», no está en la lista de Windows.</Ayuda>
      )}
      {enLista?.conectada === false && (
        <Banda tipo="mal">
          La impresora seleccionada no está lista ({enLista.estado}) — revisa que esté encendida y conectada.
        </Banda>
      )}
      <Mensajes de={guardado} />
      <Plantilla />
      <Avisadores />
    </Bloque>
  );
}

function Plantilla() {
  const ruta = usarDatos((api) => api.rutaPlantillaTicket()).datos?.ruta;
  // Without a path, whether still loading or not given, the field is left out rather than drawn
  // empty.
  if (!ruta) return null;
  return (
    <Campo rotulo="Plantilla del ticket (edítala con cualquier editor de texto)">
      <Linea>
        <Entrada readOnly value={ruta} onFocus={(evento) => evento.target.select()} />
        <BotonCopiar soloIcono texto={ruta} aria-label="Copiar ruta" />
      </Linea>
    </Campo>
  );
}

function Avisadores() {
  // Kept as text because it goes straight into the input, where an empty string stands for not
  // loaded yet; a number would make that look like a real 0.
  const avisadores = usarDatos(async (api) => String((await api.getAvisadores()).cantidad));
  // Separate from the state of the printer block, so a bad number here shows under this field and
  // not among the printer messages.
  const guardado = usarGuardado();

  function guardar(texto: string) {
    // Leaving the field blank clears any earlier error and saves nothing, so the stored count
    // stays.
    if (!texto.trim()) return guardado.ponerError('');
    const escritos = enteroDeTexto(texto, { min: 0 });
    // The comparison is with null because 0 is a valid answer: it turns the pagers off.
    if (escritos === null)
      return guardado.ponerError('Escribe cuántos hay: un número entero de 0 en adelante.');
    // A number that is too high is lowered without an error: 350 is stored and shown as 200, while
    // 12 stays 12.
    const cantidad = String(Math.min(escritos, MAX_AVISADORES));
    return guardado.guardar(async () => {
      await guardarAjuste('avisadores_cantidad', cantidad);
      // Puts the stored text back in the field, which matters when the cap has changed what was
      // typed.
      avisadores.poner(() => cantidad);
    });
  }

  return (
    <Campo
      rotulo="Avisadores del local"
      error={guardado.error}
      ayuda="Cuántos avisadores (zumbadores numerados) tienes para que el cliente recoja el pedido en la barra. Al hacer un pedido en el local se escribe el número del avisador junto a la mesa y sale en el ticket y en las comandas de cocina. 0 = no usar avisadores (el campo desaparece)."
    >
      <EntradaAlSalir
        inputMode="numeric"
        error={guardado.error}
        value={avisadores.datos ?? ''}
        alSalir={guardar}
      />
    </Campo>
  );
}
