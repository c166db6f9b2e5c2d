// Sends the central server the whole list of its delivery web's users whenever it differs from the last one.
import type { EstadoEnvioUsuarios, PasadaDeEnvio } from '../../../comun/tipos/webReparto.ts';
import { sinClave } from '../../db/claveDePeticion.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { hashBcrypt } from '../../utils/bcrypt.ts';
import { enFila } from '../../utils/enFila.ts';
import { mensajeDe } from '../../utils/fallo.ts';
import { enElActo, enSegundoPlano, intentar } from '../../utils/segundoPlano.ts';
import { getConfig, setConfig } from '../config/configService.ts';
import { masterConfigurado } from '../equipos/enlaceMaster.ts';
import { estaActivo, inicioJornadaUtc, marcarDesde } from '../reparto/marcasReparto.ts';
import type { Log } from '../tunel/logger.ts';
import type { ClienteMaster } from '../tunel/protocolo/masterCliente.ts';
import { construirFoto, type Foto } from './fotoDeUsuarios.ts';

interface Dependencias {
  db: Base;
  cliente: Pick<ClienteMaster, 'enviarUsuarios'>;
  log: Log;
}

export type UsuariosSync = ReturnType<typeof crearUsuariosSync>;

export function crearUsuariosSync({ db, cliente, log }: Dependencias) {
  const actua = () => db.isOpen && masterConfigurado(db) && getConfig(db, 'usuarios_sync_master') !== 'no';
  let enviando = false;
  let otraPasada = false;
  /** From the start until the central server answers a list: it may have lost the one that it had. */
  let forzado = true;
  let calculando = 0;
  let ultimo: EstadoEnvioUsuarios['ultimo'] = null;

  /** It never rejects. While a hash is being computed nothing goes, or its user would go with the old one. */
  async function intentarEnviar(): Promise<PasadaDeEnvio> {
    if (!actua()) return { enviados: 0 };
    otraPasada = true;
    if (enviando) return { enviados: 0, ocupado: true };
    if (calculando) return { enviados: 0, esperando: true };
    enviando = true;
    try {
      let pasada: PasadaDeEnvio = { enviados: 0 };
      while (otraPasada && !calculando && !pasada.error && actua()) {
        otraPasada = false;
        const foto = construirFoto(db, log.warn);
        const yaVista = ['usuarios_sync_hash', 'usuarios_sync_rechazada'].some(
          (clave) => getConfig(db, clave) === foto.huella,
        );
        if (!foto.vacia && (forzado || !yaVista)) pasada = { ...pasada, ...(await enviarFoto(foto)) };
      }
      return pasada;
    } catch (error) {
      log.error(`usuarios: ${mensajeDe(error)}`);
      return { enviados: 0, error: mensajeDe(error) };
    } finally {
      enviando = false;
    }
  }

  async function enviarFoto({ usuarios, huella }: Foto): Promise<PasadaDeEnvio> {
    const { ok, status, error } = await cliente.enviarUsuarios(usuarios);
    if (!db.isOpen) return {};
    const anotar = (error: string | null) => {
      ultimo = { cuando: new Date().toISOString(), ok, enviados: ok ? usuarios.length : 0, error };
    };
    if (!ok && status !== 400) {
      const codigo = error?.code || `HTTP ${status}`;
      log.warn(`usuarios: el master no los ha aceptado todavía (${error?.code || status}); se reintenta`);
      anotar(`El master no los ha aceptado todavía (${codigo}); se reintenta solo`);
      // It may have taken the list all the same, so not even the one accepted before can be counted on.
      forzado = true;
      return { enviados: 0, error: codigo };
    }
    forzado = false;
    if (!ok) {
      const detalles = error?.details?.join('; ') || error?.message || 'datos no válidos';
      anotar(`El master rechaza la lista: ${detalles}`.slice(0, 300));
      setConfig(db, 'usuarios_sync_rechazada', huella);
      log.warn(`usuarios: el master rechaza la foto: ${detalles}`.slice(0, 400));
      return {};
    }
    transaccion(db, () => {
      setConfig(db, 'usuarios_sync_hash', huella);
      setConfig(db, 'usuarios_sync_rechazada', '');
      setConfig(db, 'usuarios_sync_enviados', JSON.stringify(usuarios.map(({ id }) => id)));
    });
    // A driver's orders go under the id with which he can log in, and that may be another one now.
    if (estaActivo(db)) marcarDesde(db, inicioJornadaUtc(Date.now()));
    anotar(null);
    return { enviados: usuarios.length };
  }

  async function guardarPin(uuid: string, pin: string): Promise<void> {
    const hash = await hashBcrypt(pin);
    if (!db.isOpen) return;
    db.sql.run`INSERT INTO usuarios_pin_master (uuid, pin_bcrypt) VALUES (${uuid}, ${hash})
      ON CONFLICT (uuid) DO UPDATE SET pin_bcrypt = excluded.pin_bcrypt, updated_at = datetime('now')`;
  }

  return {
    intentarEnviar,
    encolarUsuario: (): void => enSegundoPlano('usuarios', intentarEnviar),

    /**
     * The only moment at which the PIN is at hand. In turns, so that of two PINs the later one stays. The hash of a
     * replaced PIN never does.
     */
    encolarPin({ uuid }: { uuid: string }, pin: string): void {
      if (!actua()) {
        db.sql.run`DELETE FROM usuarios_pin_master WHERE uuid = ${uuid}`;
        return;
      }
      calculando++;
      enElActo('usuarios', async () => {
        try {
          await enFila(db, 'pin-del-master', () => guardarPin(uuid, pin));
        } catch (error) {
          log.error(`usuarios: no se pudo calcular el hash del PIN: ${mensajeDe(error)}`);
        }
        calculando--;
        await intentarEnviar();
      });
    },

    forzarEnvio(): Promise<PasadaDeEnvio> {
      forzado = true;
      return sinClave(intentarEnviar);
    },

    estado(): EstadoEnvioUsuarios {
      const foto = intentar('[usuarios]', () => construirFoto(db, log.warn));
      const usuarios = foto?.usuarios.length ?? 0;
      const alDia = !foto || foto.vacia || foto.huella === getConfig(db, 'usuarios_sync_hash');
      const pendientes = alDia ? 0 : Math.max(usuarios, 1);
      return { activo: actua(), master: masterConfigurado(db), usuarios, pendientes, ultimo };
    },
  };
}
