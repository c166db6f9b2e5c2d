/*
 * Lets a member of staff pick their name from a list and log in with a PIN. The list and the PIN
 * step take turns on one screen: choosing a user mounts the step, and going back clears the
 * choice. The last digit sends the login by itself; a success hands the session to the store,
 * while a failure goes to the PIN hook, which empties the digits for another try. Clocking in
 * starts from the list and needs no chosen user.
 */
import { Clock } from 'lucide-react';
import { useState } from 'react';
import type { Usuario } from '../../../comun/tipos/usuario.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { almacenSesion } from '../../utils/sesion/almacenSesion.ts';
import { etiquetaRol } from '../../utils/sesion/textosPersonal.ts';
import { usarAccion } from '../../utils/usarAccion.ts';
import { Boton } from '../Boton.tsx';
import { Marca } from '../marco/Marca.tsx';
import { FicharConPin } from './FicharConPin.tsx';
import estilos from './PantallaEntrada.module.css';
import { LARGO_PIN, TecladoPin, usarPinPersonal } from './TecladoPin.tsx';

interface PropsDeEntrada {
  usuarios: readonly Usuario[];
  /** For a window that works without anybody: there is no clocking in there. */
  alVolver?: () => void;
}

export function PantallaEntrada({ usuarios, alVolver }: PropsDeEntrada) {
  const [elegido, ponerElegido] = useState<Usuario | null>(null);
  const [fichando, ponerFichando] = useState(false);
  return (
    <main className={estilos.entrada}>
      <Marca />
      {elegido ? (
        <EscribirPin usuario={elegido} alVolver={() => ponerElegido(null)} />
      ) : (
        <>
          <h1>¿Quién eres?</h1>
          <ul className={estilos.usuarios}>
            {usuarios.map((usuario) => (
              <li key={usuario.id}>
                <button type="button" className={estilos.usuario} onClick={() => ponerElegido(usuario)}>
                  <b>{usuario.nombre}</b>
                  <span>{etiquetaRol(usuario.rol)}</span>
                </button>
              </li>
            ))}
          </ul>
          {alVolver ? (
            <Boton onClick={alVolver}>Volver</Boton>
          ) : (
            <Boton icono={Clock} onClick={() => ponerFichando(true)}>
              Fichar
            </Boton>
          )}
        </>
      )}
      {fichando && <FicharConPin alCerrar={() => ponerFichando(false)} />}
    </main>
  );
}

function EscribirPin({ usuario, alVolver }: { usuario: Usuario; alVolver: () => void }) {
  const pin = usarPinPersonal();
  const { ocupado, ejecutar } = usarAccion();

  function teclear(digitos: string) {
    // Keys pressed while a login is under way are dropped, so the PIN cannot change or be sent
    // twice in the meantime.
    if (ocupado) return;
    pin.ponerDigitos(digitos);
    // The digits are stored before this test, so the last dot fills while the server answers: 123
    // stops here, 1234 goes on to log in.
    if (digitos.length < LARGO_PIN) return;
    // With both handlers in one then, pin.fallo hears of a refused login but not of an error from
    // guardarSesion, which goes on to ejecutar.
    void ejecutar(() =>
      clienteApi.loginUsuario(usuario.id, digitos).then(almacenSesion.guardarSesion, pin.fallo),
    );
  }

  return (
    <>
      <h1>Hola, {usuario.nombre}</h1>
      <TecladoPin
        digitos={pin.digitos}
        alCambiar={teclear}
        estado={pin.estado}
        mal={pin.mal}
        bloqueado={pin.bloqueado}
        alVolver={alVolver}
      />
    </>
  );
}
