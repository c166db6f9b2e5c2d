/*
 * Lists the automatic charges, each with a switch and an amount that is saved on leaving its box.
 * Every row has its own saving state, so an error shows beside the charge that caused it. The
 * server answers a save with the full list, which replaces the loaded one without another request.
 */
import { centimosDeTexto, eurosSinSimbolo } from '../../../../comun/dinero.ts';
import type { CambioDeCargos, Cargo } from '../../../../comun/tipos/cargo.ts';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Ayuda, Bloque } from '../piezas/Bloque.tsx';
import { EntradaAlSalir } from '../piezas/Controles.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import estilos from './SeccionCargos.module.css';

export function SeccionCargos() {
  const cargos = usarDatos((api) => api.getCargos(), { ambitos: ['cargos'] });
  return (
    <Bloque
      titulo="Cargos automáticos (para llevar y a domicilio)"
      ayuda="Marca los que quieras cobrar. Se añaden solos al pedido, como una línea más que suma al total y sale en el ticket y en la factura (no en la comanda de cocina). Los pedidos de la carta web no los llevan (ya traen su importe cobrado). Si un cliente no quiere la bolsa, se quita la línea de ese pedido."
    >
      <Carga de={cargos} />
      {cargos.datos?.map((cargo) => (
        <FilaDeCargo key={cargo.id} cargo={cargo} alGuardar={(lista) => cargos.poner(() => lista)} />
      ))}
    </Bloque>
  );
}

function FilaDeCargo({ cargo, alGuardar }: { cargo: Cargo; alGuardar(lista: Cargo[]): void }) {
  const guardado = usarGuardado();
  // Both controls save through here, each sending just its own change: the amount under the
  // charge's id, the switch under «activos».
  const guardar = (cambio: CambioDeCargos) =>
    guardado.guardar(() => clienteApi.guardarCargos(cambio).then(alGuardar));

  function guardarImporte(texto: string) {
    // A blank box stands for the saved amount: with 15 cents saved it yields 15, so nothing is
    // sent. Negative amounts are ruled out by the minimum.
    const centimos = texto.trim() ? centimosDeTexto(texto, { min: 0 }) : cargo.importe_guardado;
    // Null means the text could not be read as an amount. It is reported in the row and not sent.
    if (centimos === null)
      return guardado.ponerError(`«${texto}» no es un importe: escribe los euros, como 0,15.`);
    if (centimos !== cargo.importe_guardado) return guardar({ [cargo.id]: centimos });
    // Going back to the saved amount sends nothing, but must still clear the error left by an
    // earlier text.
    return guardado.ponerError('');
  }

  return (
    <>
      <div className={estilos.cargo}>
        <Interruptor
          activo={cargo.activo}
          alCambiar={(activo) => guardar({ activos: { [cargo.id]: activo } })}
        >
          {cargo.concepto}
          <Ayuda>(pedidos de {cargo.aplicaA})</Ayuda>
        </Interruptor>
        <EntradaAlSalir
          inputMode="decimal"
          aria-label={`Importe de ${cargo.concepto} en euros`}
          value={eurosSinSimbolo(cargo.importe_guardado)}
          error={guardado.error}
          alSalir={guardarImporte}
        />
        €
      </div>
      <Mensajes de={guardado} />
    </>
  );
}
