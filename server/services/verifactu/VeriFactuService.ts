import type { Base } from '../../db/sqlite.ts';
import type { Proveedor } from './contrato.ts';
import { conDirecto } from './estado.ts';
import { DirectAeatProvider } from './providers/DirectAeatProvider.ts';
import { QuadernoProvider } from './providers/QuadernoProvider.ts';

/** It is chosen at every call, so a change of the setting needs no restart. */
export const proveedorActivo = (db: Base): Proveedor =>
  conDirecto(db) ? DirectAeatProvider : QuadernoProvider;
