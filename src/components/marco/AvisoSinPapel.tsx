/*
 * Lists the orders whose kitchen paper is missing and lets the staff say that the kitchen knows.
 * The list is read again every 20 seconds; between reads, order events can only take orders out of
 * it, never add them. Confirming sends the listed ids to the server and then reads the list anew,
 * so what stays on screen is the server's answer.
 */
import { numeroDePedido } from '../../../comun/numeroDePedido.ts';
import type { SinPapel } from '../../../comun/tipos/cocina.ts';
import { avisar } from '../../utils/avisos.ts';
import { clienteApi, clienteApiDeFondo } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';

const CADA_MS = 20_000;
/** The newest are left to a count: the band is one or two rows high. */
const A_LA_VISTA = 12;
const SIGUEN =
  'Siguen en la lista los pedidos que han cambiado hace un momento o que esperan «Listo». Tócalo otra vez cuando la cocina sepa también eso.';

/** Above every screen while a kitchen has been waiting too long for the paper of some order. */
export function AvisoSinPapel() {
  const { datos, poner } = usarDatos(() => clienteApiDeFondo.getPedidosSinPapel(), { cadaMs: CADA_MS });
  // Keeps the rest of the answer, hasta included, and does nothing while no list has been loaded.
  const quitar = (fuera: readonly number[]) =>
    poner((antes) => antes && { ...antes, pedidos: antes.pedidos.filter(({ id }) => !fuera.includes(id)) });
  usarEvento('pedido:actualizado', ({ id, comanda_sin_imprimir, estado }) => {
    // Events arrive for orders outside the list too; those change nothing here.
    const falta = datos?.pedidos.some((pedido) => pedido.id === id);
    if (falta && (!comanda_sin_imprimir || estado === 'cancelado')) quitar([id]);
  });
  if (!datos?.pedidos.length) return null;

  async function loSabe({ pedidos, hasta }: SinPapel) {
    // All the ids go, also those beyond the twelve shown. hasta comes from the same answer as the
    // list, so the two belong together.
    const ids = pedidos.map(({ id }) => id);
    await clienteApi.laCocinaLoSabe(ids, hasta);
    const quedan = await clienteApiDeFondo.getPedidosSinPapel();
    poner(() => quedan);
    // An order that was just confirmed and is still listed would look like a button that failed,
    // so a notice explains why it stays.
    if (quedan.pedidos.some(({ id }) => ids.includes(id))) avisar('ok', SIGUEN);
  }
  return (
    <Banda
      tipo="mal"
      acciones={
        <Boton delicado ocupado="Guardando…" onClick={() => loSabe(datos)}>
          La cocina ya lo sabe
        </Boton>
      }
    >
      {textoSinPapel(datos)} Avísala y mira su impresora.
    </Banda>
  );
}

function textoSinPapel({ pedidos }: SinPapel): string {
  const numeros = pedidos.slice(0, A_LA_VISTA).map(numeroDePedido).join(', ');
  // With 15 orders, 12 numbers are written and «y 3 más» follows; with 12 or fewer this is zero or
  // negative and nothing is added.
  const mas = pedidos.length - A_LA_VISTA;
  return `Sin imprimir en cocina: ${pedidos.length === 1 ? 'pedido' : 'pedidos'} ${numeros}${mas > 0 ? ` y ${mas} más` : ''}.`;
}
