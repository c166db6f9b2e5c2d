import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** What the browser would otherwise offer to waiters over the till: to save PINs and addresses, to translate. */
const PREFERENCIAS = {
  translate: { enabled: false },
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
  profile: { password_manager_enabled: false },
  // A whole-screen window shows no list of downloads: the person says where each file goes.
  download: { prompt_for_download: true },
};

/** To be done while no browser uses the profile; everything else in it stays. */
export function prepararPerfil(perfil: string): void {
  const fichero = join(perfil, 'Default', 'Preferences');
  let actuales: Record<string, object | undefined> = {};
  try {
    actuales = JSON.parse(readFileSync(fichero, 'utf8'));
  } catch {
    mkdirSync(join(perfil, 'Default'), { recursive: true });
  }
  const nuevas = Object.entries(PREFERENCIAS).map(([clave, valor]) => [
    clave,
    typeof valor === 'object' ? { ...actuales[clave], ...valor } : valor,
  ]);
  writeFileSync(fichero, JSON.stringify({ ...actuales, ...Object.fromEntries(nuevas) }));
}
