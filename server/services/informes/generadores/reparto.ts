// The reports of the drivers: the shifts that they settled, and what they carried.
import { ETIQUETAS_ORIGEN, type OrigenPedido } from '../../../../comun/tipos/pedido.ts';
import type { Base } from '../../../db/sqlite.ts';
import { agrupar, deMayorAMenor, suma, totalesDe } from '../cuentas.ts';
import { resumenVentas } from '../gruposDeVentas.ts';
import { col, type Generador, tabla, valor } from '../piezas.ts';
import { cargarVentas, type Venta } from '../ventas.ts';

const ORIGEN_LABEL: Readonly<Record<OrigenPedido, string>> = {
  ...ETIQUETAS_ORIGEN,
  tpv: 'En el local (TPV)',
  retell: 'Por teléfono (agente de voz)',
};

type Turno = Record<'repartidor' | 'desde' | 'hasta', string> & Record<'pedidos' | 'efectivo', number>;

export const informeCierreTurnos: Generador = (db, r) => {
  const turnos = db.sql.all<Turno>`SELECT p.nombre AS repartidor, t.desde, t.hasta,
      t.pedidos_contados AS pedidos, t.efectivo_total AS efectivo
    FROM cierres_turno_repartidor t JOIN repartidores p ON p.id = t.repartidor_id
    WHERE t.hasta >= ${r.inicio} AND t.hasta < ${r.fin} ORDER BY t.hasta, t.id`;
  const repartidores = agrupar(
    turnos,
    ({ repartidor }) => repartidor,
    (suyos, repartidor) => ({
      repartidor,
      turnos: suyos.length,
      ...totalesDe(suyos, ['pedidos', 'efectivo']),
    }),
  );
  const liquidado = [col('pedidos', 'Repartos', 'num'), col('efectivo', 'Efectivo liquidado', 'euro')];
  return {
    resumen: [
      valor('Turnos cerrados', turnos.length, 'num'),
      valor('Repartos liquidados', suma(turnos, 'pedidos'), 'num'),
      valor('Efectivo liquidado por los repartidores', suma(turnos, 'efectivo')),
    ],
    tablas: [
      tabla(
        'Turnos de reparto cerrados',
        [
          col('repartidor', 'Repartidor'),
          col('desde', 'Desde', 'fechahora'),
          col('hasta', 'Hasta (cierre)', 'fechahora'),
          ...liquidado,
        ],
        turnos,
        ['pedidos', 'efectivo'],
      ),
      tabla(
        'Resumen por repartidor',
        [col('repartidor', 'Repartidor'), col('turnos', 'Turnos', 'num'), ...liquidado],
        deMayorAMenor(repartidores, 'efectivo'),
        ['turnos', 'pedidos', 'efectivo'],
      ),
    ],
  };
};

export const informeVentasPersonal: Generador = (db, r, filtros) => {
  const ventas = cargarVentas(db, r, filtros);
  const repartidores = porRepartidor(db, ventas);
  const canales = agrupar(
    ventas,
    ({ origen }) => origen,
    (suyas, origen) => ({ canal: ORIGEN_LABEL[origen], ...resumenVentas(suyas) }),
  );
  const porTelefono = ventas.filter(({ origen }) => origen === 'retell');
  return {
    resumen: [
      valor('Repartos cobrados', suma(repartidores, 'repartos'), 'num'),
      valor('Importe repartido', suma(repartidores, 'total')),
      valor('Ventas por teléfono (agente de voz)', suma(porTelefono, 'total')),
    ],
    tablas: [
      tabla(
        'Ventas por repartidor',
        [
          col('repartidor', 'Repartidor'),
          col('repartos', 'Repartos', 'num'),
          col('total', 'Importe', 'euro'),
          col('efectivo', 'Efectivo', 'euro'),
          col('tarjeta', 'Tarjeta', 'euro'),
          col('medio', 'Tiempo medio fuera', 'min'),
        ],
        deMayorAMenor(repartidores, 'total'),
        ['repartos', 'total', 'efectivo', 'tarjeta'],
      ),
      tabla(
        'Ventas por canal de entrada del pedido',
        [
          col('canal', 'Canal'),
          col('pedidos', 'Pedidos', 'num'),
          col('total', 'Ventas', 'euro'),
          col('ticket', 'Ticket medio', 'euro'),
        ],
        deMayorAMenor(canales, 'total'),
        ['pedidos', 'total'],
      ),
    ],
  };
};

function porRepartidor(db: Base, ventas: Venta[]) {
  const todos = db.sql.all<{ id: number; nombre: string }>`SELECT id, nombre FROM repartidores`;
  const nombres = new Map(todos.map(({ id, nombre }) => [id, nombre]));
  return agrupar(
    ventas.filter(({ tipo }) => tipo === 'delivery'),
    ({ repartidor_id }) => repartidor_id,
    (repartos, id) => {
      const medidos = repartos.filter(({ minutosFuera }) => minutosFuera !== null);
      return {
        repartidor: id === null ? 'Sin repartidor asignado' : (nombres.get(id) ?? 'Repartidor eliminado'),
        repartos: repartos.length,
        ...totalesDe(repartos, ['total', 'efectivo', 'tarjeta']),
        medio: medidos.length ? suma(medidos, 'minutosFuera') / medidos.length : null,
      };
    },
  );
}
