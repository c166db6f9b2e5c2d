/*
 * Warns when a kitchen prints some order types and leaves others out, and offers one button that
 * gives the silent ones the moment of a type that does print. It works from the rules it is handed
 * and keeps no copy of them.
 */
import type { Cocina } from '../../../../comun/tipos/cocina.ts';
import type { ReglaImpresion } from '../../../../comun/tipos/impresion.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import { campoDeCocina, momentoPara } from './reglasDeImpresion.ts';

interface PropsDeTipos {
  cocina: Pick<Cocina, 'nombre' | 'impresora'> & { id: number };
  tipos: readonly ReglaImpresion[];
}

/** Names the orders that a kitchen never prints while it prints others, and sets them like those. */
export function TiposSinImprimir({ cocina: { id, nombre, impresora }, tipos }: PropsDeTipos) {
  const guardado = usarGuardado();
  const campo = campoDeCocina(id);
  const callados = tipos.filter((tipo) => tipo[campo] === 'no');
  // The first type that prints in this kitchen serves as the model, so the order of tipos decides
  // which one the button names.
  const modelo = tipos.find((tipo) => tipo[campo] !== 'no');
  // With no printer assigned, every type silent or none silent, there is nothing to match.
  if (!impresora || !modelo || !callados.length) return null;
  const igualar = () =>
    guardado.guardar(async () => {
      // Saved one after another, so a failure stops the types still to come and keeps those
      // already saved. A 'reparto' model gives mesa 'entrar'.
      for (const tipo of callados)
        await clienteApi.guardarImpresionPedidos(tipo.id, { [campo]: momentoPara(tipo.id, modelo[campo]) });
    });
  return (
    <>
      <Banda
        tipo="ojo"
        acciones={
          <Boton ocupado="Guardando…" onClick={igualar}>
            Igual que en {modelo.nombre}
          </Boton>
        }
      >
        En {nombre} no se imprimen los pedidos de{' '}
        {callados.map((tipo) => `«${tipo.nombre}»`).join(' ni los de ')}.
      </Banda>
      <Mensajes de={guardado} />
    </>
  );
}
