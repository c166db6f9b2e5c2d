/*
 * Draws a read-only report of the tunnel from the summary that its caller passes in. It makes no
 * requests and keeps no state, so what it shows is as recent as that summary. Problems such as
 * rejected credentials or missing settings appear above the table, and just when they exist, while
 * the table gives the regular figures and puts a fallback text where a contact, a version or a
 * watched printer is absent.
 */
import type { ResumenTunel } from '../../../../comun/tipos/tunel.ts';
import { Banda } from '../../../components/Banda.tsx';
import { hace, MENSAJE_YA_NO_PRINCIPAL } from '../../../components/enlace/conexionTextos.ts';
import { Insignia } from '../../../components/Insignia.tsx';
import { Apartado, Ayuda, Linea } from '../piezas/Bloque.tsx';
import { Dato, Datos } from '../piezas/Datos.tsx';

/**
 * Indexed by the level of the tunnel. The const assertion keeps the tones as literal types instead
 * of plain strings; the grey level has no tone because it stands for a link that is not set up,
 * not for a good or bad state.
 */
const SEMAFORO = {
  verde: { etiqueta: 'Túnel abierto', tono: 'bien' },
  ambar: { etiqueta: 'Reconectando…', tono: 'ojo' },
  rojo: { etiqueta: 'Túnel cerrado', tono: 'mal' },
  gris: { etiqueta: 'Sin configurar', tono: undefined },
} as const;

/**
 * Indexed by config.voz. The texts tell a token that never arrived from one that is stored but
 * cannot be read on this PC.
 */
const TEXTOS_VOZ = {
  guardado: 'token guardado (legible en este equipo)',
  sin_valor: 'sin token (el master todavía no lo ha mandado)',
  ilegible: 'token ilegible en este equipo (se pedirá de nuevo al master)',
};

export function EstadoTecnicoConexion({ resumen }: { resumen: ResumenTunel }) {
  const { tunel, sincronizacion, faltan, listener, impresora, urlsBloqueadas } = resumen;
  // The heartbeat and the rejection may be absent and are tested before use. The two config
  // versions are compared: with 4 here and 5 on the master the row reads "versión 4 (el master
  // tiene la 5)", with 0 here it starts with "ninguna todavía", and with equal numbers the part in
  // brackets is left out.
  const { ultimoHeartbeat: latido, credencialesRechazadas: rechazo, config } = sincronizacion;
  // A new tunnel level needs its entry in the table above, since destructuring a missing one would
  // throw while rendering.
  const { etiqueta, tono } = SEMAFORO[tunel.nivel];
  return (
    <Apartado titulo="Estado técnico">
      <Linea>
        <Insignia tono={tono}>{etiqueta}</Insignia>
        {tunel.mensaje}
      </Linea>
      {tunel.detalle && <Ayuda>{tunel.detalle}</Ayuda>}
      {rechazo && (
        <Banda tipo="mal">
          <b>{MENSAJE_YA_NO_PRINCIPAL}</b>
          <br />
          El panel ha rechazado las credenciales de este equipo ({rechazo.codigo}). {rechazo.mensaje} No se
          vuelve a intentar sola.
        </Banda>
      )}
      {faltan.length > 0 && (
        <p>
          Para poder conectar falta: <b>{faltan.join(', ')}</b>.
        </p>
      )}
      {listener.error && <Banda tipo="mal">Avisos del master: {listener.error}</Banda>}
      <Datos>
        <Dato de="Último contacto con el master">{hace(tunel.ultimoContacto)}</Dato>
        <Dato de="Último heartbeat">
          {latido
            ? `${latido.ok ? 'correcto' : `fallido (${latido.error})`}, ${hace(latido.en)}`
            : 'aún no enviado'}
        </Dato>
        <Dato de="Configuración recibida">
          {config.version ? `versión ${config.version}` : 'ninguna todavía'}
          {config.versionMaster > config.version && ` (el master tiene la ${config.versionMaster})`}
          {config.error && ` — con error: ${config.error}`}
        </Dato>
        <Dato de="Voz (agente de voz del master)">{TEXTOS_VOZ[config.voz]}</Dato>
        <Dato de="Eventos pendientes de enviar">{sincronizacion.eventosPendientes}</Dato>
        <Dato de="Impresora vigilada">
          {impresora.habilitado
            ? `${impresora.nombre || 'impresora'}: ${impresora.ok ? 'responde' : impresora.error}`
            : 'sin vigilar'}
        </Dato>
        {urlsBloqueadas.dominios.length > 0 && (
          <Dato de="Dominios bloqueados">{urlsBloqueadas.dominios.length}</Dato>
        )}
      </Datos>
    </Apartado>
  );
}
