/*
 * Stacks the cloud, full and daily copy panels in that order, passing them nothing.
 */
import { PanelCopiaCompleta } from './PanelCopiaCompleta.tsx';
import { PanelCopiaNube } from './PanelCopiaNube.tsx';
import { PanelCopiasDiarias } from './PanelCopiasDiarias.tsx';

export const SeccionCopias = () => (
  <>
    <PanelCopiaNube />
    <PanelCopiaCompleta />
    <PanelCopiasDiarias />
  </>
);
