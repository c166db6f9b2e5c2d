/*
 * Shows and edits the table that turns the number of pending orders into a delivery time. The
 * section loads the stored settings, hands them both to the editable table and to the current
 * estimate, and after a save puts the server's answer in place of the loaded data. The table keeps
 * only what has been typed, laid over the stored values, so newly loaded data can refresh the
 * estimate without wiping an unfinished edit. Boxes hold text while they are edited; they become
 * numbers for saving and for the lower limit shown in the second band.
 */
import { useState } from 'react';
import { enteroDeTexto } from '../../../../comun/numeros.ts';
import { pluralizar } from '../../../../comun/textos.ts';
import type { TiempoDeEntrega, TramosDeEntrega } from '../../../../comun/tipos/ajustes.ts';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { soloLoCambiado } from '../../../utils/cambios.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import estilos from './SeccionTiempoEntrega.module.css';

/**
 * The keys define Casilla and the texts are the accessible names of the inputs, which have no
 * label of their own in the table. A key added here must also be added to porCasilla, whose return
 * type demands every one.
 */
const CAMPOS_TIEMPO_ENTREGA = {
  n1: 'Primer límite de pedidos pendientes',
  n2: 'Segundo límite de pedidos pendientes',
  min1: 'Minutos del tramo 1',
  min2: 'Minutos del tramo 2',
  min3: 'Minutos del tramo 3',
};
type Casilla = keyof typeof CAMPOS_TIEMPO_ENTREGA;
/**
 * Numbers are kept as text so that an empty or half-typed box can exist in the form; tramosDe
 * converts them.
 */
type Formulario = { activo: boolean } & Record<Casilla, string>;

export function SeccionTiempoEntrega() {
  // The estimate depends on the pending orders as well as on the settings, so order events are
  // listed beside the config scope.
  const tiempo = usarDatos((api) => api.getTiempoEntrega(), {
    ambitos: ['config'],
    eventos: ['pedido:nuevo', 'pedido:actualizado', 'pedido:eliminado'],
  });
  return (
    <Bloque
      titulo="Tiempo de entrega"
      ayuda="El agente de voz le dice al cliente cuánto tardará su pedido. Tavol lo calcula según los pedidos pendientes del local (nuevos, aceptados, en preparación, listos y en reparto, de hoy y de cualquier origen; una mesa o una recogida cobrada deja de contar una hora después de entrar) y el agente solo lo lee. Con el interruptor apagado no se manda ningún tiempo y el agente usa el suyo de respaldo."
    >
      <Carga de={tiempo} />
      {tiempo.datos && (
        <>
          <Tramos tiempo={tiempo.datos} alGuardar={(nuevo) => tiempo.poner(() => nuevo)} />
          <Estimacion {...tiempo.datos} />
        </>
      )}
    </Bloque>
  );
}

function Tramos({ tiempo, alGuardar }: { tiempo: TiempoDeEntrega; alGuardar(nuevo: TiempoDeEntrega): void }) {
  // A value that is null or missing becomes an empty box, not the word "null".
  const guardados: Formulario = {
    activo: tiempo.activo,
    ...porCasilla((casilla) => String(tiempo[casilla] ?? '')),
  };
  // Undefined means nothing is being edited. Only touched fields are stored here: with n1 saved as
  // 4 and typed as 6, this holds just n1 "6" and the other boxes go on following the stored data.
  const [escrito, ponerEscrito] = useState<Partial<Formulario>>();
  // Typed fields overwrite keys that guardados already has, so the key order stays the same. The
  // save button relies on that, because it compares both objects as JSON text.
  const formulario = { ...guardados, ...escrito };
  const guardado = usarGuardado();
  // Null when the box holds no integer, and the second band then starts at "…". With "4" in the
  // box the second band starts at 5.
  const n1 = enteroDeTexto(formulario.n1);

  // Adds to the earlier edits instead of replacing them. A success message from the previous save
  // is cleared, as it no longer describes what the form shows.
  function cambiar(cambio: Partial<Formulario>) {
    ponerEscrito({ ...escrito, ...cambio });
    if (guardado.hecho) guardado.ponerError('');
  }

  // Resolves through the shared guardado, which also feeds the messages below the button. If the
  // request fails, the lines after it don't run and the typed values stay in the form.
  const guardar = () =>
    guardado.guardar(async () => {
      // Both sides pass through tramosDe, so they are compared as numbers and not as text.
      // Changing min1 from 30 to 35 leaves only min1 to send.
      alGuardar(
        await clienteApi.guardarTiempoEntrega(soloLoCambiado(tramosDe(formulario), tramosDe(guardados))),
      );
      // Each edit creates a new object, so finding the same one proves that nothing was typed
      // during the request, and the edits can be dropped. Otherwise they are kept. This comes
      // after alGuardar so that the form falls back on the new stored values and not on the old
      // ones.
      ponerEscrito((ahora) => (ahora === escrito ? undefined : ahora));
    }, 'Guardado. Vale para el siguiente pedido.');

  // Switching the calculation off disables the boxes but keeps their contents, which are still
  // compared and saved.
  const entrada = (casilla: Casilla) => (
    <EntradaNumero
      entero
      aria-label={CAMPOS_TIEMPO_ENTREGA[casilla]}
      disabled={!formulario.activo}
      value={formulario[casilla]}
      onChange={(texto) => cambiar({ [casilla]: texto })}
    />
  );

  return (
    <>
      <Interruptor activo={formulario.activo} alCambiar={(activo) => cambiar({ activo })}>
        Calcular el tiempo de entrega según los pedidos pendientes
      </Interruptor>
      <table className={estilos.tramos} aria-label="Tramos del tiempo de entrega">
        <thead>
          <tr>
            <th>Tramo</th>
            <th>Pedidos pendientes</th>
            <th>Tiempo (minutos)</th>
          </tr>
        </thead>
        <tbody>
          <tr>
            <td>Tramo 1</td>
            <td>de 0 hasta {entrada('n1')}</td>
            <td>{entrada('min1')} min</td>
          </tr>
          <tr>
            <td>Tramo 2</td>
            <td>
              de {n1 === null ? '…' : n1 + 1} hasta {entrada('n2')}
            </td>
            <td>{entrada('min2')} min</td>
          </tr>
          <tr>
            <td>Tramo 3</td>
            <td>más de {formulario.n2.trim() || '…'}</td>
            <td>{entrada('min3')} min</td>
          </tr>
        </tbody>
      </table>
      <Ayuda>
        Por defecto: 0-4 pedidos → 30 min, 5-9 → 60 min (1 h), 10 o más → 90 min (1 h 30). Los minutos van de
        5 a 720 y tienen que ir creciendo de un tramo al siguiente.
      </Ayuda>
      <Linea>
        <BotonGuardar
          ocupado="Guardando…"
          pendiente={JSON.stringify(formulario) !== JSON.stringify(guardados)}
          onClick={guardar}
        >
          Guardar
        </BotonGuardar>
      </Linea>
      <Mensajes de={guardado} />
    </>
  );
}

/**
 * Without an estimate the reason is taken from the switch: if it is on, the stored table is
 * blamed; if it is off, that is said instead. The pending count appears only next to an estimate.
 */
function Estimacion({ activo, ahora, pendientes }: TiempoDeEntrega) {
  const sinTiempo = activo
    ? 'La tabla guardada no vale: no se manda ningún tiempo hasta corregirla.'
    : 'Apagado: no se manda ningún tiempo.';
  return (
    <div role="status" aria-label="Tiempo estimado actual" className={estilos.estimacion}>
      <Ayuda>Tiempo estimado ahora</Ayuda>
      <b>{ahora ? `${ahora.minutos} min ` : '—'}</b>
      {ahora && `· «${ahora.texto}»`}
      <Ayuda>{ahora ? pluralizar(pendientes, 'pedido pendiente', 'pedidos pendientes') : sinTiempo}</Ayuda>
    </div>
  );
}

/**
 * A box without an integer goes out as null; no check of ranges or of growing minutes is made
 * here.
 */
const tramosDe = (formulario: Formulario): TramosDeEntrega => ({
  activo: formulario.activo,
  ...porCasilla((casilla) => enteroDeTexto(formulario[casilla])),
});

/**
 * Builds a record with one value per box, used in both directions: stored numbers to text and text
 * to numbers. The keys come out in the same fixed order each time.
 */
const porCasilla = <T,>(valor: (casilla: Casilla) => T): Record<Casilla, T> => ({
  n1: valor('n1'),
  n2: valor('n2'),
  min1: valor('min1'),
  min2: valor('min2'),
  min3: valor('min3'),
});
