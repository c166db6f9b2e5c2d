/*
 * Manages the pictures of the customer screen: the logo, the background photo and the promotions
 * carousel with its timing. Uploads and removals all run through the hacer function of the edit
 * object, which gets the request and the message for when it is done. The buttons are disabled
 * while a save is under way, because they share that state with the rest of the screen. The
 * seconds are the exception: they are checked here and saved as an ordinary setting.
 */
import { ImagePlus, Trash2 } from 'lucide-react';
import { useState } from 'react';
import { enteroDeTexto } from '../../../../comun/numeros.ts';
import type { TipoDeImagen } from '../../../../comun/tipos/pantallaCliente.ts';
import { Boton } from '../../../components/Boton.tsx';
import { BotonArchivo } from '../../../components/BotonArchivo.tsx';
import { urlApi } from '../../../utils/servidor/baseApi.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { trasElClic } from '../../../utils/toques.ts';
import { Apartado, Ayuda, Bloque, Fila, Filas, Linea } from '../piezas/Bloque.tsx';
import { EntradaAlSalir } from '../piezas/Controles.tsx';
import estilos from './pantalla.module.css';
import type { Edicion } from './usarEdicion.ts';

/**
 * The Record type asks for both messages for each kind of image, so adding a kind without them
 * does not compile.
 */
const HECHO: Record<TipoDeImagen, { subida: string; quitada: string }> = {
  logo: { subida: 'Logo guardado.', quitada: 'Logo quitado.' },
  fondo: { subida: 'Foto de fondo guardada.', quitada: 'Foto de fondo quitada.' },
  promo: { subida: 'Imagen añadida al carrusel.', quitada: 'Imagen quitada.' },
};

/**
 * These are the images of which there is one at a time. The keys also limit what ImagenUnica
 * accepts, which keeps 'promo' out; nombre completes the button text, as in "Cambiar foto".
 */
const UNICAS = {
  logo: { nombre: 'logo', alt: 'Logo del local', sin: 'Sin logo: en la espera se enseña el nombre.' },
  fondo: { nombre: 'foto', alt: 'Foto de fondo', sin: 'Sin foto: se usa el color de fondo.' },
};

export function BloqueImagenes(edicion: Edicion) {
  const { ajustes, guardado, guardar } = edicion;
  // Marks the seconds field alone. The error text lives in the shared guardado, where other
  // actions may also leave messages, so that state cannot tell whether this field is the wrong
  // one.
  const [mal, ponerMal] = useState(false);

  async function guardarSegundos(texto: string) {
    await trasElClic();
    // A blank field counts as the current value, so it gives neither an error nor a save.
    // Otherwise the result is a whole number from 0 up, or null when the text is not one.
    const segundos = texto.trim() ? enteroDeTexto(texto, { min: 0 }) : ajustes.segundos_carrusel;
    ponerMal(segundos === null);
    // The empty text clears the message of an earlier bad entry once the field is right again.
    guardado.ponerError(segundos === null ? 'Los segundos de cada imagen son un número entero.' : '');
    // With 8 stored, leaving the field at 8 sends nothing, 10 is saved, and an invalid text stops
    // here with the stored value intact.
    if (segundos !== null && segundos !== ajustes.segundos_carrusel)
      await guardar({ segundos_carrusel: segundos });
  }

  return (
    <Bloque titulo="Logo y promociones">
      <ImagenUnica tipo="logo" url={ajustes.logo} edicion={edicion} />
      <Apartado
        titulo="Carrusel de promociones (pantalla de espera)"
        ayuda={
          <>
            Opcional. Las imágenes van pasando a pantalla completa mientras no hay venta. También puedes
            dejarlas a mano en la carpeta <code>{ajustes.carpeta_promos}</code>.
          </>
        }
      >
        <Filas>
          {ajustes.promos.map(({ archivo, url }) => (
            <Fila
              key={archivo}
              titulo={
                <span className={estilos.promo}>
                  <img className={estilos.miniatura} src={urlApi() + url} alt="" loading="lazy" />
                  <span>{archivo}</span>
                </span>
              }
              acciones={
                <Boton
                  tono="quita"
                  delicado
                  icono={Trash2}
                  aria-label={`Quitar ${archivo}`}
                  disabled={guardado.ocupado}
                  onClick={() => quitar(edicion, 'promo', archivo)}
                />
              }
            />
          ))}
        </Filas>
        <Linea>
          <BotonSubir tipo="promo" edicion={edicion}>
            Añadir imagen
          </BotonSubir>
          <span className={estilos.segundos}>
            Cambiar cada
            <EntradaAlSalir
              aria-label="Segundos de cada imagen"
              inputMode="numeric"
              maxLength={3}
              error={mal}
              value={String(ajustes.segundos_carrusel)}
              alSalir={guardarSegundos}
            />
            segundos
          </span>
        </Linea>
      </Apartado>
    </Bloque>
  );
}

/** The logo or the background photo: a new one takes the place of the old. */
export function ImagenUnica({
  tipo,
  url,
  edicion,
}: {
  tipo: keyof typeof UNICAS;
  /**
   * Null means there is no image: the explanatory text takes its place, the button says "Subir"
   * instead of "Cambiar" and the remove button is not drawn.
   */
  url: string | null;
  edicion: Edicion;
}) {
  const { nombre, alt, sin } = UNICAS[tipo];
  return (
    <Linea>
      {url ? <img className={estilos.miniatura} src={urlApi() + url} alt={alt} /> : <Ayuda>{sin}</Ayuda>}
      <BotonSubir tipo={tipo} edicion={edicion}>{`${url ? 'Cambiar' : 'Subir'} ${nombre}`}</BotonSubir>
      {url && (
        <Boton
          tono="quita"
          delicado
          disabled={edicion.guardado.ocupado}
          onClick={() => quitar(edicion, tipo)}
        >
          Quitar
        </Boton>
      )}
    </Linea>
  );
}

function BotonSubir({ tipo, edicion, children }: { tipo: TipoDeImagen; edicion: Edicion; children: string }) {
  // Reading the file is part of the same promise as the upload, so a file that cannot be read
  // rejects it and reaches hacer just like a failed request.
  const subir = async (archivo: File) =>
    clienteApi.subirImagenPantallaCliente({
      tipo,
      nombre: archivo.name,
      datos: await leerArchivoComoDatos(archivo),
    });
  return (
    <BotonArchivo
      accept="image/png,image/jpeg,image/webp,image/gif"
      icono={ImagePlus}
      disabled={edicion.guardado.ocupado}
      alElegir={(archivo) => edicion.hacer(() => subir(archivo), HECHO[tipo].subida)}
    >
      {children}
    </BotonArchivo>
  );
}

/**
 * The file name is needed only for promotions, where there can be several; for the logo and the
 * background the kind is enough.
 */
const quitar = ({ hacer }: Edicion, tipo: TipoDeImagen, archivo?: string) =>
  hacer(() => clienteApi.quitarImagenPantallaCliente(tipo, archivo), HECHO[tipo].quitada);

/**
 * Turns the callbacks of FileReader into a promise, so that the upload can wait for the content as
 * text.
 */
function leerArchivoComoDatos(archivo: File): Promise<string> {
  return new Promise((resolver, rechazar) => {
    const lector = new FileReader();
    // The result is typed as text, buffer or null; after readAsDataURL it is a data URL that
    // carries the file type and the content in base64.
    lector.onload = () => resolver(String(lector.result));
    lector.onerror = () => rechazar(new Error('No se pudo leer el archivo'));
    // Reading starts once both handlers are in place, and exactly one of them settles the promise
    // unless the read is aborted, which nothing here does.
    lector.readAsDataURL(archivo);
  });
}
