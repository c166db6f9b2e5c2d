// The rules for single fields of a menu file. A refused field is noted and reads as not given.
import { colapsar, limpiarIngrediente } from '../../../../comun/nombres.ts';
import type { MensajeDeArchivo } from '../../../../comun/tipos/cartaArchivo.ts';
import { esRegistro, type Registro } from '../../../utils/json.ts';

export const MAX_NOMBRE = 120;
export const MAX_ID = 64;
export const MAX_TEXTO_OPCION = 80;

interface Limites {
  min: number;
  max: number;
  entero?: boolean;
}

export const noDado = (valor: unknown): valor is undefined | null => valor === undefined || valor === null;

/** An exact half goes up, and there is no negative zero. */
export const aCentimos = (euros: number): number => Math.round(euros * 100) || 0;

/** One place of the file: its value and its path. All places of a file share the two lists of messages. */
export class Campo {
  readonly valor: unknown;
  readonly ruta: string;
  readonly errores: MensajeDeArchivo[];
  readonly advertencias: MensajeDeArchivo[];

  constructor(valor: unknown, ruta = '', padre?: Campo) {
    this.valor = valor;
    this.ruta = ruta;
    this.errores = padre?.errores ?? [];
    this.advertencias = padre?.advertencias ?? [];
  }

  en(nombre: string): Campo {
    const valor = (this.valor as Registro)[nombre];
    return new Campo(valor, this.ruta ? `${this.ruta}.${nombre}` : nombre, this);
  }

  error(mensaje: string): undefined {
    this.errores.push({ ruta: this.ruta, mensaje });
  }

  aviso(mensaje: string): void {
    this.advertencias.push({ ruta: this.ruta, mensaje });
  }

  /** False, with that error, for anything but an object. Keys beyond the `conocidos` get a warning. */
  objeto(
    siNoLoEs: string,
    conocidos?: readonly string[],
    siSobra = 'campo desconocido (se ignora)',
  ): boolean {
    if (!esRegistro(this.valor)) return this.error(siNoLoEs) ?? false;
    for (const nombre of Object.keys(this.valor)) {
      if (conocidos && !conocidos.includes(nombre)) this.en(nombre).aviso(siSobra);
    }
    return true;
  }

  /** The entries of a list; those of one that is too long are still examined. */
  lista(siNoLoEs: string, max = Infinity, demasiados = 'demasiados'): Campo[] | undefined {
    if (!Array.isArray(this.valor)) return this.error(siNoLoEs);
    if (this.valor.length > max) this.error(`hay ${demasiados} (máximo ${max})`);
    return this.valor.map((entrada, i) => new Campo(entrada, `${this.ruta}[${i}]`, this));
  }

  texto(max: number): string | undefined {
    if (noDado(this.valor)) return undefined;
    if (typeof this.valor !== 'string') return this.error('debe ser un texto');
    const limpio = colapsar(this.valor);
    return limpio.length > max ? this.error(`es demasiado largo (máximo ${max} caracteres)`) : limpio;
  }

  textoObligatorio(max: number): string | undefined {
    if (noDado(this.valor)) return this.error('es obligatorio');
    const limpio = this.texto(max);
    return limpio === '' ? this.error('no puede estar vacío') : limpio;
  }

  /** The text of an ingredient, which holds no commas; it may end up empty. */
  sinComas(texto: string): string {
    const limpio = limpiarIngrediente(texto);
    if (limpio !== texto) this.aviso('las comas y los puntos y coma se sustituyen por espacios');
    return limpio;
  }

  numero({ min, max, entero }: Limites): number | undefined {
    const { valor } = this;
    if (noDado(valor)) return undefined;
    if (typeof valor !== 'number' || Number.isNaN(valor)) return this.error('debe ser un número');
    if (entero && !Number.isInteger(valor)) return this.error('debe ser un número entero');
    return valor < min || valor > max ? this.error(`debe estar entre ${min} y ${max}`) : valor;
  }

  booleano(): boolean | undefined {
    if (noDado(this.valor)) return undefined;
    return typeof this.valor === 'boolean'
      ? this.valor
      : this.error('debe ser verdadero o falso (true/false)');
  }

  /** Null is refused unless it is among them. */
  unoDe<const V>(valores: readonly V[], siNo: string): V | undefined {
    if (this.valor === undefined) return undefined;
    return valores.includes(this.valor as V) ? (this.valor as V) : this.error(siNo);
  }

  canales<C extends string>(admitidos: readonly C[]): Partial<Record<C, boolean>> | undefined {
    if (noDado(this.valor) || !this.objeto('debe ser un objeto como { "barra": true, "kiosco": false }')) {
      return undefined;
    }
    const canales: Partial<Record<C, boolean>> = {};
    for (const nombre of Object.keys(this.valor as Registro)) {
      const campo = this.en(nombre);
      const canal = admitidos.find((admitido) => admitido === nombre);
      if (!canal) campo.aviso(`canal desconocido (se ignora; los de aquí son: ${admitidos.join(', ')})`);
      const activo = canal && campo.booleano();
      if (canal && activo !== undefined) canales[canal] = activo;
    }
    return canales;
  }
}

/** Gives the position at which a key was first seen, or records it and gives nothing. */
export function repetidos(): (clave: string, posicion: number) => number | undefined {
  const vistos = new Map<string, number>();
  return (clave, posicion) => {
    const primero = vistos.get(clave);
    if (primero === undefined) vistos.set(clave, posicion);
    return primero;
  };
}
