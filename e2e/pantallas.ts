// Builds the screens as they are now, once for all journeys.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'vite';
import type { TestProject } from 'vitest/node';

declare module 'vitest' {
  interface ProvidedContext {
    pantallas: string;
  }
}

export default async function construirPantallas({ provide }: TestProject): Promise<() => void> {
  const carpeta = mkdtempSync(join(tmpdir(), 'pantallas-'));
  const { NODE_ENV } = process.env;
  // Else the screens would be built for developing, large and slow.
  process.env.NODE_ENV = 'production';
  await build({ logLevel: 'warn', build: { outDir: carpeta, emptyOutDir: true } });
  process.env.NODE_ENV = NODE_ENV;
  provide('pantallas', carpeta);
  return () => rmSync(carpeta, { recursive: true, force: true });
}
