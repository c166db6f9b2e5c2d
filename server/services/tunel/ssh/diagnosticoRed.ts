// Whose fault it is when the central server is not reached: the line's, the name service's or the server's.
import { lookup } from 'node:dns/promises';
import { connect, isIP } from 'node:net';

type VeredictoRed = 'sin_internet' | 'dns' | 'master_inaccesible' | 'ssh_alcanzable';

interface Destino {
  host: string;
  port: number;
}

export type DiagnosticarRed = (destino: Destino) => Promise<VeredictoRed>;

interface Sondas {
  dns?: (nombre: string) => Promise<boolean>;
  tcp?: (destino: Destino) => Promise<boolean>;
}

const NOMBRE_PUBLICO = 'one.one.one.one';
const DIRECCION_PUBLICA = { host: '1.1.1.1', port: 443 };

export async function diagnosticarRed({
  host,
  port,
  dns = seResuelve,
  tcp = tcpPorDefecto,
}: Destino & Sondas): Promise<VeredictoRed> {
  const conDireccion = isIP(host) || (await dns(host));
  if (conDireccion && (await tcp({ host, port }))) return 'ssh_alcanzable';
  if (!(await hayInternet({ dns, tcp }))) return 'sin_internet';
  return conDireccion ? 'master_inaccesible' : 'dns';
}

const hayInternet = async ({ dns, tcp }: Required<Sondas>): Promise<boolean> =>
  (await Promise.all([dns(NOMBRE_PUBLICO), tcp(DIRECCION_PUBLICA)])).includes(true);

const seResuelve = (nombre: string): Promise<boolean> =>
  lookup(nombre).then(
    () => true,
    () => false,
  );

export function tcpPorDefecto({
  host,
  port,
  timeoutMs = 4000,
}: Destino & { timeoutMs?: number }): Promise<boolean> {
  return new Promise((responder) => {
    const socket = connect({ host, port, timeout: timeoutMs });
    const terminar = (abierto: boolean) => () => {
      socket.destroy();
      responder(abierto);
    };
    socket.on('connect', terminar(true)).on('timeout', terminar(false)).on('error', terminar(false));
  });
}
