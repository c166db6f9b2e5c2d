/*
 * Shows the state of the phone filter and lets the user change its two limits and resume after
 * saturation. `usarEstadoTelefono` holds the state; a saved limit or a resume puts the server's
 * fresh reply into it through `poner`, so the text changes without waiting for another reading.
 * Rejected input is kept apart in `rechazado` and shown at its own field, while request failures
 * go to `guardado`.
 */
import { useState } from 'react';
import { enteroDeTexto } from '../../../../comun/numeros.ts';
import type { EstadoTelefono } from '../../../../comun/tipos/telefono.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo } from '../../../components/Campo.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { TEXTO_SIN_CONEXION, usarEstadoTelefono } from '../../../utils/telefono/usarEstadoTelefono.ts';
import { Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { EntradaAlSalir } from '../piezas/Controles.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';

/**
 * `limite` does three jobs: it names the field in the phone state, the key in `rechazado` and,
 * after `telefono_`, the stored setting. Renaming one breaks the other two.
 */
const LIMITES = [
  {
    limite: 'umbral',
    rotulo: 'Rechazar llamadas al llegar a (pedidos pendientes)',
    ayuda: 'Por defecto 8. Con 0 el filtro automático queda desactivado (la pausa manual sigue funcionando).',
  },
  {
    limite: 'reabrir',
    rotulo: 'Volver a atender llamadas al bajar a',
    ayuda: 'Por defecto 5. Tiene que ser menor que el umbral; si no, se usa el umbral menos 1.',
  },
] as const;

export function SeccionTelefono() {
  const linea = usarEstadoTelefono();
  const estado = linea.datos;
  const guardado = usarGuardado();
  const [rechazado, ponerRechazado] = useState<{ umbral?: string; reabrir?: string }>({});
  // Returns what it stores so that it can sit in a promise chain: `.then(poner)` updates the
  // screen and still hands the state on to `textoAlReanudar`.
  const poner = (nuevo: EstadoTelefono) => {
    linea.poner(() => nuevo);
    return nuevo;
  };

  async function guardarLimite(limite: 'umbral' | 'reabrir', texto: string) {
    // Clears the errors of both fields, not just this one, before the new text is looked at.
    ponerRechazado({});
    // Leaving a field blank saves nothing and is not an error. 0 does get through, as it is the
    // value that turns the automatic filter off.
    if (!texto.trim()) return;
    const numero = enteroDeTexto(texto, { min: 0 });
    // Compared with null because 0 is a valid number here.
    if (numero === null) return ponerRechazado({ [limite]: 'Escribe un número entero de 0 en adelante.' });
    await guardado.guardar(async () => {
      await clienteApi.setConfig(`telefono_${limite}`, String(numero));
      // The state is asked for after the setting is stored, as the reply has to reflect the new
      // limit. If storing fails, this is skipped and the known state stays.
      poner(await clienteApi.getTelefonoEstado());
    });
  }

  // Each limit is saved when its field is left, so there is no save button. `limite` is taken out
  // of the spread and the remaining `rotulo` and `ayuda` go to `Campo` as they are. The load error
  // replaces the state text only while no state is known.
  return (
    <Bloque
      titulo="Teléfono (filtro de saturación)"
      ayuda="Si los pedidos pendientes de Domicilio/Recogida (incluidos los web) llegan al umbral, las llamadas que entran al agente de voz se rechazan hasta que bajen al nivel de reapertura. También se pueden rechazar a mano con «Pausar teléfono», en Pedidos. Al abrir el programa el teléfono queda pausado: para empezar el día hay que pulsar «Reanudar teléfono», en Pedidos. Solo cuentan los pedidos de hoy (los que enseña el tablero de Pedidos): al empezar un día nuevo, el contador vuelve a cero. Una recogida cobrada deja de contar una hora después de entrar."
    >
      {LIMITES.map(({ limite, ...campo }) => (
        <Campo key={limite} error={rechazado[limite]} {...campo}>
          <EntradaAlSalir
            inputMode="numeric"
            error={rechazado[limite]}
            value={String(estado?.[limite] ?? '')}
            alSalir={(texto) => guardarLimite(limite, texto)}
          />
        </Campo>
      ))}
      {linea.error && !estado ? <Carga de={linea} /> : <p>{textoDeEstado(estado)}</p>}
      <Linea>
        <Boton
          ocupado="Reanudando…"
          onClick={() =>
            guardado.guardar(() => clienteApi.reanudarSaturacionTelefono().then(poner), textoAlReanudar)
          }
        >
          Reanudar saturación
        </Boton>
      </Linea>
      <Ayuda>
        Úsalo después de cambiar los límites: el teléfono vuelve a atender llamadas hasta llegar al nuevo
        límite.
      </Ayuda>
      <Mensajes de={guardado} />
    </Bloque>
  );
}

/**
 * The order of the checks matters: with no connection the counts are not shown, and a manual pause
 * is named before saturation. With 6 pending and a threshold of 8 it reads "El teléfono atiende
 * llamadas: 6 pedidos pendientes (límite 8)."; with a threshold of 0 the bracket is left out.
 */
function textoDeEstado(linea: EstadoTelefono | undefined): string {
  if (!linea) return 'Cargando el estado del teléfono…';
  if (linea.sin_conexion) return TEXTO_SIN_CONEXION;
  const pendientes = `${linea.pendientes} pedidos pendientes`;
  if (linea.estado === 'pausado') return `El teléfono está en pausa manual (hay ${pendientes}).`;
  const limite = linea.umbral > 0 ? ` (límite ${linea.umbral})` : '';
  return linea.estado === 'saturado'
    ? `Ahora el teléfono está saturado: hay ${pendientes}${limite}. No atiende llamadas.`
    : `El teléfono atiende llamadas: ${pendientes}${limite}.`;
}

/**
 * Tells what resuming really achieved, judged by the state in the reply. The pause comes first,
 * since this button does not lift it and the phone would stay closed whatever the count.
 */
function textoAlReanudar({ pausa, saturado, pendientes, umbral }: EstadoTelefono): string {
  if (pausa) return 'El teléfono sigue en pausa manual (se quita en Pedidos, con «Reanudar teléfono»).';
  if (saturado) {
    return `Sigue saturado: hay ${pendientes} pedidos pendientes y el límite es ${umbral}. Sube el límite o espera a que bajen.`;
  }
  // With a threshold of 0 there is no limit to name, so the sentence ends at "atiende llamadas".
  const hasta = umbral > 0 ? ` hasta llegar a ${umbral} pedidos pendientes (ahora hay ${pendientes})` : '';
  return `Teléfono reanudado: atiende llamadas${hasta}.`;
}
