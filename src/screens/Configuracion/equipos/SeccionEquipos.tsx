/*
 * Sets which devices have a till of their own and which printer each terminal uses. The list is
 * loaded once for the section, and every row sends its changes to the server and then has the
 * whole list read again. Rows also receive that whole list, because whether a till can be removed,
 * and who receives the money of a device without one, depends on the others. The principal gets a
 * choice of receiving till, the terminals a block for their printer.
 */
import { RefreshCw, Wifi, WifiOff } from 'lucide-react';
import type { CambiosDeEquipo, EquipoConectado } from '../../../../comun/tipos/equipo.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Grupo } from '../../../components/Grupo.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { opcionesDeImpresora } from '../../../utils/ajustes/impresoras.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { Eleccion } from '../piezas/Controles.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import { cajaQueRecibe, estaSinRelevo, SelectorCajaDestino } from './cajasDeEquipos.tsx';

export function SeccionEquipos() {
  const lista = usarDatos((api) => api.getEquipos(), { eventos: ['equipos:conexion', 'equipos:cambio'] });
  // Revoked devices get no row of their own, yet the unfiltered list is what each row receives.
  // Before the first answer the list is empty.
  const { yo, equipos = [] } = lista.datos ?? {};
  return (
    <Bloque
      titulo="Equipos: caja e impresora de cada uno"
      ayuda="Marca «Con caja» en los equipos que manejan dinero: solo esos salen en la pantalla Caja. Los demás (domicilio, gestión…), «Sin caja». Cada terminal puede tener además su impresora de tickets (con su cajón). Las impresoras de las cocinas se eligen en el bloque «Cocinas», y también pueden estar en un terminal."
    >
      <Carga de={lista} />
      {equipos
        .filter(({ estado }) => estado !== 'revocado')
        .map((equipo) => (
          <AjustesEquipo
            key={equipo.id}
            equipo={equipo}
            equipos={equipos}
            esEste={equipo.id === yo}
            alGuardar={lista.recargar}
          />
        ))}
    </Bloque>
  );
}

interface PropsDeEquipo {
  equipo: EquipoConectado;
  equipos: EquipoConectado[];
  /**
   * Affects the title alone.
   */
  esEste: boolean;
  /** One device's till may change another's: the whole list is read again. */
  alGuardar(): Promise<void>;
}

function AjustesEquipo({ equipo, equipos, esEste, alGuardar }: PropsDeEquipo) {
  const { id, nombre, principal, conectado, cajaPropia } = equipo;
  // One saving state for the till and printer settings of the device. The test calls further down
  // keep their own.
  const guardado = usarGuardado({ conCancelado: true });
  // Reading the list again is part of the same promise, so the save is not over until the new list
  // is in. The till choice calls this just when the value differs, so pressing the current one
  // sends nothing.
  const cambiar = (cambios: CambiosDeEquipo) =>
    guardado.guardar(() => clienteApi.guardarEquipo(id, cambios).then(alGuardar));
  // While it holds, «Sin caja» is disabled and the help text says what to do first.
  const sinRelevo = estaSinRelevo(equipo, equipos);
  // Shown for terminals alone; the principal is labelled as such whatever its connection, though
  // the colour and icon still follow it.
  const deTerminal = conectado ? 'Terminal conectado' : 'Terminal sin conexión';
  return (
    <Apartado
      titulo={esEste ? `${nombre} (este equipo)` : nombre}
      insignia={
        <Insignia tono={conectado ? 'bien' : 'mal'} icono={conectado ? Wifi : WifiOff}>
          {principal ? 'PC principal' : deTerminal}
        </Insignia>
      }
    >
      <Grupo
        etiqueta={`Caja de ${nombre}`}
        opciones={[
          { value: true, label: 'Con caja' },
          { value: false, label: 'Sin caja', disabled: sinRelevo },
        ]}
        value={cajaPropia}
        onChange={(caja_propia) => caja_propia !== cajaPropia && cambiar({ caja_propia })}
      />
      <Ayuda>
        {textoDeCaja(equipo, equipos)}
        {sinRelevo && ' Para quitarla, pon antes «Con caja» en un terminal.'}
      </Ayuda>
      {principal && !cajaPropia && (
        <SelectorCajaDestino
          equipo={equipo}
          equipos={equipos}
          disabled={guardado.ocupado}
          cambiar={cambiar}
        />
      )}
      {principal ? (
        <Ayuda>
          Imprime sus tickets y abre su cajón por la impresora de la sección «Impresora» de arriba.
        </Ayuda>
      ) : (
        <ImpresoraDeTerminal equipo={equipo} cambiar={cambiar} />
      )}
      <Mensajes de={guardado} />
    </Apartado>
  );
}

/**
 * Explains in words where the money of a device is counted, with one text for each pairing of
 * principal or terminal with or without a till.
 */
function textoDeCaja({ principal, cajaPropia }: EquipoConectado, equipos: EquipoConectado[]): string {
  if (principal) {
    return cajaPropia
      ? 'Sale en la pantalla Caja: en ella cuentan sus cobros y los del master, repartidores, online y equipos sin caja.'
      : 'No sale en la pantalla Caja. Sus cobros y los del master, repartidores, online y equipos sin caja van a la caja elegida.';
  }
  // A terminal without a till names the one that receives its money. If none is found, the text
  // falls back to that of the principal.
  return cajaPropia
    ? 'Sale en la pantalla Caja. Sus cobros en efectivo, entradas, salidas y aperturas del cajón van a su caja.'
    : `No sale en la pantalla Caja. Si cobra algo, cuenta en ${cajaQueRecibe(equipos) ?? 'la caja del PC principal'}.`;
}

/**
 * Printer settings of one terminal, and the tests for them. The choices are saved through the row
 * above, while the tests go straight to the terminal by way of the server.
 */
function ImpresoraDeTerminal({
  equipo,
  cambiar,
}: {
  equipo: EquipoConectado;
  /**
   * Choosing no printer also sends imprime_tickets as false in the same change, so the device is
   * not left set to print tickets with nothing to print them on.
   */
  cambiar(cambios: CambiosDeEquipo): void;
}) {
  // A disconnected terminal is not asked for its printers. The list is then undefined, and the
  // saved printer is still handed over to build the options.
  const { id, conectado, imprimeTickets } = equipo;
  // An empty name means none chosen. The ticket switch is then disabled if it is off, but one that
  // is on can still be turned off.
  const impresora = equipo.impresora ?? '';
  // The terminal is asked before the choice is touched: an open list takes no new entries.
  const lista = usarDatos(async (api) => (conectado ? api.getImpresorasEquipo(id) : undefined), {
    claves: [conectado],
  });
  // Kept apart from the row's state, so the result of a test appears under these buttons and does
  // not replace the message of a save.
  const llamada = usarGuardado({ conCancelado: true });
  // Both tests use the saved printer on the terminal itself, so they need a name and a live
  // connection. Searching needs just the connection.
  const sinPrueba = !impresora || !conectado;
  return (
    <>
      <Interruptor
        activo={imprimeTickets}
        disabled={!impresora && !imprimeTickets}
        alCambiar={(imprime_tickets) => cambiar({ imprime_tickets })}
      >
        Imprime los tickets principales y abre el cajón por su impresora
        <Ayuda>(si no, salen por la impresora del principal)</Ayuda>
      </Interruptor>
      <Eleccion
        rotulo="Impresora de tickets de este equipo"
        ayuda={!conectado && 'El terminal no está conectado'}
        opciones={opcionesDeImpresora(lista.datos, impresora, {
          ninguna: 'Ninguna elegida',
          ausente: 'No encontrada',
        })}
        error={lista.error}
        value={impresora}
        onChange={(nombre) =>
          cambiar({ impresora_nombre: nombre, ...(nombre ? {} : { imprime_tickets: false }) })
        }
      />
      <Linea>
        <Boton
          icono={RefreshCw}
          ocupado="Buscando…"
          disabled={!conectado}
          title={conectado ? 'Pregunta a ese equipo qué impresoras tiene' : 'El terminal no está conectado'}
          onClick={lista.recargar}
        >
          Buscar impresoras
        </Boton>
        <Boton
          disabled={sinPrueba}
          onClick={() =>
            llamada.guardar(
              () => clienteApi.probarImpresoraEquipo(id, impresora),
              'Ticket de prueba enviado: revisa la impresora.',
            )
          }
        >
          Probar impresora
        </Boton>
        <Boton
          disabled={sinPrueba}
          onClick={() =>
            llamada.guardar(
              () => clienteApi.probarCajonEquipo(id, impresora),
              'Pulso enviado: el cajón debería abrirse.',
            )
          }
        >
          Probar cajón
        </Boton>
      </Linea>
      <Mensajes de={llamada} />
    </>
  );
}
