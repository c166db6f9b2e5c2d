// A restore and a reset are applied at the start, and the power or the disk may fail at any of their steps.
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { aplicarRestauracionPendiente } from '../../server/services/copias/aplicarRestauracion.ts';
import { aplicarResetPendiente } from '../../server/services/copias/reset.ts';
import { carpetaDePrueba } from '../elenco/carpetaDePrueba.ts';
import { type Archivos, escribirArchivos, leerArchivos } from '../elenco/copias.ts';

/**
 * Each case gets a folder of its own, so what one cut leaves behind cannot reach the next.
 */
function pcCon(archivos: Archivos): string {
  const pc = carpetaDePrueba();
  escribirArchivos(pc, archivos);
  return pc;
}

/**
 * Puts a folder before each name: `ssh/id` under `datos` becomes `datos/ssh/id`.
 */
const bajo = (carpeta: string, archivos: Archivos): Archivos =>
  Object.fromEntries(Object.entries(archivos).map(([nombre, texto]) => [`${carpeta}/${nombre}`, texto]));

/** Runs the work while the changes to the disk that `falla` picks by their number fail. Gives how many it tried. */
function conAveria(falla: (paso: number) => boolean, trabajo: () => unknown): number {
  let pasos = 0;
  const espias = (['renameSync', 'rmSync', 'mkdirSync', 'writeFileSync', 'copyFileSync'] as const).map(
    (nombre) => {
      // The real function is taken before the spy replaces it; otherwise the spy would end up
      // calling itself.
      const real = fs[nombre] as (...argumentos: unknown[]) => undefined;
      return vi.spyOn(fs, nombre).mockImplementation((...argumentos: unknown[]) => {
        // The count goes up before the check, so steps start at 1, and the throw comes before the
        // real call: a step that fails changes nothing on the disk.
        if (falla(++pasos)) throw new Error('avería');
        return real(...argumentos);
      });
    },
  );
  // Modules that import these functions by name hold their own bindings. Without this sync they
  // would go on calling the real ones and no step would be counted.
  syncBuiltinESMExports();
  try {
    trabajo();
  } catch {
    // The start ends here.
  } finally {
    // The bindings have to be synced again after the restore, or the named imports would keep the
    // spies in the next start.
    for (const espia of espias) espia.mockRestore();
    syncBuiltinESMExports();
  }
  return pasos;
}

const VIEJOS = {
  'pos.db': 'base vieja',
  'pos.db-wal': 'últimas ventas',
  'uploads/vieja.png': 'foto vieja',
  'ticket-plantilla.txt': 'ticket viejo',
};
const NUEVOS = {
  'pos.db': 'base nueva',
  'uploads/nueva.png': 'foto nueva',
  'ticket-plantilla.txt': 'ticket nuevo',
};
/**
 * A restore that is ready to apply. The `pos.db-shm` left by another one has to go: at the end
 * `antes-de-restaurar` may hold `VIEJOS` and nothing else.
 */
const PREPARADO = {
  ...VIEJOS,
  ...bajo('restauracion-pendiente', { ...NUEVOS, LISTO: '{}' }),
  'antes-de-restaurar/pos.db-shm': 'de otra restauración',
};
const restaurar = (pc: string) =>
  aplicarRestauracionPendiente(join(pc, 'pos.db'), join(pc, 'ticket-plantilla.txt'));

/**
 * A run without failures counts the steps, and each number becomes a cut: 10 steps give 1 to 10.
 * The lower bound guards against spies that see no calls, which would leave the loops with no
 * cases to try.
 */
function pasosDe(archivos: Archivos, trabajo: (pc: string) => unknown): number[] {
  const pc = pcCon(archivos);
  const pasos = conAveria(
    () => false,
    () => trabajo(pc),
  );
  expect(pasos).toBeGreaterThan(8);
  return Array.from({ length: pasos }, (_, n) => n + 1);
}

test('the start after a power cut at any step of a restore finishes it, with the old data whole', () => {
  for (const corte of pasosDe(PREPARADO, restaurar)) {
    const pc = pcCon(PREPARADO);
    // From the cut on all changes fail, so the code cannot tidy up after itself either, as when
    // the power is gone.
    conAveria(
      (paso) => paso >= corte,
      () => restaurar(pc),
    );
    restaurar(pc);
    expect(leerArchivos(pc), `step ${corte}`).toEqual({ ...NUEVOS, ...bajo('antes-de-restaurar', VIEJOS) });
  }
});

test('a move that fails gives the old data back, also those that a start before it had moved', () => {
  const { 'pos.db-wal': registro, ...resto } = VIEJOS;
  const aMedias = {
    ...resto,
    ...bajo('restauracion-pendiente', { ...NUEVOS, APLICANDO: '{}' }),
    'antes-de-restaurar/pos.db-wal': registro,
  };
  for (const fallido of [1, 2, 3, 4]) {
    const pc = pcCon(aMedias);
    let resultado: unknown;
    // Here a single step fails and the later ones work, so the same start is able to undo its
    // moves. `conAveria` swallows errors, so `resultado` is set only if the failure is returned
    // and not thrown.
    conAveria(
      (paso) => paso === fallido,
      () => {
        resultado = restaurar(pc);
      },
    );
    expect(resultado, `move ${fallido}`).toEqual({ aplicada: false, error: 'avería' });
    expect(leerArchivos(pc), `move ${fallido}`).toEqual(VIEJOS);
  }
});

/**
 * These have to turn up in the saved folder and `SE_QUEDAN` in `datos`. The rest of `MARCADO`,
 * such as `ssh/id` and the mark itself, may be in neither.
 */
const VALIOSOS = { ...VIEJOS, 'pos.db.antes-1.bak': 'una copia', 'pantalla-cliente/1.png': 'un anuncio' };
const SE_QUEDAN = { 'logs/tunel.log': 'un registro', 'clave-de-equipo': 'una clave' };
const MARCADO = bajo('datos', {
  ...VALIOSOS,
  ...SE_QUEDAN,
  'device-settings.json': '{}',
  'ssh/id': 'la identidad',
  'navegador/sesion': 'abierta',
  'reset-pendiente.json': '{}',
});
const resetear = (pc: string) => aplicarResetPendiente(join(pc, 'datos'), join(pc, 'documentos'));

test('the start after a power cut at any step of a reset finishes it, with the old data whole', () => {
  // Two starts never fall within one second, which is what names the folder.
  vi.useFakeTimers({ toFake: ['Date'] });
  try {
    for (const corte of pasosDe(MARCADO, resetear)) {
      const pc = pcCon(MARCADO);
      conAveria(
        (paso) => paso >= corte,
        () => resetear(pc),
      );
      // The second start gets a folder name of its own, and that folder alone must hold all of
      // `VALIOSOS`, wherever the first start was cut.
      vi.advanceTimersByTime(60_000);
      const { guardado = '' } = resetear(pc);
      expect(guardado).toMatch(/Tavol.Antes del reset \d{4}-\d\d-\d\d_\d{6}$/);
      expect(leerArchivos(guardado), `step ${corte}`).toEqual(VALIOSOS);
      expect(leerArchivos(join(pc, 'datos')), `step ${corte}`).toEqual(SE_QUEDAN);
    }
  } finally {
    vi.useRealTimers();
  }
});

test('a reset that cannot keep the data erases nothing and is given up', () => {
  // The mark is expected to be gone although nothing was reset, so the next start does not try
  // again.
  const { 'datos/reset-pendiente.json': _, ...sinMarca } = MARCADO;
  // A file takes the place of the documents folder, so no folder can be made inside it.
  const pc = pcCon({ ...MARCADO, documentos: 'no es una carpeta' });
  expect(resetear(pc)).toEqual({
    aplicado: false,
    error: expect.stringMatching(/^no se puede escribir en .*documentos/),
  });
  expect(leerArchivos(pc)).toEqual({ ...sinMarca, documentos: 'no es una carpeta' });
});
