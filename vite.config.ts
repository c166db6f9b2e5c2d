import react from '@vitejs/plugin-react';
import { defineConfig } from 'vitest/config';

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
          name: 'unidad',
          include: ['{comun,server,desktop,src,test}/**/*.test.ts', 'src/**/*.test.tsx'],
          pool: 'forks',
          isolate: false,
          env: { TZ: 'Europe/Madrid' },
        },
      },
      {
        test: {
          name: 'navegador',
          include: ['e2e/**/*.test.ts'],
          pool: 'forks',
          isolate: false,
          env: { TZ: 'Europe/Madrid' },
          testTimeout: 60_000,
          hookTimeout: 60_000,
        },
      },
    ],
  },
});
