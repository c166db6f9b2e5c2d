// What can be wrong with any screen, whatever it shows.
import type { Page, Request } from 'playwright-core';
import { expect } from 'vitest';

const CONTROLES =
  /^(button|link|tab|textbox|searchbox|spinbutton|checkbox|switch|radio|combobox|listbox|option|slider|Date|InputTime)$/;

/** Watches a window from now on. The function that it gives waits for quiet, and tells the faults since its last call. */
export async function vigilar(pagina: Page): Promise<() => Promise<string[]>> {
  const faltas: string[] = [];
  const enCurso = new Set<Request>();
  const ruta = (peticion: Request) => `${peticion.method()} ${new URL(peticion.url()).pathname}`;
  pagina.on('console', (mensaje) => mensaje.type() === 'error' && faltas.push(`consola: ${mensaje.text()}`));
  pagina.on('pageerror', (error) => faltas.push(`consola: ${error.message}`));
  pagina.on('request', (peticion) => !peticion.url().includes('/socket.io/') && enCurso.add(peticion));
  pagina.on('requestfinished', (peticion) => enCurso.delete(peticion));
  pagina.on(
    'requestfailed',
    (peticion) => enCurso.delete(peticion) && faltas.push(`falla ${ruta(peticion)}`),
  );
  pagina.on('response', (respuesta) => {
    if (respuesta.status() >= 400) faltas.push(`falla ${ruta(respuesta.request())}: ${respuesta.status()}`);
  });
  const cdp = await pagina.context().newCDPSession(pagina);

  async function estaQuieta(): Promise<boolean> {
    if (enCurso.size) return false;
    await pagina.evaluate(
      () => new Promise((pintado) => requestAnimationFrame(() => requestAnimationFrame(pintado))),
    );
    const esperas = pagina.getByText(/^Cargando/).or(pagina.locator('[aria-busy=true]'));
    return !(await esperas.count()) && !enCurso.size;
  }

  async function sinNombre(): Promise<string[]> {
    const { nodes } = await cdp.send('Accessibility.getFullAXTree');
    const anonimos = nodes.filter(
      ({ ignored, role, name }) => !ignored && CONTROLES.test(role?.value) && !name?.value.trim(),
    );
    const fuentes = await Promise.all(
      anonimos.map(({ backendDOMNodeId: backendNodeId = 0 }) =>
        cdp.send('DOM.getOuterHTML', { backendNodeId }),
      ),
    );
    return fuentes.map(({ outerHTML }) => `sin nombre: ${outerHTML.slice(0, 120)}`);
  }

  return async () => {
    await expect.poll(estaQuieta, { interval: 10 }).toBe(true);
    return [...(await pagina.evaluate(desbordes)), ...(await sinNombre()), ...faltas.splice(0)];
  };
}

/**
 * Runs in the page. A text overflows when part of it lies outside the window, its button, or a box that cuts
 * it with neither scroll nor ellipsis.
 */
function desbordes(): string[] {
  const raiz = document.documentElement;
  const faltas =
    raiz.scrollWidth > innerWidth || raiz.scrollHeight > innerHeight ? ['desborda la página'] : [];
  const textos = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  const rango = document.createRange();
  while (textos.nextNode()) {
    const { parentElement, textContent } = textos.currentNode;
    if (!textContent?.trim() || !parentElement?.checkVisibility({ contentVisibilityAuto: true })) continue;
    rango.selectNode(textos.currentNode);
    const texto = rango.getBoundingClientRect();
    // A line's box may be taller than its letters.
    const holgura = Number.parseFloat(getComputedStyle(parentElement).fontSize) / 3;
    let mirarY = true;
    for (let caja: Element | null = parentElement; caja; caja = caja.parentElement) {
      const estilo = getComputedStyle(caja);
      const borde = caja === raiz ? new DOMRect(0, 0, innerWidth, innerHeight) : caja.getBoundingClientRect();
      const soloParaLectores = borde.width <= 1 && estilo.overflowX !== 'visible';
      if (soloParaLectores || estilo.textOverflow === 'ellipsis' || estilo.webkitLineClamp !== 'none') break;
      const limita = (eje: string) => eje !== 'visible' || caja === raiz || caja?.tagName === 'BUTTON';
      // Only a report's table of many columns may scroll sideways: any other list has to fit.
      if (estilo.overflowX === 'auto' && caja.querySelector(':scope > table th:nth-child(11)')) break;
      mirarY &&= !/auto|scroll/.test(estilo.overflowY);
      const fueraX = texto.left < borde.left - 1 || texto.right > borde.right + 1;
      const fueraY = texto.top < borde.top - holgura || texto.bottom > borde.bottom + holgura;
      if ((fueraX && limita(estilo.overflowX)) || (mirarY && fueraY && limita(estilo.overflowY))) {
        faltas.push(`desborda: ${textContent.trim().slice(0, 60)}`);
        break;
      }
    }
  }
  return faltas;
}
