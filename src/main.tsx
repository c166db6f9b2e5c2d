import { createRoot } from 'react-dom/client';
import './estilos/tokens.css';
import './estilos/base.css';
import { AppRaiz } from './AppRaiz.tsx';
import { Preguntas } from './components/marco/Preguntas.tsx';
import { RedDeFallos } from './components/marco/RedDeFallos.tsx';
import { TecladoPantalla } from './components/teclado/TecladoPantalla.tsx';
import { cubrirLoMovido } from './utils/cubrirLoMovido.ts';
import { cubrirLoTocado } from './utils/cubrirLoTocado.ts';
import { instalarDialogosNativos } from './utils/dialogosNativos.ts';
import { crearEscudo } from './utils/escudo.ts';
import { seguirPulsaciones } from './utils/toques.ts';

instalarDialogosNativos();
seguirPulsaciones();
// A touch must fall on what it was aimed at: what has just come or moved under the finger is covered for a moment.
const cubrir = crearEscudo();
cubrirLoTocado(cubrir);
cubrirLoMovido(cubrir);

createRoot(document.getElementById('root') as HTMLElement).render(
  <>
    <RedDeFallos>
      <AppRaiz />
      <TecladoPantalla />
    </RedDeFallos>
    <Preguntas />
  </>,
);
