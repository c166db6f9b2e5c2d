// A menu file on its way in: read, previewed again whenever it or the mode changes, and applied.
import { useRef, useState } from 'react';
import { type CartaDeCanal, esArchivoDeCartas } from '../../../../comun/cartas.ts';
import type {
  CartaImportada,
  CartasImportadas,
  MensajeDeArchivo,
  ModoDeImportacion,
  VistaDeCartas,
  VistaDeImportacion,
} from '../../../../comun/tipos/cartaArchivo.ts';
import { ErrorApi, mensajeDeError } from '../../../utils/errores.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';

interface Importacion {
  modo: ModoDeImportacion;
  nombre?: string;
  /** Absent until a file has been read as JSON. */
  archivo?: { contenido: unknown };
  ocupado?: boolean;
  /** The user has understood what replacing takes away. */
  entendido?: boolean;
  vista?: VistaDeImportacion | VistaDeCartas;
  errores?: MensajeDeArchivo[];
  hecho?: CartaImportada | CartasImportadas;
}

export function usarImportacion(carta: CartaDeCanal, alImportar: () => unknown) {
  const [estado, ponerEstado] = useState<Importacion>({ modo: 'anadir' });
  const turno = useRef(0);
  const { modo, nombre, archivo, ocupado, entendido, vista, errores } = estado;
  const canalDe = (contenido: unknown) => (esArchivoDeCartas(contenido) ? 'todas' : carta);

  /** Starts from `partida`, so that all else is forgotten; the answer to a former file or mode is dropped. */
  async function trabajar(partida: Importacion, trabajo: () => Promise<Partial<Importacion>>) {
    const mio = ++turno.current;
    ponerEstado({ ...partida, ocupado: true });
    const resultado = await trabajo().catch((fallo) => ({ errores: erroresDe(fallo) }));
    if (mio === turno.current) ponerEstado({ ...partida, ...resultado });
  }

  async function previsualizar(leido: Importacion['archivo'], enModo: ModoDeImportacion) {
    if (!leido) return {};
    const respuesta = await clienteApi
      .previsualizarCarta(leido.contenido, enModo, canalDe(leido.contenido))
      .then(
        (vista) => ({ vista }),
        (fallo) => ({ errores: erroresDe(fallo) }),
      );
    return { archivo: leido, ...respuesta };
  }

  return {
    ...estado,
    todas: esArchivoDeCartas(archivo?.contenido),
    listo: Boolean(vista?.hayCambios && !errores && !ocupado && (modo === 'anadir' || entendido)),
    elegirArchivo: (elegido: File) =>
      trabajar({ modo, nombre: elegido.name }, async () => previsualizar(await leerArchivo(elegido), modo)),
    elegirModo: (otro: ModoDeImportacion) =>
      trabajar({ modo: otro, nombre, archivo, errores: archivo ? undefined : errores }, () =>
        previsualizar(archivo, otro),
      ),
    entender: (si: boolean) => ponerEstado({ ...estado, entendido: si }),
    aplicar: () =>
      trabajar(estado, async () => {
        const hecho = await clienteApi.importarCarta(archivo?.contenido, modo, canalDe(archivo?.contenido));
        alImportar();
        return { hecho };
      }),
  };
}

async function leerArchivo(archivo: File): Promise<{ contenido: unknown }> {
  try {
    return { contenido: JSON.parse(await leerTexto(archivo)) };
  } catch (fallo) {
    throw new Error(
      fallo instanceof SyntaxError ? 'El archivo no es un JSON válido.' : 'No se pudo leer el archivo.',
    );
  }
}

/** A text editor may have saved it as «ANSI»: taken for UTF-8, each name with an accent would be a new product. */
async function leerTexto(archivo: File): Promise<string> {
  const bytes = await archivo.arrayBuffer();
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

function erroresDe(fallo: unknown): MensajeDeArchivo[] | undefined {
  const errores = fallo instanceof ErrorApi && fallo.detalle?.errores;
  if (Array.isArray(errores)) return errores;
  const mensaje = mensajeDeError(fallo);
  return mensaje ? [{ ruta: '', mensaje }] : undefined;
}
