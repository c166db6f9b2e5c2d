/*
 * Shows the addresses at which other devices reach this PC, the state of the Windows firewall and
 * the device token, and lets the user change the last two. One load feeds the whole panel, and its
 * result travels down as props. The two actions refresh differently: opening the firewall reloads
 * everything, while a token change writes the server's answer straight into the loaded data. The
 * firewall and token parts each keep their own saving state and show its messages at their own
 * foot.
 */
import { Wifi } from 'lucide-react';
import type { EstadoCortafuegos } from '../../../../comun/tipos/red.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { BotonCopiar } from '../../../components/BotonCopiar.tsx';
import { Entrada } from '../../../components/Campo.tsx';
import { AvisoRedPublica } from '../../../components/enlace/AvisoRedPublica.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';

/**
 * Keyed by the whole union of states, so a state added to the type without a sentence here fails
 * to compile. Only `activa` counts as open; the other five, `desconocido` included, get the
 * warning tone and the button.
 */
const ESTADOS_CORTAFUEGOS: Readonly<Record<EstadoCortafuegos['estado'], string>> = {
  activa: 'Abierto: Windows deja entrar a los dispositivos de la red local.',
  bloqueada:
    'Windows no deja entrar a nadie: se le respondió que no cuando preguntó por Tavol. Pulsa el botón para permitirlo.',
  desactivada: 'La regla de Tavol existe pero está desactivada en Windows.',
  'otra-ruta': 'La regla apunta a otra instalación de Tavol. Vuelve a crearla para esta.',
  no: 'Sin regla propia. Si los móviles no conectan, pulsa el botón.',
  desconocido: 'No se pudo comprobar el cortafuegos de Windows.',
};

/** What the mobile app's devices need to reach this PC. */
export function SeccionRedLocal() {
  const red = usarDatos(
    async (api) => {
      // The second request depends on the first answer: the token is asked for only when one is
      // active, and is null otherwise. If either request rejects, the whole load does.
      const estado = await api.getRed();
      return { ...estado, token: estado.token_activo ? (await api.getTokenDispositivos()).token : null };
    },
    { eventos: ['red:cerrada'] },
  );
  if (!red.datos)
    return (
      <Bloque titulo="Red local" icono={Wifi}>
        <Carga de={red} />
      </Bloque>
    );
  const { direcciones, firewall, token, token_ilegible, hay_terminales } = red.datos;

  // `poner` patches the loaded data instead of fetching again. Both token actions clear
  // `token_ilegible`, because a new token and no token each end the unreadable state; addresses,
  // firewall and terminals stay as loaded. The `antes &&` guard leaves absent data absent.
  return (
    <Bloque
      titulo="Red local (Tavol Móvil)"
      icono={Wifi}
      ayuda="Los móviles y tablets con Tavol Móvil (kiosko de autoservicio y camareros) se conectan a este equipo por la wifi del local. Escribe en la app una de estas direcciones:"
    >
      {direcciones.length === 0 && <Vacio>Este equipo no está conectado a ninguna red.</Vacio>}
      {direcciones.map(({ url, interfaz }) => (
        <ParaCopiar key={url} texto={url} etiqueta={`Interfaz: ${interfaz}`} />
      ))}
      {firewall.soportado && <Cortafuegos {...firewall} recargar={red.recargar} />}
      <Token
        token={token}
        ilegible={token_ilegible}
        hayTerminales={hay_terminales}
        alCambiar={(nuevo) =>
          red.poner((antes) => antes && { ...antes, token: nuevo, token_ilegible: false })
        }
      />
    </Bloque>
  );
}

/**
 * The field has no visible label, so `etiqueta` serves as both accessible name and tooltip.
 * Focusing it selects the whole text, which allows copying by keyboard as well as with the button.
 */
const ParaCopiar = ({ texto, etiqueta }: { texto: string; etiqueta: string }) => (
  <Linea>
    <Entrada
      readOnly
      aria-label={etiqueta}
      title={etiqueta}
      value={texto}
      onFocus={(evento) => evento.target.select()}
    />
    <BotonCopiar texto={texto} />
  </Linea>
);

function Cortafuegos({ estado, redes, recargar }: EstadoCortafuegos & { recargar(): Promise<void> }) {
  const cambio = usarGuardado();
  // `finally` reloads after failure as well as success, so the banner follows what the server
  // reports and not the outcome of the click. It also waits for the reload, so `guardar` sees the
  // work finish only once the new state has been fetched.
  const permitir = () =>
    cambio.guardar(
      () => clienteApi.abrirFirewall().finally(recargar),
      'Listo: el cortafuegos de Windows deja entrar a Tavol en redes privadas.',
    );
  return (
    <Apartado titulo="Cortafuegos de Windows">
      <Banda tipo={estado === 'activa' ? 'bien' : 'ojo'}>{ESTADOS_CORTAFUEGOS[estado]}</Banda>
      <AvisoRedPublica redes={redes} />
      {estado !== 'activa' && (
        <Linea>
          <Boton ocupado="Esperando a Windows…" onClick={permitir}>
            Permitir Tavol en la red local
          </Boton>
        </Linea>
      )}
      <Ayuda>
        Windows pedirá permiso de administrador. Solo se abre en redes privadas y de dominio, nunca en redes
        públicas.
      </Ayuda>
      <Mensajes de={cambio} />
    </Apartado>
  );
}

interface PropsDeToken {
  /**
   * Null alone does not mean there is nothing to remove: while `ilegible` is true a token may
   * still be in force, so the render tests both.
   */
  token: string | null;
  ilegible: boolean;
  /**
   * With terminals present, phones and tablets need a token; without them it is optional. The
   * title, help and warnings change accordingly.
   */
  hayTerminales: boolean;
  alCambiar(token: string | null): void;
}

function Token({ token, ilegible, hayTerminales, alCambiar }: PropsDeToken) {
  const cambio = usarGuardado();
  // `alCambiar` runs only after the request succeeds, so a failed attempt leaves the displayed
  // token as it was. `quitar` follows the same path and also takes the value from the response.
  const generar = () =>
    cambio.guardar(async () => alCambiar((await clienteApi.generarTokenDispositivos()).token));
  const quitar = () =>
    cambio.guardar(async () => alCambiar((await clienteApi.quitarTokenDispositivos()).token));
  // Three situations share this layout. A readable token shows its field plus the replace and
  // disable buttons; an unreadable one shows a warning with the same two buttons; with neither,
  // only the activate button remains, preceded by a warning if terminals exist.
  return (
    <Apartado
      titulo={hayTerminales ? 'Token de dispositivos' : 'Token de dispositivos (opcional)'}
      ayuda={
        <>
          Con un token activado, los dispositivos de la red solo pueden usar Tavol si envían la cabecera{' '}
          <code>X-Dispositivo-Token</code> con este valor. Este equipo, la página de cobro de los clientes y
          los avisos de Redsys, la telefonía y la voz por IA no lo necesitan.{' '}
          {hayTerminales
            ? 'Los terminales tampoco: cada uno tiene el suyo.'
            : 'Sin token, cualquiera en tu wifi puede usar la API.'}
        </>
      }
    >
      {token && <ParaCopiar texto={token} etiqueta="Token de dispositivos" />}
      {ilegible && (
        <Banda tipo="ojo">
          El token viene de otro equipo y este no puede leerlo: los móviles y tablets no entran hasta que
          generes uno nuevo{hayTerminales ? ' y lo escribas en cada uno' : ', o lo desactives'}.
        </Banda>
      )}
      {hayTerminales && !token && !ilegible && (
        <Banda tipo="ojo">
          Desde que hay terminales, los móviles y tablets no entran sin token. Pulsa «Activar token» y
          escríbelo en cada uno.
        </Banda>
      )}
      <Linea>
        <Boton delicado onClick={generar}>
          {token || ilegible ? 'Generar uno nuevo' : 'Activar token'}
        </Boton>
        {(token || ilegible) && (
          <Boton delicado tono="quita" onClick={quitar}>
            Desactivar
          </Boton>
        )}
      </Linea>
      {token && <Ayuda>Si generas uno nuevo, el anterior deja de valer: ponlo en cada dispositivo.</Ayuda>}
      <Mensajes de={cambio} />
    </Apartado>
  );
}
