// A family's table of prices for ingredient extras, as a menu file writes it.
import { MAX_PRECIOS_TABLA } from '../../../../comun/extras.ts';
import { clave, MAX_TEXTO_INGREDIENTE } from '../../../../comun/nombres.ts';
import type { PrecioDeIngrediente, TablaExtras } from '../../../../comun/tipos/extras.ts';
import { tablaVacia } from '../../catalogo/extrasDeFamilia.ts';
import { aCentimos, type Campo, noDado, repetidos } from './campo.ts';

/**
 * In euros, as the file writes prices; the check runs before the change to cents.
 */
const MAX_PRECIO_EXTRA_EUROS = 10_000;
const CAMPOS_EXTRAS = ['precio_defecto', 'precio_grande', 'precios'];
const CAMPOS_PRECIO_EXTRA = ['ingrediente', 'precio', 'precio_grande'];
const FILA = '{ "ingrediente": "...", "precio": 0.5 }';

/** Null empties the stored table; an object replaces it whole. */
export function extrasFamilia(extras: Campo): TablaExtras | undefined {
  // An absent key must stay apart from null: undefined says that the file gives no table, null
  // that it gives an empty one.
  if (extras.valor === undefined) return undefined;
  if (extras.valor === null) return tablaVacia();
  const ejemplo = '{ "precio_defecto": 0.5, "precios": [{ "ingrediente": "Queso", "precio": 0.7 }] }';
  if (!extras.objeto(`debe ser un objeto como ${ejemplo}`, CAMPOS_EXTRAS)) return undefined;
  // A price that is not given becomes null and does not keep its stored value, because the object
  // stands for the whole table.
  return {
    precio_defecto: precioExtra(extras.en('precio_defecto')),
    precio_grande: precioExtra(extras.en('precio_grande')),
    precios: filasDePrecios(extras.en('precios')),
  };
}

function filasDePrecios(precios: Campo): PrecioDeIngrediente[] {
  if (noDado(precios.valor)) return [];
  const yaVisto = repetidos();
  // `i` counts the refused rows too, so the position named in a message is the one in the file.
  return (precios.lista(`debe ser una lista de ${FILA}`, MAX_PRECIOS_TABLA) ?? []).flatMap((fila, i) => {
    if (!fila.objeto(`debe ser un objeto ${FILA}`, CAMPOS_PRECIO_EXTRA)) return [];
    const campo = fila.en('ingrediente');
    const texto = campo.textoObligatorio(MAX_TEXTO_INGREDIENTE);
    const precio = precioExtra(fila.en('precio'));
    // Only a missing price is reported here; one that is wrong has already been noted by
    // `precioExtra`, which gives null in both cases.
    if (noDado(fila.en('precio').valor)) fila.en('precio').error('es obligatorio');
    const precio_grande = precioExtra(fila.en('precio_grande'));
    // Checked after both prices are read, so a row without a name still gets its price errors
    // noted.
    if (texto === undefined) return [];
    const ingrediente = campo.sinComas(texto);
    // A text made only of commas passes `textoObligatorio` and is empty only once cleaned, so it
    // needs this second check.
    if (!ingrediente) return campo.error('no puede estar vacío') ?? [];
    const primero = yaVisto(clave(ingrediente), i);
    if (primero !== undefined) {
      campo.error(
        `«${ingrediente}» está repetido (también en precios[${primero}]; no se distingue entre mayúsculas ni tildes)`,
      );
    }
    return precio === null ? [] : [{ ingrediente, precio, precio_grande }];
  });
}

function precioExtra(campo: Campo): number | null {
  const euros = campo.numero({ min: 0, max: MAX_PRECIO_EXTRA_EUROS });
  if (euros === undefined) return null;
  const centimos = aCentimos(euros);
  // Allows for the error of floating point: 0.29 * 100 is a hair under 29 and passes, while 0.125
  // gives 12.5 against 13 and is refused.
  const conMilesimas = Math.abs(euros * 100 - centimos) > 0.000001;
  return conMilesimas ? (campo.error('debe tener como mucho 2 decimales') ?? null) : centimos;
}
