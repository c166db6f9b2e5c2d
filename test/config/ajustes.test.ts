/*
 * Checks three separate things: which settings the HTTP routes accept and in what form they are
 * stored, which photos are kept, and how the Windows firewall is read and opened. The settings
 * tests write through `ana` and then read the same base with `getConfig`, so they see both the
 * answer and what was stored. A test swaps the cipher of the running base in order to make secrets
 * unreadable. The firewall tests need no Windows: they feed in text, or an `ejecutar` that records
 * its orders.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import {
  estadoSecreto,
  getConfig,
  setConfig,
  usarCifrado,
} from '../../server/services/config/configService.ts';
import { abrirFirewall, interpretarEstado } from '../../server/services/red/cortafuegos.ts';
import { abrirEnCadaPrueba, ana, local } from '../elenco/escena.ts';
import { cifradoDePrueba } from '../elenco/restaurante.ts';

abrirEnCadaPrueba();

test('settings with a form of their own are checked, the rest is stored as it comes', async () => {
  // The third column is the text expected in the base, or null when the value must be refused.
  // Accepted values may change on the way: '5:30' is stored as '05:30' and '10,5' as '10.5'.
  const casos: [clave: string, valor: unknown, guardado: string | null][] = [
    ['mesas_terraza', '4', '4'],
    ['mesas_barra', 0, '0'],
    ['mesas_salon', '2.5', null],
    ['mesas_salon', '201', null],
    ['mesas_salon', null, null],
    ['repartidor_fondo_diario', '8000', '8000'],
    ['repartidor_fondo_diario', '100001', null],
    ['repartidor_fondo_diario', '', null],
    ['local_nif', ' b-1234 5674 ', 'B12345674'],
    ['local_nif', '???', null],
    ['jornada_fin', '5:30', '05:30'],
    ['jornada_noche', '99:00', null],
    ['iva_porcentaje', '10,5', '10.5'],
    ['iva_porcentaje', '21%', null],
    ['avisadores_cantidad', 'muchos', null],
    ['avisadores_cantidad', '', ''],
    ['backup_retener_dias', '90 días', null],
    ['backup_retener_dias', '0', null],
    ['tunel_ssh_port', '22 ssh', null],
    ['backup_retener_dias', '90', '90'],
    ['url_publica', 'mi-local.example', null],
    ['url_publica', 'https://mi-local.example', 'https://mi-local.example'],
    ['local_nombre', { a: 1 }, null],
    ['local_nombre', 'Casa Pepa', 'Casa Pepa'],
    ['instalacion_id', 'x', null],
  ];
  for (const [clave, valor, guardado] of casos) {
    // The rows run in order on one base, so a refused value must leave what an earlier row stored:
    // '100001' is refused and `repartidor_fondo_diario` stays at '8000'.
    const antes = getConfig(local.db, clave);
    const { status } = await ana.put(`/api/config/${clave}`, { valor });
    expect(status < 400, `${clave} ${valor}`).toBe(guardado !== null);
    expect(getConfig(local.db, clave)).toBe(guardado ?? antes);
  }
  // No row writes this key itself, and the three values for `mesas_salon` were refused.
  expect(getConfig(local.db, 'mesas_cantidad')).toBe('24');
});

test('a secret is masked in the list, encrypted at rest and lost on another installation', async () => {
  await ana.lograr('PUT', '/api/config/clave_api', { valor: 'muy-secreto', secret: true });
  const lista = await ana.get('/api/configuracion');
  expect(JSON.stringify(lista.cuerpo)).not.toContain('muy-secreto');
  expect(lista.cuerpo).toContainEqual({ clave: 'clave_api', cifrado: true, valor: '••••••••' });
  expect((await ana.get('/api/config/clave_api/valor')).cuerpo).toEqual({ valor: 'muy-secreto' });

  // The encrypted text stays in the base, but it can no longer be read. The value then comes back
  // as null, and only `estadoSecreto` tells this from a secret that was never filled in.
  usarCifrado(local.db, {
    ...cifradoDePrueba,
    descifrar: () => {
      throw new Error('otra cuenta');
    },
  });
  expect([getConfig(local.db, 'clave_api'), estadoSecreto(local.db, 'clave_api')]).toEqual([
    null,
    'ilegible',
  ]);
  // With no cipher available a secret is refused, not stored in plain text.
  usarCifrado(local.db, { ...cifradoDePrueba, disponible: () => false });
  expect((await ana.put('/api/config/otra', { valor: 'x', secret: true })).status).toBe(503);
  expect(getConfig(local.db, 'otra')).toBeNull();
  usarCifrado(local.db, cifradoDePrueba);
  setConfig(local.db, 'clave_api', '', { secret: true });
  expect(estadoSecreto(local.db, 'clave_api')).toBe('sin_valor');
});

test('images: only photos up to 5 MB are kept', async () => {
  const subir = async (nombre: string, bytes: number) => {
    const cuerpo = new FormData();
    cuerpo.append('file', new Blob([new Uint8Array(bytes)]), nombre);
    const respuesta = await fetch(`${local.url}/api/uploads`, { method: 'POST', body: cuerpo });
    return {
      status: respuesta.status,
      cuerpo: (await respuesta.json()) as { path?: string; error?: string },
    };
  };
  const foto = await subir('Pizza.PNG', 100);
  // The name that the till sent is dropped, and only its extension is kept, in lower case.
  expect(foto.cuerpo.path).toMatch(/^\/uploads\/[0-9a-f-]{36}\.png$/);
  expect((await fetch(local.url + foto.cuerpo.path)).status).toBe(200);
  expect((await subir('baile.gif', 100)).cuerpo.error).toContain('solo jpg/png/webp');
  expect(await subir('enorme.jpg', 6 * 1024 * 1024)).toEqual({
    status: 400,
    cuerpo: { error: 'La foto pesa más de 5 MB: elige una más pequeña.' },
  });
  // Counts the files on disk, because a refused upload could still leave its bytes behind. Only
  // the first of the three may be there.
  expect(readdirSync(join(local.carpeta, 'uploads'))).toHaveLength(1);
});

test('the firewall answer of Windows is read line by line', () => {
  // Paths match whatever their case, and a block outweighs a rule that is there and enabled.
  const casos: [salida: string, estado: string][] = [
    ['REGLA=no\nRED=Casa|Private', 'no'],
    ['REGLA=si\nHABILITADA=True\nPROGRAMA=C:\\TAVOL\\TAVOL.EXE', 'activa'],
    ['BLOQUEO=Tavol\nREGLA=si\nHABILITADA=True\nPROGRAMA=C:\\Tavol\\tavol.exe', 'bloqueada'],
    ['BLOQUEO=Tavol\nREGLA=no', 'bloqueada'],
    ['REGLA=si\nHABILITADA=False\nPROGRAMA=C:\\Tavol\\tavol.exe', 'desactivada'],
    ['REGLA=si\nHABILITADA=True\nPROGRAMA=D:\\otra.exe', 'otra-ruta'],
    ['', 'desconocido'],
  ];
  for (const [salida, estado] of casos) {
    expect(interpretarEstado(salida, 'C:\\Tavol\\tavol.exe').estado, salida).toBe(estado);
  }
});

test('opening the firewall asks Windows for the rule of this very program, and says when it was refused', async () => {
  const abrir = async (permiso: boolean, regla: string) => {
    const ordenes: string[] = [];
    const resultado = await abrirFirewall({
      ruta: "C:\\L'Escala\\tavol.exe",
      plataforma: 'win32',
      async ejecutar(orden) {
        ordenes.push(String(orden));
        // The first order is the one that needs permission. Later ones read the rule back, so
        // `regla` stands for what Windows says afterwards.
        if (ordenes.length > 1) return regla;
        if (!permiso) throw new Error('El usuario ha cancelado la operación.');
        return '';
      },
    });
    // PowerShell takes an encoded command as base64 of UTF-16LE text, so it is decoded here to
    // compare the script itself.
    const script = /-EncodedCommand','([^']+)'/.exec(ordenes[0] ?? '')?.[1] ?? '';
    return { ...resultado, script: Buffer.from(script, 'base64').toString('utf16le') };
  };
  const abierto = await abrir(true, "REGLA=si\nHABILITADA=True\nPROGRAMA=C:\\L'Escala\\tavol.exe");
  expect(abierto).toMatchObject({ ok: true, firewall: { estado: 'activa' } });
  // Inside single quotes PowerShell needs an apostrophe doubled, so `L'Escala` must arrive as
  // `L''Escala` or the string would end early.
  expect(abierto.script).toContain(
    "-Protocol TCP -Program 'C:\\L''Escala\\tavol.exe' -Profile Private,Domain",
  );
  expect(abierto.script).toMatch(
    /Program -eq 'C:\\L''Escala\\tavol.exe'[\s\S]*in \$bloqueos\) \{ Remove-NetFirewallRule -Name/,
  );
  // The error thrown by `ejecutar` must come back as a result with a reason, not as a rejected
  // promise.
  expect(await abrir(false, 'REGLA=no')).toMatchObject({
    ok: false,
    motivo: expect.stringContaining('permiso de administrador'),
  });
});
