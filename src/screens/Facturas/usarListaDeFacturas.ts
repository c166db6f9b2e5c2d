/*
 * Turns the filters as typed into a query, and loads its invoices page by page. A change in the
 * query's key clears the marks and, after a short pause, loads the first page again; asking for
 * more appends to what is there. The sums come from a separate request that depends on the two
 * dates alone. A counter of loads and the latest key keep late answers out of the state.
 */
import { useEffect, useRef, useState } from 'react';
import { nombreDeExcel } from '../../../comun/textosFactura.ts';
import type {
  FacturaElegida,
  FiltrosDeFacturas,
  PaginaDeFacturas,
} from '../../../comun/tipos/listasFacturas.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { usarRefrescoFacturas } from '../../utils/facturas/usarRefrescoFacturas.ts';
import { guardarArchivo } from '../../utils/guardarArchivo.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarUltima } from '../../utils/usarUltima.ts';

const FACTURAS_POR_PAGINA = 100;
const PAUSA_MS = 250;

export type ListaDeFacturas = ReturnType<typeof usarListaDeFacturas>;

/** The pages loaded for a query, its sums, and the invoices marked in it, loaded or not. */
export function usarListaDeFacturas(escrita: FiltrosDeFacturas) {
  // A filter holding " ana " is sent as "ana"; one with only spaces is left out, and so does not
  // count in cuantosFiltros.
  const consulta: Partial<FiltrosDeFacturas> = Object.fromEntries(
    Object.entries(escrita)
      .map(([filtro, texto]) => [filtro, texto.trim()])
      .filter(([, texto]) => texto),
  );
  const clave = JSON.stringify(consulta);
  const ultima = usarUltima({ consulta, clave });
  const [{ facturas, total }, ponerLista] = useState<PaginaDeFacturas>({ facturas: [], total: 0 });
  const [cargando, ponerCargando] = useState(true);
  const [error, ponerError] = useState('');
  const [marcadas, ponerMarcadas] = useState<readonly FacturaElegida[]>([]);
  const [marcandoTodas, ponerMarcandoTodas] = useState(false);
  const cargas = useRef(0);
  // The sums take a range only when both ends are set. With just one, both go as undefined.
  const { desde, hasta } = consulta.desde && consulta.hasta ? consulta : {};
  const resumen = usarDatos((api) => api.getFacturasResumen({ desde, hasta }), { claves: [desde, hasta] });

  /** Only the latest load counts: a slow answer never replaces a newer one. */
  async function cargar(anteriores: PaginaDeFacturas['facturas'] = []): Promise<void> {
    const mia = ++cargas.current;
    ponerCargando(true);
    ponerError('');
    try {
      const tramo = { limit: FACTURAS_POR_PAGINA, offset: anteriores.length };
      // The query is read through the ref, so a load started by an older render still asks for the
      // current filters.
      const pagina = await clienteApi.getFacturas({ ...ultima.current.consulta, ...tramo });
      // A sale in between pushes rows that are already here onto the next page.
      const vistas = new Set(anteriores.map(({ id }) => id));
      // With 100 loaded and two new sales, the next page repeats two rows: 98 are added, and the
      // following offset is 198.
      const nuevas = pagina.facturas.filter(({ id }) => !vistas.has(id));
      if (mia === cargas.current) ponerLista({ facturas: [...anteriores, ...nuevas], total: pagina.total });
    } catch (fallo) {
      if (mia === cargas.current) ponerError(mensajeDeError(fallo));
    }
    // A load that was overtaken leaves this alone, since the newer one switches it off itself.
    if (mia === cargas.current) ponerCargando(false);
  }

  // Goes back to the first page, replacing any others loaded; the marks stay, as the key has not
  // changed.
  function refrescar(): void {
    void cargar();
    void resumen.recargar();
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the query.
  useEffect(() => {
    ponerMarcadas([]);
    // The first load goes at once. Later ones wait, and each new key cancels the timer before it,
    // so fast typing sends one request.
    const reloj = setTimeout(() => cargar(), cargas.current ? PAUSA_MS : 0);
    return () => clearTimeout(reloj);
  }, [clave]);
  usarRefrescoFacturas(refrescar);

  // todasMarcadas compares counts, not ids; without the test on total, an empty list would pass as
  // fully marked.
  return {
    ...{ facturas, total, cargando, error, ponerError, marcadas, marcandoTodas, refrescar },
    resumen: resumen.datos,
    cuantosFiltros: Object.keys(consulta).length,
    todasMarcadas: total > 0 && marcadas.length >= total,
    cargarMas: () => cargar(facturas),
    desmarcar: () => ponerMarcadas([]),

    marcar({ id, numero_texto, total, estado }: FacturaElegida, marcada: boolean): void {
      ponerMarcadas((antes) =>
        marcada ? [...antes, { id, numero_texto, total, estado }] : antes.filter((otra) => otra.id !== id),
      );
    },

    async marcarTodas(): Promise<void> {
      ponerMarcandoTodas(true);
      ponerError('');
      try {
        const todas = await clienteApi.getFacturasSeleccion(consulta);
        // If the filters changed during the request, the marks were already cleared and this
        // answer belongs to the old query.
        if (ultima.current.clave === clave) ponerMarcadas(todas.facturas);
      } catch (fallo) {
        ponerError(mensajeDeError(fallo));
      }
      ponerMarcandoTodas(false);
    },

    async descargarExcel(): Promise<void> {
      ponerError('');
      try {
        guardarArchivo(nombreDeExcel(consulta), await clienteApi.descargarFacturasExcel(consulta));
      } catch (fallo) {
        ponerError(`No se pudo descargar el Excel: ${mensajeDeError(fallo)}`);
      }
    },
  };
}
