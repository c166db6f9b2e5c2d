// A call has one order, and a repeat of its request gets the same answer. What the repeat asks for otherwise is
// written down on that order, for a person to settle with the customer.
import { nombresAlergenos, normalizarAlergias } from '../../../comun/alergenos.ts';
import { eurosTexto } from '../../../comun/dinero.ts';
import { textoExtra } from '../../../comun/extras.ts';
import { partesDeNota } from '../../../comun/notas.ts';
import { DESTINOS_DE_PEDIDO, type PedidoCompleto } from '../../../comun/tipos/pedido.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { leerJson, type Registro, registroDe } from '../../utils/json.ts';
import { resolverExtras } from '../catalogo/extrasService.ts';
import { textosSin } from '../catalogo/ingredientesService.ts';
import { leerProducto } from '../catalogo/productoCompleto.ts';
import { dividirEnPlatos, extraerTexto, type Plato, textoDeDireccion } from '../pedidos/alta/textoDeVoz.ts';
import { registrarUnaVez } from '../pedidos/lectura/historialPedido.ts';
import { getPedidoCompleto } from '../pedidos/lectura/pedidoCompleto.ts';
import { CANAL_DE_LA_VOZ_PROPIA, productosParaEstimar, sinAcentos } from './catalogoDeVoz.ts';
import { centimosDeVoz } from './importeDeVoz.ts';
import { convertirPedidoEnItems } from './lineasDeVoz.ts';
import {
  argumentosDe,
  buscadorPorNombre,
  cambiosDichos,
  listaDeTextos,
  notasDichas,
  telefonoDe,
  tipoDicho,
  traeItems,
} from './pedidoDeVoz.ts';

/** Kept, and swept, with the answers of the request keys; no request has this path. */
const RUTA = 'encargo de /api/voz/pedido';

/** What the caller asks for, in words: the same whatever the form of the request. */
interface Encargo {
  datos: Record<string, string>;
  platos: Pick<Plato, 'texto' | 'cantidad'>[];
}

/** Call it with the order's creation. */
export function recordarEncargo(db: Base, llamadaId: string, cuerpo: Registro): void {
  db.sql.run`INSERT OR REPLACE INTO idempotencia (clave, ruta, estado, cuerpo, created_at)
    VALUES (${llamadaId}, ${RUTA}, 200, ${JSON.stringify(leerEncargo(db, cuerpo))}, ${Date.now()})`;
}

/** The order when the repeat has something new to say, and null otherwise. `respuesta` is what the route answers. */
export function anotarRepeticion(
  db: Base,
  pedidoId: number,
  { llamadaId, cuerpo, respuesta }: { llamadaId: string; cuerpo: Registro; respuesta: object },
): PedidoCompleto | null {
  const guardado = db.sql.get<{ cuerpo: string }>`SELECT cuerpo FROM idempotencia
    WHERE clave = ${llamadaId} AND ruta = ${RUTA}`;
  const primero = leerJson<Encargo>(guardado?.cuerpo);
  const cambios = primero ? diferencias(primero, leerEncargo(db, cuerpo)) : [];
  if (!cambios.length) return null;
  const detalle = `La llamada repitió el pedido con cambios, que aquí no están puestos. ${cambios.join('. ')}.`;
  let pedido: PedidoCompleto | null = null;
  transaccion(db, () => {
    if (registrarUnaVez(db, pedidoId, 'menu_repetido', detalle)) {
      db.sql
        .run`UPDATE pedidos SET aviso_menu = 'revisar', updated_at = datetime('now') WHERE id = ${pedidoId}`;
      pedido = getPedidoCompleto(db, pedidoId) ?? null;
    }
    return respuesta;
  });
  return pedido;
}

function leerEncargo(db: Base, cuerpo: Registro): Encargo {
  const args = argumentosDe(cuerpo);
  const tipo = tipoDicho(args.tipo || args.modalidad);
  const items = traeItems(args)
    ? (args.items as unknown[])
    : convertirPedidoEnItems(db, args.pedido, productosParaEstimar(db, CANAL_DE_LA_VOZ_PROPIA));
  // The menu prices the lines; only what it cannot read costs what the agent says.
  const importe = items ? null : centimosDeVoz(args.precio_total, {});
  return {
    datos: {
      Alergias: nombresAlergenos(normalizarAlergias(listaDeTextos(args.alergias)))
        .sort()
        .join(', '),
      Tipo: tipo ? DESTINOS_DE_PEDIDO[tipo] : '',
      Mesa: extraerTexto(args.mesa_numero),
      Dirección: textoDeDireccion(args.direccion),
      Nombre: extraerTexto(args.nombre_cliente),
      Teléfono: telefonoDe(cuerpo)?.replace(/\D/g, '').slice(-9) ?? '',
      Notas: notasDichas(args),
      Importe: importe === null ? '' : eurosTexto(importe),
    },
    platos: items ? platosDeItems(db, items) : dividirEnPlatos(args.pedido),
  };
}

function platosDeItems(db: Base, items: unknown[]): Encargo['platos'] {
  const productoLlamado = buscadorPorNombre(db, CANAL_DE_LA_VOZ_PROPIA);
  const productoDe = ({ producto_id, producto_nombre }: Registro): { id: number; nombre: string } => {
    const nombre = extraerTexto(producto_nombre);
    return leerProducto(db, Number(producto_id) || 0) ?? productoLlamado(nombre) ?? { id: 0, nombre };
  };
  const opcionDe = (dicha: unknown): string =>
    db.sql.get<{ texto: string }>`SELECT texto FROM producto_grupo_opciones WHERE id = ${Number(dicha) || 0}`
      ?.texto ?? extraerTexto(dicha);
  return items.map(registroDe).map((linea) => {
    const { id, nombre } = productoDe(linea);
    const { notas, sin } = cambiosDichos(linea);
    const detalles = [
      ...(Array.isArray(linea.selecciones) ? linea.selecciones.map(opcionDe) : []),
      ...textosSin(db, id, sin),
      ...resolverExtras(db, id, linea.extras).partes.map(textoExtra),
      ...partesDeNota(extraerTexto(notas)),
    ];
    const texto = [nombre, ...detalles.sort().map((detalle) => `(${detalle})`)].join(' ');
    return { texto, cantidad: Number(linea.cantidad) || 1 };
  });
}

function diferencias(antes: Encargo, ahora: Encargo): string[] {
  const datos = Object.entries(ahora.datos).flatMap(([nombre, texto]) => {
    const anterior = antes.datos[nombre] ?? '';
    if (sinAcentos(texto) === sinAcentos(anterior)) return [];
    return [`${nombre}: ${texto || 'nada'} (antes: ${anterior || 'nada'})`];
  });
  const [primeros, ultimos] = [contar(antes.platos), contar(ahora.platos)];
  const platos = [...new Set([...ultimos.keys(), ...primeros.keys()])].flatMap((clave) => {
    const [eran, son] = [primeros.get(clave), ultimos.get(clave)];
    if (eran?.cantidad === son?.cantidad) return [];
    return [`${(son ?? eran)?.texto}: ${son?.cantidad ?? 0} (antes: ${eran?.cantidad ?? 0})`];
  });
  return [...datos, ...platos];
}

/** The same dish on two lines is that dish twice. */
function contar(platos: Encargo['platos']): Map<string, Encargo['platos'][number]> {
  const cuentas = new Map<string, Encargo['platos'][number]>();
  for (const { texto, cantidad } of platos) {
    const clave = sinAcentos(texto);
    cuentas.set(clave, { texto, cantidad: cantidad + (cuentas.get(clave)?.cantidad ?? 0) });
  }
  return cuentas;
}
