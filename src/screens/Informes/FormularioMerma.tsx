/*
 * Records a breakage or loss and hands the outcome to its parent. The typed fields live together
 * as raw text and are parsed only when the button is pressed; the chosen product and reason are
 * kept apart from them. registrar checks the value and the quantity, sends the record, and then
 * either clears the texts and calls alRegistrar or reports the failure through alFallar.
 */
import { useState } from 'react';
import { centimosDeTexto } from '../../../comun/dinero.ts';
import { PRODUCTO_TELEFONO } from '../../../comun/filasDeSistema.ts';
import { numeroDeTexto } from '../../../comun/numeros.ts';
import { Boton } from '../../components/Boton.tsx';
import { Campo, Entrada } from '../../components/Campo.tsx';
import { EntradaNumero } from '../../components/EntradaNumero.tsx';
import { SelectorTactil } from '../../components/SelectorTactil.tsx';
import { mensajeDeError } from '../../utils/errores.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarConsulta } from '../../utils/servidor/usarConsulta.ts';
import estilos from './FormularioMerma.module.css';

const EN_BLANCO = { concepto: '', cantidad: '1', valor: '', nota: '' };

interface PropsDeMerma {
  motivos: readonly string[];
  alRegistrar(): void;
  alFallar(mensaje: string): void;
}

/** The product and the reason stay for the next record. */
export function FormularioMerma({ motivos, alRegistrar, alFallar }: PropsDeMerma) {
  const productos = usarConsulta((api) => api.getProductos()).datos ?? [];
  // 0 means no product from the menu: it is the selector's first option, which brings up the field
  // for a free concept.
  const [productoId, ponerProducto] = useState(0);
  // Read once at mounting: a later list of motivos does not change the reason already chosen.
  const [motivo, ponerMotivo] = useState(motivos[0] ?? 'Otro');
  const [textos, ponerTextos] = useState(EN_BLANCO);
  const escribir = (campo: keyof typeof textos) => (texto: string) =>
    ponerTextos({ ...textos, [campo]: texto });

  async function registrar() {
    // Blank and unreadable are kept apart: blank gives undefined and is sent without a value,
    // while null from the parser stops the record. Testing for null, not for falsiness, lets a
    // value of 0 through.
    const valor = textos.valor.trim() ? centimosDeTexto(textos.valor, { min: 0 }) : undefined;
    if (valor === null) return alFallar('El valor por unidad debe ser un número en euros (p.ej. 1.50)');
    const cantidad = numeroDeTexto(textos.cantidad);
    if (cantidad === null) return alFallar('La cantidad debe ser un número (p.ej. 2 o 1,5)');
    // Just one of the two goes out. A concept typed before a product was picked stays in textos
    // but is not sent.
    const que = productoId ? { producto_id: productoId } : { concepto: textos.concepto };
    try {
      await clienteApi.crearMerma({ ...que, cantidad, motivo, valor, nota: textos.nota });
      // Reached only when the request succeeded, so after a failure the typed texts are still
      // there for another try.
      ponerTextos(EN_BLANCO);
      alRegistrar();
    } catch (fallo) {
      alFallar(mensajeDeError(fallo));
    }
  }

  return (
    <section className={estilos.formulario}>
      <h2>Registrar una rotura o merma</h2>
      <Campo rotulo="Producto de la carta" className={productoId ? estilos.doble : undefined}>
        <SelectorTactil
          ariaLabel="Producto de la carta"
          value={productoId}
          onChange={ponerProducto}
          opciones={[
            { value: 0, label: '— Otro (escribir) —' },
            ...productos
              .filter(({ nombre }) => nombre !== PRODUCTO_TELEFONO)
              .map(({ id, nombre }) => ({ value: id, label: nombre })),
          ]}
        />
      </Campo>
      {!productoId && (
        <Campo rotulo="Concepto">
          <Entrada
            placeholder="p.ej. Copa de vino"
            value={textos.concepto}
            onChange={({ target }) => escribir('concepto')(target.value)}
          />
        </Campo>
      )}
      <Campo rotulo="Cantidad">
        <EntradaNumero value={textos.cantidad} onChange={escribir('cantidad')} />
      </Campo>
      <Campo rotulo="Motivo">
        <SelectorTactil
          ariaLabel="Motivo"
          value={motivo}
          onChange={ponerMotivo}
          opciones={motivos.map((value) => ({ value, label: value }))}
        />
      </Campo>
      <Campo rotulo={`Valor por unidad (€)${productoId ? ' — vacío = su coste' : ''}`}>
        <EntradaNumero placeholder="0.00" value={textos.valor} onChange={escribir('valor')} />
      </Campo>
      <Campo rotulo="Nota" className={estilos.doble}>
        <Entrada
          placeholder="opcional"
          value={textos.nota}
          onChange={({ target }) => escribir('nota')(target.value)}
        />
      </Campo>
      <Boton ocupado="Registrando…" onClick={registrar}>
        Registrar
      </Boton>
    </section>
  );
}
