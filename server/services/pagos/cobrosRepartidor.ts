// What a driver collects at the door and confirms on the delivery web. The central server tells it by a notice
// and in every heartbeat until it is acknowledged; it settles its order once.
import type { FilaPedido } from '../../../comun/tipos/pedido.ts';
import type { Base } from '../../db/sqlite.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import type { Reloj } from '../../utils/reloj.ts';
import { estadoCuenta, tieneCobros } from '../caja/cuentaPedido.ts';
import { enPeriodoAbierto } from '../caja/periodosCaja.ts';
import { registrarCobro } from '../caja/registrarCobro.ts';
import { aplicarCobro, pagoRedsysConfirmado } from '../caja/reglaPago.ts';
import type { ServiciosDelEnlace, VeredictoDeCobro } from '../tunel/serviciosDelEnlace.ts';
import { anularEnlacesDePago } from './enlacesDePago.ts';
import { type Cobro, type FormaDeCobro, leerCobro } from './formasDeCobro.ts';
import { propinaDe } from './importesDelMaster.ts';
import { type DependenciasDePagos, saldarPedido } from './pedidoSaldado.ts';

/** Repeating the payment cannot mend these, so they are acknowledged like a success. */
const RECHAZOS = {
  PEDIDO_DESCONOCIDO: { status: 404, message: 'El pedido no existe en este equipo.' },
  PEDIDO_CANCELADO: { status: 409, message: 'El pedido está cancelado: no se registra el cobro.' },
  NO_ES_DOMICILIO: { status: 409, message: 'El pedido no es a domicilio: no se registra el cobro.' },
  IMPORTE_DISTINTO: { status: 409, message: 'El importe no coincide con lo pendiente de cobro del pedido.' },
  YA_PAGADO: {
    status: 409,
    message: 'El pedido ya está pagado con el QR de pago: no se registra otro cobro.',
  },
};

type Codigo = keyof typeof RECHAZOS;

/** How far the central server's clock may be ahead of this PC's. */
const ADELANTO_MAX_MS = 60_000;

export function crearCobrosRepartidor(
  forma: FormaDeCobro,
  dependencias: DependenciasDePagos & { reloj: Reloj },
): ServiciosDelEnlace['cobrosEfectivo'] {
  const { db, io, log, reloj, avisarDeDinero } = dependencias;
  const etiquetaDe = ({ id }: Cobro) => `cobro ${forma.como} ${id}`;

  /** The order of these checks decides the answer. It throws only when the base fails. */
  function registrarUno(cobro: Cobro): VeredictoDeCobro {
    if (forma.yaAnotado(db, cobro.id)) return { ok: true };
    const pedido = pedidoDeMaster(db, cobro.pedidoId);
    const rechazar = (code: Codigo, motivo: string): VeredictoDeCobro => {
      avisarDeFallo(cobro, pedido, code, motivo);
      return { ok: false, code, ...RECHAZOS[code] };
    };
    if (!pedido) return rechazar('PEDIDO_DESCONOCIDO', 'el pedido no existe');
    const propina = propinaDe(cobro.cuerpo, log, etiquetaDe(cobro));
    if (pedido.estado === 'cancelado') return rechazar('PEDIDO_CANCELADO', 'el pedido está cancelado');
    if (pedido.tipo !== 'delivery') return rechazar('NO_ES_DOMICILIO', 'el pedido no es a domicilio');

    if (pedido.estado_pago === 'pagado') {
      if (pagadoPorPasarela(db, pedido.id)) {
        return rechazar(
          'YA_PAGADO',
          'El cliente ya había pagado con el QR de pago: revisa si el repartidor cobró dos veces',
        );
      }
      forma.anotar(db, cobro, { pedidoId: pedido.id, propina, estado: 'ya_pagado' });
      if (pedido.cobro_repartidor_cobro_id !== cobro.id) {
        const motivo = `El pedido ya constaba como pagado (${pedido.metodo_pago ?? 'otra vía'})`;
        avisarDeFallo(cobro, pedido, 'YA_PAGADO', `${motivo}: revisa si el cliente pagó dos veces`);
      }
      return { ok: true };
    }
    const { pendiente } = estadoCuenta(db, pedido);
    if (cobro.importe !== pendiente) {
      const motivo = `el repartidor cobró ${cobro.importe / 100} € y lo pendiente es ${pendiente / 100} €`;
      return rechazar('IMPORTE_DISTINTO', motivo);
    }
    registrar(cobro, pedido, propina);
    return { ok: true };
  }

  function registrar(cobro: Cobro, pedido: FilaPedido, propina: number | null): void {
    const { id: pedido_id, numero_dia } = pedido;
    const { id: cobro_id, importe, vueltas } = cobro;
    const pagado_at = cuandoSeCobro(db, cobro.confirmadoEn, reloj.ahora());
    saldarPedido(dependencias, {
      ...{ pedido, propina, metodo_pago: forma.metodo, etiqueta: `cobro ${forma.como} del repartidor` },
      guardar() {
        cobrar(cobro, pedido_id, pagado_at);
        // He has been at the door with it, whatever the board says.
        db.sql.run`UPDATE pedidos SET pagado_at = ${pagado_at}, cobro_repartidor_cobro_id = ${cobro_id},
          hora_salida = coalesce(hora_salida, ${pagado_at}) WHERE id = ${pedido_id}`;
        if (vueltas) {
          db.sql
            .run`UPDATE pedidos SET efectivo_recibido = ${vueltas.recibido}, efectivo_cambio = ${vueltas.cambio}
            WHERE id = ${pedido_id}`;
        }
        anularEnlacesDePago(db, pedido_id, forma.como);
        forma.anotar(db, cobro, { pedidoId: pedido_id, propina, estado: 'registrado' });
      },
      anunciar() {
        const datos = {
          cobro_id,
          pedido_id,
          numero_dia,
          importe,
          ...vueltas,
          propina: propina ?? 0,
          pagado_at,
        };
        io.emit(forma.evento, { ...datos, repartidor: quienCobro(db, cobro, pedido) });
      },
    });
  }

  /** As at the till: cash for a whole order is no part of an account, anything else is. */
  function cobrar({ id, importe }: Cobro, pedidoId: number, pagadoAt: string): void {
    const { metodo, parte } = forma;
    if (metodo === 'efectivo' && !tieneCobros(db, pedidoId)) {
      aplicarCobro(db, pedidoId, { redsysConfirmado: false });
      return;
    }
    const { comensal, fuente, prefijo } = parte;
    const { cobro } = registrarCobro(db, pedidoId, {
      importe,
      metodo,
      comensal,
      fuente,
      masterPagoId: prefijo + id,
    });
    db.sql.run`UPDATE cobros_pedido SET created_at = ${pagadoAt} WHERE id = ${cobro?.id ?? null}`;
  }

  function avisarDeFallo(cobro: Cobro, pedido: FilaPedido | undefined, codigo: Codigo, motivo: string): void {
    const { numero } = cobro.cuerpo;
    log.warn(`${etiquetaDe(cobro)} del pedido ${cobro.pedidoId}: ${codigo} (${motivo})`);
    const datos = {
      cobro_id: cobro.id,
      pedido_id: pedido?.id ?? cobro.pedidoId,
      numero_dia: pedido ? pedido.numero_dia : typeof numero === 'string' ? numero : null,
      ...{ importe: cobro.importe, repartidor: cobro.repartidor.nombre, codigo, motivo },
    };
    avisarDeDinero((a) => a.emit(`${forma.evento}_error`, datos));
  }

  return {
    alNotificar(cuerpo) {
      const cobro = leerCobro(cuerpo, forma);
      if (typeof cobro === 'string') return { ok: false, status: 400, code: 'BAD_REQUEST', message: cobro };
      return registrarUno(cobro);
    },
    /** What is malformed or could not be saved goes unacknowledged, so that it comes again. */
    registrarLista(lista) {
      const acks: unknown[] = [];
      for (const cobro of lista.map((cuerpo) => leerCobro(cuerpo, forma))) {
        if (typeof cobro === 'string') continue;
        try {
          registrarUno(cobro);
          acks.push(cobro.cuerpo.cobro_id);
        } catch (error) {
          log.error(`${etiquetaDe(cobro)}: ${mensajeDe(error)}`);
        }
      }
      return { acks };
    },
  };
}

const pedidoDeMaster = (db: Base, pedidoId: string): FilaPedido | undefined =>
  /^\d{1,15}$/.test(pedidoId.trim())
    ? db.sql.get<FilaPedido>`SELECT * FROM pedidos WHERE id = ${Number(pedidoId)}`
    : undefined;

const pagadoPorPasarela = (db: Base, pedidoId: number): boolean =>
  pagoRedsysConfirmado(db, pedidoId) ||
  !!db.sql.get`SELECT 1 FROM pagos_master WHERE pedido_id = ${pedidoId} AND estado = 'pagado'`;

/** When the driver confirmed it, unless a till has been closed since: then it enters the open period. */
function cuandoSeCobro(db: Base, confirmadoEn: string | null, ahora: number): string {
  const confirmado = /^\d{4}-\d\d-\d\dT/.test(confirmadoEn ?? '')
    ? Date.parse(confirmadoEn ?? '')
    : Number.NaN;
  return enPeriodoAbierto(db, confirmado <= ahora + ADELANTO_MAX_MS ? confirmado : ahora, ahora);
}

function quienCobro(db: Base, { repartidor }: Cobro, { repartidor_id }: FilaPedido) {
  const suyo = db.sql.get<{ nombre: string }>`SELECT nombre FROM repartidores WHERE id = ${repartidor_id}`;
  return {
    id: repartidor.id ?? (repartidor_id && `r${repartidor_id}`),
    nombre: repartidor.nombre ?? suyo?.nombre.slice(0, 80) ?? 'El repartidor',
  };
}
