/*
 * Edits the sheet of one supplier, new or stored, and lists its till movements below. The stored
 * record is turned into a form of plain texts once, when the modal mounts; typing changes only
 * that form, and saving parses it back into typed values before anything is sent. A new supplier
 * is created whole, while a stored one gets an update worked out against the starting form. The
 * movements load separately by id, so they share no state with what is being typed.
 */
import { useState } from 'react';
import { formatoEuros } from '../../../comun/dinero.ts';
import {
  FORMAS_PAGO_PROVEEDOR,
  type MovimientoDeProveedor,
  type Proveedor,
} from '../../../comun/tipos/proveedor.ts';
import { Campo, TextoLargo } from '../../components/Campo.tsx';
import { aLoAncho, camposDe, GrupoDeCampos } from '../../components/CamposDeFicha.tsx';
import { Insignia } from '../../components/Insignia.tsx';
import { ModalFormulario } from '../../components/ModalFormulario.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { esIgual, soloLoCambiado } from '../../utils/cambios.ts';
import { fechaHoraServidor } from '../../utils/fechas.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import {
  CATEGORIAS_PROVEEDOR,
  type FormularioProveedor,
  formularioProveedor,
  proveedorDeFormulario,
} from './fichaProveedor.ts';

interface PropsDeProveedor {
  /** Null for a new one. */
  proveedor: Proveedor | null;
  onClose(): void;
  /**
   * Receives the supplier as the server answered it, and is called only once the save has gone
   * through.
   */
  onGuardado(proveedor: Proveedor): void;
}

/**
 * The form is filled at mount and does not follow later changes of the proveedor prop, so the
 * caller has to unmount the modal between one supplier and the next.
 */
export function ModalProveedor({ proveedor, onClose, onGuardado }: PropsDeProveedor) {
  // Kept for the whole life of the modal as the baseline: guardar compares against it to build an
  // update, and editado compares against it to tell whether anything was typed. Replacing it
  // midway would make earlier edits look unchanged.
  const [inicial] = useState(() => formularioProveedor(proveedor));
  const [formulario, ponerFormulario] = useState(inicial);
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  // Builds on the latest form rather than the one of this render, so two changes made before the
  // next render both survive.
  const cambiar = (cual: keyof FormularioProveedor, texto: string) =>
    ponerFormulario((antes) => ({ ...antes, [cual]: texto }));
  // Binds the form and its setter once; each call below then needs just the key, the label and the
  // input's own settings.
  const campo = camposDe(formulario, cambiar);
  // A stored category outside the fixed list is added as an option of its own, so the selector can
  // still show it. With a supplier stored as 'Hielo' the options run '', 'Hielo', 'Frutas y
  // verduras' and so on.
  const propia =
    proveedor?.categoria && !CATEGORIAS_PROVEEDOR.includes(proveedor.categoria) ? [proveedor.categoria] : [];
  // The empty value comes first and reads 'Sin indicar', which also lets a category be taken off
  // again.
  const categorias = ['', ...propia, ...CATEGORIAS_PROVEEDOR].map((value) => ({
    value,
    label: value || 'Sin indicar',
  }));

  // Refuses a name of only spaces before any request. The rest runs inside ejecutar, including the
  // parsing.
  async function guardar() {
    if (!formulario.nombre.trim()) return ponerError('El nombre del proveedor es obligatorio.');
    const guardado = await ejecutar(() => {
      // Throws when the minimum order or the payment term cannot be read, and so comes before
      // either API call: nothing is sent from a form that is half readable.
      const datos = proveedorDeFormulario(formulario);
      // Both forms are parsed before they are compared, so amounts meet as cents and not as typed
      // text: changing '60,00' to '60' gives 6000 on both sides.
      return proveedor
        ? clienteApi.actualizarProveedor(proveedor.id, soloLoCambiado(datos, proveedorDeFormulario(inicial)))
        : clienteApi.crearProveedor(datos);
    });
    // Without a saved supplier the modal stays open and keeps what was typed.
    if (guardado) onGuardado(guardado);
  }

  // The name takes the focus only for a new supplier. Movements are drawn only for a stored one,
  // since they are fetched by its id.
  return (
    <ModalFormulario
      titulo={proveedor?.nombre ?? 'Nuevo proveedor'}
      enviar={ocupado ? 'Guardando…' : 'Guardar'}
      ancho="mayor"
      listo
      editado={!esIgual(formulario, inicial)}
      {...{ ocupado, error }}
      alEnviar={guardar}
      alCerrar={onClose}
    >
      <GrupoDeCampos titulo="Datos fiscales">
        {campo('nombre', 'Nombre (obligatorio)', {
          placeholder: 'p.ej. Frutas del Sur',
          maxLength: 120,
          autoFocus: !proveedor,
        })}
        {campo('razon_social', 'Razón social', {
          placeholder: 'Nombre que sale en sus facturas',
          maxLength: 160,
        })}
        {campo('nif', 'NIF / CIF', { placeholder: 'p.ej. R12345674', maxLength: 20 })}
        {campo('direccion', 'Dirección', { placeholder: 'Calle y número', maxLength: 200 })}
        {campo('codigo_postal', 'Código postal', { inputMode: 'numeric', maxLength: 12 })}
        {campo('poblacion', 'Población', { maxLength: 80 })}
        {campo('provincia', 'Provincia', { maxLength: 80 })}
        {campo('pais', 'País', { maxLength: 60 })}
      </GrupoDeCampos>
      <GrupoDeCampos titulo="Contacto">
        {campo('persona_contacto', 'Persona de contacto', {
          placeholder: 'Comercial o repartidor',
          maxLength: 80,
        })}
        {campo('telefono', 'Teléfono', { inputMode: 'tel', maxLength: 30 })}
        {campo('movil', 'Móvil / WhatsApp', { inputMode: 'tel', maxLength: 30 })}
        {campo('email', 'Email', { type: 'email', maxLength: 120 })}
        {campo('web', 'Página web', { maxLength: 160, className: aLoAncho })}
      </GrupoDeCampos>
      <GrupoDeCampos titulo="Productos y pedidos">
        <Campo rotulo="Categoría">
          <SelectorTactil
            ariaLabel="Categoría"
            opciones={categorias}
            value={formulario.categoria}
            onChange={(valor) => cambiar('categoria', valor)}
          />
        </Campo>
        {campo('registro_sanitario', 'Nº de registro sanitario (RGSEAA)', {
          placeholder: 'En proveedores de alimentos',
          maxLength: 40,
        })}
        {campo('productos', 'Qué suministra', {
          placeholder: 'p.ej. tomate, lechuga, cebolla',
          maxLength: 400,
          className: aLoAncho,
        })}
        {campo('dias_pedido', 'Días para pedir', {
          placeholder: 'p.ej. lunes antes de las 12:00',
          maxLength: 120,
        })}
        {campo('dias_reparto', 'Días de reparto', { placeholder: 'p.ej. martes y viernes', maxLength: 120 })}
        {campo('pedido_minimo', 'Pedido mínimo (€)', { placeholder: '0,00', inputMode: 'decimal' })}
      </GrupoDeCampos>
      <GrupoDeCampos titulo="Pagos">
        <Campo rotulo="Forma de pago">
          <SelectorTactil
            ariaLabel="Forma de pago"
            opciones={FORMAS_PAGO_PROVEEDOR}
            value={formulario.forma_pago}
            onChange={(valor) => cambiar('forma_pago', valor)}
          />
        </Campo>
        {campo('plazo_pago_dias', 'Plazo de pago (días)', {
          placeholder: '0 = al contado',
          inputMode: 'numeric',
          maxLength: 3,
        })}
        {campo('iban', 'IBAN', { placeholder: 'ES00 0000 0000 0000 0000 0000', maxLength: 42 })}
        {campo('titular_cuenta', 'Titular de la cuenta', { maxLength: 160 })}
        <Campo rotulo="Notas" className={aLoAncho}>
          <TextoLargo
            placeholder="Descuentos, devoluciones, horario…"
            maxLength={600}
            value={formulario.notas}
            onChange={({ target }) => cambiar('notas', target.value)}
          />
        </Campo>
      </GrupoDeCampos>
      {proveedor && <Movimientos id={proveedor.id} />}
    </ModalFormulario>
  );
}

const SIN_MOVIMIENTOS =
  'Todavía no hay ninguno. Al hacer una salida o una entrada de caja, elige este proveedor.';

/**
 * Fetches the supplier again for its movements and names the till's movement event, so the list
 * does not depend on the record the modal was opened with.
 */
function Movimientos({ id }: { id: number }) {
  const { datos, error } = usarDatos((api) => api.getProveedor(id), { eventos: ['caja:movimiento'] });
  const titulo = 'Pagos y entradas desde la caja';
  // Until data arrives the empty table shows the load error, if there is one; the text saying
  // there are no movements waits for an actual answer.
  return (
    <GrupoDeCampos titulo={titulo}>
      <Tabla
        etiqueta={titulo}
        columnas={COLUMNAS}
        filas={datos?.movimientos ?? []}
        claveDeFila={(movimiento) => movimiento.id}
        vacia={datos ? SIN_MOVIMIENTOS : error}
      />
    </GrupoDeCampos>
  );
}

/**
 * Declared below Movimientos, which is fine because it is read only when that component renders,
 * after the module has finished loading.
 */
const COLUMNAS: readonly Columna<MovimientoDeProveedor>[] = [
  { id: 'fecha', titulo: 'Fecha', celda: ({ created_at }) => fechaHoraServidor(created_at) },
  {
    id: 'tipo',
    titulo: 'Tipo',
    // Only 'entrada' is told apart; whatever else comes is shown as a payment, and the amount
    // column follows the same rule.
    celda: ({ tipo }) =>
      tipo === 'entrada' ? <Insignia tono="bien">Entrada</Insignia> : <Insignia>Pago</Insignia>,
  },
  { id: 'nota', titulo: 'Nota', celda: ({ nota }) => nota },
  {
    id: 'importe',
    titulo: 'Importe',
    cifra: true,
    // The sign comes from tipo and not from the amount: 1250 gets a plus in an 'entrada' row and a
    // minus in the others.
    celda: ({ tipo, importe }) => `${tipo === 'entrada' ? '+' : '−'}${formatoEuros(importe)}`,
  },
];
