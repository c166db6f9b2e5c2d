// Chance plays with an order while printers fail, and the cooks go by their paper alone: each has every dish of the
// bill once, as the customer wants it now, or the order is marked, and its red printer then brings exactly what is
// missing. A failure prints its seed; SEMILLA=7 plays that one again.
import { expect, test } from 'vitest';
import type { IdCocina } from '../../comun/tipos/cocina.ts';
import type { PedidoCompleto } from '../../comun/tipos/pedido.ts';
import { darPorDichos, papelesDebidos } from '../../server/services/cocinas/papelesDebidos.ts';
import { guardar } from '../../server/services/impresion/politicaImpresion.ts';
import { azarDe, semillas, uno } from '../elenco/azar.ts';
import { opcion } from '../elenco/carta.ts';
import { carta, listo, montarCocinasEnCadaPrueba, pasan, reintentar } from '../elenco/cocinas.ts';
import { abrirEnCadaPrueba, ana, imprenta, local } from '../elenco/escena.ts';

const SEMILLAS = semillas(6, 7, 8, 15, 23, 25, 29, 1136, 1503);
const JUGADAS = 40;
const MAS_TARDE = '9999';
/** They save, and leave the printing to others. */
const CALLADAS = ['quitar', 'rescatar', 'invitar', 'anotar', 'declarar', 'decir'];
/** They bring what is missing, and nothing else. */
const PONEN_AL_DIA = ['listo', 'faltan', 'reintentar'];
const IMPRESORAS = ['Horno', 'Plancha'];
const PLATO = /^\s*(\d+)\s+((?:Pizza|Hamburguesa).*)/;
/** Notes as staff write them, and as a cook reads them. */
const NOTAS: Record<string, string> = {
  Grande: '(Grande)',
  'sin queso': '- QUESO',
  'muy hecha': '(muy hecha)',
};
const ALERGIAS = [[], ['gluten'], ['kiwi'], ['gluten', 'kiwi']];

abrirEnCadaPrueba();
montarCocinasEnCadaPrueba();

/** One entry for each unit, in an order that does not depend on its line. */
const porUnidades = (platos: { cantidad: number; plato: string }[]): string[] =>
  platos.flatMap(({ cantidad, plato }) => Array<string>(cantidad).fill(plato)).sort();

/** A kitchen's own dishes are in bold letters, each with its notes below. */
function platosDe({ renglones }: { renglones: { texto: string; negrita: boolean }[] }): string[] {
  const platos: { cantidad: number; plato: string }[] = [];
  for (const { texto } of renglones.filter(({ negrita }) => negrita)) {
    const [, cantidad, nombre = ''] = PLATO.exec(texto) ?? [];
    const ultimo = platos.at(-1);
    if (cantidad) platos.push({ cantidad: Number(cantidad), plato: nombre });
    else if (ultimo && /^\s+[(+-]/.test(texto)) ultimo.plato += ` ${texto.trim()}`;
  }
  return porUnidades(platos.filter(({ plato }) => !plato.includes('ANULADO')));
}

/** As the cook of that kitchen would read it. */
const laCuenta = ({ items }: PedidoCompleto, id: number): string[] =>
  porUnidades(
    items
      .filter(({ cocina }) => cocina === id)
      .map(({ cantidad, producto_nombre, notas }) => ({
        cantidad,
        plato: [producto_nombre, ...(notas ? [NOTAS[notas]] : [])].join(' '),
      })),
  );

const alergiasDe = (texto: string): string[] =>
  /ALERGIA: (.*?)\n\n/s.exec(texto)?.[1]?.split(/,\s+/).sort() ?? [];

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
  const tienen = new Map(IMPRESORAS.map((impresora) => [impresora, [] as string[]]));
  const leyeron = new Map<string, string[]>();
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
          leyeron.set(impresora, alergiasDe(papel.texto));
          return [...platosDe(papel), ...(entero && !papel.texto.includes('AÑADIDO') ? [] : platos)].sort();
        }, antes),
      );
      vistas.set(impresora, papeles.length);
    }
    const pedido = await ana.pedido(id);
    const { alergias, comanda_sin_imprimir } = pedido;
    const enLaCuenta = IMPRESORAS.map((_, i) => laCuenta(pedido, i + 1));
    if (comanda_sin_imprimir && que !== 'al final') return;
    const cocinan = IMPRESORAS.filter((_, i) => enLaCuenta[i]?.length);
    expect({
      que,
      comanda_sin_imprimir,
      platos: [...tienen.values()],
      alergias: cocinan.map((impresora) => leyeron.get(impresora)),
    }).toEqual({
      que,
      comanda_sin_imprimir: false,
      platos: enLaCuenta,
      alergias: cocinan.map(() => alergias.map((una) => una.toUpperCase()).sort()),
    });
  }

  const copiasDebidas = async () => {
    const { impresiones_cocina } = await ana.pedido(id);
    return IMPRESORAS.filter((_, i) =>
      impresiones_cocina.some((una) => una.cocina === i + 1 && una.repetida),
    );
  };
  let conNoche = false;

  const jugadas: Record<string, () => unknown> = {
    anadir: () => ana.lograr('POST', `${ruta}/anadir`, { items: [linea()], alergias: elegir(ALERGIAS) }),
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
    async anotar() {
      const { items } = await ana.pedido(id);
      if (!items.length) return;
      const cuantas = elegir(['', '/unidad']);
      const notas = elegir(['', ...Object.keys(NOTAS)]);
      await ana.lograr('PATCH', `${ruta}/items/${elegir(items).id}${cuantas}`, { notas });
    },
    declarar: () => ana.lograr('PUT', `${ruta}/alergias`, { alergias: elegir(ALERGIAS) }),
    listo: () => listo(id),
    apagar: () => imprenta.impresoras(elegir([['Horno'], ['Plancha'], []])),
    encender: () => imprenta.impresoras(IMPRESORAS),
    reintentar: () => reintentar(),
    /** Printers are off for hours. When they are on again, nobody wants another copy any more. */
    async horas() {
      await reintentar(5);
      const copias = await copiasDebidas();
      imprenta.impresoras(IMPRESORAS);
      await reintentar();
      expect(await copiasDebidas()).toEqual(copias);
    },
    /** What the evening did not bring by closing time stays in it. */
    async noche() {
      await reintentar(5);
      pasan(24 * 60);
      conNoche = true;
      imprenta.impresoras(IMPRESORAS);
      const antes = imprenta.salidas().length;
      await reintentar();
      expect(imprenta.salidas().length).toBe(antes);
    },
    preparar: () => ana.lograr('PATCH', `${ruta}/estado`, { estado: 'en_preparacion' }),
    aLaVez: () => Promise.all([...PONEN_AL_DIA, 'anotar', 'declarar'].map((que) => jugadas[que]?.())),
    copia: () => ana.lograr('POST', `${ruta}/reimprimir`, { solo_cocinas: true }),
    faltan: () => ana.lograr('POST', `${ruta}/reimprimir`, { solo_pendientes: true }),
    /** Somebody goes to the kitchens that wait, and reads them the bill. */
    async decir() {
      const esperan = new Set(papelesDebidos(local.db).flatMap((uno) => (uno.repetida ? [] : uno.cocina)));
      if (!darPorDichos(local.db, [id], MAS_TARDE).length) return;
      const pedido = await ana.pedido(id);
      for (const [i, impresora] of IMPRESORAS.entries()) {
        if (!esperan.has((i + 1) as IdCocina)) continue;
        tienen.set(impresora, laCuenta(pedido, i + 1));
        leyeron.set(impresora, pedido.alergias.map((una) => una.toUpperCase()).sort());
      }
    },
  };
  const jugar = async (que: string, nombre = que) => {
    const { comanda_sin_imprimir } = await ana.pedido(id);
    const antes = imprenta.salidas().length;
    const copias = que === 'copia' ? IMPRESORAS : await copiasDebidas();
    await jugadas[que]?.();
    await comprobar(nombre, copias);
    const sobra = CALLADAS.includes(que) || (PONEN_AL_DIA.includes(que) && !comanda_sin_imprimir);
    if (sobra) expect({ que, papeles: imprenta.salidas().length }).toEqual({ que, papeles: antes });
  };

  await comprobar('al entrar', []);
  const nombres = Object.keys(jugadas);
  const frecuentes = ['anadir', 'anadir', 'quitar', 'rescatar', 'anotar', 'listo', 'listo', 'encender'];
  for (let i = 0; i < JUGADAS; i++) await jugar(elegir([...nombres, ...frecuentes]));
  for (const que of ['preparar', 'apagar', 'listo', 'encender']) await jugar(que);
  // What was sent comes out by itself; only another copy, or what an earlier night left, may have been given up.
  await jugar(conNoche || (await copiasDebidas()).length ? 'faltan' : 'reintentar', 'al final');
});
