/*
 * Lets a waiter type a personal code and clock in or out, by touch or on a physical keyboard. Both
 * ways go through the same two functions, escribir for the digits and fichar to send them, so the
 * length limit and the block hold for both. The outcome is kept in hecho, which shapes the status
 * line until it expires or someone types.
 */
import { LogIn, LogOut } from 'lucide-react';
import { useEffect, useState } from 'react';
import { codigoPersonalValido, LARGO_MAXIMO_CODIGO } from '../../../comun/tipos/fichaje.ts';
import { Boton } from '../../components/Boton.tsx';
import { TecladoPin, usarPinPersonal } from '../../components/sesion/TecladoPin.tsx';
import { hayCapas } from '../../utils/capas.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarEvento } from '../../utils/servidor/usarEvento.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { usarUltima } from '../../utils/usarUltima.ts';
import estilos from './fichajes.module.css';
import { type FichajeAnunciado, textoFichaje } from './textosFichajes.ts';

const AVISO_MS = 5000;

/** The keypad. Its status line also tells of whoever clocks in on another device. */
export function FicharConCodigo({ onFichado }: { onFichado(): Promise<void> }) {
  const [hecho, ponerHecho] = useState<FichajeAnunciado | null>(null);
  const Icono = hecho?.tipo === 'entrada' ? LogIn : LogOut;
  const codigo = usarPinPersonal(
    hecho ? (
      <b className={estilos.hecho}>
        <Icono aria-hidden />
        {textoFichaje(hecho)}
      </b>
    ) : (
      'Escribe tu código y pulsa fichar'
    ),
  );
  const { digitos, bloqueado, mal, callar } = codigo;
  const { ocupado, ejecutar } = usarAccion();
  const sePuede = codigoPersonalValido(digitos) && !bloqueado;

  // The payload goes into the state as it comes, so it must already carry nombre; the API's answer
  // has camarero_nombre instead, and fichar renames it.
  usarEvento('fichaje:camarero', ponerHecho);
  // One timer clears both the notice and the error. A change in either starts it again: a second
  // notice three seconds after the first goes away at second eight.
  useEffect(() => {
    if (!hecho && !mal) return;
    const reloj = setTimeout(() => {
      ponerHecho(null);
      callar();
    }, AVISO_MS);
    return () => clearTimeout(reloj);
  }, [hecho, mal, callar]);

  // Takes the whole code, not the key pressed. Digits beyond the maximum are cut from the end, so
  // the first ones stay.
  function escribir(nuevos: string) {
    if (bloqueado) return;
    ponerHecho(null);
    callar();
    codigo.ponerDigitos(nuevos.slice(0, LARGO_MAXIMO_CODIGO));
  }

  // The check is repeated here because Enter gets to this function without passing through the
  // disabled button.
  const fichar = () =>
    sePuede &&
    ejecutar(async () => {
      try {
        const { fichaje } = await clienteApi.ficharCamarero(digitos);
        codigo.limpiar();
        ponerHecho({ ...fichaje, nombre: fichaje.camarero_nombre });
        await onFichado();
      } catch (fallo) {
        codigo.fallo(fallo);
      }
    });

  const alPulsar = usarUltima((evento: KeyboardEvent) => {
    const { key, target, ctrlKey, altKey, metaKey } = evento;
    const enCampo = target instanceof Element && target.matches('input, select, textarea');
    // With a dialog open the keys are its own: a PIN would be typed here too.
    if (ctrlKey || altKey || metaKey || enCampo || hayCapas()) return;
    if (/^\d$/.test(key)) escribir(digitos + key);
    if (key === 'Backspace') escribir(digitos.slice(0, -1));
    // With no digits typed, Enter keeps its usual effect on whatever has the focus.
    if (key !== 'Enter' || !digitos) return;
    // Else Enter would also press the key that was tapped last.
    evento.preventDefault();
    void fichar();
  });
  // The listener is added once and calls through the ref. Holding the handler itself, it would
  // keep seeing the digits of the first render.
  useEffect(() => {
    const oir = (evento: KeyboardEvent) => alPulsar.current(evento);
    window.addEventListener('keydown', oir);
    return () => window.removeEventListener('keydown', oir);
  }, [alPulsar]);

  return (
    <section className={estilos.panel}>
      <h2>Fichar con tu código</h2>
      <TecladoPin
        {...{ digitos, mal, bloqueado }}
        estado={codigo.estado}
        largo={LARGO_MAXIMO_CODIGO}
        alCambiar={escribir}
        aceptar={
          <Boton tecla tono="lleno" disabled={!sePuede || ocupado} onClick={fichar}>
            Fichar
          </Boton>
        }
      />
    </section>
  );
}
