// Local storage reaches the disk some seconds later, and a browser that is killed loses what it still held.
// What must not be lost is copied here too: IndexedDB writes at once.

export interface Copia {
  /** The greater, the later. */
  sello: number;
  texto: string | null;
}

export interface CopiaFirme {
  guardar(copia: Copia): void;
  leer(): Promise<Copia | undefined>;
}

const ALMACEN = 'copias';

const hecha = <T>(peticion: IDBRequest<T>): Promise<T> =>
  new Promise((listo, fallar) => {
    peticion.onsuccess = () => listo(peticion.result);
    peticion.onerror = () => fallar(peticion.error);
  });

/** Never fails: without the database there is no copy, and local storage serves alone. */
export function abrirCopiaFirme(clave: string): CopiaFirme {
  const base = (async () => {
    const apertura = indexedDB.open('tavol', 1);
    apertura.onupgradeneeded = () => apertura.result.createObjectStore(ALMACEN);
    return hecha(apertura);
  })().catch(() => undefined);
  return {
    guardar(copia) {
      void base
        .then((abierta) => abierta?.transaction(ALMACEN, 'readwrite').objectStore(ALMACEN).put(copia, clave))
        .catch(() => {});
    },
    leer: () =>
      base
        .then(
          (abierta) =>
            abierta && hecha<Copia | undefined>(abierta.transaction(ALMACEN).objectStore(ALMACEN).get(clave)),
        )
        .catch(() => undefined),
  };
}
