/*
 * Asks what the cash drawer is opened for, sends the opening to the server and then shows how it
 * went. The form gathers either a plain reason or a movement of money with its destination and
 * amount, and sends nothing until the set that applies is complete. The answer replaces the form
 * with a result, which also tells of a drawer that did not open and can print the ticket of the
 * movement.
 */
import { Banknote } from 'lucide-react';
import { useState } from 'react';
import { centimosDeTexto, formatoEuros } from '../../../comun/dinero.ts';
import type { AperturaHecha, TipoApertura } from '../../../comun/tipos/caja.ts';
import { usarMotivosCaja, usarNombresPersonal, usarProveedores } from '../../utils/caja/listasDeCaja.ts';
import {
  avisoEfectivoProveedor,
  DESTINO_VACIO,
  destinoCompleto,
  destinoMovimientoACampos,
  LEY_DEL_EFECTIVO,
  motivosDeTipo,
  PAGO_A_EMPRESA,
  repartidorDeDestino,
  TIPOS_APERTURA_CAJON,
} from '../../utils/caja/movimientosCaja.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { Campo, Entrada } from '../Campo.tsx';
import { alFinal, Modal } from '../Modal.tsx';
import { CampoImporte } from './CampoImporte.tsx';
import { CampoQuien } from './CampoQuien.tsx';
import estilos from './ModalAbrirCajon.module.css';
import { MotivosRapidos } from './MotivosRapidos.tsx';
import { SelectorDestinoMovimiento } from './SelectorDestinoMovimiento.tsx';

interface PropsDeAbrirCajon {
  onCerrar(): void;
  /**
   * Called when the server has answered, which includes an answer whose `abierto` is false; the
   * caller has to look at it if that matters.
   */
  onAbierto?(hecha: AperturaHecha): void;
  /** The till that the opening is noted in; without it, this device's own. */
  caja?: string;
}

const TITULO = (
  <span className={estilos.titulo}>
    <Banknote aria-hidden />
    Abrir el cajón
  </span>
);

/** The drawer opens by hand only with a reason, which stays in the log. */
export function ModalAbrirCajon({ onCerrar, onAbierto, caja }: PropsDeAbrirCajon) {
  // Once there is an answer the form is gone for good, so the same dialog cannot send a second
  // opening.
  const [hecha, ponerHecha] = useState<AperturaHecha | null>(null);
  if (hecha) return <Resultado hecha={hecha} onCerrar={onCerrar} />;
  return (
    <Formulario
      caja={caja}
      onCerrar={onCerrar}
      onAbierto={(respuesta) => {
        ponerHecha(respuesta);
        onAbierto?.(respuesta);
      }}
    />
  );
}

interface PropsDeFormulario {
  caja: string | undefined;
  onCerrar(): void;
  onAbierto(hecha: AperturaHecha): void;
}

/**
 * Holds what is typed for both kinds of opening, with and without money; `tipo` decides which part
 * is shown, checked and sent.
 */
function Formulario({ caja, onCerrar, onAbierto }: PropsDeFormulario) {
  const [tipo, ponerTipo] = useState<TipoApertura>('sin_movimiento');
  const [destino, ponerDestino] = useState(DESTINO_VACIO);
  // Kept as typed, so that a half-written amount is not altered; `importe` is derived from it on
  // each draw.
  const [importeTexto, ponerImporte] = useState('');
  const [quienTexto, ponerQuien] = useState('');
  const [motivo, ponerMotivo] = useState('');
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  const { proveedores, listos } = usarProveedores();
  const { motivos, recargar } = usarMotivosCaja();
  const personas = usarNombresPersonal();
  const repartidores = usarDatos((api) => api.getRepartidores()).datos?.repartidores ?? [];

  const conDinero = tipo !== 'sin_movimiento';
  const importe = centimosDeTexto(importeTexto);
  // For a delivery rider the person is the one chosen as destination, so the field for the name is
  // not shown and what was typed there is ignored.
  const esRepartidor = conDinero && destino.categoria === 'repartidor';
  // A rider who is not in the list, for instance because it has not loaded yet, gives an empty
  // name, and that keeps `listo` false.
  const quien = esRepartidor
    ? (repartidores.find(({ id }) => id === repartidorDeDestino(destino))?.nombre ?? '')
    : quienTexto.trim();
  // Only money going out is checked. It does not block the opening: it shows the notice and makes
  // `abrir` ask first.
  const pasaDelLimite = tipo === 'salida' && avisoEfectivoProveedor(destino, importe);
  // With money, an amount above zero and a complete destination are needed; an amount that cannot
  // be read counts as 0 and fails. Without money, a reason that is not just spaces is enough. Both
  // need a name.
  const listo =
    !ocupado &&
    quien !== '' &&
    (conDinero ? (importe ?? 0) > 0 && destinoCompleto(destino) : motivo.trim() !== '');

  async function abrir() {
    // The dialog's own accept calls this too, and the button's `disabled` does not cover that way
    // in.
    if (!listo) return;
    // Asked before `ejecutar`, so a refusal sends nothing and leaves the form as it was.
    if (pasaDelLimite && !(await preguntar(PAGO_A_EMPRESA))) return;
    const hecha = await ejecutar(() => {
      const comunes = { tipo, quien, caja };
      if (!conDinero) {
        // Here the reason is the user's own text, sent with the order to keep it.
        return clienteApi.abrirCajon({ ...comunes, motivo: motivo.trim(), guardar_motivo: true });
      }
      // With money there is no typed reason: the summary of the destination takes its place as
      // `motivo`.
      const { campos, resumen } = destinoMovimientoACampos(destino, { tipo, proveedores, motivos });
      // `concepto` is taken out so that it does not travel with the other fields of the
      // destination.
      const { concepto: _, ...delDestino } = campos;
      // The 0 is for the type alone; `listo` has already demanded more than zero.
      return clienteApi.abrirCajon({ ...comunes, ...delDestino, motivo: resumen, importe: importe ?? 0 });
    });
    // Without a result the form stays open with everything typed, and the error is shown under it.
    if (hecha) onAbierto(hecha);
  }

  return (
    <Modal
      titulo={TITULO}
      ancho="mayor"
      conCerrar
      conCancelar
      ocupado={ocupado}
      editado={conDinero && (destinoCompleto(destino) || importeTexto !== '')}
      alCerrar={onCerrar}
      alAceptar={abrir}
      pie={
        <>
          {pasaDelLimite && (
            <Banda tipo="ojo" className={estilos.ley}>
              {LEY_DEL_EFECTIVO}
            </Banda>
          )}
          <Boton
            tecla
            tono="lleno"
            className={alFinal}
            ocupado="Abriendo…"
            trabajando={ocupado}
            disabled={!listo}
            onClick={abrir}
          >
            Abrir cajón
          </Boton>
        </>
      }
    >
      <div className={estilos.formulario}>
        <p className={estilos.ayuda}>
          Antes de abrirlo, indica qué vas a hacer y por qué: queda registrado en la pantalla Caja (con la
          hora y quién lo abre).
        </p>
        <div className={estilos.tipos} role="radiogroup" aria-label="Qué vas a hacer">
          {TIPOS_APERTURA_CAJON.map(({ value, titulo, ayuda }) => (
            <Boton
              key={value}
              role="radio"
              aria-checked={value === tipo}
              onClick={() => {
                // A destination chosen for money coming in does not fit money going out, so it is
                // emptied with the change, and also when the same type is tapped again. Amount,
                // name and reason are kept.
                ponerTipo(value);
                ponerDestino(DESTINO_VACIO);
              }}
            >
              {titulo}
              <small>{ayuda}</small>
            </Boton>
          ))}
        </div>
        {conDinero && (
          <div className={estilos.dinero}>
            <div className={estilos.bloque}>
              <span className={estilos.rotulo}>
                {tipo === 'entrada'
                  ? '¿De quién o de qué es el dinero? (obligatorio)'
                  : '¿A quién se paga o para qué es? (obligatorio)'}
              </span>
              <SelectorDestinoMovimiento
                key={tipo}
                {...{ tipo, proveedores, repartidores, motivos, listos }}
                valor={destino}
                onChange={ponerDestino}
                onMotivoBorrado={recargar}
                onError={ponerError}
              />
            </div>
            <CampoImporte rotulo="Importe (€)" value={importeTexto} onChange={ponerImporte} />
          </div>
        )}
        {!esRepartidor && (
          <CampoQuien
            etiqueta="¿Quién abre el cajón? (obligatorio)"
            personas={personas}
            valor={quienTexto}
            onChange={ponerQuien}
          />
        )}
        {!conDinero && (
          <div className={estilos.bloque}>
            <Campo rotulo="Motivo (obligatorio)">
              <Entrada
                maxLength={120}
                placeholder="¿Por qué abres el cajón?"
                value={motivo}
                onChange={(evento) => ponerMotivo(evento.target.value)}
              />
            </Campo>
            <MotivosRapidos
              motivos={motivosDeTipo(motivos, tipo)}
              elegido={motivo}
              alElegir={ponerMotivo}
              alQuitar={recargar}
              alFallar={ponerError}
            />
          </div>
        )}
        {error && <Banda tipo="mal">{error}</Banda>}
      </div>
    </Modal>
  );
}

/**
 * Tells the outcome of an opening that is already noted, whether or not the drawer moved. Without
 * a movement there is no ticket, and so no button to print it.
 */
function Resultado({ hecha, onCerrar }: { hecha: AperturaHecha; onCerrar(): void }) {
  const { apertura, movimiento, abierto, error } = hecha;
  // Null while no print has ended: before the first try and during each one.
  const [impresion, ponerImpresion] = useState<{ bien: boolean; texto: string } | null>(null);

  async function imprimir(id: number) {
    // Clears the last message first, so that an old success is not taken for the outcome of the
    // new try.
    ponerImpresion(null);
    try {
      await clienteApi.imprimirMovimientoCaja(id);
      ponerImpresion({ bien: true, texto: 'Ticket enviado a la impresora.' });
    } catch (fallo) {
      // A failed print is told here and goes no further: the opening stands, and the button can be
      // pressed again.
      ponerImpresion({ bien: false, texto: `No se ha podido imprimir: ${mensajeDeError(fallo)}` });
    }
  }

  return (
    <Modal
      titulo={TITULO}
      alCerrar={onCerrar}
      pie={
        <>
          {movimiento && (
            <Boton tecla onClick={() => imprimir(movimiento.id)}>
              Imprimir ticket
            </Boton>
          )}
          <Boton tecla tono="lleno" className={alFinal} onClick={onCerrar}>
            Cerrar
          </Boton>
        </>
      }
    >
      <div className={estilos.formulario}>
        {abierto ? (
          <Banda tipo="bien">
            Cajón abierto. Queda anotado en Caja: «{apertura.motivo}»
            {movimiento && ` (${movimiento.tipo} de ${formatoEuros(movimiento.importe)})`}.
          </Banda>
        ) : (
          <Banda tipo="mal">
            No se ha podido abrir el cajón: {error ?? 'la impresora no respondió'}. Queda anotado igualmente
            en Caja; ábrelo con la llave.
          </Banda>
        )}
        {impresion && <Banda tipo={impresion.bien ? 'bien' : 'mal'}>{impresion.texto}</Banda>}
      </div>
    </Modal>
  );
}
