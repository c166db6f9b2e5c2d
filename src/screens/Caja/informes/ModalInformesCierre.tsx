/*
 * Lets the user choose sections and tax, then view or print the reports of a till or of a whole
 * day. Both buttons go through pedir, which checks the choice, builds the query and turns a
 * failure into a message; ver then stores the report to be drawn, and imprimir sends it to the
 * printer. The choices live in the shared preferences, while the date, report and message last as
 * long as the dialog.
 */
import { Eye, Printer, X } from 'lucide-react';
import { useState } from 'react';
import {
  type ConsultaDeInforme,
  type InformeCierre as Informe,
  SECCIONES,
  TITULOS,
} from '../../../../comun/tipos/informeCierre.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { Modal } from '../../../components/Modal.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import piezas from '../../../estilos/piezas.module.css';
import { mensajeDeError } from '../../../utils/errores.ts';
import { fechaHoy } from '../../../utils/fechas.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Resultado } from '../piezas.tsx';
import type { Mensaje } from '../textosCaja.ts';
import { InformeCierre } from './InformeCierre.tsx';
import estilos from './informes.module.css';
import { CON_IVA, usarPreferenciasInformes } from './preferencias.ts';

/**
 * The const assertion keeps modo as literal values, which the query type asks for; as plain
 * strings they would not fit.
 */
const MODOS_INFORME_CIERRE = [
  {
    modo: 'parcial',
    titulo: 'Parcial',
    ayuda: 'Desde el último cierre de la caja elegida, sin cerrar nada.',
  },
  { modo: 'global', titulo: 'Global', ayuda: 'La jornada entera, con todas las cajas.' },
] as const;

interface PropsDeInformes {
  /**
   * Goes into the query, while nombreCaja is only shown in the help text of the partial report.
   */
  caja: string;
  nombreCaja: string;
  onCerrar(): void;
}

/** The reports of a close-out, read or printed without closing anything. */
export function ModalInformesCierre({ caja, nombreCaja, onCerrar }: PropsDeInformes) {
  // cambiar takes just the part that changes: the switches pass marcadas and the tax buttons pass
  // iva.
  const [{ marcadas, iva }, cambiar] = usarPreferenciasInformes();
  // An empty string means that no day was chosen.
  const [jornada, ponerJornada] = useState('');
  // The last report viewed. Marking other sections does not alter it until it is asked for again,
  // but a tax button acts on it at once, because the rows already hold both amounts.
  const [informe, ponerInforme] = useState<Informe | null>(null);
  const [mensaje, ponerMensaje] = useState<Mensaje | null>(null);
  const { ocupado, ejecutar } = usarAccion();

  // Runs inside ejecutar, whose ocupado disables the view and print buttons of both modes. Errors
  // of hacer are caught here and shown, so ver and imprimir need no handling of their own.
  const pedir = (modo: ConsultaDeInforme['modo'], hacer: (consulta: ConsultaDeInforme) => Promise<void>) =>
    ejecutar(async () => {
      // Clears the previous message before the request starts; done afterwards, it would wipe the
      // confirmation that imprimir sets.
      ponerMensaje(marcadas.length ? null : { ok: false, texto: 'Marca al menos un informe.' });
      if (!marcadas.length) return;
      // The day is sent only for the global report: a partial one ignores a chosen date, and an
      // empty field becomes undefined instead of an empty text.
      await hacer({
        modo,
        caja,
        secciones: marcadas,
        jornada: (modo === 'global' && jornada) || undefined,
      }).catch((fallo) => ponerMensaje({ ok: false, texto: mensajeDeError(fallo) }));
    });
  // The report is replaced only once the answer has arrived, so after a failure the earlier one
  // stays in view below the error. The tax choice is not sent, as it is applied when drawing.
  const ver = async (consulta: ConsultaDeInforme) =>
    ponerInforme(await clienteApi.getInformesCierre(consulta));
  // Needs no report on the screen: it sends the same query with the tax choice added, and leaves
  // the viewed report as it was.
  async function imprimir(consulta: ConsultaDeInforme) {
    await clienteApi.imprimirInformesCierre({ ...consulta, iva });
    // Reached only if the call succeeded; otherwise the catch in pedir sets the message.
    ponerMensaje({ ok: true, texto: `Informe ${consulta.modo} enviado a la impresora.` });
  }

  return (
    <Modal
      titulo="Informes de cierre"
      alto
      className={estilos.dialogo}
      sinRelleno
      alCerrar={onCerrar}
      acciones={<Boton tono="llano" icono={X} aria-label="Salir" title="Salir" onClick={onCerrar} />}
    >
      <div className={estilos.partes}>
        <div className={estilos.opciones}>
          <ul>
            {SECCIONES.map((id) => (
              <li key={id} className={piezas.fila}>
                <Interruptor
                  etiqueta={TITULOS[id]}
                  activo={marcadas.includes(id)}
                  alCambiar={(activo) =>
                    cambiar({ marcadas: activo ? [...marcadas, id] : marcadas.filter((otra) => otra !== id) })
                  }
                >
                  {TITULOS[id]}
                </Interruptor>
                {CON_IVA.includes(id) && (
                  <Boton
                    className={estilos.iva}
                    aria-label={`IVA incluido en ${TITULOS[id]}`}
                    pulsado={iva[id]}
                    onClick={() => cambiar({ iva: { ...iva, [id]: !iva[id] } })}
                  >
                    {iva[id] ? 'IVA incluido' : 'Sin IVA'}
                  </Boton>
                )}
              </li>
            ))}
          </ul>
          <Campo rotulo="Jornada del global" ayuda={!jornada && 'Sin elegir: la de ahora.'}>
            <Entrada
              type="date"
              max={fechaHoy()}
              value={jornada}
              onChange={(evento) => ponerJornada(evento.target.value)}
            />
          </Campo>
          {MODOS_INFORME_CIERRE.map(({ modo, titulo, ayuda }) => (
            <div key={modo} className={estilos.modo}>
              <p>
                <b>{titulo}</b>{' '}
                <span className={piezas.nota}>
                  {ayuda}
                  {modo === 'parcial' && ` Caja: ${nombreCaja}.`}
                </span>
              </p>
              <Boton
                icono={Eye}
                aria-label={`Ver ${modo}`}
                ocupado="Cargando…"
                disabled={ocupado}
                onClick={() => pedir(modo, ver)}
              >
                Ver
              </Boton>
              <Boton
                icono={Printer}
                aria-label={`Imprimir ${modo}`}
                ocupado="Imprimiendo…"
                disabled={ocupado}
                onClick={() => pedir(modo, imprimir)}
              >
                Imprimir
              </Boton>
            </div>
          ))}
        </div>
        <div className={estilos.vista}>
          <Resultado mensaje={mensaje} />
          {informe ? (
            <InformeCierre {...{ informe, iva }} />
          ) : (
            <Vacio>Marca los informes y pulsa «Ver parcial» o «Ver global».</Vacio>
          )}
        </div>
      </div>
    </Modal>
  );
}
