// The two keys of the link: this PC's own, and the one that the server presents.
import { useState } from 'react';
import type { ResultadoHostKey } from '../../../../comun/tipos/tunel.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { BotonCopiar } from '../../../components/BotonCopiar.tsx';
import { MENSAJE_HUELLA_DISTINTA } from '../../../components/enlace/conexionTextos.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Ayuda, Linea } from '../piezas/Bloque.tsx';
import { Huella } from '../piezas/Datos.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import estilos from './Conexion.module.css';

/**
 * Reads the stored key pair with version as the key of the read, so the parent asks for a fresh
 * read by raising that number. The two checks on existe differ on purpose: false shows the help
 * about OpenSSH, while undefined, before an answer arrives, shows neither the help nor a key. Edit
 * mode affects just the regenerate button; viewing and copying stay available in read-only mode.
 */
export function ClaveDeEsteEquipo({ editando, version }: { editando: boolean; version: number }) {
  const claves = usarDatos((api) => api.getTunelClaves(), { claves: [version] });
  const accion = usarGuardado();

  async function regenerarParDeClaves() {
    const texto =
      'Se creará un par de claves nuevo y el anterior dejará de funcionar. La clave que tiene registrada el panel (la de tu enlace) quedará INVALIDADA: tendrás que registrar la clave pública nueva en el panel, o pegar un enlace nuevo, y hasta entonces este equipo no podrá conectar.';
    // The question has to come before the call, because a new pair makes the key registered in the
    // panel invalid and this PC cannot connect until the new one is registered. Any falsy answer
    // leaves the current pair untouched.
    if (!(await preguntar({ titulo: '¿Regenerar?', texto, seguir: 'Regenerar' }))) return;
    // The answer of the call is itself the new pair and is put in place of the loaded data, so the
    // public key, the fingerprint and both copy buttons change together without a second read. If
    // the call rejects, the then step is skipped and the old pair stays on screen.
    await accion.guardar(() =>
      clienteApi.regenerarTunelClaves().then((nuevas) => claves.poner(() => nuevas)),
    );
  }

  return (
    <Apartado titulo="Clave de este equipo">
      <Carga de={claves} />
      {claves.datos?.existe === false && (
        <Ayuda>
          Todavía no hay par de claves. Se crea al arrancar la app; si no aparece, comprueba que Windows tiene
          instalado el "Cliente OpenSSH" (Configuración &gt; Aplicaciones &gt; Características opcionales).
        </Ayuda>
      )}
      {claves.datos?.existe && (
        <>
          <code className={estilos.caja}>{claves.datos.publica}</code>
          <p>
            Huella: <Huella>{claves.datos.huella}</Huella>
          </p>
          <Linea>
            <BotonCopiar texto={claves.datos.publica} hecho="Copiada">
              Copiar clave pública
            </BotonCopiar>
            <BotonCopiar texto={claves.datos.huella} hecho="Copiada">
              Copiar huella
            </BotonCopiar>
            {editando && (
              <Boton tono="quita" onClick={regenerarParDeClaves}>
                Regenerar par
              </Boton>
            )}
          </Linea>
        </>
      )}
      <Mensajes de={accion} />
    </Apartado>
  );
}

/**
 * Both buttons go through the same request state and the same result slot, so one banner shows the
 * latest answer and both are disabled while either request runs. Looking at the fingerprint is
 * possible in read-only mode; pinning it needs edit mode.
 */
export function ClaveDelServidor({ editando }: { editando: boolean }) {
  // The flag is stored beside the result because a good answer reads differently by its origin:
  // after a plain look the user is told to compare the fingerprint, after a verification that the
  // key is now fixed.
  const [consulta, ponerConsulta] = useState<{ resultado: ResultadoHostKey; fijar: boolean }>();
  const accion = usarGuardado();

  const consultar = (fijar: boolean) =>
    accion.guardar(async () => {
      // The former answer is removed before asking. Otherwise a rejected request would leave an
      // old green banner next to the new error message.
      ponerConsulta(undefined);
      const resultado = await (fijar
        ? clienteApi.verificarHostKeyMaster()
        : clienteApi.observarHostKeyMaster());
      // Reached when the request resolves, which includes a key that does not match: that is a
      // result with ok false and gets a red banner, whereas a rejected request is left to guardar
      // and Mensajes.
      ponerConsulta({ resultado, fijar });
    });

  return (
    <Apartado
      titulo="Clave del servidor"
      ayuda="Comprueba que la clave que presenta el servidor coincide con la huella esperada. Si no coincide, no se conecta."
    >
      <Linea>
        <Boton ocupado="Consultando…" disabled={accion.ocupado} onClick={() => consultar(false)}>
          Ver huella que presenta el servidor
        </Boton>
        {editando && (
          <Boton ocupado="Verificando…" disabled={accion.ocupado} onClick={() => consultar(true)}>
            Verificar y fijar
          </Boton>
        )}
      </Linea>
      <Mensajes de={accion} />
      {consulta && (
        <Banda tipo={consulta.resultado.ok ? 'bien' : 'mal'}>
          <ResultadoClaveServidor {...consulta} />
        </Banda>
      )}
    </Apartado>
  );
}

/**
 * Turns a result into the content of the banner, whose colour the caller has already picked from
 * the same ok field.
 */
function ResultadoClaveServidor({ resultado, fijar }: { resultado: ResultadoHostKey; fijar: boolean }) {
  if (resultado.ok) {
    return (
      <>
        {fijar
          ? 'La clave del servidor coincide y queda fijada.'
          : 'El servidor presenta esta huella (compárala con la real antes de fiarte):'}{' '}
        <Huella>{resultado.huella}</Huella>
      </>
    );
  }
  // Past the ok check the result is a failure, so causa tells the cases apart. A mismatch shows
  // the expected and received fingerprints for comparison by eye, and a cause without a case of
  // its own falls back to its detalle text.
  switch (resultado.causa) {
    case 'host_key_no_coincide':
      return (
        <>
          <b>{MENSAJE_HUELLA_DISTINTA}</b>
          <br />
          Esperada: {resultado.huellaEsperada}
          <br />
          Recibida: {resultado.huellaRecibida}
        </>
      );
    case 'sin_configurar':
      return 'Faltan el servidor o su huella esperada.';
    case 'no_alcanzable':
      return `No se pudo contactar con el servidor para comprobar su clave: ${resultado.detalle}`;
    default:
      return resultado.detalle;
  }
}
