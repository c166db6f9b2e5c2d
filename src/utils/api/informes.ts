import { type Datos, siHay, type Verbos } from './verbos.ts';

export type FiltrosInforme = { desde?: string; hasta?: string; tipo?: string; caja?: string };
export type FiltrosAnalitica = { periodo?: string; desde?: string; hasta?: string; comparar?: string };

export const apiInformes = ({ get, post, borrar }: Verbos) => ({
  getInformesCatalogo: () => get('/api/informes'),
  getInforme: (id: string, { desde, hasta, tipo, caja }: FiltrosInforme = {}) =>
    get(`/api/informes/${id}${siHay({ desde, hasta, tipo, caja })}`),
  crearMerma: (datos: Datos) => post('/api/informes/mermas', datos),
  eliminarMerma: (id: number) => borrar(`/api/informes/mermas/${id}`),
  getAnalitica: ({ periodo, desde, hasta, comparar }: FiltrosAnalitica = {}) =>
    get(`/api/analitica${siHay({ periodo, desde, hasta, comparar })}`),
});
