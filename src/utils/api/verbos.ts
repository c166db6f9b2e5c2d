// The few shapes that every method of the API client is made of.
import type { OpcionesPeticion, Pedir } from '../servidor/pedirApi.ts';

type Valor = string | number | boolean | null | undefined;
type Filtros = Readonly<Record<string, Valor>>;

/** The answer of a request that has nothing more to tell. */
export type Hecho = { ok: true };

const aTexto = (campos: [string, Valor][]): string => {
  const texto = new URLSearchParams(campos.map(([clave, valor]) => [clave, String(valor)])).toString();
  return texto && `?${texto}`;
};

/** Query of the fields that hold something: empty, null, false and 0 stay out. */
export const siHay = (campos: Filtros): string => aTexto(Object.entries(campos).filter(([, valor]) => valor));

/** Query of the fields that are neither empty text nor null. */
export const noVacios = (campos: Filtros): string =>
  aTexto(Object.entries(campos).filter(([, valor]) => valor !== '' && valor !== null && valor !== undefined));

/** Query of every field. */
export const todos = (campos: Filtros): string =>
  aTexto(Object.entries(campos).filter(([, valor]) => valor !== undefined));

export const enRuta = encodeURIComponent;

export function crearVerbos(pedir: Pedir) {
  const con =
    (method: string) =>
    <T>(ruta: string, cuerpo?: object, opciones: OpcionesPeticion = {}): Promise<T> =>
      pedir<T>(ruta, { method, ...(cuerpo && { body: JSON.stringify(cuerpo) }), ...opciones });
  return {
    get: <T>(ruta: string, opciones?: OpcionesPeticion) => pedir<T>(ruta, opciones),
    post: con('POST'),
    put: con('PUT'),
    patch: con('PATCH'),
    borrar: con('DELETE'),
  };
}

export type Verbos = ReturnType<typeof crearVerbos>;
