// Chance plays with an order while printers fail, and the cooks go by their paper alone: each has every dish of the
// bill once, or the order is marked, and its red printer then brings exactly what is missing. A failure prints its
// seed; SEMILLA=7 plays that one again.
import { beforeEach, expect, test } from 'vitest';
import { reintentarImpresiones } from '../../server/jobs/retryImpresiones.ts';
import { guardar } from '../../server/services/impresion/politicaImpresion.ts';
import { azarDe, semillas, uno } from '../elenco/azar.ts';
import { opcion } from '../elenco/carta.ts';
import { type CartaDeCocinas, listo, montarCocinas } from '../elenco/cocinas.ts';
import { abrirEnCadaPrueba, ana, imprenta, local } from '../elenco/escena.ts';

const SEMILLAS = semillas(6, 8, 15, 23, 25, 29);
const JUGADAS = 40;
const IMPRESORAS = ['Horno', 'Plancha'];
const PLATO = /^\s*(\d+)\s+(?:Pizza|Hamburguesa)/;

let carta: CartaDeCocinas;
abrirEnCadaPrueba();
beforeEach(() => {
  carta = montarCocinas(local.db);
});

/** A kitchen's own dishes are in bold letters. */
const platosDe = ({ renglones }: { renglones: { texto: string; negrita: boolean }[] }): number =>
  renglones
    .filter(({ texto, negrita }) => negrita && !texto.includes('ANULADO'))
    .reduce((suma, { texto }) => suma + Number(PLATO.exec(texto)?.[1] ?? 0), 0);

test.each(SEMILLAS)('each cook has the dishes of the bill once: SEMILLA=%i', async (semilla) => {
  const azar = azarDe(semilla);
  const elegir = <T>(opciones: readonly T[]): T => uno(opciones, azar);
  const linea = () => ({
    ...elegir([
      { producto_id: carta.cola.id },
      { producto_id: carta.burger.id },
      { producto_id: carta.pizza.id, selecciones: [opcion(carta.pizza, 'Tamaño', 'Grande')] },
    ]),
    cantidad: elegir([1, 2, 3]),
  });
  guardar(local.db, 'mesa', { cocina1_cuando: elegir(['entrar', 'preparar']) });
  const { id } = await ana.crearPedido({
    items: [linea(), linea()],
    ...elegir([{ mesa_numero: '4' }, { evento: 'cumpleanos', evento_nombre: 'Lola' }]),
  });
  const ruta = `/api/pedidos/${id}`;
  const tienen = new Map(IMPRESORAS.map((impresora) => [impresora, 0]));
  const vistas = new Map<string, number>();

  async function comprobar(que: string, copias: string[]): Promise<void> {
    await local.todoHecho();
    for (const [impresora, antes] of tienen) {
      const papeles = imprenta.salidas(impresora);
      tienen.set(
        impresora,
        papeles.slice(vistas.get(impresora)).reduce((platos, papel) => {
          // These say all there is to do; the others come on top.
          const entero = copias.includes(impresora) || papel.texto.includes('PEDIDO MODIFICADO');
          return platosDe(papel) + (entero && !papel.texto.includes('AÑADIDO') ? 0 : platos);
        }, antes),
      );
      vistas.set(impresora, papeles.length);
    }
    const { items, comanda_sin_imprimir } = await ana.pedido(id);
    const enLaCuenta = IMPRESORAS.map((_, i) =>
      items.reduce((suma, { cocina, cantidad }) => suma + (cocina === i + 1 ? cantidad : 0), 0),
    );
    if (comanda_sin_imprimir && que !== 'al final') return;
    expect({ que, comanda_sin_imprimir, platos: [...tienen.values()] }).toEqual({
      que,
      comanda_sin_imprimir: false,
      platos: enLaCuenta,
    });
  }

  const jugadas: Record<string, () => unknown> = {
    anadir: () => ana.lograr('POST', `${ruta}/anadir`, { items: [linea()] }),
    async quitar() {
      const { items } = await ana.pedido(id);
      if (items.length) await ana.lograr('DELETE', `${ruta}/items/${elegir(items).id}`);
    },
    async rescatar() {
      const { items_anulados } = await ana.pedido(id);
      if (!items_anulados.length) return;
      await ana.lograr('POST', `${ruta}/items-anulados/${elegir(items_anulados).id}/rescatar`);
    },
    async invitar() {
      const { items } = await ana.pedido(id);
      if (!items.length) return;
      const { id: linea_id, invitacion_tipo } = elegir(items);
      const regalo = { tipo: invitacion_tipo ? null : 'invitacion', cantidad: 1 };
      await ana.lograr('POST', `${ruta}/items/${linea_id}/invitacion`, regalo);
    },
    listo: () => listo(id),
    apagar: () => imprenta.impresoras(elegir([['Horno'], ['Plancha'], []])),
    encender: () => imprenta.impresoras(IMPRESORAS),
    reintentar: () => reintentarImpresiones(local.db, local.servidor.io, null),
    preparar: () => ana.lograr('PATCH', `${ruta}/estado`, { estado: 'en_preparacion' }),
    copia: () => ana.lograr('POST', `${ruta}/reimprimir`, { solo_cocinas: true }),
    faltan: () => ana.lograr('POST', `${ruta}/reimprimir`, { solo_pendientes: true }),
  };
  const jugar = async (que: string, nombre = que) => {
    const { impresiones_cocina } = await ana.pedido(id);
    const copias = IMPRESORAS.filter(
      (_, i) => que === 'copia' || impresiones_cocina.some((una) => una.cocina === i + 1 && una.repetida),
    );
    await jugadas[que]?.();
    await comprobar(nombre, copias);
  };

  await comprobar('al entrar', []);
  const nombres = Object.keys(jugadas);
  const frecuentes = ['anadir', 'anadir', 'quitar', 'rescatar', 'listo', 'listo', 'encender'];
  for (let i = 0; i < JUGADAS; i++) await jugar(elegir([...nombres, ...frecuentes]));
  for (const que of ['encender', 'preparar']) await jugar(que);
  await jugar('faltan', 'al final');
});
