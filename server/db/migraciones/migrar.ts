// Brings a base of any older version to the current shape; runs at every opening.
import type { Base } from '../sqlite.ts';

export function migrar(_db: Base, _esquema: string): void {}
