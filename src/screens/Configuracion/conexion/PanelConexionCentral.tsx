/*
 * Main section for the link with the central panel: a simple state on top, enrolment by code, a
 * retry, the log, and the technical details behind a toggle. The summary is loaded here and shared
 * with the details, so both describe the same moment. Enrolling and saving technical settings end
 * in the same handler, which refreshes the summary, raises the version that the details watch and
 * tells the parent.
 */
import { ChevronDown, ChevronRight, RefreshCw } from 'lucide-react';
import { useState } from 'react';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { AltaConCodigo } from '../../../components/enlace/AltaConCodigo.tsx';
import { estadoSimple } from '../../../components/enlace/conexionTextos.ts';
import { Insignia } from '../../../components/Insignia.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Bloque, Linea } from '../piezas/Bloque.tsx';
import { Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import type { PropsDeSeccion } from '../secciones.ts';
import estilos from './Conexion.module.css';
import { DetallesTecnicosConexion } from './DetallesTecnicosConexion.tsx';

/**
 * Indexed by the clave that estadoSimple returns; loading has no tone, as nothing is known yet.
 */
const TONOS = { cargando: undefined, conectando: 'ojo', conectado: 'bien', sin_conexion: 'mal' } as const;

export function PanelConexionCentral({ onCambiada }: PropsDeSeccion) {
  // Two tunnel events are named as triggers for this read, and the 10 second interval (10_000 ms)
  // covers changes that bring no event.
  const {
    datos: resumen,
    error,
    recargar,
  } = usarDatos((api) => api.getTunelResumen(), {
    eventos: ['tunel:estado', 'tunel:resumen'],
    cadaMs: 10_000,
  });
  // Undefined means that the log is hidden. An empty array still counts as open, because it is
  // truthy, and shows the text for an empty log.
  const [registro, ponerRegistro] = useState<string[]>();
  // The details are mounted just while this is true, so folding them also ends edit mode.
  const [abiertos, ponerAbiertos] = useState(false);
  // A plain counter: its value has no meaning, and a change is what makes the details read their
  // settings and keys again.
  const [version, ponerVersion] = useState(0);
  const acciones = usarGuardado();
  const { clave, titulo, detalle, servidor, ultimoAviso } = estadoSimple(resumen);

  // The summary read is not awaited, so the version and the parent are updated at once, even when
  // that read is slow. The updater form keeps the count right if two changes fall in the same
  // render.
  function alCambiar() {
    void recargar();
    ponerVersion((antes) => antes + 1);
    onCambiada();
  }

  // The summary is read after the retry has resolved, inside the same action, so the action ends
  // when both are done. A rejected retry skips the read.
  const reintentar = () => acciones.guardar(() => clienteApi.reintentarTunel().then(recargar));
  // Fetches a snapshot that does not grow while it is open; hiding it and showing it again brings
  // newer lines.
  const verRegistro = () =>
    acciones.guardar(async () => ponerRegistro((await clienteApi.getTunelLog(60)).lineas));

  return (
    <Bloque
      titulo="Conexión con el panel central"
      insignia={
        <span role="status">
          <Insignia tono={TONOS[clave]}>{titulo}</Insignia>
        </span>
      }
      ayuda={[detalle, servidor && `Servidor: ${servidor}.`, ultimoAviso].filter(Boolean).join(' ')}
    >
      {!resumen && error && <Banda tipo="mal">No se puede consultar el estado de la conexión.</Banda>}
      <AltaConCodigo estadoActual={{ conectado: clave === 'conectado', servidor }} onEnrolado={alCambiar} />
      <Linea>
        <Boton icono={RefreshCw} ocupado="Reintentando…" onClick={reintentar}>
          Reintentar ahora
        </Boton>
        <Boton onClick={registro ? () => ponerRegistro(undefined) : verRegistro}>
          {registro ? 'Ocultar registro' : 'Ver registro'}
        </Boton>
      </Linea>
      <Mensajes de={acciones} />
      {registro && (
        <div className={estilos.registro}>
          <pre className={estilos.lineas}>{registro.join('\n') || 'Sin registros todavía.'}</pre>
        </div>
      )}
      <Boton
        className={estilos.desplegar}
        icono={abiertos ? ChevronDown : ChevronRight}
        aria-expanded={abiertos}
        onClick={() => ponerAbiertos(!abiertos)}
      >
        Detalles técnicos (no tocar)
      </Boton>
      {abiertos && <DetallesTecnicosConexion resumen={resumen} version={version} onCambiada={alCambiar} />}
    </Bloque>
  );
}
