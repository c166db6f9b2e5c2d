// Small stores outside React, for state that outlives the screen showing it.
import { useSyncExternalStore } from 'react';

interface Almacen<T> {
  leer(): T;
  /** Takes the new value, or a function from the old one; the very same value tells nobody. */
  poner(cambio: T | ((antes: T) => T)): void;
  suscribir(alCambiar: () => void): () => void;
}

export function crearAlmacen<T>(inicial: T): Almacen<T> {
  let valor = inicial;
  const oyentes = new Set<() => void>();
  return {
    leer: () => valor,
    poner(cambio) {
      const nuevo = typeof cambio === 'function' ? (cambio as (antes: T) => T)(valor) : cambio;
      if (Object.is(nuevo, valor)) return;
      valor = nuevo;
      for (const oyente of [...oyentes]) oyente();
    },
    suscribir(alCambiar) {
      oyentes.add(alCambiar);
      return () => oyentes.delete(alCambiar);
    },
  };
}

/** The store's value, or the part that `elegir` takes from it; that part must keep its identity while unchanged. */
export function usarAlmacen<T>(almacen: Almacen<T>): T;
export function usarAlmacen<T, R>(almacen: Almacen<T>, elegir: (valor: T) => R): R;
export function usarAlmacen<T, R>(almacen: Almacen<T>, elegir?: (valor: T) => R): T | R {
  return useSyncExternalStore(almacen.suscribir, () => (elegir ? elegir(almacen.leer()) : almacen.leer()));
}
