/*
 * Lists the customers with a search, and edits or deletes them. The list comes from usarDatos and
 * is patched in place with poner after each save or deletion, so the table changes without waiting
 * for another load. Which sheet is open is decided by the parent through ficha and onFicha; here
 * it also pauses the loading while it is not null. Filtering works on the loaded list, with no
 * request to the server.
 */
import { ReceiptText } from 'lucide-react';
import { useMemo, useState } from 'react';
import { clave } from '../../../comun/nombres.ts';
import type { Cliente } from '../../../comun/tipos/cliente.ts';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Buscador } from '../../components/Buscador.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import piezas from '../../estilos/piezas.module.css';
import { mensajeDeError } from '../../utils/errores.ts';
import { fechaServidor } from '../../utils/fechas.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarError } from '../../utils/usarError.ts';
import { ModalCliente } from './ModalCliente.tsx';

interface PropsDePanel {
  ficha: Cliente | 'nuevo' | null;
  onFicha(ficha: Cliente | null): void;
}

const SIN_CLIENTES =
  'Todavía no hay clientes registrados — se añaden solos cuando llaman por teléfono, o puedes darlos de alta a mano con "Nuevo cliente".';

export function PanelClientes({ ficha, onFicha }: PropsDePanel) {
  const carga = usarDatos((api) => api.getClientes(), {
    ambitos: ['clientes'],
    eventos: ['pedido:nuevo'],
    pausa: ficha !== null,
  });
  const { datos: clientes, poner } = carga;
  // A reload that fails behind the user's back leaves the list as it is.
  const { error, ponerError } = usarError(clientes ? '' : carga.error);
  // The table shows its rows by turns: without a search, an old customer would be many taps away.
  const [busqueda, ponerBusqueda] = useState('');
  // Kept between renders, so the filter runs again only when the list or the search changes, not
  // when a sheet opens.
  const filas = useMemo(() => buscarClientes(clientes ?? [], busqueda), [clientes, busqueda]);

  // The row leaves the list only after the server has accepted the deletion; a refusal leaves it
  // in place and shows the error. Answering no to the question ends it before any request.
  async function eliminar({ id, nombre, telefono }: Cliente) {
    const titulo = `¿Eliminar a ${nombre || telefono || 'este cliente'}?`;
    const texto = 'Sus pedidos anteriores no se borran, pero dejarán de estar vinculados a él.';
    if (!(await preguntar({ titulo, texto, seguir: 'Eliminar' }))) return;
    try {
      await clienteApi.eliminarCliente(id);
      // The updater works on the list as it is when the answer arrives, which may have changed
      // since the tap. It may also be undefined, and then stays so.
      poner((antes) => antes?.filter((otro) => otro.id !== id));
    } catch (fallo) {
      ponerError(mensajeDeError(fallo));
    }
  }

  // Serves both edits and creations. A known id is replaced where it stands, so the row does not
  // jump; an unknown one goes first. If the list was never read, it starts as an empty one holding
  // just this customer.
  function alGuardar(cliente: Cliente) {
    poner((antes = []) =>
      antes.some(({ id }) => id === cliente.id)
        ? antes.map((otro) => (otro.id === cliente.id ? cliente : otro))
        : [cliente, ...antes],
    );
    onFicha(null);
  }

  // Built inside the component, unlike COLUMNAS, because its buttons need onFicha and eliminar.
  const acciones: Columna<Cliente> = {
    id: 'acciones',
    titulo: 'Acciones',
    celda: (cliente) => (
      <span className={piezas.fila}>
        <Boton onClick={() => onFicha(cliente)}>Editar</Boton>
        <Boton tono="quita" onClick={() => eliminar(cliente)}>
          Eliminar
        </Boton>
      </span>
    ),
  };
  // Tells three cases apart: customers exist but the search left none, the list was read and is
  // empty, or it was never read. In the last one this is undefined, so an empty table does not
  // claim that there are no customers when the load failed.
  const sinFilas = clientes?.length ? 'Ningún cliente coincide con la búsqueda.' : clientes && SIN_CLIENTES;
  return (
    <>
      <div className={piezas.fila}>
        <Buscador
          placeholder="Buscar por nombre, teléfono o NIF…"
          value={busqueda}
          alCambiar={ponerBusqueda}
        />
      </div>
      <BandaDeError {...{ error, ponerError }} />
      <div className={piezas.listado}>
        <Tabla
          etiqueta="Clientes"
          columnas={[...COLUMNAS, acciones]}
          filas={filas}
          primeraTanda={50}
          claveDeFila={({ id }) => id}
          vacia={carga.cargando ? 'Cargando…' : sinFilas}
        />
      </div>
      {ficha && (
        <ModalCliente
          cliente={ficha === 'nuevo' ? null : ficha}
          onClose={() => onFicha(null)}
          onGuardado={alGuardar}
        />
      )}
    </>
  );
}

/**
 * Both sides go through clave, so they are compared in the same form. The telephone goes in twice,
 * as written and with digits only: typing 600123456 finds «600 123 456». Null fields join as empty
 * text. A search that clave reduces to nothing returns the same array, unfiltered.
 */
function buscarClientes(clientes: Cliente[], texto: string): Cliente[] {
  const buscado = clave(texto);
  if (!buscado) return clientes;
  return clientes.filter(({ nombre, telefono, nif, razon_social }) =>
    clave([nombre, telefono, telefono?.replace(/\D/g, ''), nif, razon_social].join(' ')).includes(buscado),
  );
}

/**
 * One formatter for all rows, as building an Intl formatter costs far more than using it.
 */
const DIA = new Intl.DateTimeFormat('es-ES');

const COLUMNAS: readonly Columna<Cliente>[] = [
  { id: 'nombre', titulo: 'Nombre', celda: ({ nombre }) => <b>{nombre || '—'}</b> },
  { id: 'telefono', titulo: 'Teléfono', celda: ({ telefono }) => telefono || '—' },
  { id: 'direccion', titulo: 'Dirección', celda: ({ direccion }) => direccion || '—' },
  { id: 'llamadas', titulo: 'Veces llamado', cifra: true, celda: ({ veces_llamado }) => veces_llamado },
  { id: 'desde', titulo: 'Cliente desde', celda: ({ created_at }) => DIA.format(fechaServidor(created_at)) },
  {
    id: 'facturacion',
    titulo: 'Facturación',
    // Without a nif the cell shows a dash even if siempre_factura_completa is on. The tooltip
    // falls back from razon_social to nombre.
    celda: ({ nif, razon_social, nombre, siempre_factura_completa: siempre }) =>
      nif ? (
        <Insignia
          icono={ReceiptText}
          tono={siempre ? 'acento' : undefined}
          title={razon_social || nombre || undefined}
        >
          {siempre ? `${nif} · siempre completa` : nif}
        </Insignia>
      ) : (
        '—'
      ),
  },
];
