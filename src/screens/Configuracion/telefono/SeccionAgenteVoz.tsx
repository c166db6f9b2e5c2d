/*
 * Shows which voice agent answers the phone, how its connection stands and how each number is set
 * up, without changing anything. `SeccionAgenteVoz` polls the reading and hands its `voz` to
 * `Ficha`, which draws the warnings, the shared data and one `Numero` per line. Values go through
 * small helpers that turn a missing one into a dash or a warning badge, so an incomplete record
 * can still be drawn.
 */
import { Check, TriangleAlert } from 'lucide-react';
import type { AgenteDeVoz, FichaDeVoz, NumeroDeVoz } from '../../../../comun/tipos/telefono.ts';
import { Banda } from '../../../components/Banda.tsx';
import { BotonCopiar } from '../../../components/BotonCopiar.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { Dato, Datos, Huella } from '../piezas/Datos.tsx';
import { Carga } from '../piezas/Mensajes.tsx';
import estilos from './SeccionAgenteVoz.module.css';
import { avisosDeVoz, COMPROBACIONES, numerosDe, textoLimpio, textoPlanB, tras } from './vozTextos.ts';

/**
 * Time between two readings; the section has no reload button of its own.
 */
const SONDEO_MS = 20_000;

/** How the central server answers the phone, to be read only. */
export function SeccionAgenteVoz() {
  const lectura = usarDatos((api) => api.getTunelVoz(), { cadaMs: SONDEO_MS });
  // Both can be present at once, for example when a later reading reports a problem while there is
  // still data. The banner then goes above the data and does not replace it.
  const { datos, error } = lectura;
  return (
    <Bloque titulo="Agente de voz">
      <Carga de={lectura} />
      {datos && (
        <>
          {error && <Banda tipo="mal">{error}</Banda>}
          {datos.voz ? (
            <Ficha voz={datos.voz} />
          ) : (
            <p>Este local no tiene agente de voz asignado. Se asigna desde el panel central.</p>
          )}
          <Ayuda>
            Solo lectura: se cambia en el panel central.
            {datos.recibida_en && ` Última actualización: ${fechaHoraServidor(datos.recibida_en)}.`}
          </Ayuda>
        </>
      )}
    </Bloque>
  );
}

/**
 * Takes a record that may lack parts: the agent, the connection and the numbers are each tested
 * before they are drawn.
 */
function Ficha({ voz }: { voz: FichaDeVoz }) {
  const avisos = avisosDeVoz(voz);
  const numeros = numerosDe(voz);
  // True when there is no shared agent but at least one number names its own. The general row then
  // points to the numbers instead of warning "Sin agente". A number that lacks one still gets that
  // warning in its own box.
  const cadaUnoElSuyo = !voz.agente && numeros.some(({ agente }) => agente);
  // The warnings pass through a `Set` because their text is also the React key, and two numbers
  // with the same problem would give the same key twice. In the connection checks only a literal
  // `true` counts as yes; a missing `conexion` or key shows the "No" badge.
  return (
    <>
      {avisos.length > 0 && (
        <Banda tipo="ojo">
          <b>Hay cosas por revisar</b>
          <ul className={estilos.avisos}>
            {[...new Set(avisos)].map((aviso) => (
              <li key={aviso}>{aviso}</li>
            ))}
          </ul>
        </Banda>
      )}
      <Apartado titulo="Agente">
        <Datos>
          <Dato de="Agente">
            {cadaUnoElSuyo ? 'Cada número tiene el suyo (abajo)' : <AgenteVoz agente={voz.agente} />}
          </Dato>
          <Dato de="Voz interna">{siONo(voz.voz_interna)}</Dato>
        </Datos>
      </Apartado>
      <Apartado titulo="Conexión">
        <Datos>
          {COMPROBACIONES.map(({ clave, titulo }) => (
            <Dato key={clave} de={titulo}>
              {voz.conexion?.[clave] === true ? (
                <Insignia tono="bien" icono={Check}>
                  Sí
                </Insignia>
              ) : (
                <Falta>No</Falta>
              )}
            </Dato>
          ))}
        </Datos>
      </Apartado>
      <Apartado titulo="Números">
        {!numeros.length && <p>No hay números de voz.</p>}
        {numeros.map((numero, posicion) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a number may be missing or stand twice.
          <Numero key={posicion} de={numero} />
        ))}
      </Apartado>
    </>
  );
}

/**
 * The restaurant phone and the emergency phone have a row only when they are set. The other rows
 * are drawn even without a value, so a gap can be seen; a missing Plan B gets a warning badge and
 * not a dash.
 */
function Numero({ de }: { de: NumeroDeVoz }) {
  return (
    <div className={estilos.numero}>
      <Datos>
        <Dato de="Teléfono">
          <b>{valorDe(de.numero) + tras(' · ', de.nombre)}</b>
        </Dato>
        <Dato de="Agente">
          <AgenteVoz agente={de.agente} />
        </Dato>
        <Dato de="Voz interna">{siONo(de.voz_interna)}</Dato>
        <Dato de="Llamadas a la vez">{valorDe(de.max_llamadas)}</Dato>
        <Dato de="Las que sobran">{valorDe(de.exceso)}</Dato>
        {de.telefono_restaurante && (
          <Dato de="Teléfono del restaurante">{valorDe(de.telefono_restaurante)}</Dato>
        )}
        <Dato de="Plan B">{textoPlanB(de.plan_b) ?? <Falta>Sin Plan B</Falta>}</Dato>
        {de.emergencia_telefono && (
          <Dato de="Si cae todo el servidor">Llamada al móvil {valorDe(de.emergencia_telefono)}</Dato>
        )}
      </Datos>
    </div>
  );
}

/**
 * Used for the shared agent and for the one of each number. The name falls back to the id and then
 * to a dash. The id with its copy button and the version appear only if they have text left after
 * `textoLimpio`.
 */
function AgenteVoz({ agente }: { agente?: AgenteDeVoz | null }) {
  if (!agente) return <Falta>Sin agente</Falta>;
  const id = textoLimpio(agente.id);
  const version = textoLimpio(agente.version);
  return (
    <Linea>
      {textoLimpio(agente.nombre) || id || '—'}
      {version && <Insignia>versión {version}</Insignia>}
      {id && (
        <>
          <Huella>{id}</Huella>
          <BotonCopiar texto={id} aria-label="Copiar el id del agente">
            Copiar id
          </BotonCopiar>
        </>
      )}
    </Linea>
  );
}

const Falta = ({ children }: { children: string }) => (
  <Insignia tono="ojo" icono={TriangleAlert}>
    {children}
  </Insignia>
);

/**
 * For values of unknown type; whatever `textoLimpio` leaves empty is shown as a dash.
 */
const valorDe = (valor: unknown): string => textoLimpio(valor) || '—';

/**
 * Keeps "not known" apart from "no": false gives "No", while undefined, null or the text "true"
 * give a dash.
 */
function siONo(valor: unknown): string {
  if (typeof valor !== 'boolean') return '—';
  return valor ? 'Sí' : 'No';
}
