/*
 * Sets up the kitchens: name, terminal, printer and, further down, the families that each one
 * prints. The section loads the kitchens, the terminals and the print rules, and passes them down.
 * The parts save on their own and hand the server's answer back through alGuardar, which swaps
 * that kitchen in the loaded list. Since the family rows use the same list, a new name shows there
 * without another load.
 */
import { Check } from 'lucide-react';
import { useState } from 'react';
import type { Cocina } from '../../../../comun/tipos/cocina.ts';
import type { EquipoConectado } from '../../../../comun/tipos/equipo.ts';
import type { ReglaImpresion } from '../../../../comun/tipos/impresion.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { SelectorTactil } from '../../../components/SelectorTactil.tsx';
import { opcionesDeImpresora } from '../../../utils/ajustes/impresoras.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Bloque, Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';
import { Eleccion } from '../piezas/Controles.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import { EstadoDeImpresora, PRUEBA_ENVIADA } from './EstadoDeImpresora.tsx';
import { FamiliasCocina } from './FamiliasCocina.tsx';
import { campoDeCocina } from './reglasDeImpresion.ts';
import { TiposSinImprimir } from './TiposSinImprimir.tsx';

/**
 * Shared by the status badge and the printer selector, so a printer that is not found has the same
 * wording in both.
 */
const AUSENTE = 'No instalada';
/**
 * A single constant keeps the same reference between renders while the rules are loading.
 */
const NINGUNO: readonly ReglaImpresion[] = [];

export function SeccionCocinas() {
  const cocinas = usarDatos((api) => api.getCocinas());
  // Revoked terminals still come in this list and are removed before it reaches the kitchens, so
  // they cannot be chosen. Until it loads, an empty list lets the rest of the section be drawn.
  const equipos =
    usarDatos((api) => api.getEquipos(), { eventos: ['equipos:conexion', 'equipos:cambio'] }).datos
      ?.equipos ?? [];
  const tipos =
    usarDatos((api) => api.getImpresionPedidos(), { ambitos: ['config'] }).datos?.tipos ?? NINGUNO;
  // Replaces one kitchen by id and leaves the others and their order alone.
  const alGuardar = (nueva: Cocina) =>
    cocinas.poner((antes) => antes?.map((cocina) => (cocina.id === nueva.id ? nueva : cocina)));
  return (
    <Bloque
      titulo="Cocinas"
      ayuda="Hay dos cocinas, cada una con su nombre y su impresora (además de la impresora de tickets). Más abajo eliges, familia por familia, en qué cocina sale cada una: cuando llega un pedido, cada cocina imprime su comanda con los productos de sus familias en letra grande y, debajo de «sigue, sigue», lo de las demás familias en letra pequeña como información. Las comandas de cocina no llevan datos del cliente, precios ni QR."
    >
      <Carga de={cocinas} />
      {cocinas.datos?.map((cocina) => (
        <AjustesCocina
          key={cocina.id}
          cocina={cocina}
          equipos={equipos.filter(({ estado }) => estado !== 'revocado')}
          tipos={tipos}
          alGuardar={alGuardar}
        />
      ))}
      {cocinas.datos && <FamiliasCocina cocinas={cocinas.datos} />}
    </Bloque>
  );
}

interface PropsDeCocina {
  cocina: Cocina;
  alGuardar(cocina: Cocina): void;
}

interface PropsDeAjustes extends PropsDeCocina {
  equipos: EquipoConectado[];
  /** What each type of order prints; empty until it is known. */
  tipos: readonly ReglaImpresion[];
}

/**
 * Joins the settings of one kitchen. Terminal, printer and test print share one action and its
 * messages, while the name has its own, because its error is shown in its own field.
 */
function AjustesCocina({ cocina, equipos, tipos, alGuardar }: PropsDeAjustes) {
  const guardado = usarGuardado();
  // Sends just the fields that change. The kitchen that the server returns is the one put in the
  // list.
  const guardar = (cambios: Partial<Cocina>) =>
    guardado.guardar(() => clienteApi.guardarCocina(cocina.id, cambios).then(alGuardar));
  // A kitchen left on a revoked terminal must be able to come back.
  const hayQueElegir = equipos.some(({ id }) => id !== cocina.equipo);
  // This is how a new restaurant starts.
  const apagada = tipos.length > 0 && tipos.every((tipo) => tipo[campoDeCocina(cocina.id)] === 'no');
  // Changing the terminal clears the printer in the same request, because a printer name belongs
  // to the terminal that listed it. The key on ImpresoraDeCocina goes with this: a new terminal
  // mounts it afresh, and it asks for that terminal's printers instead of keeping the former list.
  // The «No imprimir» warning needs a chosen printer, since without one the field already says
  // that nothing is printed.
  return (
    <Apartado titulo={`Cocina ${cocina.id}`}>
      <NombreDeCocina cocina={cocina} alGuardar={alGuardar} />
      {hayQueElegir && (
        <Eleccion
          rotulo="Equipo donde está la impresora"
          opciones={equipos.map((equipo) => ({ value: equipo.id, label: nombreDeEquipo(equipo) }))}
          textoVacio="Un terminal que ya no está"
          value={cocina.equipo}
          onChange={(equipo) => guardar({ equipo, impresora: '' })}
        />
      )}
      <ImpresoraDeCocina
        key={cocina.equipo}
        cocina={cocina}
        alElegir={(impresora) => guardar({ impresora })}
        alProbar={() => guardado.guardar(() => clienteApi.probarCocina(cocina.id), PRUEBA_ENVIADA)}
      />
      <Mensajes de={guardado} />
      {apagada && cocina.impresora && (
        <Banda tipo="ojo">
          Esta cocina está en «No imprimir». Elige cuándo salen sus comandas en el bloque «Impresión de los
          pedidos nuevos».
        </Banda>
      )}
      <TiposSinImprimir cocina={cocina} tipos={tipos} />
    </Apartado>
  );
}

function NombreDeCocina({ cocina, alGuardar }: PropsDeCocina) {
  // Undefined means untouched, and the field then follows the loaded name. An empty string is text
  // the user has cleared, and is kept as such.
  const [escrito, ponerEscrito] = useState<string>();
  const guardado = usarGuardado();
  const nombre = escrito ?? cocina.nombre;
  const porDefecto = `Cocina ${cocina.id}`;
  // An empty name counts as the default one. Clearing the field of kitchen 1 is a change if it was
  // called "Parrilla", but not if it was already "Cocina 1".
  const cambia = (nombre.trim() || porDefecto) !== cocina.nombre;

  const guardar = () =>
    guardado.guardar(async () => {
      alGuardar(await clienteApi.guardarCocina(cocina.id, { nombre }));
      // Letting go of the typed text after the list has the answer makes the field show the name
      // as the server kept it. If the request fails this line is not reached, and the text
      // remains.
      ponerEscrito(undefined);
    }, 'Guardado');

  // The tick on the button lasts while the saved name is untouched; a new change removes it. Enter
  // follows the same condition as the button, so it does not send a name that is already stored.
  return (
    <Campo rotulo="Nombre (sale en Pedidos y Productos)" error={guardado.error}>
      <Linea>
        <Entrada
          maxLength={40}
          placeholder={porDefecto}
          value={nombre}
          onChange={(evento) => ponerEscrito(evento.target.value)}
          onKeyDown={(evento) => evento.key === 'Enter' && cambia && guardar()}
        />
        <BotonGuardar
          icono={guardado.hecho && !cambia ? Check : undefined}
          pendiente={cambia}
          onClick={guardar}
        >
          Guardar nombre
        </BotonGuardar>
      </Linea>
    </Campo>
  );
}

function ImpresoraDeCocina(props: { cocina: Cocina; alElegir(nombre: string): void; alProbar(): unknown }) {
  const { equipo, impresora } = props.cocina;
  const enPrincipal = equipo === 'principal';
  // The main terminal's printers come from a different call than those of the other terminals,
  // which are asked for by terminal id.
  const lista = usarDatos((api) => (enPrincipal ? api.listarImpresoras() : api.getImpresorasEquipo(equipo)));
  // Until the list arrives there is no status at all, so a printer is not called missing too soon.
  // Once it is there, a chosen name that is not in it counts as disconnected, with «No instalada»
  // as its status.
  const suya =
    lista.datos &&
    (lista.datos.find(({ nombre }) => nombre === impresora) ?? { conectada: false, estado: AUSENTE });
  // A failed load is reported in the field for the other terminals, and just while there is no
  // list to show. The status badge needs a chosen printer; without one, its place is taken by the
  // note that this kitchen prints nothing.
  return (
    <Campo
      rotulo="Impresora de esta cocina"
      error={enPrincipal || lista.datos ? '' : lista.error}
      ayuda={
        impresora
          ? suya && <EstadoDeImpresora {...suya} />
          : 'Sin impresora, esta cocina no imprime comandas.'
      }
    >
      <Linea>
        <SelectorTactil
          ariaLabel="Impresora de esta cocina"
          opciones={opcionesDeImpresora(lista.datos, impresora, {
            ninguna: 'Sin impresora (no imprime)',
            ausente: AUSENTE,
          })}
          value={impresora}
          onChange={props.alElegir}
        />
        <Boton ocupado="Probando…" disabled={!impresora} onClick={props.alProbar}>
          Probar conexión
        </Boton>
      </Linea>
    </Campo>
  );
}

/**
 * The main terminal is settled first, so it is not marked as out of connection whatever its flag
 * says.
 */
function nombreDeEquipo({ nombre, principal, conectado }: EquipoConectado): string {
  if (principal) return `${nombre} (principal)`;
  return conectado ? nombre : `${nombre} — sin conexión`;
}
