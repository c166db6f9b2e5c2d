import { createRoot } from 'react-dom/client';
import './estilos/tokens.css';
import './estilos/base.css';
import { AppRaiz } from './AppRaiz.tsx';
import { Preguntas } from './components/marco/Preguntas.tsx';
import { RedDeFallos } from './components/marco/RedDeFallos.tsx';
import { TecladoPantalla } from './components/teclado/TecladoPantalla.tsx';
import { instalarDialogosNativos } from './utils/dialogosNativos.ts';
import { cubrirLoMovido, cubrirLoTocado, seguirPulsaciones } from './utils/toques.ts';

instalarDialogosNativos();
cubrirLoTocado();
cubrirLoMovido();
seguirPulsaciones();

createRoot(document.getElementById('root') as HTMLElement).render(
  <>
    <RedDeFallos>
      <AppRaiz />
      <TecladoPantalla />
    </RedDeFallos>
    <Preguntas />
  </>,
);
