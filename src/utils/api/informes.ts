/*
 * Gives the report screens their requests for reports, waste entries and analytics. Filters go in
 * the query and may be left out, except for the analytics CSV.
 */
import type { Analitica, FiltrosAnalitica } from '../../../comun/tipos/analitica.ts';
import type { CatalogoDeInformes, FiltrosInforme, Informe } from '../../../comun/tipos/informe.ts';
import type { Merma, NuevaMerma } from '../../../comun/tipos/merma.ts';
import { siHay, type Verbos } from './verbos.ts';

export const apiInformes = ({ get, post, borrar }: Verbos) => ({
  getInformesCatalogo: () => get<CatalogoDeInformes>('/api/informes'),
  getInforme: (id: string, filtros: FiltrosInforme = {}) =>
    get<Informe>(`/api/informes/${id}${siHay({ ...filtros })}`),
  // Takes the same id and filters as `getInforme`, so a screen can ask for the PDF of what it
  // shows.
  getPdfInforme: (id: string, filtros: FiltrosInforme = {}) =>
    get<Blob>(`/api/informes/${id}/pdf${siHay({ ...filtros })}`, { blob: true }),
  crearMerma: (datos: NuevaMerma) => post<Merma>('/api/informes/mermas', datos),
  eliminarMerma: (id: number) => borrar<null>(`/api/informes/mermas/${id}`),
  getAnalitica: (filtros: FiltrosAnalitica = {}) => get<Analitica>(`/api/analitica${siHay({ ...filtros })}`),
  // Fetches the file through the verbs, whereas `urlExportarAnalitica` only builds an address for
  // the same route.
  getCsvAnalitica: (filtros: FiltrosAnalitica) =>
    get<File>(`/api/analitica/exportar.csv${siHay({ ...filtros })}`, { blob: true }),
});
