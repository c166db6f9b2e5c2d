/*
 * Edits how this computer starts: as principal or terminal, for staff or customers, and on which
 * port. The settings are read once from the desktop program and copied into a form, which is drawn
 * when they have arrived. Saving checks the fields, asks for confirmation if the mode changes,
 * stores everything and restarts the application. In a browser there is no such program, and a
 * notice takes the form's place.
 */
import { Monitor } from 'lucide-react';
import { useEffect, useState } from 'react';
import { esDireccion, impedimentoDePuerto } from '../../../../comun/direccionDeRed.ts';
import type { AjustesEquipo, PosConfig } from '../../../../comun/tipos/puente.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { EntradaDigitos } from '../../../components/EntradaNumero.tsx';
import { Grupo } from '../../../components/Grupo.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { preguntar } from '../../../utils/preguntar.ts';
import { puente } from '../../../utils/puente.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';

const AYUDA =
  'El PC principal lleva la base de datos, el túnel al master y las impresoras; los terminales trabajan sobre él. Solo debe haber un principal por local. Un terminal nuevo se da de alta con un código del master desde el asistente de instalación (se elige «Terminal» al abrir Tavol por primera vez). Cambiar esto reinicia la aplicación.';
const MODOS = [
  { value: 'servidor', label: 'Servidor principal' },
  { value: 'cliente', label: 'Terminal remoto' },
] as const;
const CANALES = [
  { value: 'barra', label: 'Barra (personal)' },
  { value: 'kiosco', label: 'Kiosco (clientes)' },
] as const;
/**
 * Keyed by the mode being changed to, not the current one. The keys have to match the values of
 * MODOS.
 */
const AL_CAMBIAR = {
  cliente: {
    titulo: '¿Convertir este equipo en terminal?',
    texto:
      'Dejará de llevar los pedidos, la caja y las impresoras del local: solo servirá con otro PC principal, y hará falta un código del master para darlo de alta en él. Sus datos se quedan guardados aquí.',
    seguir: 'Convertir en terminal',
  },
  servidor: {
    titulo: '¿Convertir este equipo en el PC principal?',
    texto:
      'Trabajará con su propia base de datos, no con la del principal de ahora. Solo debe haber un principal por local.',
    seguir: 'Convertir en principal',
  },
};
/** The message has to be read before the window goes. */
const PAUSA_MS = 800;

/** These settings are the desktop program's, and count from its next start. */
export function SeccionModoEquipo() {
  const { posConfig } = puente;
  // Undefined until the settings arrive. The form must not be mounted before that, since its
  // fields take their starting values just once.
  const [guardados, ponerGuardados] = useState<AjustesEquipo>();
  // The void matters: React takes what an effect returns as its cleanup function, and a promise is
  // not one.
  useEffect(() => void posConfig?.getDeviceSettings().then(ponerGuardados), []);
  return (
    <Bloque titulo="Modo de este equipo" icono={Monitor} ayuda={posConfig && AYUDA}>
      {!posConfig && (
        <Vacio>
          Esta opción solo está disponible dentro de la aplicación de escritorio, no en el navegador.
        </Vacio>
      )}
      {posConfig && guardados && <Formulario posConfig={posConfig} guardados={guardados} />}
    </Bloque>
  );
}

function Formulario({ posConfig, guardados }: { posConfig: PosConfig; guardados: AjustesEquipo }) {
  const [modo, ponerModo] = useState(guardados.modo);
  const [ip, ponerIp] = useState(guardados.ip_servidor);
  const [canal, ponerCanal] = useState(guardados.canal);
  // Held as text while it is being edited, which is why the comparison below turns the saved port
  // into text too.
  const [puerto, ponerPuerto] = useState(String(guardados.puerto));
  // Never goes back to false: after a successful save the restart is expected to end this screen.
  const [reiniciando, ponerReiniciando] = useState(false);
  const { error, ejecutar } = usarAccion();
  // Compared with the settings as first read. They are not refreshed after a save, because the
  // restart loads them anew.
  const cambiado =
    modo !== guardados.modo ||
    ip !== guardados.ip_servidor ||
    canal !== guardados.canal ||
    puerto !== String(guardados.puerto);

  // Runs inside «ejecutar», so what is thrown here ends up as the error shown above the button.
  // All the checks come before the question, so nobody confirms a change that would then be
  // refused.
  async function guardar() {
    const ip_servidor = ip.trim();
    // The address is required of a terminal alone. In principal mode its box is hidden, and the
    // value is sent along without being checked.
    if (modo === 'cliente' && !esDireccion(ip_servidor))
      throw new Error('Escribe la IP del PC principal (p. ej. 192.168.1.10).');
    // Gives the reason why the port cannot be used, or nothing if it can.
    const impedimento = impedimentoDePuerto(puerto);
    if (impedimento) throw new Error(impedimento);
    // Changing just the channel or the port asks nothing. Declining leaves quietly, with nothing
    // stored and the choices still in the form.
    if (modo !== guardados.modo && !(await preguntar(AL_CAMBIAR[modo]))) return;
    // All four settings go together, changed or not. If storing them fails, neither the message
    // nor the restart follows.
    await posConfig.setDeviceSettings({ modo, ip_servidor, canal, puerto });
    ponerReiniciando(true);
    await new Promise((seguir) => setTimeout(seguir, PAUSA_MS));
    // If the restart itself fails, its error takes the place of the success message, which is
    // drawn just when there is no error.
    await posConfig.restartApp();
  }

  return (
    <>
      <b>Modo</b>
      <Grupo etiqueta="Modo" opciones={MODOS} value={modo} onChange={(otro) => ponerModo(otro)} />
      {modo === 'cliente' && (
        <Campo rotulo="IP del servidor">
          <Entrada
            placeholder="192.168.1.10"
            value={ip}
            onChange={(evento) => ponerIp(evento.target.value)}
          />
        </Campo>
      )}
      <b>Canal de este equipo</b>
      <Grupo
        etiqueta="Canal de este equipo"
        opciones={CANALES}
        value={canal}
        onChange={(otro) => ponerCanal(otro)}
      />
      <Ayuda>
        Un equipo «Kiosco» solo ve y solo puede pedir lo que esté en la carta del Kiosko (Productos → Carta →
        Kiosko); lo demás (p.ej. la familia Cumpleaños) queda oculto y bloqueado en el servidor.
      </Ayuda>
      <Campo rotulo="Puerto">
        <EntradaDigitos value={puerto} onChange={ponerPuerto} />
      </Campo>
      {error && <Banda tipo="mal">{error}</Banda>}
      {!error && reiniciando && <Banda tipo="bien">Guardado. Reiniciando la aplicación…</Banda>}
      <Linea>
        <BotonGuardar pendiente={cambiado} disabled={false} onClick={() => ejecutar(guardar)}>
          Guardar y reiniciar
        </BotonGuardar>
      </Linea>
    </>
  );
}
