/*
 * Draws one screen with two tabs, customers and suppliers, and keeps the state that its header
 * shares with the panel below. The header button puts 'nuevo' in the sheet state of the tab on
 * show, and the panel receives that state and its setter, so a sheet can be opened from either
 * place. The tab and the range of days are held through recordarEstado, while the open sheets are
 * plain state. Without permission to read suppliers, the tabs disappear and the customers are
 * shown.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import type { Cliente } from '../../../comun/tipos/cliente.ts';
import type { Proveedor } from '../../../comun/tipos/proveedor.ts';
import { Boton } from '../../components/Boton.tsx';
import { FiltroDias } from '../../components/FiltroDias.tsx';
import { Pestanas } from '../../components/Pestanas.tsx';
import piezas from '../../estilos/piezas.module.css';
import { recordarEstado } from '../../utils/memoria.ts';
import { RANGO_VACIO } from '../../utils/rangoDeDias.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { PanelProveedores } from '../Proveedores/PanelProveedores.tsx';
import { PanelClientes } from './PanelClientes.tsx';

const PESTANAS = [
  { value: 'clientes', label: 'Clientes' },
  { value: 'proveedores', label: 'Proveedores' },
] as const;

const IDS = PESTANAS.map(({ value }) => value);

/** The customers and, for the roles that may see them, the suppliers. */
export function ClientesScreen() {
  const [pestana, ponerPestana] = recordarEstado('clientes_pestana', 'clientes', IDS);
  const [dias, ponerDias] = recordarEstado('proveedores_dias', RANGO_VACIO);
  // Null means no sheet, 'nuevo' a blank one, and a record the one being edited. Each tab has its
  // own, so the two kinds never mix.
  const [cliente, abrirCliente] = useState<Cliente | 'nuevo' | null>(null);
  const [proveedor, abrirProveedor] = useState<Proveedor | 'nuevo' | null>(null);
  const conProveedores = !usarImpedimento('GET', '/api/proveedores');
  // The remembered tab may be 'proveedores' for a user who may not read them. Both conditions are
  // needed: the customers show instead, and the stored choice is left as it was.
  const enProveedores = conProveedores && pestana === 'proveedores';
  return (
    <section className={piezas.columnaPantalla}>
      <header className={piezas.cabeza}>
        <h1 className={piezas.estira}>{enProveedores ? 'Proveedores' : 'Clientes'}</h1>
        {enProveedores && (
          <FiltroDias valor={dias} onChange={ponerDias} tituloQuitar="Quitar el filtro de fechas" />
        )}
        <Boton
          tono="lleno"
          icono={Plus}
          onClick={() => (enProveedores ? abrirProveedor : abrirCliente)('nuevo')}
        >
          {enProveedores ? 'Nuevo proveedor' : 'Nuevo cliente'}
        </Boton>
      </header>
      {conProveedores && (
        <Pestanas
          etiqueta="Clientes o proveedores"
          opciones={PESTANAS}
          value={pestana}
          onChange={(nueva) => ponerPestana(nueva)}
        />
      )}
      {enProveedores ? (
        <PanelProveedores ficha={proveedor} onFicha={abrirProveedor} dias={dias} />
      ) : (
        <PanelClientes ficha={cliente} onFicha={abrirCliente} />
      )}
    </section>
  );
}
