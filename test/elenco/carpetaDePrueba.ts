import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { onTestFinished } from 'vitest';

/** It is removed when the test ends. Its name has a blank and an accent, as a Windows profile may. */
export function carpetaDePrueba(): string {
  const carpeta = mkdtempSync(join(tmpdir(), 'José Luis-'));
  onTestFinished(() => rmSync(carpeta, { recursive: true, force: true }));
  return carpeta;
}
