// The main-process side of `posImpresion`: a terminal prints here what its principal sends.
import { abrirPdf } from '../../server/utils/abridor.ts';
import type { Cascaron } from '../cascaron/tipos.ts';
import type { Partes } from '../partes.ts';
import { atenderObjeto } from './atender.ts';

/**
 * Carries out the print jobs of `posImpresion.ejecutar`, chosen by `tipo`. Bytes arrive as base64
 * text and are decoded here. Only `listar` returns data; the other known jobs answer an empty
 * object, and an unknown one throws.
 */
export function atenderPosImpresion(cascaron: Cascaron, partes: Pick<Partes, 'impresoras'>): void {
  atenderObjeto(cascaron, 'posImpresion', {
    async ejecutar(_, { tipo, impresora = '', nombre = '', datos = '' }) {
      if (tipo === 'listar') return { impresoras: await (await partes.impresoras()).listarImpresoras() };
      // The printer part is requested inside the branches that use it, so `abrir` works without
      // it.
      if (tipo === 'comprobar') await (await partes.impresoras()).comprobarImpresoraConectada(impresora);
      else if (tipo === 'imprimir')
        await (await partes.impresoras()).imprimirBuffer(impresora, Buffer.from(datos, 'base64'));
      else if (tipo === 'abrir') await abrirPdf(cascaron.abrirFuera, nombre, Buffer.from(datos, 'base64'));
      else throw new Error('Trabajo de impresión desconocido');
      return {};
    },
  });
}
