/**
 * A waiter as plain data; `activo` is a real boolean, not 0 or 1.
 */
export interface Camarero {
  id: number;
  nombre: string;
  activo: boolean;
}
