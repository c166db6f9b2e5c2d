import type { ImpresoraWindows } from '../../../comun/tipos/puente.ts';

/**
 * The choices of a printer: none, then those of the list. The stored one is always among them; when the list has
 * come and lacks it, it is first and says `ausente`.
 */
export function opcionesDeImpresora(
  lista: readonly ImpresoraWindows[] | undefined,
  elegida: string,
  textos: { ninguna: string; ausente: string },
): { value: string; label: string }[] {
  const falta = elegida !== '' && !lista?.some(({ nombre }) => nombre === elegida);
  return [
    { value: '', label: textos.ninguna },
    ...(falta ? [{ value: elegida, label: lista ? `${elegida} — ${textos.ausente}` : elegida }] : []),
    ...(lista ?? []).map(({ nombre, conectada, estado }) => ({
      value: nombre,
      label: conectada ? nombre : `${nombre} — ${estado || 'sin conexión'}`,
    })),
  ];
}
