// The file of all menus: each of its parts is an import into its own menu.
import { CARTAS, type CartaDeCanal, esCarta, FORMATO_CARTAS } from '../../../comun/cartas.ts';
import { esCategoriaDeSistema } from '../../../comun/filasDeSistema.ts';
import { clave } from '../../../comun/nombres.ts';
import type {
  CartasImportadas,
  MensajeDeArchivo,
  ResumenDeImportacion,
  VistaDeCartas,
  VistaDeImportacion,
} from '../../../comun/tipos/cartaArchivo.ts';
import { sinClave } from '../../db/claveDePeticion.ts';
import { type Base, motivoDeFallo } from '../../db/sqlite.ts';
import { type Fallo, fallo } from '../../utils/fallo.ts';
import { conClavesEnOrden, esRegistro, type Registro } from '../../utils/json.ts';
import { normalizarCartaCanal } from '../catalogo/menusDeCanal.ts';
import { aplicarCarta, avisarDeImportacion, type OpcionesDeImportacion } from './aplicarCarta.ts';
import { archivoNoValido, VERSION } from './cartaFormato.ts';
import { leerEstado } from './estadoCarta.ts';
import { type AjustesDePlan, planDeImportacion } from './planDeImportacion.ts';
import { publico } from './vistaDelPlan.ts';

type Parte = [carta: CartaDeCanal, contenido: unknown];

/**
 * A bad part stops the file before anything is applied. Each part is then judged at its own turn, so the last
 * one that carries a product decides; those applied stay so when a later one fails.
 */
export async function aplicarCartas(
  db: Base,
  entrada: Registro,
  opciones: Omit<OpcionesDeImportacion, 'copiar'> = {},
): Promise<CartasImportadas> {
  const { hayCambios } = planDeImportacionCartas(db, entrada, opciones.modo, opciones);
  const ordenDe = ordenDelArchivo(entrada);
  const cartas: CartasImportadas['cartas'] = {};
  const aplicadas: CartaDeCanal[] = [];
  let copia: string | null = null;
  try {
    for (const [canal, parte] of cartasDelArchivo(entrada, opciones.canal)) {
      const deLaParte: OpcionesDeImportacion = {
        ...opciones,
        canal,
        ordenDe,
        copiar: !copia,
        alAplicar: null,
      };
      // No part's commit marks the request as done: a retry has to reach the parts that are left.
      const resultado = await sinClave(() => aplicarCarta(db, parte, deLaParte)).catch((error: Fallo) => {
        throw falloDeParte(error, canal, aplicadas);
      });
      cartas[canal] = resultado;
      copia ??= resultado.copia;
      if (resultado.aplicada) aplicadas.push(canal);
    }
  } finally {
    if (aplicadas.length) avisarDeImportacion(opciones, sumarResumenes(Object.values(cartas)));
  }
  const resumen = sumarResumenes(Object.values(cartas));
  return { formato: FORMATO_CARTAS, aplicada: aplicadas.length > 0, hayCambios, resumen, cartas, copia };
}

function falloDeParte(error: Fallo, carta: CartaDeCanal, aplicadas: CartaDeCanal[]): Fallo {
  const deLaBase = motivoDeFallo(error);
  const motivo = deLaBase ? `la base de datos ${deLaBase}` : error.message;
  const hecho = aplicadas.length
    ? `ya se habían importado: ${aplicadas.join(', ')}`
    : 'no se ha cambiado nada';
  const mensaje = `No se pudo importar la carta «${carta}»: ${motivo} (${hecho})`;
  return Object.assign(fallo(mensaje, error.status || 500), { cause: error });
}

/** Every part against the base as it is now; the errors of all parts come together. */
export function planDeImportacionCartas(
  db: Base,
  entrada: Registro,
  modo: unknown,
  ajustes: AjustesDePlan = {},
): VistaDeCartas {
  const partes = cartasDelArchivo(entrada, ajustes.canal);
  const estado = leerEstado(db);
  const ordenDe = ordenDelArchivo(entrada);
  const errores: MensajeDeArchivo[] = [];
  const vistas = partes.flatMap(([canal, parte]): [CartaDeCanal, VistaDeImportacion][] => {
    try {
      return [[canal, publico(planDeImportacion(db, parte, modo, { ...ajustes, canal, ordenDe }, estado))]];
    } catch (error) {
      const suyos = (error as Fallo).errores;
      if (!suyos) throw error;
      for (const suyo of suyos) errores.push(bajo(`cartas.${canal}`, '.', suyo));
      return [];
    }
  });
  if (errores.length) throw archivoNoValido(errores);
  return {
    formato: FORMATO_CARTAS,
    hayCambios: vistas.some(([, vista]) => vista.hayCambios),
    resumen: sumarResumenes(vistas.map(([, vista]) => vista)),
    cartas: Object.fromEntries(vistas),
    advertencias: [
      ...avisosCruzados(partes),
      ...vistas.flatMap(([carta, { advertencias }]) => advertencias.map((aviso) => bajo(carta, ': ', aviso))),
    ],
  };
}

const bajo = (prefijo: string, union: string, { ruta, mensaje }: MensajeDeArchivo): MensajeDeArchivo => ({
  ruta: ruta ? prefijo + union + ruta : prefijo,
  mensaje,
});

const esTodas = (canal: unknown): boolean => /^(todas|todos|all)?$/i.test(String(canal ?? '').trim());

/** In the order of the menus, whatever the file's; `canal` may choose a single one. */
function cartasDelArchivo({ version, cartas }: Registro, canal: unknown): Parte[] {
  const elegida = esTodas(canal) ? null : normalizarCartaCanal(canal);
  const errores: MensajeDeArchivo[] = [];
  const anotar = (ruta: string, mensaje: string) => errores.push({ ruta, mensaje });
  const nombres = CARTAS.join(', ');
  if (version !== VERSION) anotar('version', `La versión debe ser ${VERSION}`);
  if (!esRegistro(cartas)) {
    anotar('cartas', `Falta «cartas»: un objeto con las cartas (${nombres})`);
    throw archivoNoValido(errores);
  }
  for (const clave of Object.keys(cartas)) {
    if (!esCarta(clave)) anotar(`cartas.${clave}`, `Carta desconocida «${clave}»: solo ${nombres}`);
  }
  if (!Object.keys(cartas).length) anotar('cartas', 'El archivo no trae ninguna carta');
  if (!errores.length && elegida && !cartas[elegida]) {
    anotar(`cartas.${elegida}`, `El archivo no trae la carta «${elegida}»`);
  }
  if (errores.length) throw archivoNoValido(errores);
  return (elegida ? [elegida] : CARTAS).flatMap((carta): Parte[] =>
    cartas[carta] ? [[carta, cartas[carta]]] : [],
  );
}

/**
 * All menus share one order. Where a part does not say it, a menu that holds part of another's would store its own
 * positions over it, at every import anew: instead each row keeps the place that another part gives it, or else
 * goes behind the one that it first follows.
 */
function ordenDelArchivo({ cartas }: Registro): AjustesDePlan['ordenDe'] {
  const filasDe = (valor: unknown, campo: string): Registro[] =>
    esRegistro(valor) && Array.isArray(valor[campo]) ? valor[campo].filter(esRegistro) : [];
  const partes = CARTAS.map((carta) => filasDe(esRegistro(cartas) && cartas[carta], 'categorias'));
  const familias = fundir(partes.map((parte) => parte.filter(({ nombre }) => !esCategoriaDeSistema(nombre))));
  const productos = new Map(
    [...Map.groupBy(partes.flat(), ({ nombre }) => clave(nombre))].map(([familia, suyas]) => [
      familia,
      fundir(suyas.map((una) => filasDe(una, 'productos'))),
    ]),
  );
  return (familia, producto) =>
    producto === undefined ? familias.get(familia) : productos.get(familia)?.get(producto);
}

/** The place of each name in a list that keeps the order of the first ones, with the others' own in between. */
function fundir(listas: Registro[][]): Map<string, number> {
  const dados = new Map<string, number>();
  let orden: string[] = [];
  for (const filas of listas) {
    const conocidos = new Set(orden);
    let anterior = '';
    const tras = Map.groupBy(new Set(filas.map(({ nombre }) => clave(nombre))), (nombre) => {
      if (conocidos.has(nombre)) anterior = nombre;
      return anterior;
    });
    orden = [...(tras.get('') ?? []), ...orden.flatMap((nombre) => tras.get(nombre) ?? nombre)];
    for (const { nombre, orden: dado } of filas) {
      if (typeof dado === 'number' && !dados.has(clave(nombre))) dados.set(clave(nombre), dado);
    }
  }
  let ultimo = 0;
  return new Map(
    orden.map((nombre, i) => {
      ultimo = dados.get(nombre) ?? (dados.size ? ultimo : i);
      return [nombre, ultimo];
    }),
  );
}

/** As the parts are written, once they are known to be valid. */
interface ParteValida {
  categorias: { nombre: string; productos?: { id?: unknown; nombre: string }[] }[];
}

/** One warning for each product, known by its id, whose data differ from one part to the next. */
function avisosCruzados(partes: Parte[]): MensajeDeArchivo[] {
  const ultimos = new Map<string, { carta: CartaDeCanal; huella: string }>();
  const avisos = new Map<string, MensajeDeArchivo>();
  for (const [carta, parte] of partes) {
    for (const familia of (parte as ParteValida).categorias) {
      for (const producto of familia.productos ?? []) {
        const { id, nombre } = producto;
        if (typeof id !== 'string') continue;
        const [anterior, huella] = [ultimos.get(id), huellaDe(producto)];
        if (anterior && anterior.huella !== huella && !avisos.has(id)) {
          avisos.set(id, {
            ruta: `${familia.nombre} › ${nombre}`,
            mensaje: `«${nombre}» sale en varias cartas (${anterior.carta} y ${carta}) con datos distintos: se aplica el de la última (${carta}).`,
          });
        }
        ultimos.set(id, { carta, huella });
      }
    }
  }
  return [...avisos.values()];
}

const DE_CADA_CARTA = ['canales', 'carta_web', 'orden'];

const huellaDe = (producto: object): string =>
  JSON.stringify(producto, (nombre, valor: unknown) =>
    DE_CADA_CARTA.includes(nombre) ? undefined : conClavesEnOrden(nombre, valor),
  );

function sumarResumenes(vistas: VistaDeImportacion[]): ResumenDeImportacion {
  const suma = (cifra: (resumen: ResumenDeImportacion) => number | undefined): number =>
    vistas.reduce((total, { resumen }) => total + (cifra(resumen) ?? 0), 0);
  const comunes = (de: 'categorias' | 'productos') => ({
    cambian: suma((resumen) => resumen[de].cambian),
    ocultar: suma((resumen) => resumen[de].ocultar),
    sin_cambios: suma((resumen) => resumen[de].sin_cambios),
    quitar: suma((resumen) => resumen[de].quitar),
  });
  return {
    categorias: { nuevas: suma(({ categorias }) => categorias.nuevas), ...comunes('categorias') },
    productos: { nuevos: suma(({ productos }) => productos.nuevos), ...comunes('productos') },
  };
}
