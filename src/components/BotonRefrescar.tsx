/*
 * Gives every refresh button the same icon and spoken name; callers set only `disabled` and
 * `onClick`.
 */
import { RefreshCw } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Boton } from './Boton.tsx';

export function BotonRefrescar(props: Pick<ComponentProps<typeof Boton>, 'disabled' | 'onClick'>) {
  return <Boton icono={RefreshCw} aria-label="Refrescar" title="Refrescar" {...props} />;
}
