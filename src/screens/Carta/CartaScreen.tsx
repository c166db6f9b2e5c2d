/*
 * Lays out the menu editor and owns the state its parts share: the chosen tab, the open dialog,
 * the notices and the catalogue. The remembered tab decides between the stock panel and the menu
 * view with its channel tabs, tools, families and products. The parts of the menu view ask for a
 * dialog through abrir, and DialogoDeCarta, drawn once beside them, works on the same catalogue
 * and notices. The notices are created before the catalogue because usarCatalogo takes them.
 */
import { useState } from 'react';
import { Banda } from '../../components/Banda.tsx';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Grupo } from '../../components/Grupo.tsx';
import { usarAjustes } from '../../utils/ajustes/ajustes.ts';
import { recordarEstado } from '../../utils/memoria.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { HerramientasDeCarta, PestanasCanal } from './BarraDeCarta.tsx';
import estilos from './CartaScreen.module.css';
import { type Dialogo, DialogoDeCarta } from './DialogoDeCarta.tsx';
import { PanelCategorias } from './familias/PanelCategorias.tsx';
import { PanelInventario } from './inventario/PanelInventario.tsx';
import { PanelProductos } from './PanelProductos.tsx';
import { usarAvisos } from './usarAvisos.ts';
import { usarCatalogo } from './usarCatalogo.ts';

const PESTANAS_CARTA = [
  { value: 'carta', label: 'Carta' },
  { value: 'inventario', label: 'Productos de inventario' },
];
/**
 * Derived from the options, so the values given to recordarEstado stay in step with the tabs on
 * show.
 */
const PESTANAS = PESTANAS_CARTA.map(({ value }) => value);

/** The owner's editor: four menus over one set of families and products, and the stock behind them. */
export function CartaScreen() {
  const [pestana, ponerPestana] = recordarEstado('carta_pestana', 'carta', PESTANAS);
  // Null means no dialog is open; closing sets it back to null.
  const [dialogo, abrir] = useState<Dialogo | null>(null);
  const avisos = usarAvisos();
  const catalogo = usarCatalogo(avisos);
  const sinGestion = usarDatos(async (api) => (await api.getSinGestion()).activo, {
    eventos: ['stock:cambio'],
  });
  // Compared with false on purpose: until the answer arrives datos is not false, so stock stays
  // off while loading. A setting that is absent counts as enabled, since only 'no' turns it off.
  const conStock = usarAjustes().inventario_habilitado !== 'no' && sinGestion.datos === false;

  // Built once and placed in whichever view is open, so the way back to the other tab is there in
  // both.
  const pestanas = (
    <Grupo<string>
      etiqueta="Qué se edita"
      opciones={PESTANAS_CARTA}
      value={pestana}
      onChange={ponerPestana}
    />
  );
  const bandas = (
    <>
      <BandaDeError {...avisos} />
      {avisos.hecho && (
        <Banda tipo="bien" alCerrar={() => avisos.ponerHecho('')}>
          {avisos.hecho}
        </Banda>
      )}
    </>
  );

  return (
    <div className={estilos.pantalla}>
      {pestana === 'inventario' ? (
        <PanelInventario {...{ pestanas, bandas, avisos, sinGestion }} />
      ) : (
        <>
          <header className={estilos.cabeza}>
            {pestanas}
            <PestanasCanal catalogo={catalogo} />
          </header>
          <HerramientasDeCarta {...{ catalogo, avisos, abrir }} />
          {bandas}
          <div className={estilos.cuerpo}>
            <PanelCategorias {...{ catalogo, abrir }} />
            <PanelProductos {...{ catalogo, avisos, abrir, conStock }} />
          </div>
        </>
      )}
      {dialogo && (
        <DialogoDeCarta
          {...{ dialogo, catalogo, avisos, conStock }}
          sinGestion={sinGestion.datos === true}
          alCerrar={() => abrir(null)}
        />
      )}
    </div>
  );
}
