import { asegurarPar, carpetaSsh, conLasClaves } from '../services/tunel/ssh/claves.ts';
import { ejecutarBloqueando } from '../services/tunel/ssh/ssh.ts';
import type { Servidor } from './servidor.ts';

/** The program starts also without OpenSSH: only the link needs the pair, and its settings say what is wrong. */
export function prepararClavesSsh({ db, dataDir, opciones }: Servidor): void {
  if (opciones.sinClavesSsh) return;
  conLasClaves(db, () => asegurarPar(carpetaSsh(dataDir), { ejecutar: ejecutarBloqueando })).then(
    ({ creada }) => creada && console.log('[tunel] par de claves SSH creado'),
    (error: Error) => console.error('[tunel] no se pudo preparar el par de claves SSH:', error.message),
  );
}
