// The parts of a product's sheet that are not its steps.
import { Check, ImageUp } from 'lucide-react';
import { ALERGENOS } from '../../../../comun/alergenos.ts';
import type { Cocina } from '../../../../comun/tipos/cocina.ts';
import { Boton } from '../../../components/Boton.tsx';
import { BotonArchivo } from '../../../components/BotonArchivo.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { EntradaNumero } from '../../../components/EntradaNumero.tsx';
import { Grupo } from '../../../components/Grupo.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { alternar } from '../../../utils/catalogo/carrusel.ts';
import { CUAL_ES_EL_IVA, TIPOS_IVA, textoIva } from '../../../utils/catalogo/cartasDeCanal.ts';
import { SIMBOLO_ALERGENO } from '../../../utils/catalogo/ingredientes.ts';
import { urlApi } from '../../../utils/servidor/baseApi.ts';
import formulario from '../formulario.module.css';
import { SelectorDeCocina } from '../SelectorDeCocina.tsx';
import type { Cambiar, Ficha } from './ficha.ts';
import estilos from './producto.module.css';

/**
 * What the sections of the sheet share: they read the draft from `ficha` and hand their edits to
 * `cambiar`. None of them keeps a copy of a value, so a field shows an edit once the draft comes
 * back with it.
 */
interface PropsDeCampos {
  ficha: Ficha;
  /**
   * Takes the changed fields alone, or a function from the latest draft to those fields. The merge
   * is shallow, so a list or a set has to be handed over whole.
   */
  cambiar: Cambiar;
}

/**
 * Each button works as a checkbox whose state is read from the draft's list. A tap turns the list
 * into a set for `alternar` and spreads the outcome back into an array, since the draft keeps an
 * array and `includes` is called on it. The patch carries the full list, because `cambiar`
 * replaces the field and does not add to it.
 */
export function Alergenos({ ficha: { alergenos }, cambiar }: PropsDeCampos) {
  return (
    <section className={formulario.seccion}>
      <h2>Alérgenos</h2>
      <p className={formulario.nota}>
        Marca los que contiene (los 14 de declaración obligatoria). Solo se ven aquí, en la ficha del
        producto, y los ve el cliente antes de pedir.
      </p>
      <div className={estilos.alergenos}>
        {ALERGENOS.map(([alergeno, nombre]) => (
          <Boton
            key={alergeno}
            role="checkbox"
            aria-checked={alergenos.includes(alergeno)}
            onClick={() => cambiar({ alergenos: [...alternar(new Set(alergenos), alergeno)] })}
          >
            <span aria-hidden>{SIMBOLO_ALERGENO[alergeno]}</span>
            {nombre}
            <Check aria-hidden />
          </Boton>
        ))}
      </div>
    </section>
  );
}

/**
 * Adds what the draft does not hold: the kitchens on offer, the rate the sheet opened with and the
 * cost that came from outside.
 */
interface PropsDeVenta extends PropsDeCampos {
  /**
   * With an empty list the kitchen field is left out altogether, and the draft keeps whatever
   * `cocina` it had.
   */
  cocinas: readonly Cocina[];
  /** A stored rate that is none of the usual ones keeps a button of its own. */
  ivaInicial: number;
  /** Euros, as the management web sends them. */
  costeGestion: number | null;
}

/**
 * Keeps up to four decimals, since a cost worked out per unit can be a fraction of a cent: 1.5
 * gives «1,50» and 0.0375 gives «0,0375», which two decimals would show as «0,04».
 */
const EUROS_FINOS = new Intl.NumberFormat('es-ES', { minimumFractionDigits: 2, maximumFractionDigits: 4 });

/**
 * Fields that reach the draft one by one, each with a patch of a single key. The note about the
 * management cost depends on `null` and not on a falsy value, so a cost of 0 is still shown, as
 * «0,00 €». That note is for reading: `costeGestion` is never copied into `ficha.coste`.
 */
export function DatosDeVenta({ ficha, cambiar, cocinas, ivaInicial, costeGestion }: PropsDeVenta) {
  // The rates are joined in a set, so a stored rate that is already among the usual ones adds no
  // second button. If `TIPOS_IVA` held 10 and 21, an initial 10 would leave two buttons and an
  // initial 7 would add a third at the end. The extra one comes from `ivaInicial` and not from
  // `ficha.iva`, or it would vanish as soon as another rate was tapped, with no way back to it.
  return (
    <section className={formulario.seccion}>
      <div className={formulario.dos}>
        <Campo rotulo="Precio (€)">
          <EntradaNumero
            required
            placeholder="12.50"
            value={ficha.precio}
            onChange={(precio) => cambiar({ precio })}
          />
        </Campo>
        <div className={formulario.apartado}>
          <h3>IVA (%)</h3>
          <Grupo
            etiqueta="IVA (%)"
            opciones={[...new Set([...TIPOS_IVA, ivaInicial])].map((value) => ({
              value,
              label: textoIva(value),
            }))}
            value={ficha.iva}
            onChange={(iva) => cambiar({ iva })}
          />
          <p className={formulario.nota}>Obligatorio para las facturas. {CUAL_ES_EL_IVA}</p>
        </div>
        <div className={formulario.apartado}>
          <Campo
            rotulo="Coste (€) — opcional"
            ayuda="Lo que te cuesta prepararlo. Si lo rellenas, se usa para calcular el food cost real en Analítica; si lo dejas en blanco, se usa una estimación aproximada."
          >
            <EntradaNumero placeholder="3.20" value={ficha.coste} onChange={(coste) => cambiar({ coste })} />
          </Campo>
          {costeGestion !== null && (
            <p className={formulario.nota}>
              <b>Coste de Gestión: {EUROS_FINOS.format(costeGestion)} €</b>. Solo se actualiza desde Tavol
              Gestión: lo que cambies aquí se sobrescribe la próxima vez que llegue.
            </p>
          )}
        </div>
        <div className={formulario.apartado}>
          <Interruptor activo={ficha.precioLibre} alCambiar={(precioLibre) => cambiar({ precioLibre })}>
            Precio libre (artículo especial)
          </Interruptor>
          <p className={formulario.nota}>
            Al pedirlo se abre una ventana para escribir lo que sea y el precio que sea; el precio de arriba
            no se usa y las opciones del producto tampoco. Sirve para cosas que no están en la carta.
          </p>
        </div>
        <Campo
          rotulo="Carpeta en la barra — opcional"
          ayuda="Los productos de esta familia con el mismo nombre de carpeta (p. ej. «Cocacola» en Cocacola, Cocacola Zero…) salen apilados en una sola ficha al pedir; tocarla despliega las variantes. Cada una sigue siendo un producto con su precio."
        >
          <Entrada
            maxLength={40}
            placeholder="Sin carpeta"
            value={ficha.carpeta}
            onChange={({ target }) => cambiar({ carpeta: target.value })}
          />
        </Campo>
        {cocinas.length > 0 && (
          <Campo
            rotulo="Cocina que lo prepara"
            ayuda="Por defecto sale en la cocina de su familia (Ajustes → Impresoras → Cocinas). Elige una aquí solo si este producto debe salir en otra distinta, o «Ninguna» si no debe salir en ninguna cocina."
          >
            <SelectorDeCocina
              etiqueta="Cocina que lo prepara"
              cocinas={cocinas}
              value={ficha.cocina}
              onChange={(cocina) => cambiar({ cocina })}
            />
          </Campo>
        )}
      </div>
    </section>
  );
}

/**
 * Shows the photo of the draft and lets another be picked. It does no upload itself: the file goes
 * to `alElegir`, and the picture changes when a new path arrives in `foto`, so the former one
 * stays in view while `subiendo` is true.
 */
export function Foto({
  foto,
  subiendo,
  alElegir,
}: {
  /**
   * A path that is appended to the address of the API, not a full URL. Null or an empty text draws
   * an empty frame of the same class.
   */
  foto: string | null;
  subiendo: boolean;
  /**
   * The result is typed `unknown` so that a function returning a promise can be passed as it is.
   */
  alElegir(archivo: File): unknown;
}) {
  return (
    <div className={formulario.apartado}>
      <h3>Foto</h3>
      <div className={formulario.fila}>
        {foto ? (
          <img className={estilos.foto} src={urlApi() + foto} alt="Vista previa" />
        ) : (
          <span className={estilos.foto} />
        )}
        <BotonArchivo
          accept="image/png,image/jpeg,image/webp"
          icono={ImageUp}
          trabajando={subiendo}
          alElegir={alElegir}
        >
          {subiendo ? 'Subiendo…' : 'Elegir foto'}
        </BotonArchivo>
      </div>
    </div>
  );
}

/**
 * The unit count needs both `conStock` and the product's own switch. Turning the switch off hides
 * the field but leaves `ficha.stock` in the draft, so the number is there again if it is turned
 * back on.
 */
export function Existencias({ ficha, cambiar, conStock }: PropsDeCampos & { conStock: boolean }) {
  // `disponible` is a plain field of the draft here. For a new product it takes effect in a second
  // request, after the product has been created.
  return (
    <div className={formulario.apartado}>
      <Interruptor activo={ficha.disponible} alCambiar={(disponible) => cambiar({ disponible })}>
        Disponible
      </Interruptor>
      {conStock && (
        <Interruptor activo={ficha.stockPropio} alCambiar={(stockPropio) => cambiar({ stockPropio })}>
          Gestionar stock de este producto
        </Interruptor>
      )}
      {conStock && ficha.stockPropio && (
        <Campo rotulo="Unidades disponibles">
          <EntradaNumero entero value={ficha.stock} onChange={(stock) => cambiar({ stock })} />
        </Campo>
      )}
    </div>
  );
}
