// The scene of the voice agents' tests: the furnished restaurant with its keys, its line open and the bag at 0,15 €.
import { beforeEach } from 'vitest';
import { setConfig } from '../../server/services/config/configService.ts';
import { setPausa } from '../../server/services/telefono/telefonoService.ts';
import { abrirEnCadaPrueba, local } from './escena.ts';
import type { Persona } from './restaurante.ts';

/** The outside agent, which comes through the public address. */
export let agente: Persona;
/** The central server's own voice engine. */
export let voz: Persona;

export const CLAVES = {
  retell_api_key: 'clave-del-agente',
  retell_firma_api_key: 'clave',
  voz_token: 'token-de-la-voz',
};

export function descolgarEnCadaPrueba(): void {
  abrirEnCadaPrueba();
  beforeEach(() => {
    for (const [clave, valor] of Object.entries(CLAVES)) setConfig(local.db, clave, valor, { secret: true });
    setConfig(local.db, 'cargo_bolsa_activo', 'si');
    setPausa(local.db, false);
    agente = local.persona('Agente', {
      'x-api-key': CLAVES.retell_api_key,
      'X-Forwarded-For': '203.0.113.7',
    });
    voz = local.persona('Voz', { 'X-Voz-Token': CLAVES.voz_token });
  });
}

export const cuantosPedidos = () => local.db.sql.get<{ n: number }>`SELECT count(*) AS n FROM pedidos`?.n;
