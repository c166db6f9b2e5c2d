/*
 * Lets the user pick a menu file and a mode, shows what the import would change, and applies it on
 * request. All the state lives in usarImportacion; the modal only draws it and passes clicks back.
 * Control goes from file to preview, then to the «Aplicar» button, and ends in ModalResultado once
 * hecho is set. A file may hold one menu or all of them, and the texts, the preview and the result
 * each follow that difference.
 */
import { FileUp } from 'lucide-react';
import type { CartaDeCanal } from '../../../../comun/cartas.ts';
import type { CartaImportada, CartasImportadas } from '../../../../comun/tipos/cartaArchivo.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { BotonArchivo } from '../../../components/BotonArchivo.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { alFinal, Modal } from '../../../components/Modal.tsx';
import { Vacio } from '../../../components/Vacio.tsx';
import { CARTA_POR_ID, CARTAS_CANAL } from '../../../utils/catalogo/cartasDeCanal.ts';
import formulario from '../formulario.module.css';
import estilos from './archivo.module.css';
import { ModalResultado } from './ModalResultado.tsx';
import { Primeros, ResumenDeCartas, ResumenImportacion } from './ResumenImportacion.tsx';
import { usarImportacion } from './usarImportacion.ts';

/**
 * Primeros cuts the list here and counts the rest: 45 errors show 30 lines and then «… y 15 más».
 */
const MAX_ERRORES = 30;

/**
 * The wording depends on whether the file holds all the menus, so it is worked out again on each
 * render. The ids go to the server as the mode, and `as const` keeps them as literal types instead
 * of plain strings, which elegirModo would not accept.
 */
const modosDeImportacion = (todas: boolean) =>
  [
    {
      id: 'anadir',
      titulo: 'Añadir y actualizar',
      ayuda: `Añade lo nuevo a ${todas ? 'cada' : 'esta'} carta y actualiza lo que ya existe (se empareja por familia y nombre). No quita nada.`,
    },
    {
      id: 'sustituir',
      titulo: 'Sustituir',
      ayuda: todas
        ? 'Además, QUITA DE CADA CARTA lo que no venga en su parte del archivo (no se borra nada: sigue en las otras cartas y en los pedidos antiguos).'
        : 'Además, QUITA DE ESTA CARTA lo que no venga en el archivo (no se borra: sigue en las otras cartas y en los pedidos antiguos).',
    },
  ] as const;

interface PropsDeImportar {
  carta: CartaDeCanal;
  /**
   * Passed on to usarImportacion, which calls it after the server has answered the import and
   * before the result is shown. It doesn't run when the import fails.
   */
  alImportar(): unknown;
  alCerrar(): void;
}

export function ModalImportarCarta({ carta, alImportar, alCerrar }: PropsDeImportar) {
  // What stays in importacion is the file's name, the consent, listo and the actions. listo
  // already takes in the mode, the preview, the errors and the consent, so the button needs no
  // other test.
  const { modo, todas, ocupado, vista, errores, hecho, ...importacion } = usarImportacion(carta, alImportar);
  const { etiqueta } = CARTA_POR_ID[carta];
  // todas comes from the content of the file that was read, not from its name. The hook keeps that
  // content while applying, so the title is still right over the result.
  const titulo = `Importar carta · ${todas ? 'todas las cartas' : CARTA_POR_ID[carta].titulo}`;
  // Only while it is being applied is there a preview and work at once.
  const aplicando = Boolean(ocupado && vista);

  // Only an import that the server has answered sets hecho. When it fails with errores, the
  // preview stays beside them and listo is false, until another file or mode starts a fresh
  // preview.
  if (hecho) {
    const copia = hecho.copia && `Copia de seguridad antes de importar: ${hecho.copia}`;
    return (
      <ModalResultado {...{ titulo, copia, alCerrar }}>
        <Importada {...{ hecho, etiqueta }} />
      </ModalResultado>
    );
  }

  return (
    <Modal
      {...{ titulo, alCerrar }}
      ancho="mayor"
      arriba
      conCerrar
      conCancelar
      pie={
        <>
          {modo === 'sustituir' && vista?.hayCambios && (
            <div className={estilos.entendido}>
              <Interruptor
                activo={Boolean(importacion.entendido)}
                disabled={ocupado}
                alCambiar={importacion.entender}
              >
                {todas
                  ? 'Entiendo que lo que no esté en cada parte del archivo se quitará de esa carta'
                  : 'Entiendo que lo que no esté en el archivo se quitará de esta carta'}
              </Interruptor>
            </div>
          )}
          <Boton
            tecla
            tono="lleno"
            className={alFinal}
            disabled={!importacion.listo}
            onClick={importacion.aplicar}
          >
            Aplicar
          </Boton>
        </>
      }
    >
      <div className={formulario.columna}>
        <p className={formulario.nota}>
          Elige un archivo de carta para la carta {etiqueta} (formato «tavol-carta», JSON) o un archivo con
          TODAS las cartas («tavol-cartas»): entonces cada carta entra en la suya. Primero se comprueba y se
          te enseña qué cambiaría; no se toca nada hasta que pulses «Aplicar». Las fotos que ya tengas se
          conservan. Lo que cargues aquí solo se añade a esta carta; las otras no cambian de sitio.
        </p>
        <div className={formulario.fila}>
          <BotonArchivo
            accept=".json,application/json"
            icono={FileUp}
            trabajando={aplicando}
            alElegir={importacion.elegirArchivo}
          >
            Elegir archivo
          </BotonArchivo>
          {importacion.nombre}
        </div>
        <div className={formulario.dos} role="radiogroup" aria-label="Modo de importación">
          {modosDeImportacion(todas).map(({ id, titulo, ayuda }) => (
            <Boton
              key={id}
              role="radio"
              className={estilos.modo}
              aria-checked={id === modo}
              disabled={ocupado}
              onClick={() => id !== modo && void importacion.elegirModo(id)}
            >
              {titulo}
              <small>{ayuda}</small>
            </Boton>
          ))}
        </div>
        {ocupado && <Vacio cargando>Comprobando…</Vacio>}
        {errores && (
          <>
            <Banda tipo="mal">El archivo tiene errores y no se puede importar:</Banda>
            <Primeros cuantos={MAX_ERRORES} de={errores}>
              {({ ruta, mensaje }) => (
                <>
                  {ruta && <code>{ruta}</code>} {mensaje}
                </>
              )}
            </Primeros>
          </>
        )}
        {vista &&
          ('cartas' in vista ? <ResumenDeCartas vista={vista} /> : <ResumenImportacion vista={vista} />)}
      </div>
    </Modal>
  );
}

/**
 * Tells the two kinds of result apart by the 'cartas' key, which only the one for a file with all
 * the menus has.
 */
function Importada({ hecho, etiqueta }: { hecho: CartaImportada | CartasImportadas; etiqueta: string }) {
  const cartas = 'cartas' in hecho ? hecho.cartas : undefined;
  // An import that changed nothing is an answer too, not an error, and returns before any figures
  // are read.
  if (!hecho.aplicada) {
    const iguales = cartas ? 'las cartas ya eran' : `la carta ${etiqueta} ya era`;
    return `No había nada que cambiar: ${iguales} igual que el archivo.`;
  }
  const { productos, categorias } = hecho.resumen;
  // Names just the menus that were really changed, in the order of CARTAS_CANAL: if two came in
  // the file and one was already equal, one title is listed. For a single menu the list is empty
  // and goes unused.
  const titulos = CARTAS_CANAL.filter(({ id }) => cartas?.[id]?.aplicada).map(({ titulo }) => titulo);
  return (
    <>
      <b>{cartas ? `Cartas importadas: ${titulos.join(', ')}.` : `Carta ${etiqueta} importada.`}</b>{' '}
      Productos: {productos.nuevos} nuevos, {productos.cambian} actualizados
      {productos.quitar ? `, ${productos.quitar} quitados de esta carta` : ''}. Familias: {categorias.nuevas}{' '}
      nuevas, {categorias.cambian} actualizadas.
    </>
  );
}
