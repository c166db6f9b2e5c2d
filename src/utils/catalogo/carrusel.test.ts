/*
 * Plays a product's composition through from touches to the finished line and back. Most cases
 * share one menu whose step Punto depends on what is chosen in Plato. Choices are built by passing
 * the result of each touch into the next, then handed to calcularCarrusel, whose output feeds
 * resultado. The last cases cover the product ordered without changes.
 */
import { expect, test } from 'vitest';
import type { GrupoDeProducto, ProductoCompleto } from '../../../comun/tipos/producto.ts';
import { grupo, producto } from '../../../test/elenco/productoSuelto.ts';
import {
  anadirLibres,
  eleccionesDe,
  eleccionSinCambios,
  pedirExtraDeIngrediente,
  quitarIngrediente,
  resultado,
  resultadoSinCambios,
  SIN_ELECCIONES,
  sumarOpcion,
  tocarOpcion,
} from './carrusel.ts';
import { calcularCarrusel, type Elecciones, faltaEnPaso } from './pasosCarrusel.ts';

/**
 * Only Hamburguesa has an ingredient of its own, which is what makes the mark «sin queso
 * (Hamburguesa)» possible later on.
 */
const plato = grupo('Plato', [{ texto: 'Hamburguesa', ingredientes: ['Queso'] }, 'Ensalada']);
const punto = grupo('Punto', ['Poco hecha', 'Muy hecha'], {
  solo_si: { grupo: 'plato', opcion: 'hamburguesa' },
});
/**
 * Optional and with room for three units, so it is never reported as missing and can hold the same
 * sauce several times.
 */
const salsas = grupo('Salsas', [{ texto: 'Alioli', suplemento: 50 }, 'Mojo', 'Mostaza'], {
  obligatorio: false,
  max_selecciones: 3,
});
/**
 * Bacón is both an ingredient and a paid extra, so leaving it out and asking for more of it touch
 * the same entry. Huevo is an extra alone.
 */
const menu = producto({
  nombre: 'Menú',
  precio: 1000,
  grupos: [plato, punto, salsas],
  ingredientes: ['Pan', 'Bacón'],
  extras_disponibles: [
    { texto: 'Bacón', suplemento: 120, ingrediente: true },
    { texto: 'Huevo', suplemento: 100 },
  ],
  opciones: ['Para compartir'],
  titulos_pasos: { opciones: 'Detalles', orden: ['ingredientes', '#'] },
});

const opcion = (paso: GrupoDeProducto, texto: string) => {
  const hallada = paso.opciones.find((una) => una.texto === texto);
  // A mistyped text stops the test here with its name, instead of failing later on an undefined
  // option.
  if (!hallada) throw new Error(texto);
  return hallada;
};

/** Touches options one after another: «Plato: Hamburguesa». */
function tocar(de: ProductoCompleto, ...toques: string[]): Elecciones {
  // Each touch starts from what the previous one left, so the order of the arguments matters.
  let { elegidas } = SIN_ELECCIONES;
  for (const toque of toques) {
    const [paso = '', texto = ''] = toque.split(': ');
    const suyo = de.grupos.find(({ nombre }) => nombre === paso);
    if (!suyo) throw new Error(toque);
    elegidas = tocarOpcion(de, suyo, opcion(suyo, texto), elegidas);
  }
  return { ...SIN_ELECCIONES, elegidas };
}

const titulos = (de: ProductoCompleto, elecciones: Elecciones) =>
  calcularCarrusel(de, elecciones).pasos.map(({ titulo }) => titulo);

const soloExtras = grupo('Ingredientes extra', ['Huevo'], { obligatorio: false });

// Columns: name of the case, product, touches made first, titles expected in order. Punto is
// absent from the first row because nobody has chosen Hamburguesa.
test.each<[string, ProductoCompleto, string[], string[]]>([
  [
    'in the saved order, the summary last',
    menu,
    [],
    ['Ingredientes', 'Plato', 'Salsas', 'Añadir extra', 'Detalles', 'Resumen'],
  ],
  ['one alone needs no summary', producto({ grupos: [plato] }), [], ['Plato']],
  ['none at all: the summary', producto({ grupos: [punto] }), [], ['Resumen']],
  [
    'an optional conditional step stands on its own while it applies',
    producto({ grupos: [plato, { ...punto, obligatorio: false }] }),
    ['Plato: Hamburguesa'],
    ['Plato', 'Punto', 'Resumen'],
  ],
  [
    'the options of «Ingredientes extra» are the paid extras',
    producto({ grupos: [soloExtras], extras_disponibles: [{ texto: 'Huevo', suplemento: 100 }] }),
    [],
    ['Añadir extra'],
  ],
])('steps: %s', (_, de, toques, esperados) => {
  expect(titulos(de, tocar(de, ...toques))).toEqual(esperados);
});

test('a mandatory conditional step is asked inside the one that opens it', () => {
  const elecciones = tocar(menu, 'Plato: Hamburguesa');
  const carrusel = calcularCarrusel(menu, elecciones);
  const paso = carrusel.pasos.find(({ titulo }) => titulo === 'Plato');
  // Plato itself is answered, but Punto is asked within it and keeps it unfinished.
  expect(faltaEnPaso(carrusel, paso)).toBe('Falta: Punto');
  expect(faltaEnPaso(calcularCarrusel(menu, SIN_ELECCIONES), paso)).toBe('Elige una opción para seguir');
  // Another dish closes the step, and what was chosen in it is forgotten.
  const vuelta = tocar(
    menu,
    'Plato: Hamburguesa',
    'Punto: Poco hecha',
    'Plato: Ensalada',
    'Plato: Hamburguesa',
  );
  expect(calcularCarrusel(menu, vuelta).faltan).toEqual([punto]);
});

test('a step of several takes units up to its maximum', () => {
  const alioli = opcion(salsas, 'Alioli');
  let { elegidas } = tocar(menu, 'Salsas: Alioli');
  // The touch gave one unit; two of the four additions bring it to three and the other two change
  // nothing.
  for (let i = 0; i < 4; i++) elegidas = sumarOpcion(menu, salsas, alioli, 1, elegidas);
  expect(elegidas.get(alioli.id)).toBe(3);
  // With three units of Alioli the step is full, so Mojo does not get in.
  expect(tocarOpcion(menu, salsas, opcion(salsas, 'Mojo'), elegidas)).toEqual(elegidas);
  // 3 - 3 leaves zero, and the entry is deleted rather than kept with a 0.
  expect(sumarOpcion(menu, salsas, alioli, -3, elegidas).size).toBe(0);
});

test('a composition goes into the line and comes back', () => {
  const [bacon] = menu.extras_disponibles;
  if (!bacon) throw new Error();
  let elecciones = tocar(menu, 'Plato: Hamburguesa', 'Punto: Muy hecha', 'Salsas: Alioli');
  elecciones = quitarIngrediente(elecciones, 'Bacón', bacon);
  // The first request removes «sin bacón», marked just above; of the twelve, ten are counted.
  for (let i = 0; i < 12; i++) elecciones = pedirExtraDeIngrediente(elecciones, 'Bacón', bacon);
  elecciones = quitarIngrediente(elecciones, 'Pan');
  elecciones = {
    ...elecciones,
    marcadas: new Set([...elecciones.marcadas, 'Para compartir', 'sin queso (Hamburguesa)']),
    nota: 'bien caliente, Sin sal',
  };
  // The two typed parts become free options, and a new note stays in the field to show that the
  // line takes both.
  elecciones = { ...anadirLibres(elecciones), nota: 'con prisa' };
  const linea = resultado(calcularCarrusel(menu, elecciones), elecciones);
  // 1000 for the menu, 50 for Alioli and ten times 120 for Bacón make 2250. The notes follow the
  // order of the product, not that in which they were marked.
  expect(linea).toMatchObject({
    textos: ['Hamburguesa', 'Muy hecha', 'Alioli'],
    precio: 1000 + 50 + 10 * 120,
    notas: ['Para compartir', 'sin pan', 'sin queso (Hamburguesa)', 'bien caliente', 'Sin sal', 'con prisa'],
    extras: [{ texto: 'Bacón', veces: 10, suplemento: 120 }],
  });

  // The note goes back in as a single text, so its parts have to be told apart again.
  const leidas = eleccionesDe(menu, { ...linea, nota: linea.notas.join(', ') });
  expect(leidas.libres).toEqual(['bien caliente', 'Sin sal', 'con prisa']);
  // «con prisa» has moved from the note to the free options, yet the line comes out the same.
  expect(resultado(calcularCarrusel(menu, leidas), leidas, 'invitacion')).toEqual({
    ...linea,
    invitacion: 'invitacion',
  });
});

test('«without changes» chooses a size only when one comes free', () => {
  const con = (...tamanos: { texto: string; suplemento?: number; agotada?: boolean }[]) =>
    producto({ precio: 900, grupos: [grupo('Elige el tamaño', tamanos), salsas] });
  const una = con({ texto: 'Normal' }, { texto: 'Grande', suplemento: 200 });
  const eleccion = eleccionSinCambios(una, new Map());
  expect(eleccion).toMatchObject({ tamano: 'Normal', falta: undefined });
  expect(resultadoSinCambios(una, eleccion)).toMatchObject({ textos: ['Normal'], precio: 900, notas: [] });
  const dos = con({ texto: 'Normal' }, { texto: 'Pequeña' });
  // Two free sizes leave nothing to decide by, so the step is handed back to the user.
  expect(eleccionSinCambios(dos, new Map()).falta).toBe(dos.grupos[0]);
  expect(eleccionSinCambios(menu, new Map()).falta).toBe(plato);
});
