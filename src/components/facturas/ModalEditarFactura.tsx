/*
 * Edits an issued invoice, or issues a cancelled one again, through one form with three modes:
 * change in place, correct with a new invoice, or issue anew. The rows and the remaining fields
 * are two pieces of state, from which each render derives the mode, the validated lines, what is
 * missing and the notice. `revision` switches between the form and a confirmation that sums up the
 * edit, and the server is called from the confirmation. Its answer goes to `alTerminar`.
 */
import { useState } from 'react';
import { totalesDe } from '../../../comun/calculoFactura.ts';
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import { esIgual } from '../../utils/cambios.ts';
import { datosFiscalesQueFaltan } from '../../utils/facturas/clienteEscrito.ts';
import {
  cambiosDe,
  type Edicion,
  edicionDe,
  type ModoDeEdicion,
  resumenDeEdicion,
} from '../../utils/facturas/edicion.ts';
import { filaDeLinea, validarLineasFactura } from '../../utils/facturas/lineasEscritas.ts';
import { FORMAS_PAGO } from '../../utils/facturas/textos.ts';
import { fechaHoy } from '../../utils/fechas.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { Campo, Entrada } from '../Campo.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import { SelectorTactil } from '../SelectorTactil.tsx';
import { CamposDeCliente } from './CamposDeCliente.tsx';
import { ConfirmacionFactura, usarRevision } from './ConfirmacionFactura.tsx';
import estilos from './formularios.module.css';
import { type Fila, LineasDeFactura } from './LineasDeFactura.tsx';

const LA_CAJA_SIGUE_IGUAL = 'La caja no cambia: lo que se cobró sigue igual.';
const NO_LA_COMPLETA = 'Ponerlo aquí no la convierte en completa';

/**
 * The texts of each mode, looked up with the `ModoDeEdicion` worked out in the dialog.
 * `pistaDeNif` is used when the invoice is not yet a full one; for a full one the form says that
 * the NIF is mandatory.
 */
const MODOS = {
  directo: {
    aviso: 'Es una factura del día: se cambia en el sitio y conserva su número.',
    titulo: 'Guardar los cambios',
    pistaDeNif: NO_LA_COMPLETA,
  },
  rectificativa: {
    aviso:
      'Esta factura es de un día ya cerrado. Al guardar se emitirá una factura nueva que la corrige y esta quedará marcada como modificada. Hace falta decir el motivo.',
    titulo: 'Guardar la corrección',
    pistaDeNif: NO_LA_COMPLETA,
  },
  rehacer: {
    aviso: 'Se emitirá una factura nueva con fecha de hoy. Corrige lo que haga falta.',
    titulo: 'Emitir la factura de nuevo',
    pistaDeNif: 'Si lo pones, la factura pasa a ser completa',
  },
} as const;

interface PropsDeEdicion {
  factura: FacturaCompleta;
  /** The invoice is cancelled, and a new one is issued from it. */
  rehacer: boolean;
  alCerrar(): void;
  alTerminar(resultado: FacturaCompleta): void;
}

export function ModalEditarFactura({ factura, rehacer, alCerrar, alTerminar }: PropsDeEdicion) {
  // State without a setter, so it is worked out once, on opening. It gives both states below their
  // first value and is what they are later compared with to know whether something was edited;
  // taking it again from a refreshed `factura` would shift that comparison. The row keys start as
  // the index, from 0.
  const [inicial] = useState(() => ({
    filas: factura.lineas.map((linea, clave): Fila => ({ ...filaDeLinea(linea), clave })),
    escrita: edicionDe(factura),
  }));
  const [filas, ponerFilas] = useState(inicial.filas);
  const [escrita, ponerEscrita] = useState(inicial.escrita);
  const revision = usarRevision();
  // `rehacer` wins over what the invoice says. Otherwise `edicion` of the invoice decides, and
  // when it has none the mode is the one that issues a correction and demands a reason.
  const modo: ModoDeEdicion = rehacer ? 'rehacer' : (factura.edicion ?? 'rectificativa');
  // The till may close while the dialog is open: then the date no longer moves.
  const edicion = modo === 'directo' ? escrita : { ...escrita, fecha: factura.fecha };
  // Builds on `escrita` and not on `edicion`, so the date imposed outside the direct mode is not
  // written into the state.
  const poner = (cambio: Partial<Edicion>) => ponerEscrita({ ...escrita, ...cambio });
  const { lineas, error: errorDeLineas } = validarLineasFactura(filas);
  const esCompleta = factura.tipo === 'completa';
  // A full invoice needs the customer's fiscal data in any case, another one only once a NIF is
  // typed. A simplified invoice with a blank NIF passes this test, but typing one makes the rest
  // of the fiscal data count.
  const conNif = esCompleta || edicion.cliente.nif.trim();
  // One thing at a time: the error of the lines, then the first fiscal datum that is missing. It
  // is falsy when nothing is missing, but not necessarily `false`, hence the `Boolean` on the
  // button.
  const falta = errorDeLineas || (conNif && datosFiscalesQueFaltan(edicion.cliente)[0]);
  // Kept apart from `falta` although both disable the button: a missing reason is shown as a plain
  // note and missing data as a warning.
  const faltaMotivo = modo === 'rectificativa' && !edicion.motivo.trim();
  // The error of `revision` comes first, then what is missing, then the reason. The type of the
  // band in the footer follows the same order: `mal`, `ojo`, `nota`.
  const aviso = revision.error || falta || (faltaMotivo && 'Escribe el motivo del cambio');

  if (revision.paso !== 'datos') {
    // Both calls take the id and the changes, so only the function differs. It is called apart
    // from `clienteApi` and must not depend on `this`. The changes are taken from `edicion`, whose
    // date is already fixed, and not from `escrita`.
    const guardar = rehacer ? clienteApi.rehacerFactura : clienteApi.editarFactura;
    return (
      <ConfirmacionFactura
        revision={revision}
        titulo={MODOS[modo].titulo}
        lineas={resumenDeEdicion(factura, modo, edicion, lineas)}
        confirmar={rehacer ? 'Emitir factura' : 'Confirmar y guardar'}
        alConfirmar={async () => alTerminar(await guardar(factura.id, cambiosDe(factura, edicion, lineas)))}
      />
    );
  }
  // The totals come from the validated lines and not from the raw rows. Clearing the date field
  // gives an empty text, which is ignored, so the last date stays in place.
  return (
    <Modal
      titulo={`${rehacer ? 'Volver a emitir' : 'Editar'} la ${factura.numero_texto}`}
      etiqueta="Editar factura"
      ancho="mayor"
      arriba
      conCerrar
      conCancelar
      editado={!esIgual({ filas, escrita }, inicial)}
      alCerrar={alCerrar}
      pie={
        <>
          {aviso && (
            <Banda tipo={revision.error ? 'mal' : falta ? 'ojo' : 'nota'} className={estilos.enElPie}>
              {aviso}
            </Banda>
          )}
          <Boton
            tecla
            tono="lleno"
            className={alFinal}
            disabled={Boolean(falta) || faltaMotivo}
            onClick={revision.revisar}
          >
            Revisar y guardar
          </Boton>
        </>
      }
    >
      <div className={estilos.columna}>
        <Banda tipo={modo === 'rectificativa' ? 'ojo' : 'nota'}>
          {MODOS[modo].aviso} {!rehacer && LA_CAJA_SIGUE_IGUAL}
        </Banda>
        <h2>Líneas</h2>
        <LineasDeFactura filas={filas} totales={totalesDe(lineas)} alCambiar={ponerFilas} />
        <div className={estilos.dos}>
          <Campo rotulo="Forma de pago">
            <SelectorTactil
              ariaLabel="Forma de pago"
              opciones={FORMAS_PAGO}
              value={edicion.forma_pago}
              onChange={(forma_pago) => poner({ forma_pago })}
            />
          </Campo>
          <Campo
            rotulo="Fecha"
            ayuda={
              modo === 'directo'
                ? 'Solo puede moverse entre la factura anterior y la siguiente'
                : 'La fecha no se cambia en este caso'
            }
          >
            <Entrada
              type="date"
              max={fechaHoy()}
              disabled={modo !== 'directo'}
              value={edicion.fecha}
              onChange={({ target }) => target.value && poner({ fecha: target.value })}
            />
          </Campo>
        </div>
        <h2>
          Cliente{' '}
          <span className={estilos.apunte}>
            {esCompleta ? '(obligatorio en una factura completa)' : '(opcional)'}
          </span>
        </h2>
        <CamposDeCliente
          cliente={edicion.cliente}
          alCambiar={(cliente) => poner({ cliente })}
          pistaDeNif={esCompleta ? 'Obligatorio' : MODOS[modo].pistaDeNif}
        />
        <Campo rotulo={`Motivo del cambio (${modo === 'rectificativa' ? 'obligatorio' : 'opcional'})`}>
          <Entrada
            placeholder="Por qué se cambia"
            maxLength={300}
            value={edicion.motivo}
            onChange={(evento) => poner({ motivo: evento.target.value })}
          />
        </Campo>
      </div>
    </Modal>
  );
}
