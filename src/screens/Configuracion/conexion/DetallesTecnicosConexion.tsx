/*
 * Shows the technical side of the link to the central panel and lets support edit it after a
 * confirmation. One form state holds the connection fields and, on a PC that is not enrolled,
 * those of the older method; a single edit flag decides whether they are drawn as inputs or as
 * plain values, and is passed on to the key sections. A successful save leaves edit mode and
 * notifies the parent, which raises version; that number then makes the fields and the key pair be
 * read again.
 */
import { useEffect, useState } from 'react';
import type { ResumenTunel } from '../../../../comun/tipos/tunel.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { mensajeDeError } from '../../../utils/errores.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { CampoAjuste, type PropsDeCampoAjuste } from '../CampoAjuste.tsx';
import { grupoDeAjustes } from '../configSchema.ts';
import { Apartado, Ayuda, Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';
import { Dato, Datos, Huella } from '../piezas/Datos.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarCampos } from '../piezas/usarCampos.ts';
import { ArranqueConWindows } from './ArranqueConWindows.tsx';
import { ClaveDeEsteEquipo, ClaveDelServidor } from './Claves.tsx';
import estilos from './Conexion.module.css';
import { EstadoTecnicoConexion } from './EstadoTecnicoConexion.tsx';

/**
 * Texts for fields that have no stored value. They are for display and are not put into the form,
 * which is why one of them can be a phrase instead of a port number.
 */
const DEFECTOS_CONEXION: Record<string, string> = {
  tunel_ssh_port: '22',
  tunel_ssh_user: 'tunnel',
  tunel_master_api_port: '3001',
  tunel_local_port: 'el mismo que el puerto de la API del master',
  tunel_slave_api_port: '4001',
};

interface Props {
  resumen: ResumenTunel | undefined;
  /** It grows when the stored settings or the key pair may have changed. */
  version: number;
  /**
   * Called after a successful save, not after a cancel or a failed save.
   */
  onCambiada(): void;
}

/** What support needs. It can only be read until somebody confirms that they mean to edit it. */
export function DetallesTecnicosConexion({ resumen, version, onCambiada }: Props) {
  const conexion = grupoDeAjustes('conexion');
  // Until the summary has loaded, dadoDeAlta is undefined and the older group is included. It goes
  // away once a summary says that this PC is enrolled.
  const antiguo = resumen?.dadoDeAlta ? undefined : grupoDeAjustes('panel_admin');
  // Either group can be undefined, the first when the id is not found and the second also by
  // choice, so the gaps are filtered out before the form state is built. One state for both groups
  // means that one save and one cancel cover them together.
  const campos = usarCampos([conexion, antiguo].filter((grupo) => !!grupo));
  const [editando, ponerEditando] = useState(false);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new version reads the settings again.
  useEffect(() => campos.recargar(), [version]);

  async function editar() {
    const texto =
      'Estos datos los rellena el panel automáticamente al pegar el enlace. Cambiarlos a mano puede dejar este equipo sin conexión. Es solo para soporte técnico.';
    // The answer itself becomes the edit flag: accepting opens the inputs, declining leaves the
    // values read-only.
    ponerEditando(await preguntar({ titulo: '¿Editar manualmente?', texto, seguir: 'Editar' }));
  }

  // Leaving edit mode alone would not be enough: the form state outlives the inputs, so the drafts
  // have to be discarded too or they could come back at the next edit.
  function cancelar() {
    ponerEditando(false);
    campos.descartar();
  }

  async function guardarDatosConexion() {
    // A falsy result ends here with edit mode still on, so the inputs stay open and the user can
    // correct the values and save again.
    if (!(await campos.guardar('Cambios guardados. La conexión se reabrirá con los datos nuevos.'))) return;
    ponerEditando(false);
    onCambiada();
  }

  // Builds one list of props and gives it to either renderer, so both modes show the same fields
  // in the same order. A missing group gives an empty list, not an error.
  const dibujar = (grupo: typeof conexion) => {
    const lista = grupo?.campos.map(campos.propsDe) ?? [];
    return editando ? (
      <div className={estilos.campos}>
        {lista.map((props) => (
          <CampoAjuste key={props.campo.clave} {...props} />
        ))}
      </div>
    ) : (
      <Datos>
        {lista.map((props) => (
          <ValorGuardado key={props.campo.clave} {...props} />
        ))}
      </Datos>
    );
  };

  return (
    <>
      <Ayuda>Solo para soporte técnico. Si todo funciona, no hace falta tocar nada de aquí.</Ayuda>
      {resumen && <EstadoTecnicoConexion resumen={resumen} />}
      <Apartado titulo="Datos de la conexión">{dibujar(conexion)}</Apartado>
      {antiguo && (
        <Apartado
          titulo="Método antiguo (sin túnel)"
          ayuda="Forma antigua de conectar con el panel, sin túnel. Solo se usa si este equipo no está dado de alta con un enlace."
        >
          {dibujar(antiguo)}
          <PruebaDelPanel />
        </Apartado>
      )}
      <Linea>
        {editando ? (
          <>
            <Boton disabled={campos.mensajes.ocupado} onClick={cancelar}>
              Cancelar
            </Boton>
            <BotonGuardar ocupado="Guardando…" pendiente={campos.hayCambios} onClick={guardarDatosConexion}>
              Guardar cambios
            </BotonGuardar>
          </>
        ) : (
          <Boton tono="quita" onClick={editar}>
            Editar manualmente (soporte)
          </Boton>
        )}
      </Linea>
      <Mensajes de={campos.mensajes} />
      <PuertosAdicionales guardados={campos.guardados} />
      <ClaveDeEsteEquipo editando={editando} version={version} />
      <ClaveDelServidor editando={editando} />
      <ArranqueConWindows />
    </>
  );
}

/**
 * Read-only view of one setting. For a secret it tells just whether there is one, taking either a
 * value or the yaConfigurado flag as proof, and does not print the value itself.
 */
function ValorGuardado({ campo, value, yaConfigurado }: PropsDeCampoAjuste) {
  if (campo.secret) {
    return <Dato de={campo.label}>{yaConfigurado || value ? 'Configurado (oculto)' : 'Sin configurar'}</Dato>;
  }
  const defecto = DEFECTOS_CONEXION[campo.clave];
  // An empty value falls back to the default, then to a dash. For instance, an empty
  // tunel_ssh_port reads "22 (por defecto)", and a stored 2222 reads "2222". Keys whose name
  // contains "huella" get the fingerprint format, but just when they hold a value.
  const texto = value || (defecto ? `${defecto} (por defecto)` : '—');
  return (
    <Dato de={campo.label}>{value && campo.clave.includes('huella') ? <Huella>{value}</Huella> : texto}</Dato>
  );
}

/**
 * Works from the saved settings, not from the drafts, so typing in the form does not change these
 * rows.
 */
function PuertosAdicionales({ guardados }: { guardados: Readonly<Record<string, string>> }) {
  // The automatic port is shown when no local port was set by hand and the stored text is digits
  // alone. With an empty tunel_local_port and an automatic value of "3005" the row appears; the ''
  // that replaces an undefined value fails the digit test and hides it.
  const { tunel_local_port_auto: automatico = '', tunel_webhook_port: webhooks } = guardados;
  return (
    <>
      {!guardados.tunel_local_port && /^\d+$/.test(automatico) && (
        <Datos>
          <Dato de="Puerto local (automático)">
            {automatico}
            <Ayuda>
              Windows tenía ocupado el {guardados.tunel_master_api_port || '3001'} y se eligió este solo.
            </Ayuda>
          </Dato>
        </Datos>
      )}
      {webhooks && (
        <Apartado titulo="Túnel de webhooks">
          <Datos>
            <Dato de="Puerto de webhooks en el servidor">{webhooks}</Dato>
          </Datos>
        </Apartado>
      )}
    </>
  );
}

/**
 * Tests the older connection and keeps its outcome in local state, apart from the messages of the
 * form. Closing the banner just clears that state.
 */
function PruebaDelPanel() {
  const [prueba, ponerPrueba] = useState<{ ok: boolean; mensaje: string }>();

  async function probar() {
    ponerPrueba(undefined);
    // A rejected call is turned into the same shape as a negative answer, so the banner below has
    // one kind of result to draw and a network failure shows up as a failed test.
    ponerPrueba(
      await clienteApi
        .probarConexionPanel()
        .catch((fallo) => ({ ok: false, mensaje: mensajeDeError(fallo) })),
    );
  }

  return (
    <>
      <Linea>
        <Boton ocupado="Probando…" onClick={probar}>
          Probar conexión
        </Boton>
      </Linea>
      {prueba && (
        <Banda tipo={prueba.ok ? 'bien' : 'mal'} alCerrar={() => ponerPrueba(undefined)}>
          <b>{prueba.ok ? 'Conexión correcta.' : 'No se pudo conectar.'}</b> {prueba.mensaje}
        </Banda>
      )}
    </>
  );
}
