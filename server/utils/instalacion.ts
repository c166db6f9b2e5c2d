import { basename } from 'node:path';

/** The installed program runs on a runtime of its own name; a copy of the sources runs on any Node. */
export const esProgramaInstalado = (): boolean => /^tavol/i.test(basename(process.execPath));
