// The office's side of the central server: of each record it keeps the version with the greatest `seq`.
import { TIPOS, type TipoDeRegistro } from '../../server/services/oficina/oficinaPayloads.ts';
import type { Central, Llamada } from './central.ts';

// biome-ignore lint/suspicious/noExplicitAny: a test reads whatever the device sends
type Item = any;

export const LOTES = 'POST /api/slave/sync/*';
export const CURSORES = 'GET /api/slave/sync/estado';

export type Oficina = ReturnType<typeof abrirOficina>;

export function abrirOficina(central: Central) {
  const registros = Object.fromEntries(TIPOS.map((tipo) => [tipo, new Map()])) as Record<
    TipoDeRegistro,
    Map<string, Item>
  >;
  const cursor = (tipo: TipoDeRegistro) =>
    Math.max(0, ...[...registros[tipo].values()].map(({ seq }) => seq));

  function guardar({ ruta, cuerpo }: Llamada) {
    const tipo = ruta.split('/').at(-1) as TipoDeRegistro;
    for (const item of cuerpo.items) {
      if (item.seq > (registros[tipo].get(item.id)?.seq ?? 0)) registros[tipo].set(item.id, item);
    }
    return { ok: true, cursor: cursor(tipo), confirmados: cuerpo.items.map(({ id }: Item) => id) };
  }

  central.atender(LOTES, guardar);
  central.atender(CURSORES, () => ({
    tipos: Object.fromEntries(TIPOS.map((tipo) => [tipo, { cursor: cursor(tipo) }])),
  }));
  return { ...registros, guardar };
}
