/*
 * Checks how the text that ssh leaves behind becomes a cause. The first table holds texts that
 * settle it alone; the second runs the real network diagnosis over fake name and port probes.
 */
import { expect, test } from 'vitest';
import { resolverCausa } from './diagnostico.ts';
import { diagnosticarRed } from './diagnosticoRed.ts';

const NO_ESCUCHA = 'channel_setup_fwd_listener_tcpip: cannot listen to port: 3001';
/**
 * Port 200 is not the webhook port 20001, so it stays a plain forwarding failure. In the row with
 * 9001 and 20001 the second warning decides.
 */
const reenvio = (puerto: number) => `Warning: remote port forwarding failed for listen port ${puerto}`;
const ajustes = { host: 'master.example', sshPort: 22, webhookPort: 20001 };

test.each([
  ['WARNING: UNPROTECTED PRIVATE KEY FILE!\r\nt@m: Permission denied (publickey).', 'clave_permisos'],
  ['Host key for m has changed and you have requested strict checking.', 'host_key_no_coincide'],
  ['t@m: Permission denied (publickey,password).', 'clave_rechazada'],
  [`${NO_ESCUCHA}\n${reenvio(200)}`, 'fallo_reenvio'],
  [`${reenvio(9001)}\n${reenvio(20001)}`, 'webhook_no_permitido'],
  ['bind [127.0.0.1]:3001: Permission denied', 'puerto_local_reservado'],
  [`bind: Permission denied\n${NO_ESCUCHA}`, 'puerto_local_reservado'],
  [`a socket in a way forbidden by its access permissions.\n${NO_ESCUCHA}`, 'puerto_local_reservado'],
  [NO_ESCUCHA, 'puerto_local_ocupado'],
])('%j is %s without asking the network', async (stderr, causa) => {
  // Rejects when called, so a text that wrongly goes to the network fails the test.
  const red = () => Promise.reject(new Error('asked'));
  expect(await resolverCausa({ stderr, ajustes, red })).toEqual({
    causa,
    detalle: stderr.split('\n').at(-1),
  });
});

// The middle column lists what answers. With name and port both answering, a closed connection
// still blames the master, while a text that no rule knows stays `desconocida`.
test.each([
  ['connect to host m port 22: Connection timed out', [], 'sin_internet'],
  ['Connection timed out', ['nombre'], 'sin_internet'],
  ['Could not resolve hostname m', ['otros nombres'], 'dns'],
  ['Could not resolve hostname m', ['otros puertos'], 'dns'],
  ['Timeout, server m not responding.', ['nombre', 'otros puertos'], 'master_inaccesible'],
  ['Connection to m closed by remote host.', ['nombre', 'puerto'], 'master_inaccesible'],
  ['Timeout, server m not responding.', ['nombre', 'puerto'], 'desconocida'],
])('%j, when what answers is %j, is %s', async (stderr, responden, causa) => {
  // Whatever is not the master's own host counts as one of the others.
  const sondas = {
    dns: async (nombre: string) => responden.includes(nombre === ajustes.host ? 'nombre' : 'otros nombres'),
    tcp: async ({ host }: { host: string }) =>
      responden.includes(host === ajustes.host ? 'puerto' : 'otros puertos'),
  };
  const red = (destino: { host: string; port: number }) => diagnosticarRed({ ...destino, ...sondas });
  expect((await resolverCausa({ stderr, ajustes, red })).causa).toBe(causa);
});
