/*
 * Lists the machines of the restaurant, saves their settings and tries their printers and cash
 * drawer. The id in the path is resolved by equipoDeRuta, and the printing routes turn it into a
 * destination before they send anything. Saving also tells the connected screens.
 */
import type { Request } from 'express';
import { type EquipoConectado, PRINCIPAL } from '../../comun/tipos/equipo.ts';
import { baseDe, crearRouter, ioDe } from '../compartidos.ts';
import { transaccion } from '../db/sqlite.ts';
import { PULSO_CAJON } from '../services/caja/cajonService.ts';
import { equiposConectados } from '../services/equipos/equiposConectados.ts';
import {
  equipoDeReq,
  esTerminal,
  guardarAjustes,
  idCanonico,
  listarEquipos,
} from '../services/equipos/equiposService.ts';
import { crearDestino, type Destino, imprimirEn, probarEn } from '../services/impresion/destinoImpresion.ts';
import { fallo } from '../utils/fallo.ts';

export const equiposRouter = crearRouter();

/**
 * 'yo' stands for the machine that asks. Any other id has to be the principal's or pass
 * esTerminal, or the answer is 400; it comes out in canonical form, which is what PUT compares
 * with the listed ids.
 */
function equipoDeRuta(req: Request): string {
  const id = String(req.params.id);
  if (id === 'yo') return equipoDeReq(req);
  if (id !== PRINCIPAL && !esTerminal(id)) throw fallo('Equipo no válido', 400);
  return idCanonico(id);
}

const destinoDeRuta = (req: Request): Destino => crearDestino(baseDe(req), ioDe(req), equipoDeRuta(req));

function listarConectados(req: Request): EquipoConectado[] {
  const conectados = equiposConectados(ioDe(req));
  // The principal counts as connected without a socket; another machine needs its id in the set.
  return listarEquipos(baseDe(req)).map((equipo) => ({
    ...equipo,
    conectado: equipo.principal || conectados.has(equipo.id),
  }));
}

equiposRouter.get('/', (req, res) => {
  res.json({ yo: equipoDeReq(req), equipos: listarConectados(req) });
});

equiposRouter.put('/:id', (req, res) => {
  const equipo = equipoDeRuta(req);
  // Saving and reading back share one transaction, so the answer shows what was just written.
  // `principalRecupera` appears only when the service reports it.
  const guardado = transaccion(baseDe(req), () => {
    const { principalRecupera } = guardarAjustes(baseDe(req), equipo, req.body ?? {});
    return {
      ...listarConectados(req).find(({ id }) => id === equipo),
      ...(principalRecupera ? { principalRecupera } : {}),
    };
  });
  // Sent after the transaction, so that a screen that reloads on the event finds the settings
  // saved.
  ioDe(req).emit('equipos:cambio', { equipo });
  ioDe(req).emit('datos:cambio', { ambito: 'config' });
  res.json(guardado);
});

equiposRouter.get('/:id/impresoras', async (req, res) => {
  res.json(await destinoDeRuta(req).listar());
});

equiposRouter.post('/:id/probar', async (req, res) => {
  await probarEn(destinoDeRuta(req), impresoraPedida(req));
  res.json({ ok: true });
});

/** It belongs to no till: nothing is recorded. */
equiposRouter.post('/:id/probar-cajon', async (req, res) => {
  await imprimirEn(destinoDeRuta(req), impresoraPedida(req), PULSO_CAJON);
  res.json({ ok: true });
});

/**
 * A name made of blanks counts as none and gives 400 before anything reaches a printer.
 */
function impresoraPedida(req: Request): string {
  const impresora = String(req.body?.impresora ?? '').trim();
  if (!impresora) throw fallo('Elige primero la impresora', 400);
  return impresora;
}
