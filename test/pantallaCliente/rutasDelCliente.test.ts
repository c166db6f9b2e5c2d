// The screens and the server are compiled apart: only this test notices a call whose route is gone.
import { expect, test } from 'vitest';
import { rutas } from '../../server/areas.ts';
import { crearPantallaClienteRouter } from '../../server/routes/pantallaCliente.ts';
import type { PantallaCliente } from '../../server/services/pantallaCliente/pantallaCliente.ts';

type Pedir = (ruta: string, opciones?: { method?: string }) => Promise<unknown>;
type Cliente = Record<string, (...argumentos: unknown[]) => unknown>;

// Through a variable, so that the server's compiler stays out of code that needs a browser's types.
const modulo = '../../src/utils/servidor/clienteApi.ts';
const { crearClienteApi }: { crearClienteApi(pedir: Pedir): Cliente } = await import(modulo);

/** It passes for an id, a list or a record, and is written «1» in a path. */
const COMODIN = Object.assign([1], { secciones: [] });

test('every method of the API client asks for a route that the server has', async () => {
  const pantalla = ['/api/pantalla-cliente', crearPantallaClienteRouter({} as PantallaCliente)] as const;
  const servidas = [...rutas, pantalla].flatMap(([prefijo, router]) =>
    router.stack.flatMap(
      ({ route }) =>
        route?.stack.flatMap(({ method }) =>
          [route.path]
            .flat()
            .map(
              (ruta) => `${method.toUpperCase()} ${prefijo}${ruta.replace(/:\w+/g, '1').replace(/\/$/, '')}`,
            ),
        ) ?? [],
    ),
  );

  let pedida = '';
  const cliente = crearClienteApi(async (ruta, { method = 'GET' } = {}) => {
    pedida = `${method} ${ruta}`;
  });
  const sinRuta: string[] = [];
  for (const [nombre, llamar] of Object.entries(cliente)) {
    pedida = '';
    const direccion = await llamar(COMODIN, COMODIN, COMODIN);
    const [peticion = ''] = (pedida || `GET ${direccion}`).split('?');
    if (!servidas.includes(peticion)) sinRuta.push(`${nombre}: ${peticion}`);
  }
  expect(sinRuta).toEqual([]);
});
