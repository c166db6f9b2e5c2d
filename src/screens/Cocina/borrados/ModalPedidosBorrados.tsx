/*
 * Lists the deleted orders and brings back one or all of them, each after a second tap that
 * confirms. A tap on a recovery button only notes in enDuda what is being asked; the «Sí» runs
 * recuperar through ejecutar, which calls the server, shows the result, tells the parent and
 * reloads the list. The rows and the bar above them share that one question, one busy flag and one
 * result. The texts of results, lines and dates come from textosBorrados.
 */
import { ArchiveRestore } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { formatoEuros } from '../../../../comun/dinero.ts';
import { numeroDePedido } from '../../../../comun/numeroDePedido.ts';
import {
  DESTINOS_DE_PEDIDO,
  type PedidoBorrado,
  type PedidoCompleto,
} from '../../../../comun/tipos/pedido.ts';
import { Banda } from '../../../components/Banda.tsx';
import { BandaDeError } from '../../../components/BandaDeError.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { alFinal, Modal } from '../../../components/Modal.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { clases } from '../../../utils/clases.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import estilos from './borrados.module.css';
import {
  fechaBorrado,
  type Recuperacion,
  recuperacionDeTodos,
  recuperacionDeUno,
  resumenLineasBorradas,
} from './textosBorrados.ts';

interface PropsDePapelera {
  onClose(): void;
  /**
   * Called after a single recovery, with the order as the server returned it.
   */
  onRecuperado(pedido: PedidoCompleto): void;
  /**
   * Called after recovering all; it carries no orders, so whoever listens has to fetch them anew.
   */
  onRecuperados(): void;
}

/** The recycle bin: what was deleted, and the way back for one order or for all. */
export function ModalPedidosBorrados({ onClose, onRecuperado, onRecuperados }: PropsDePapelera) {
  const papelera = usarDatos((api) => api.pedidosBorrados());
  // The busy flag is shared by the whole dialog: while one recovery runs, the other recovery
  // buttons and «Cerrar» are disabled too.
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  // Off at first, so rows already brought back are hidden until the switch asks for them.
  const [conRecuperados, verRecuperados] = useState(false);
  /** The row that waits for its «Sí», or all of them. */
  const [enDuda, ponerEnDuda] = useState<number | 'todos' | null>(null);
  // Stays on show until another recovery is asked for or gives its own result.
  const [resultado, ponerResultado] = useState<Recuperacion | null>(null);
  // Until the list has loaded these stand in for it, and zero pending keeps the recovery buttons
  // disabled. The pending count comes with the data and does not depend on which rows the switch
  // shows.
  const { pedidos = [], pendientes = 0 } = papelera.datos ?? {};
  // With 4 deleted orders of which 1 has a restaurado_en, 3 rows show with the switch off and 4
  // with it on.
  const filas = pedidos.filter(({ restaurado_en }) => conRecuperados || !restaurado_en);

  // Runs inside ejecutar. If the server call fails, nothing after it happens: no result, no notice
  // to the parent, and enDuda keeps its value, so the «Sí» is still there for another try.
  async function recuperar(cual: number | 'todos') {
    // Row ids are numbers, so the word can never be mistaken for one of them.
    if (cual === 'todos') {
      ponerResultado(recuperacionDeTodos(await clienteApi.recuperarTodosLosPedidosBorrados()));
      onRecuperados();
    } else {
      const recuperado = await clienteApi.recuperarPedidoBorrado(cual);
      ponerResultado(recuperacionDeUno(recuperado));
      onRecuperado(recuperado.pedido);
    }
    // Awaited as part of the action, so the busy state lasts until the reload ends and a row just
    // recovered cannot be tapped again from the old list.
    await papelera.recargar();
    // Comes last: the plain buttons return only once the reload is over.
    ponerEnDuda(null);
  }

  /** «No» takes the place of the button that asked: a double tap brings nothing back. */
  const botones = (cual: number | 'todos', rotulo: string, si: string) =>
    enDuda === cual ? (
      <>
        <Boton
          tono="lleno"
          delicado
          ocupado="Recuperando…"
          disabled={ocupado}
          onClick={() => ejecutar(() => recuperar(cual))}
        >
          {si}
        </Boton>
        <Boton disabled={ocupado} onClick={() => ponerEnDuda(null)}>
          No
        </Boton>
      </>
    ) : (
      <Boton
        icono={ArchiveRestore}
        disabled={ocupado || pendientes === 0}
        onClick={() => {
          // There is one question at a time: asking about row 8 while row 5 waits puts row 5 back
          // to its plain button.
          ponerEnDuda(cual);
          // Drops the previous outcome, which could otherwise be read as the answer to the new
          // question.
          ponerResultado(null);
        }}
      >
        {rotulo}
      </Boton>
    );

  // A loading error gets its own band only while there is no data at all; failures of a recovery
  // show in the band above it. The empty notice looks at the filtered rows, so it also appears
  // when every deleted order has been recovered and the switch is off.
  return (
    <Modal
      titulo="Pedidos borrados"
      ancho="mayor"
      alto
      ocupado={ocupado}
      alCerrar={onClose}
      pie={
        <Boton tecla className={alFinal} disabled={ocupado} onClick={onClose}>
          Cerrar
        </Boton>
      }
    >
      <div className={estilos.cuerpo}>
        <p className={estilos.nota}>
          Aquí quedan los pedidos que se borran (uno a uno o con el botón de borrar de una columna). Al
          recuperarlos vuelven con sus líneas, cobros y facturas, y desaparecen de esta lista. Lo borrado
          antes de que existiera esta lista solo se recupera de forma parcial.
        </p>
        <BandaDeError {...{ error, ponerError }} />
        {!papelera.datos && papelera.error && <Banda tipo="mal">{papelera.error}</Banda>}
        {resultado && (
          <Banda tipo="bien">
            <b>{resultado.texto}</b>
          </Banda>
        )}
        {resultado && resultado.avisos.length > 0 && (
          <Banda tipo="ojo" className={estilos.avisos}>
            {resultado.avisos.join('\n')}
          </Banda>
        )}
        {papelera.cargando && <Vacio cargando>Cargando…</Vacio>}
        {papelera.datos && (
          <div className={estilos.barra}>
            <Interruptor activo={conRecuperados} alCambiar={verRecuperados}>
              Ver también los ya recuperados
            </Interruptor>
            <span>
              {enDuda === 'todos'
                ? `¿Recuperar ${pendientes === 1 ? 'el pedido' : `los ${pendientes} pedidos`}? Vuelven al tablero, al Historial, a Caja y a los Informes.`
                : `${pendientes} por recuperar`}
            </span>
            {botones('todos', `Recuperar todos (${pendientes})`, 'Sí, recuperar todos')}
          </div>
        )}
        {papelera.datos && filas.length === 0 && <Vacio>No hay pedidos borrados.</Vacio>}
        <ul className={estilos.filas}>
          {filas.map((fila) => (
            <FilaBorrada key={fila.id} fila={fila}>
              {fila.restaurado_en
                ? `Recuperado el ${fechaBorrado(fila.restaurado_en)}`
                : botones(fila.id, 'Recuperar', 'Sí, recuperar')}
            </FilaBorrada>
          ))}
        </ul>
      </div>
    </Modal>
  );
}

/**
 * Keeps no state: the parent passes as children either the recovery date or the buttons, so the
 * question stays in one place.
 */
function FilaBorrada({ fila, children }: { fila: PedidoBorrado; children: ReactNode }) {
  // The partial copy badge warns of what a recovery would lack, so it goes once the order is back.
  return (
    <li className={clases(estilos.fila, fila.restaurado_en && estilos.recuperada)}>
      <div>
        <p className={estilos.cabeza}>
          <b>#{numeroDePedido(fila)}</b>
          <span>
            {fila.tipo && DESTINOS_DE_PEDIDO[fila.tipo]} {fila.mesa_numero}
          </span>
          {fila.cliente_nombre && <span>{fila.cliente_nombre}</span>}
          <b>{formatoEuros(fila.total)}</b>
          {fila.estado_pago === 'pagado' && <Insignia tono="pagado">Cobrado</Insignia>}
          {!fila.completo && !fila.restaurado_en && (
            <Insignia tono="ojo" title="Se borró antes de que Tavol guardara la copia completa">
              Copia parcial
            </Insignia>
          )}
        </p>
        <p>{resumenLineasBorradas(fila.lineas)}</p>
        <p className={estilos.nota}>
          Borrado el {fechaBorrado(fila.anulado_at)}
          {fila.usuario_nombre && ` por ${fila.usuario_nombre}`}
          {fila.motivo && ` · ${fila.motivo}`}
        </p>
      </div>
      {children}
    </li>
  );
}
