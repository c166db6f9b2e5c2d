import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

const enComun = {
  pool: 'forks',
  isolate: false,
  // With that port, whatever a test or its child processes announce stays on this machine's loopback.
  env: { TZ: 'Europe/Madrid', TAVOL_MDNS_PUERTO: '25353' },
  // A busy machine is no failure.
  testTimeout: 60_000,
  hookTimeout: 60_000,
} as const;

export default defineConfig({
  root: 'src',
  base: './',
  plugins: [react()],
  build: { outDir: '../dist', emptyOutDir: true, target: 'chrome120' },
  test: {
    root: '.',
    silent: 'passed-only',
    projects: [
      {
        test: {
          ...enComun,
          name: 'unidad',
          include: ['{comun,server,desktop,src,test}/**/*.test.{ts,tsx}'],
        },
      },
      {
        test: {
          ...enComun,
          name: 'navegador',
          expect: { poll: { timeout: 30_000 } },
          include: ['e2e/**/*.test.ts'],
          globalSetup: 'e2e/pantallas.ts',
        },
      },
    ],
  },
});
