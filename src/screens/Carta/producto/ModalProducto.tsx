/*
 * Holds the draft of a product from opening to saving. `fichaDe` builds it once, the sections edit
 * it through `cambiar`, and `cuerpoDeProducto` checks it and turns it into the body of the
 * request. A failure at any point ends in `fallo`, and the draft stays as it was for another try.
 * The photo is uploaded as soon as it is picked, but the product gets its path with the rest on
 * saving. After a save the answer goes to `alGuardar`, which is left to decide what happens to the
 * dialog.
 */
import { useCallback, useState } from 'react';
import type { CartaDeCanal } from '../../../../comun/cartas.ts';
import type { Cocina } from '../../../../comun/tipos/cocina.ts';
import type { CuerpoDeProducto, ProductoCompleto } from '../../../../comun/tipos/producto.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { ModalFormulario } from '../../../components/ModalFormulario.tsx';
import { avisar } from '../../../utils/avisos.ts';
import { canalesProductoNuevo } from '../../../utils/catalogo/cartasDeCanal.ts';
import { mensajeDeError } from '../../../utils/errores.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { BandaALaVista } from '../BandaALaVista.tsx';
import formulario from '../formulario.module.css';
import { Alergenos, DatosDeVenta, Existencias, Foto } from './CamposDeProducto.tsx';
import { EditorDePasos } from './EditorDePasos.tsx';
import {
  type Cambiar,
  cuerpoDeProducto,
  estaEditada,
  type FalloDeFicha,
  fichaDe,
  loQueNoSeGuardo,
} from './ficha.ts';
import { ExistenciasDeArticulos, usarEnlaces } from './usarEnlaces.ts';

const MS_GUARDADO = 2600;
/**
 * Longer than the notice of success, since this one says what was not saved.
 */
const MS_AVISO = 9000;

interface PropsDeProducto {
  /** Absent for a new one, which goes into that family and the open menu. */
  producto: ProductoCompleto | undefined;
  /**
   * Used when creating; an update does not send it.
   */
  familiaId: number;
  carta: CartaDeCanal;
  cocinas: readonly Cocina[];
  conStock: boolean;
  sinGestion: boolean;
  alGuardar(guardado: ProductoCompleto): unknown;
  alCerrar(): void;
}

/** Nothing of the product is written before «Guardar». */
export function ModalProducto({ producto, familiaId, carta, cocinas, ...props }: PropsDeProducto) {
  // Built on the first render and kept, so a later `producto` does not replace what is being
  // edited. It is the reference for telling whether there are edits and for the rate that keeps
  // its button.
  const [inicial] = useState(() => fichaDe(producto));
  const [ficha, ponerFicha] = useState(inicial);
  // Merges over the latest draft, so an upload that ends late does not undo what was typed
  // meanwhile. The empty dependency list keeps the function the same, on which the memoised option
  // lines rely.
  const cambiar = useCallback<Cambiar>(
    (cambio) =>
      ponerFicha((antes) => ({ ...antes, ...(typeof cambio === 'function' ? cambio(antes) : cambio) })),
    [],
  );
  // With an `idGrupo` the message also goes to the card of that group. Without one the object
  // itself serves as `intento`: `ponerError` makes a new one each time, so the same text twice
  // still counts as a new attempt.
  const [fallo, ponerFallo] = useState<FalloDeFicha>({ error: '' });
  const ponerError = (error: string) => ponerFallo({ error });
  const { enlaces, existencias } = usarEnlaces(producto, carta, props.sinGestion, ponerError);
  // Kept apart so that an upload blocks «Guardar» through `listo` without marking the form as
  // being saved.
  const [guardado, subida] = [usarAccion(), usarAccion()];

  /** Runs the work with the band cleared, and leaves its failure there. */
  const conBanda = (trabajo: () => Promise<void>) => () => {
    ponerError('');
    // The failure ends here: the promise resolves and the action that runs it sees a normal
    // finish.
    return trabajo().catch((error) => ponerError(mensajeDeError(error)));
  };

  // The path is set after the upload succeeds, so a failed one leaves the former photo in the
  // draft.
  const subirFoto = (archivo: File) =>
    subida.ejecutar(conBanda(async () => cambiar({ foto: (await clienteApi.uploadImage(archivo)).path })));

  async function crear(cuerpo: CuerpoDeProducto): Promise<ProductoCompleto> {
    // The family and the channels come after the body, so they win over fields of the same name in
    // it.
    const creado = await clienteApi.createProducto({
      ...cuerpo,
      categoria_id: familiaId,
      ...canalesProductoNuevo(carta),
    });
    // Every product is made available. It exists by now, so a failure here must not invite saving it again.
    if (!ficha.disponible) {
      await clienteApi
        .toggleDisponible(creado.id, false)
        .catch(() =>
          avisar(
            'error',
            `«${creado.nombre}» se ha quedado disponible: márcalo como agotado en su tarjeta.`,
            0,
          ),
        );
    }
    return creado;
  }

  async function guardar() {
    const cuerpo = cuerpoDeProducto(ficha, inicial);
    // A draft that fails the check sends nothing. The group at fault is marked, given the focus
    // and taken out of the folded ones, as its message would be hidden in a closed card. A failure
    // without a group gives `''`, which clears the mark and unfolds nothing.
    if ('error' in cuerpo) {
      const id = cuerpo.idGrupo ?? '';
      ponerFallo(cuerpo);
      cambiar({
        grupoEnError: id,
        foco: id,
        plegados: new Set([...ficha.plegados].filter((otro) => otro !== id)),
      });
      return;
    }
    cambiar({ grupoEnError: '' });
    // If the request is rejected, the lines below do not run: `conBanda` shows the reason and the
    // dialog keeps the draft.
    const respuesta = await (producto ? clienteApi.updateProducto(producto.id, cuerpo) : crear(cuerpo));
    // Sets what was sent against what came back. A difference changes the notice, but the product
    // is saved by then, so `alGuardar` still gets it.
    const perdido = loQueNoSeGuardo(cuerpo, respuesta);
    if (perdido) avisar('error', perdido, MS_AVISO);
    else avisar('ok', 'Guardado', MS_GUARDADO);
    props.alGuardar(respuesta);
  }

  return (
    <ModalFormulario
      titulo={producto ? 'Editar producto' : 'Nuevo producto'}
      ancho="mayor"
      className={formulario.columna}
      enviar="Guardar"
      listo={!subida.ocupado}
      editado={estaEditada(ficha, inicial)}
      ocupado={guardado.ocupado}
      alEnviar={() => guardado.ejecutar(conBanda(guardar))}
      alCerrar={props.alCerrar}
    >
      {/* The view goes to a step that is at fault, which says so itself. */}
      {fallo.idGrupo ? (
        <Banda tipo="mal">{fallo.error}</Banda>
      ) : (
        <BandaALaVista error={fallo.error} intento={fallo} />
      )}
      <Campo rotulo="Nombre">
        <Entrada
          data-foco
          required
          placeholder="p.ej. Paella valenciana"
          value={ficha.nombre}
          onChange={({ target }) => cambiar({ nombre: target.value })}
        />
      </Campo>
      <ExistenciasDeArticulos value={existencias}>
        <EditorDePasos
          {...{ ficha, cambiar, enlaces }}
          extras={producto?.extras_disponibles ?? []}
          error={fallo.idGrupo ? fallo.error : ''}
        />
      </ExistenciasDeArticulos>
      <Alergenos {...{ ficha, cambiar }} />
      <DatosDeVenta
        {...{ ficha, cambiar, cocinas }}
        ivaInicial={inicial.iva}
        costeGestion={producto?.coste_gestion ?? null}
      />
      <section className={formulario.seccion}>
        <div className={formulario.dos}>
          <Foto foto={ficha.foto} subiendo={subida.ocupado} alElegir={subirFoto} />
          <Existencias {...{ ficha, cambiar }} conStock={props.conStock} />
        </div>
      </section>
    </ModalFormulario>
  );
}
