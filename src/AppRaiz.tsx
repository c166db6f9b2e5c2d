import { AppShell } from './AppShell.tsx';

export function AppRaiz() {
  return <AppShell />;
}
