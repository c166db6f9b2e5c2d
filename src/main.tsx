import { createRoot } from 'react-dom/client';
import './estilos/tokens.css';
import './estilos/base.css';
import { AppRaiz } from './AppRaiz.tsx';
import { Preguntas } from './components/Preguntas.tsx';
import { TecladoPantalla } from './components/TecladoPantalla.tsx';
import { instalarDialogosNativos } from './utils/dialogosNativos.ts';

instalarDialogosNativos();

createRoot(document.getElementById('root') as HTMLElement).render(
  <>
    <AppRaiz />
    <Preguntas />
    <TecladoPantalla />
  </>,
);
