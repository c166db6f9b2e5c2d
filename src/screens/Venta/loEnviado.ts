// What a request took along of the order in progress, and what is left of that order once the request has got through.
import { nombresAlergenos } from '../../../comun/alergenos.ts';
import { partesDeNota } from '../../../comun/notas.ts';
import {
  type Enviado,
  type LineaEnCurso,
  type LineaEnviada,
  type PedidoEnCurso,
  pedidoNuevo,
  pedidoTieneLineas,
} from '../../utils/pedido/pedidoEnCurso.ts';
import { huellaTexto } from '../../utils/servidor/idempotencia.ts';
import { alergiasDePedido } from './alergiasDePedido.ts';

/** The same for as long as the line says the same: the menu may give its options other ids meanwhile. */
const eleccionDe = ({ producto, menu, precioLibre, invitacion }: LineaEnCurso): string =>
  JSON.stringify([
    producto.id,
    precioLibre,
    invitacion,
    menu?.textos,
    menu?.extras.map(({ texto, veces }) => [texto, veces]),
  ]);

export function loEnviado(pedido: PedidoEnCurso): Enviado {
  const { items, extras, deMesa: _, envio: __, intento: ___, ...resto } = pedido;
  return {
    ...resto,
    alergias: alergiasDePedido(pedido),
    items: items.map((linea) => ({
      lineaId: linea.lineaId,
      cantidad: linea.cantidad,
      nota: linea.nota,
      nombre: linea.producto.nombre,
      eleccion: eleccionDe(linea),
    })),
    extras: extras.map(({ id }) => ({ id })),
  };
}

/** Neither another name in the menu nor another pager makes it another order. */
export function huellaDePedido(pedido: PedidoEnCurso): string {
  const { avisador: _, items, ...resto } = loEnviado(pedido);
  return huellaTexto(JSON.stringify([resto, items.map(({ nombre: __, ...linea }) => linea)]));
}

/** What was added to the order since `enviado` left. */
function sobrante(ahora: PedidoEnCurso, enviado: Enviado): Pick<PedidoEnCurso, 'items' | 'extras'> {
  const cantidades = new Map(enviado.items.map(({ lineaId, cantidad }) => [lineaId, cantidad]));
  const extras = new Set(enviado.extras.map(({ id }) => id));
  return {
    items: ahora.items.flatMap((linea) => {
      const cantidad = linea.cantidad - (cantidades.get(linea.lineaId) ?? 0);
      return cantidad > 0 ? [{ ...linea, cantidad }] : [];
    }),
    extras: ahora.extras.filter(({ id }) => !extras.has(id)),
  };
}

/** The next order: it has what was chosen since `enviado` left, and nothing of what that took along. */
export function loQueSigue(ahora: PedidoEnCurso, enviado: Enviado): PedidoEnCurso {
  const nuevo = pedidoNuevo();
  const destino = ahora.destino === enviado.destino ? nuevo.destino : ahora.destino;
  const mesaNumero = ahora.mesaNumero === enviado.mesaNumero ? '' : ahora.mesaNumero;
  return {
    ...nuevo,
    ...sobrante(ahora, enviado),
    mesaNumero,
    ...(ahora.deMesa?.mesa === mesaNumero && { deMesa: ahora.deMesa }),
    avisador: ahora.avisador === enviado.avisador ? null : ahora.avisador,
    destino,
    cumpleanosNombre: destino === 'cumpleanos' ? ahora.cumpleanosNombre : '',
    alergias: ahora.alergias.filter((alergia) => !enviado.alergias.includes(alergia)),
    descuentoPersonal: ahora.descuentoPersonal && !enviado.descuentoPersonal,
  };
}

/** The same for an order that had got through unknown: what was added to it since stays at its table. */
export function loQueQueda(ahora: PedidoEnCurso, enviado: Enviado): PedidoEnCurso {
  const sigue = loQueSigue(ahora, enviado);
  return pedidoTieneLineas(sigue) ? { ...ahora, ...sobrante(ahora, enviado) } : sigue;
}

/** Only the note of a sent line has changed. */
export interface NotaTardia {
  lugar: number;
  linea: LineaEnviada;
  nota: string;
}

interface Tardio {
  notas: NotaTardia[];
  /** What else was changed, in words. */
  otros: string[];
}

/** What was changed in `enviado` itself since it left. With more units the change is theirs, and stays with them. */
export function cambiosTardios(ahora: PedidoEnCurso, enviado: Enviado): Tardio {
  const notas: NotaTardia[] = [];
  const otros = new Set<string>();
  const lineas = new Map(ahora.items.map((linea) => [linea.lineaId, linea]));
  enviado.items.forEach((linea, lugar) => {
    const actual = lineas.get(linea.lineaId);
    if (actual && actual.cantidad > linea.cantidad) return;
    if (actual?.cantidad !== linea.cantidad || eleccionDe(actual) !== linea.eleccion)
      otros.add(`«${linea.nombre}»`);
    else if (actual.nota !== linea.nota) notas.push({ lugar, linea, nota: actual.nota });
  });
  const sigue = loQueSigue(ahora, enviado);
  if (enviado.extras.some(({ id }) => !ahora.extras.some((extra) => extra.id === id)))
    otros.add('los extras');
  if (ahora.descuentoPersonal !== enviado.descuentoPersonal && !pedidoTieneLineas(sigue))
    otros.add('el consumo personal');
  if (ahora.cumpleanosNombre !== enviado.cumpleanosNombre && !sigue.cumpleanosNombre)
    otros.add('el nombre de la cuenta');
  // It may be the next customer's, but the kitchen of this one has not heard of it.
  if (sigue.alergias.length) otros.add(`alergias: ${nombresAlergenos(sigue.alergias).join(', ')}`);
  return { notas, otros: [...otros] };
}

/** The note that a sent line has, choices and extras included, with what was written for it put anew. */
export function notaAlDia(guardada: string | null, antes: string, ahora: string): string {
  const viejas = partesDeNota(antes);
  const resto = partesDeNota(guardada).filter((parte) => !viejas.includes(parte));
  return [...resto, ...partesDeNota(ahora)].join(', ');
}
