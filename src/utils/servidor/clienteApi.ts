// The one object through which screens talk to the server: a method for each call, an area in each file of `api/`.
import { apiAjustes } from '../api/ajustes.ts';
import { apiCaja } from '../api/caja.ts';
import { apiCatalogo } from '../api/catalogo.ts';
import { apiClientes } from '../api/clientes.ts';
import { apiEnlace } from '../api/enlace.ts';
import { apiFacturas } from '../api/facturas.ts';
import { apiInformes } from '../api/informes.ts';
import { apiMantenimiento } from '../api/mantenimiento.ts';
import { apiPantallaCliente } from '../api/pantallaCliente.ts';
import { apiPedidos } from '../api/pedidos.ts';
import { apiPersonal } from '../api/personal.ts';
import { apiReparto } from '../api/reparto.ts';
import { apiStock } from '../api/stock.ts';
import { apiTelefono } from '../api/telefono.ts';
import { crearVerbos } from '../api/verbos.ts';
import { type Pedir, pedirApi } from './pedirApi.ts';

export function crearClienteApi(pedir: Pedir) {
  const verbos = crearVerbos(pedir);
  return {
    ...apiPedidos(verbos),
    ...apiClientes(verbos),
    ...apiCaja(verbos),
    ...apiFacturas(verbos),
    ...apiReparto(verbos),
    ...apiTelefono(verbos),
    ...apiPantallaCliente(verbos),
    ...apiCatalogo(verbos),
    ...apiStock(verbos),
    ...apiPersonal(verbos),
    ...apiInformes(verbos),
    ...apiAjustes(verbos),
    ...apiMantenimiento(verbos),
    ...apiEnlace(verbos),
  };
}

export type ClienteApi = ReturnType<typeof crearClienteApi>;

export const clienteApi = crearClienteApi(pedirApi);

/** The same calls for reloads that nobody asked for: they fail rather than open a prompt. */
export const clienteApiDeFondo = crearClienteApi((ruta, opciones) =>
  pedirApi(ruta, { ...opciones, sinPreguntar: true }),
);
