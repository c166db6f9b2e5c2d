/*
 * Follows one connection through its life: a pasted link brings up a real SSH tunnel to a server
 * in this same test, the tunnel is cut and recovers, and then the server changes its key and is
 * refused until support enters the new fingerprint. The page does what a person would, while the
 * supervisor, the central panel's events and the ports tell whether the tunnel truly works. The
 * steps build on each other and can't be reordered.
 */
import { expect, onTestFinished, test } from 'vitest';
import { sondearConSsh } from '../server/services/tunel/ssh/hostKey.ts';
import { huellaDeBlob } from '../server/services/tunel/ssh/ssh.ts';
import { crearSupervisorSsh } from '../server/services/tunel/ssh/supervisorSsh.ts';
import { puertoLibre } from '../test/elenco/puertoLibre.ts';
import { enlaceCon, generarPar } from '../test/elenco/ssh.ts';
import { abrirCentral, tunelDe } from '../test/terceros/central.ts';
import { abrirServidorSsh } from '../test/terceros/servidorSsh.ts';
import { boton } from './manos.ts';
import { abrirLocal } from './navegador.ts';

/**
 * Starting or recovering a tunnel takes real processes and time, far more than a poll's default;
 * the whole test has 120 seconds.
 */
const PACIENCIA = { timeout: 30_000 };

test.skipIf(process.platform !== 'linux')(
  'a pasted link opens a real tunnel, which comes back after a cut and refuses another server',
  async () => {
    const local = await abrirLocal({
      enlace: {
        // The supervisor is the real one; only the diagnosis of the network is answered
        // beforehand.
        crearSupervisor: (entradas) =>
          crearSupervisorSsh(entradas, { diagnosticarRed: async () => 'ssh_alcanzable' }),
      },
    });
    // Registered at once, so that the restaurant is closed even if a later step fails.
    onTestFinished(() => local.cerrar());
    const par = generarPar();
    const [central, sshd] = await Promise.all([abrirCentral(), abrirServidorSsh(par.publica)]);
    const [asignado, webhooks] = [await puertoLibre(), await puertoLibre()];
    const { supervisor, listener } = tunelDe(local);
    const soporte = local.persona('Soporte');
    await local.todoHecho();
    // The listener's port is known only once it is open, so the setting is written from its state.
    await soporte.lograr('PUT', '/api/config/tunel_slave_api_port', { valor: `${listener.estado().puerto}` });

    const pagina = await local.abrirVentana();
    const panel = pagina.getByRole('region', { name: 'Conexión con el panel central' });
    const tocar = (name: string) => boton(panel, name).click();
    await pagina.getByRole('button', { name: 'Ajustes' }).click();
    await pagina.getByRole('tab', { name: 'Conexiones' }).click();
    await pagina.getByText('Pega el enlace del panel para conectar este equipo.').waitFor();
    // `campos` is spread last, so a call can replace any field of the good link.
    const pegar = async (campos: object) => {
      const enlace = enlaceCon(par, {
        master_host: '127.0.0.1',
        ssh_port: sshd.puerto,
        ssh_user: sshd.usuario,
        host_key_fingerprint: sshd.huella,
        master_api_port: central.puerto,
        remote_port: asignado,
        webhook_remote_port: webhooks,
        ...campos,
      });
      await pagina.locator('#enlace-panel').fill(enlace);
      await tocar('Conectar');
    };

    // The API stands on this same machine, so the tunnel has to find itself another local port.
    await pegar({});
    await pagina.getByText('Listo: este equipo ya está conectado al panel.').waitFor();
    await expect.poll(() => central.eventos.map(({ type }) => type), PACIENCIA).toContain('app_started');
    const salud = (puerto: number) =>
      fetch(`http://127.0.0.1:${puerto}/api/health`).then(({ status }) => status);
    // Both requests enter by the server's end of the tunnel: the webhooks answer 200 and the API,
    // asked without credentials, 401. While the ports are closed `fetch` rejects, and the poll
    // tries again.
    await expect.poll(() => Promise.all([salud(webhooks), salud(asignado)]), PACIENCIA).toEqual([200, 401]);
    const { cuerpo: registro } = await soporte.get('/api/tunel/log');
    expect(registro.lineas.join('\n')).toContain(
      `puerto local ${central.puerto} no disponible (puerto_local_ocupado)`,
    );
    const sondeada = await sondearConSsh({ host: '127.0.0.1', port: sshd.puerto });
    // The third field of the probed line is the key itself; its hash must be the fingerprint that
    // went into the link.
    expect(huellaDeBlob(sondeada.split(' ')[2] ?? '')).toBe(sshd.huella);

    await panel.getByText('Conectado', { exact: true }).waitFor();
    // The fingerprint is that of the client's key, not the server's, so this change can't succeed
    // and the connection in use has to stay.
    await pegar({ slave_id: 'local-2', host_key_fingerprint: par.huella });
    await pagina.getByText('ya está registrado en 127.0.0.1 con otro identificador').waitFor();
    await tocar('Sí, cambiar');
    await pagina.getByText('No se ha cambiado nada. Sigues conectado a 127.0.0.1.').waitFor();

    const primero = Number(supervisor.obtenerEstado().pid);
    sshd.cortar();
    await expect.poll(() => central.eventos.map(({ type }) => type), PACIENCIA).toContain('tunnel_recovered');
    // The state alone could still be that of the old process; a different pid shows that another
    // one has taken over.
    await expect
      .poll(() => supervisor.obtenerEstado(), PACIENCIA)
      .toSatisfy(({ estado, pid }) => estado === 'CONECTADO' && pid !== primero);
    // Signal 0 sends nothing and only asks whether the process exists; ESRCH means that it has
    // gone.
    expect(() => process.kill(primero, 0)).toThrow('ESRCH');

    // Kept before the key changes, since the message must show the old fingerprint beside the new
    // one.
    const buena = sshd.huella;
    sshd.cambiarClave();
    // Cut after the change, so that the reconnection is what meets the new key.
    sshd.cortar();
    await tocar('Detalles técnicos (no tocar)');
    await pagina.getByText(`Esperada ${buena}, recibida ${sshd.huella}.`).waitFor();
    expect(supervisor.obtenerEstado().pid).toBeNull();

    // Support has made sure by telephone that the new key is the real one.
    await tocar('Editar manualmente (soporte)');
    // `exact` keeps this from matching «Editar manualmente (soporte)» as well.
    await pagina.getByRole('button', { name: 'Editar', exact: true }).click();
    await pagina.locator('#tunel_master_host_key_huella').fill(sshd.huella);
    await tocar('Guardar cambios');
    await pagina.getByText('Cambios guardados.').waitFor();
    await tocar('Reintentar ahora');
    await pagina.getByText('Conectado con el master').waitFor();
  },
  120_000,
);
