/*
 * Creates or edits an inventory product in a dialog. The fields are local text, filled once from
 * the insumo, and are checked and converted when the form is submitted. A problem found on the way
 * is thrown and shown in the band, with the dialog still open. After a successful save the dialog
 * closes and the parent is told to refresh.
 */
import { useState } from 'react';
import type { Insumo } from '../../../../comun/tipos/stock.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { COMO_CANTIDAD, cantidadDeTexto, textoCantidad } from '../../../utils/catalogo/articulos.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';

interface PropsDeInsumo {
  /** Absent for a new one. */
  insumo: Insumo | undefined;
  alGuardar(): unknown;
  alCerrar(): void;
}

export function ModalInsumo({ insumo, alGuardar, alCerrar }: PropsDeInsumo) {
  // Kept as text so that it can be compared with the field later; a new product starts from the
  // text for 0.
  const stockInicial = textoCantidad(insumo?.stock_actual ?? 0);
  const [nombre, ponerNombre] = useState(insumo?.nombre ?? '');
  const [unidad, ponerUnidad] = useState(insumo?.unidad ?? '');
  const [stock, ponerStock] = useState(stockInicial);
  const { ocupado, error, ejecutar } = usarAccion();

  // Picks the stock to write. If the dialog opened with 10, the field was left alone and sales
  // have since brought it to 8, the result is 8. Null means the typed text is not a quantity.
  async function cantidad(): Promise<number | null> {
    // The comparison is between texts, so typing the opening quantity again counts as untouched. A
    // new product takes what is in the field, and a blank field counts as 0. Should the product no
    // longer be in the fresh list, the copy the dialog was opened with supplies the quantity.
    if (!insumo || stock !== stockInicial) return cantidadDeTexto(stock.trim() || '0', unidad);
    // Untouched: sales go on while the dialog is open, and the save must not write the old quantity back.
    return ((await clienteApi.getInsumos()).find(({ id }) => id === insumo.id) ?? insumo).stock_actual;
  }

  async function guardar() {
    if (!nombre.trim()) throw new Error('El nombre es obligatorio');
    const stock_actual = await cantidad();
    // Only null is refused; 0 is a valid stock and must pass.
    if (stock_actual === null) throw new Error(`Stock actual: ${COMO_CANTIDAD.toLowerCase()}.`);
    const cuerpo = { nombre: nombre.trim(), unidad: unidad.trim(), stock_actual };
    await (insumo ? clienteApi.updateInsumo(insumo.id, cuerpo) : clienteApi.createInsumo(cuerpo));
    // Both callbacks run after the save has resolved, so a failed request leaves the dialog and
    // its text in place.
    alCerrar();
    alGuardar();
  }

  return (
    <ModalFormulario
      {...{ ocupado, alCerrar }}
      titulo={insumo ? 'Editar producto de inventario' : 'Nuevo producto de inventario'}
      enviar="Guardar"
      listo
      alEnviar={() => ejecutar(guardar)}
    >
      {error && <Banda tipo="mal">{error}</Banda>}
      <Campo rotulo="Nombre">
        <Entrada
          data-foco
          placeholder="p.ej. Masa de pizza"
          value={nombre}
          onChange={({ target }) => ponerNombre(target.value)}
        />
      </Campo>
      <Campo
        rotulo="Unidad — opcional"
        ayuda='Cómo se mide (p.ej. "kg", "L", "barriles", "uds"). Solo es para verlo claro en la lista.'
      >
        <Entrada placeholder="kg" value={unidad} onChange={({ target }) => ponerUnidad(target.value)} />
      </Campo>
      <Campo rotulo="Stock actual">
        <EntradaNumero placeholder="0" value={stock} onChange={ponerStock} />
      </Campo>
    </ModalFormulario>
  );
}
