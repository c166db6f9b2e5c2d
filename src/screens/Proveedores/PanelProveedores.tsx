/*
 * Lists the suppliers with what was paid to each from the till, and lets the user search, pick
 * one, retire or recover them and open their sheet. One load feeds everything: the counts, the
 * choices, the rows and the total are derived from it on each render, so no second copy has to be
 * kept in step. Changes go to the server first and the list is then loaded again. Which sheet is
 * open and which days count belong to the parent; the search, the chosen supplier and the switch
 * for retired ones live here.
 */
import { type ReactNode, useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import { conPuntos } from '../../../comun/textos.ts';
import type { Proveedor } from '../../../comun/tipos/proveedor.ts';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Buscador } from '../../components/Buscador.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { Interruptor } from '../../components/Interruptor.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import piezas from '../../estilos/piezas.module.css';
import { mensajeDeError } from '../../utils/errores.ts';
import { fechaHoraServidor } from '../../utils/fechas.ts';
import { preguntar } from '../../utils/preguntar.ts';
import type { RangoDeDias } from '../../utils/rangoDeDias.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarError } from '../../utils/usarError.ts';
import { buscarProveedores, datosQueFaltanProveedor, nombreFormaPagoProveedor } from './fichaProveedor.ts';
import { ModalProveedor } from './ModalProveedor.tsx';
import estilos from './PanelProveedores.module.css';

interface PropsDePanel {
  /**
   * Null keeps the modal closed, 'nuevo' opens an empty sheet, and a supplier opens that one for
   * editing.
   */
  ficha: Proveedor | 'nuevo' | null;
  /**
   * The panel calls it with a supplier to open its sheet and with null to close it; 'nuevo' comes
   * only from the parent.
   */
  onFicha(ficha: Proveedor | null): void;
  /**
   * An empty desde means no range at all, and the amounts then cover all time.
   */
  dias: RangoDeDias;
}

/** The suppliers, with what the tills paid each of them ever or in some days. */
export function PanelProveedores({ ficha, onFicha, dias }: PropsDePanel) {
  // The range is sent with the request, so pagado already comes limited to those days; claves
  // names both ends because a new range needs a new load.
  const carga = usarDatos((api) => api.getProveedores({ todos: true, ...dias }), {
    ambitos: ['proveedores'],
    eventos: ['caja:movimiento'],
    claves: [dias.desde, dias.hasta],
  });
  // Load errors and failed actions share one band, since hacer writes through the same ponerError.
  const { error, ponerError } = usarError(carga.error);
  const [conBajas, ponerConBajas] = useState(false);
  // Zero stands for all suppliers and matches the first option of the selector.
  const [elegidoId, elegir] = useState(0);
  const [busqueda, ponerBusqueda] = useState('');

  const conDias = dias.desde !== '';
  const todos = carga.datos?.proveedores ?? [];
  // Counted over the whole load, not over what is shown; otherwise the switch that reveals the
  // retired ones would vanish while it is off.
  const bajas = todos.filter(({ activo }) => !activo).length;
  const mostrados = todos.filter(({ activo }) => activo || conBajas);
  // Looked up among the visible ones. Hiding the retired while one of them is chosen falls back to
  // the full list, and the selector to 0, without touching elegidoId.
  const elegido = mostrados.find(({ id }) => id === elegidoId);
  // Within a range, suppliers with nothing paid drop out, unless one was picked by hand: with 0
  // and 4500 paid only the second is listed, yet picking the first still shows it. The search
  // narrows either case.
  const filas = buscarProveedores(
    elegido ? [elegido] : mostrados.filter(({ pagado }) => !conDias || pagado > 0),
    busqueda,
  );

  // Reloads after a change that succeeded, so the rows show what the server holds; a failed change
  // leaves the list as it was and puts its message in the band.
  const hacer = (cambio: Promise<unknown>) =>
    cambio.then(carga.recargar, (fallo) => ponerError(mensajeDeError(fallo)));

  // Nothing is sent unless the question is answered with yes.
  async function darDeBaja({ id, nombre }: Proveedor) {
    const texto = 'Dejará de salir en la caja; sus pagos anteriores se conservan y se puede recuperar.';
    if (await preguntar({ titulo: `¿Dar de baja a ${nombre}?`, texto, seguir: 'Dar de baja' }))
      await hacer(clienteApi.bajaProveedor(id));
  }

  // Goes from the narrowest cause to the widest: a search without matches, then a range without
  // payments although suppliers are shown, and last an empty list.
  function sinFilas(): string {
    if (busqueda.trim()) return 'Ningún proveedor coincide con la búsqueda.';
    if (conDias && mostrados.length)
      return 'No se ha pagado a ningún proveedor desde la caja en esas fechas.';
    return 'Todavía no hay proveedores: dalos de alta con «Nuevo proveedor» o escribiendo su nombre en una salida de caja.';
  }

  // Rebuilt on each render because the total depends on the current rows: 4500 and 1250 left after
  // filtering give a foot of 5750 cents. Without rows there is no foot.
  const columnas: Columna<Proveedor>[] = [
    { id: 'nombre', titulo: 'Proveedor', celda: celdaDeNombre, pie: filas.length ? 'Total' : undefined },
    ...COLUMNAS_DE_FICHA,
    {
      id: 'pagado',
      titulo: 'Pagado en caja',
      cifra: true,
      // Nothing paid shows as a dash when no range is set, but as a zero amount within a range,
      // where the figure answers for those days.
      celda: ({ pagado }) => (pagado > 0 || conDias ? formatoEuros(pagado) : '—'),
      pie: filas.length ? formatoEuros(filas.reduce((suma, { pagado }) => suma + pagado, 0)) : undefined,
    },
    {
      id: 'acciones',
      titulo: 'Acciones',
      // Retiring asks first; recovering sends only activo and goes ahead at once, as it can be
      // undone with the other button.
      celda: (proveedor) => (
        <span className={piezas.fila}>
          <Boton onClick={() => onFicha(proveedor)}>Ficha</Boton>
          {proveedor.activo ? (
            <Boton tono="quita" onClick={() => darDeBaja(proveedor)}>
              Baja
            </Boton>
          ) : (
            <Boton onClick={() => hacer(clienteApi.actualizarProveedor(proveedor.id, { activo: true }))}>
              Recuperar
            </Boton>
          )}
        </span>
      ),
    },
  ];
  // The empty text appears only after an answer has come; when the load failed, the error band is
  // left to explain it.
  return (
    <>
      <div className={piezas.cabeza}>
        <Buscador
          placeholder="Buscar por nombre, NIF, categoría o producto…"
          aria-label="Buscar proveedor"
          value={busqueda}
          alCambiar={ponerBusqueda}
        />
        <SelectorTactil
          ariaLabel="Filtrar por proveedor"
          className={estilos.cual}
          value={elegido?.id ?? 0}
          onChange={elegir}
          opciones={[
            { value: 0, label: 'Todos los proveedores' },
            ...mostrados.map(({ id, nombre }) => ({ value: id, label: nombre })),
          ]}
        />
        {bajas > 0 && (
          <Interruptor activo={conBajas} alCambiar={ponerConBajas}>
            Ver dados de baja ({bajas})
          </Interruptor>
        )}
      </div>
      <BandaDeError {...{ error, ponerError }} />
      <div className={piezas.listado}>
        <Tabla
          etiqueta="Proveedores"
          columnas={columnas}
          filas={filas}
          claveDeFila={({ id }) => id}
          claseDeFila={({ activo }) => !activo && estilos.deBaja}
          vacia={carga.cargando ? 'Cargando…' : carga.datos && sinFilas()}
        />
      </div>
      {ficha && (
        <ModalProveedor
          proveedor={ficha === 'nuevo' ? null : ficha}
          onClose={() => onFicha(null)}
          onGuardado={() => {
            // Closes at once and lets the reload run on its own, so the old rows may stay until
            // the answer arrives.
            onFicha(null);
            void carga.recargar();
          }}
        />
      )}
    </>
  );
}

/**
 * An empty text or null is returned as it is and draws nothing, which spares the cells an empty
 * note.
 */
const Debajo = ({ children }: { children: ReactNode }) =>
  children && <div className={piezas.nota}>{children}</div>;

/**
 * Missing data is flagged only for active suppliers; a retired one carries just its own badge.
 */
function celdaDeNombre(proveedor: Proveedor): ReactNode {
  const faltan = datosQueFaltanProveedor(proveedor);
  return (
    <>
      <div>
        <b>{proveedor.nombre}</b>
      </div>
      <Debajo>{proveedor.razon_social}</Debajo>
      {!proveedor.activo && <Insignia>Dado de baja</Insignia>}
      {proveedor.activo && faltan.length > 0 && (
        <>
          <Insignia tono="ojo">Faltan datos</Insignia>
          <Debajo>{faltan.join(', ')}</Debajo>
        </>
      )}
    </>
  );
}

const COLUMNAS_DE_FICHA: readonly Columna<Proveedor>[] = [
  {
    id: 'categoria',
    titulo: 'Categoría',
    celda: ({ categoria, productos }) => (
      <>
        {categoria || '—'}
        <Debajo>{productos}</Debajo>
      </>
    ),
  },
  {
    id: 'contacto',
    titulo: 'Contacto',
    // The dash means no contact of any kind: with a phone but no person the first line stays blank
    // and the phone appears below.
    celda: ({ persona_contacto, telefono, movil, email }) => (
      <>
        {persona_contacto || (!telefono && !movil && !email && '—')}
        <Debajo>{conPuntos(telefono, movil)}</Debajo>
        <Debajo>{email}</Debajo>
      </>
    ),
  },
  { id: 'nif', titulo: 'NIF / CIF', celda: ({ nif }) => nif || '—' },
  {
    id: 'forma',
    titulo: 'Forma de pago',
    // The form last used in a payment wins over the one on the sheet. The note gives the date of
    // that payment, or says the form comes from the sheet when none is known.
    celda({ ultima_forma_pago, forma_pago, ultimo_pago }) {
      const forma = ultima_forma_pago || forma_pago;
      return (
        <>
          {forma ? nombreFormaPagoProveedor(forma) : '—'}
          <Debajo>
            {ultimo_pago ? `Último pago: ${fechaHoraServidor(ultimo_pago)}` : forma_pago && 'Según su ficha'}
          </Debajo>
        </>
      );
    },
  },
];
