import estilos from './BuscadorAjustes.module.css';

const RESALTE_MS = 2600;

/**
 * Marks the element of an anchor and holds it in view while the sections around it load and take their height;
 * without an anchor the body goes to its top. Returns what ends it.
 */
export function resaltarAjuste(cuerpo: HTMLElement, ancla: string): (() => void) | undefined {
  const destino = document.getElementById(ancla);
  const clase = estilos.resaltado ?? '';
  if (!destino) {
    cuerpo.scrollTop = 0;
    return undefined;
  }
  const medidor = new ResizeObserver(() =>
    destino.scrollIntoView({ block: destino.offsetHeight > cuerpo.clientHeight ? 'start' : 'center' }),
  );
  for (const elemento of [destino, ...cuerpo.children]) medidor.observe(elemento);
  destino.classList.add(clase);

  // The user's own hand comes first.
  const escucha = new AbortController();
  for (const gesto of ['pointerdown', 'wheel']) {
    cuerpo.addEventListener(gesto, () => medidor.disconnect(), { signal: escucha.signal, passive: true });
  }
  const acabar = () => {
    clearTimeout(reloj);
    medidor.disconnect();
    escucha.abort();
    destino.classList.remove(clase);
  };
  const reloj = setTimeout(acabar, RESALTE_MS);
  return acabar;
}
