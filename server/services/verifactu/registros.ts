// Reading the chain of records.
import type { RegistroVerifactu } from '../../../comun/tipos/verifactu.ts';
import type { Base } from '../../db/sqlite.ts';
import { fallo } from '../../utils/fallo.ts';

export const ultimosRegistros = (db: Base): RegistroVerifactu[] =>
  db.sql.all<RegistroVerifactu>`SELECT * FROM verifactu_registros ORDER BY id DESC LIMIT 100`;

export function exigirRegistro(db: Base, id: number): RegistroVerifactu {
  const registro = db.sql.get<RegistroVerifactu>`SELECT * FROM verifactu_registros WHERE id = ${id}`;
  if (!registro) throw fallo('Registro no encontrado', 404);
  return registro;
}

/** What a record declared at each rate, in cents. */
export const desgloseDeRegistro = ({ xml_firmado }: Pick<RegistroVerifactu, 'xml_firmado'>) =>
  [...xml_firmado.matchAll(DETALLE)].map(([, tipo, base, cuota]) => ({
    tipo_iva: Number(tipo),
    base_cents: Math.round(Number(base) * 100),
    iva_cents: Math.round(Number(cuota) * 100),
  }));

const DETALLE =
  /<sf:TipoImpositivo>(.*?)<.*?<sf:BaseImponibleOimporteNoSujeto>(.*?)<.*?<sf:CuotaRepercutida>(.*?)</gs;

/** The end of the chain, whatever its series. */
export const ultimoRegistro = (db: Base): RegistroVerifactu | undefined =>
  db.sql.get<RegistroVerifactu>`SELECT * FROM verifactu_registros ORDER BY id DESC LIMIT 1`;

/** The order's ticket or, when it was only ever given a full invoice, that one. */
export const registroDePedido = (db: Base, pedidoId: number): RegistroVerifactu | undefined =>
  db.sql.get<RegistroVerifactu>`SELECT * FROM verifactu_registros WHERE pedido_id = ${pedidoId}
    ORDER BY tipo_factura = 'F2' DESC, id DESC LIMIT 1`;

export const completaDePedido = (db: Base, pedidoId: number): RegistroVerifactu | undefined =>
  db.sql.get<RegistroVerifactu>`SELECT * FROM verifactu_registros
    WHERE pedido_id = ${pedidoId} AND tipo_factura IN ('F1', 'F3')`;
