// A question that may keep the server busy for seconds: one request at a time, and at most one waiting behind it.
import { crearAlmacen } from '../almacen.ts';
import { mensajeDeError } from '../errores.ts';

/**
 * `pedida`: by the user, who sees it load and may be asked for a password. `deFondo`: by a change elsewhere; only
 * its failure shows. `callada`: not even that.
 */
export type Carga = 'pedida' | 'deFondo' | 'callada';

interface EstadoDeConsulta<T> {
  datos: T | undefined;
  cargando: boolean;
  error: string;
}

export function crearConsultaEnFila<T>(pedir: (carga: Carga) => Promise<T>) {
  const estado = crearAlmacen<EstadoDeConsulta<T>>({ datos: undefined, cargando: true, error: '' });
  const cambiar = (cambio: Partial<EstadoDeConsulta<T>>) =>
    estado.poner((antes) => ({ ...antes, ...cambio }));
  let enCurso = false;
  let esperando: Carga | undefined;

  async function cargar(carga: Carga): Promise<void> {
    cambiar(carga === 'pedida' ? { cargando: true, error: '' } : { error: '' });
    if (enCurso) {
      if (esperando !== 'pedida') esperando = carga;
      return;
    }
    enCurso = true;
    const resultado = await pedir(carga).then(
      (datos) => ({ datos }),
      (fallo) => (carga === 'callada' ? {} : { error: mensajeDeError(fallo) }),
    );
    const siguiente = esperando;
    enCurso = false;
    esperando = undefined;
    if (siguiente) void cargar(siguiente);
    // The user has asked anew meanwhile, maybe for something else.
    if (siguiente !== 'pedida') cambiar({ ...resultado, cargando: false });
  }

  return {
    estado,
    cargar: (carga: Carga) => void cargar(carga),
    ponerError: (error: string) => cambiar({ error }),
    /** For a screen that is left: it must ask for no password afterwards. */
    olvidarEspera() {
      esperando = undefined;
    },
  };
}
