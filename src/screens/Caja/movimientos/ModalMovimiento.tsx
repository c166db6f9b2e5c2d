/*
 * Asks for the details of one cash movement, in or out, and stores it on the server. The chosen
 * destination drives the form: it decides whether a person must be named, which driver's debt is
 * proposed as the amount and whether the cash limit warning applies. Most of what is shown is
 * worked out again on each render from the destination, the typed text and the loaded lists, so no
 * copies have to be kept in step. `guardar` checks the same conditions as the buttons, sends the
 * movement and gives the stored result to `onAnotado`; closing the form is left to the owner.
 */
import { Printer } from 'lucide-react';
import { useState } from 'react';
import { centimosDeTexto, eurosSinSimbolo } from '../../../../comun/dinero.ts';
import type { MovimientoAnotado, TipoMovimiento } from '../../../../comun/tipos/caja.ts';
import { TODAS } from '../../../../comun/tipos/equipo.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { CampoImporte } from '../../../components/caja/CampoImporte.tsx';
import { CampoQuien } from '../../../components/caja/CampoQuien.tsx';
import { SelectorDestinoMovimiento } from '../../../components/caja/SelectorDestinoMovimiento.tsx';
import { Modal } from '../../../components/Modal.tsx';
import { SelectorTactil } from '../../../components/SelectorTactil.tsx';
import { usarMotivosCaja, usarNombresPersonal, usarProveedores } from '../../../utils/caja/listasDeCaja.ts';
import {
  avisoEfectivoProveedor,
  DESTINO_VACIO,
  destinoCompleto,
  destinoMovimientoACampos,
  LEY_DEL_EFECTIVO,
  PAGO_A_EMPRESA,
  repartidorDeDestino,
} from '../../../utils/caja/movimientosCaja.ts';
import { horaDeServidor } from '../../../utils/fechas.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { usarSesion } from '../../../utils/sesion/almacenSesion.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import type { Cajas } from '../usarCajas.ts';
import { CLASES_MOVIMIENTO, cuentaDeRepartidor } from './apuntes.ts';
import estilos from './movimientos.module.css';

interface PropsDeMovimiento {
  tipo: TipoMovimiento;
  /** With `todas` the form asks which. */
  caja: string;
  cajas: Cajas;
  onAnotado(movimiento: MovimientoAnotado, conTicket: boolean): void;
  onCerrar(): void;
}

/** Cash that is put into a till or taken out of it. */
export function ModalMovimiento({ tipo, caja, cajas, onAnotado, onCerrar }: PropsDeMovimiento) {
  const { usuario } = usarSesion().sesion;
  // The initializer runs once, so the hour on show stays that of opening the form. It is not sent
  // with the movement.
  const [hora] = useState(() => horaDeServidor(new Date().toISOString()));
  const [destino, ponerDestino] = useState(DESTINO_VACIO);
  /** Null until something is typed: meanwhile the field follows what the chosen driver owes. */
  const [escrito, ponerEscrito] = useState<string | null>(null);
  const [nota, ponerNota] = useState('');
  const [quien, ponerQuien] = useState(usuario?.nombre ?? '');
  // With all tills on show, this device's till is preselected if it is in the list, otherwise the
  // first one. An empty list gives undefined. With a single till chosen, that one is used and the
  // form shows no picker.
  const [enCaja, ponerCaja] = useState(
    caja === TODAS ? (cajas.lista.find(({ id }) => id === cajas.miCaja) ?? cajas.lista[0])?.id : caja,
  );
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  const { proveedores, listos } = usarProveedores();
  const { motivos, recargar } = usarMotivosCaja();
  const personas = usarNombresPersonal();
  const { repartidores = [] } =
    usarDatos((api) => api.getRepartidores(), { eventos: ['repartidor:actualizado'], pausa: ocupado })
      .datos ?? {};

  // A movement with a driver needs no other person: the field is hidden, the check below skips it
  // and `quien` is sent as undefined.
  const esRepartidor = destino.categoria === 'repartidor';
  // Only money coming in settles a driver's debt, so a cash-out to a driver proposes no amount and
  // shows no account.
  const entrega =
    tipo === 'entrada' ? repartidores.find(({ id }) => id === repartidorDeDestino(destino)) : undefined;
  // Typed text wins, even when it has been emptied; only null lets the debt through. A driver who
  // owes 1250 cents gets that amount proposed, while one who owes nothing or has handed in too
  // much leaves the field blank.
  const importeTexto =
    escrito ?? (entrega && entrega.a_entregar > 0 ? eurosSinSimbolo(entrega.a_entregar) : '');
  // Text that cannot be read as an amount counts as 0, which the check for a missing amount then
  // stops.
  const importe = centimosDeTexto(importeTexto) ?? 0;
  const cuenta = entrega && cuentaDeRepartidor(entrega, importe);
  const pasaDelLimite = tipo === 'salida' && avisoEfectivoProveedor(destino, importe);
  const verbo = tipo === 'entrada' ? 'mete' : 'saca';
  // Holds the first thing missing, or false when nothing is. With no destination and no amount,
  // only the destination is asked for; the amount comes up once that is chosen. The same value is
  // the hint in the foot, disables the buttons and stops `guardar`.
  const falta =
    (!destinoCompleto(destino) && 'Falta elegir repartidor, proveedor o motivo.') ||
    (importe <= 0 && 'Falta el importe.') ||
    (!esRepartidor && !quien.trim() && `Falta quién ${verbo} el dinero.`);

  // Checks `falta` again because the modal and the destination picker call it directly, without
  // passing through the disabled buttons. Above the cash limit the user is asked first, and saying
  // no sends nothing.
  async function guardar(conTicket = false) {
    if (falta || (pasaDelLimite && !(await preguntar(PAGO_A_EMPRESA)))) return;
    const anotado = await ejecutar(() =>
      clienteApi.crearMovimientoCaja({
        tipo,
        ...destinoMovimientoACampos(destino, { tipo, proveedores, motivos }).campos,
        importe,
        nota: nota.trim() || undefined,
        quien: esRepartidor ? undefined : quien.trim(),
        caja: enCaja,
      }),
    );
    // Without a stored movement the owner is not told, so the form stays open with what was typed.
    if (anotado) onAnotado(anotado, conTicket);
  }

  return (
    <Modal
      titulo={CLASES_MOVIMIENTO[tipo]}
      acciones={<span className={estilos.hora}>{hora}</span>}
      ancho="mayor"
      arriba
      conCancelar
      ocupado={ocupado}
      editado={destinoCompleto(destino) || Boolean(escrito || nota)}
      alCerrar={onCerrar}
      alAceptar={guardar}
      pie={
        <>
          <div className={estilos.falta}>
            {error ? (
              <Banda tipo="mal">{error}</Banda>
            ) : (
              pasaDelLimite && <Banda tipo="ojo">{LEY_DEL_EFECTIVO}</Banda>
            )}
            <p role="status">{falta}</p>
          </div>
          <Boton
            tecla
            delicado
            icono={Printer}
            disabled={Boolean(falta) || ocupado}
            onClick={() => guardar(true)}
          >
            Guardar e imprimir
          </Boton>
          <Boton
            tecla
            delicado
            tono="lleno"
            ocupado="Guardando…"
            trabajando={ocupado}
            disabled={Boolean(falta)}
            onClick={() => guardar()}
          >
            Guardar
          </Boton>
        </>
      }
    >
      <div className={estilos.formulario}>
        <div>
          <SelectorDestinoMovimiento
            {...{ tipo, proveedores, repartidores, motivos, listos }}
            valor={destino}
            onChange={(nuevo) => {
              // A blank amount goes back to null when the destination changes, so the debt of the
              // newly chosen driver can be proposed. An amount already typed is kept, whoever is
              // chosen.
              ponerDestino(nuevo);
              if (!escrito?.trim()) ponerEscrito(null);
            }}
            onEnter={guardar}
            onMotivoBorrado={recargar}
            onError={ponerError}
          />
          {cuenta && (
            <p role="status">
              {cuenta.lleva}
              <b>{cuenta.ahora}</b>
              {cuenta.despues}
            </p>
          )}
          {!esRepartidor && (
            <CampoQuien
              etiqueta={`¿Quién ${verbo} el dinero? (obligatorio)`}
              personas={personas}
              valor={quien}
              onChange={ponerQuien}
            />
          )}
        </div>
        <div>
          <CampoImporte rotulo="Importe (€)" value={importeTexto} onChange={ponerEscrito} />
          <Campo rotulo="Nota (opcional)">
            <Entrada maxLength={300} value={nota} onChange={(evento) => ponerNota(evento.target.value)} />
          </Campo>
          {caja === TODAS && (
            <Campo rotulo="Se anota en la caja">
              <SelectorTactil
                ariaLabel="Se anota en la caja"
                value={enCaja}
                onChange={ponerCaja}
                opciones={cajas.lista.map(({ id, nombre }) => ({ value: id, label: nombre }))}
              />
            </Campo>
          )}
        </div>
      </div>
    </Modal>
  );
}
