interface Campo {
  type: string;
  accept: string;
  files: ArrayLike<unknown>;
  onchange: () => void;
  oncancel: () => void;
  click(): void;
}

/** Runs in the page, as its own source text: shows the file dialog and resolves with the chosen file. */
export function elegirEnPagina(
  documento: { createElement(tipo: 'input'): Campo },
  extensiones: string[],
): Promise<unknown> {
  const campo = documento.createElement('input');
  campo.type = 'file';
  campo.accept = extensiones.map((extension) => `.${extension}`).join();
  return new Promise((resolver) => {
    campo.onchange = () => resolver(campo.files[0]);
    campo.oncancel = () => resolver(null);
    campo.click();
  });
}
