// An invoice for the management web: the office's record without its PDF, which is asked for by id.
import type { Base } from '../../../db/sqlite.ts';
import type { Lector } from '../../../lector/lector.ts';
import { recortar } from '../../../utils/recortar.ts';
import { construirRegistro, type RegistroDeOficina } from '../../oficina/oficinaPayloads.ts';
import { pdfDeRegistro } from '../../oficina/pdfDeRegistro.ts';
import { cliente, leerPropia } from '../../oficina/registros/factura.ts';

const LETRA_DE_MARCA: Record<string, string> = { F: 'v', P: 'f', Q: 'q' };

/** The recipient of a full invoice is the only customer data that leaves. */
export function facturaGestion(db: Base, ref: string): RegistroDeOficina | null {
  const registro = construirRegistro(db, 'factura', ref);
  if (!registro) return null;
  const { item } = registro;
  const id = Number(ref.slice(1));
  const propia = ref[0] === 'f' ? leerPropia(db, id) : undefined;
  if (item.tipo !== 'completa') delete item.cliente;
  else if (propia?.cliente_nif) {
    item.cliente = cliente(propia.cliente_nif, propia.cliente_nombre, {
      direccion: propia.cliente_direccion,
      cp: propia.cliente_cp,
      municipio: propia.cliente_localidad,
    });
  }
  const sustituida = ref[0] === 'v' && recortar(sustituidaPor(db, id), 40);
  if (sustituida) item.rectifica_numero = sustituida;
  return registro;
}

const sustituidaPor = (db: Base, id: number): string | null | undefined =>
  db.sql.get<{ numero: string | null }>`SELECT factura_sustituida AS numero FROM verifactu_registros
    WHERE id = ${id}`?.numero;

/** `id` is the invoice's in the feed. */
export async function pdfDeFacturaGestion(db: Base, lector: Lector, id: string): Promise<Buffer | null> {
  const [, letra, numero] = /^([FPQ])-(\d{1,12})$/.exec(id) ?? [];
  return letra ? pdfDeRegistro(db, lector, `${LETRA_DE_MARCA[letra]}${Number(numero)}`) : null;
}
