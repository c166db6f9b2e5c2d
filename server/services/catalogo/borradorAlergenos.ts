// Proposes allergens from the words of each product, so that the owner does not start from nothing.
// In doubt it marks: one too many is better than one too few. The owner still reviews every product.
import { type ClaveAlergeno, ordenarAlergenos } from '../../../comun/alergenos.ts';
import { esCategoriaDeSistema } from '../../../comun/filasDeSistema.ts';
import { clave } from '../../../comun/nombres.ts';
import type { ResultadoDeBorradores } from '../../../comun/tipos/producto.ts';
import { type Base, transaccion } from '../../db/sqlite.ts';
import { guardarAlergenos } from './alergenosService.ts';
import { ingredientesDeProductos } from './ingredientesService.ts';

/** Words without accents: `empiezan` match where a word begins so, `enteras` only as a whole word. */
const PALABRAS: Record<ClaveAlergeno, { empiezan: string; enteras?: string }> = {
  gluten: {
    empiezan:
      'pan de|baguette|bocadillo|sandwich|completo|masa|pizza|torta|rebozad|empanad|harina|macarron|espagueti|tallarin|hamburguesa|perrito|wrap|kebab|croqueta|nugget|milanesa|galleta|biscuit|bizcocho|cereal|cerveza|oreo|maxibon|cono|gofre|crepe|tostada|bollo|trigo|cebada|centeno|avena|barbacoa|aros de cebolla|krispy|crujient',
    enteras: 'pan|panes|pasta',
  },
  crustaceos: { empiezan: 'gamba|langostino|cangrejo|cigala|bogavante|marisco' },
  huevo: {
    empiezan:
      'huevo|mayonesa|alioli|ali oli|deluxe|tortilla|rebozad|empanad|milanesa|croqueta|nugget|bizcocho|carbonara',
    enteras: 'pasta',
  },
  pescado: {
    empiezan: 'atun|anchoa|bacalao|salmon|merluza|pescado|surimi|boqueron|sardina|caballa',
  },
  cacahuetes: { empiezan: 'cacahuete', enteras: 'mani' },
  soja: { empiezan: 'soja|soya|barbacoa|chocolate|bombon' },
  lacteos: {
    empiezan:
      'queso|mozzarella|leche|lechera|mantequilla|yogur|cheddar|roquefort|cabra|azul|helado|flurry|sundae|crema|bechamel|carbonara|cuatro quesos|4 quesos|5 quesos|pizza|chocolate|bombon|maxibon|smarties|turron|kebab|cafe con leche|cortado|capuchino|deluxe',
    enteras: 'nata',
  },
  frutos_cascara: { empiezan: 'nuez|nueces|almendra|avellana|pistacho|anacardo|turron|bombon|praline' },
  apio: { empiezan: 'apio' },
  mostaza: { empiezan: 'mostaza|barbacoa|deluxe' },
  sesamo: { empiezan: 'sesamo|tahini' },
  sulfitos: { empiezan: 'vino|vinagre|barbacoa|cerveza' },
  altramuces: { empiezan: 'altramuz|altramuces' },
  moluscos: { empiezan: 'calamar|pulpo|mejillon|sepia|almeja|chipiron|marisco' },
};

const reglas = Object.entries(PALABRAS).map(([alergeno, { empiezan, enteras }]) => ({
  alergeno,
  regla: new RegExp(`(?<![a-z0-9])(?:${empiezan}${enteras ? `|(?:${enteras})(?![a-z0-9])` : ''})`),
}));

interface TextosDeProducto {
  nombre?: string | null;
  descripcion?: string | null;
  ingredientes?: readonly string[] | null;
}

export function proponerAlergenos({ nombre, descripcion, ingredientes }: TextosDeProducto): ClaveAlergeno[] {
  const texto = clave([nombre ?? '', descripcion ?? '', ...(ingredientes ?? [])].join(' | '));
  return ordenarAlergenos(reglas.filter(({ regla }) => regla.test(texto)).map(({ alergeno }) => alergeno));
}

/** Fills only products without allergens that nobody has reviewed, and marks none as reviewed. */
export function rellenarBorradores(db: Base): ResultadoDeBorradores {
  const vivos = db.sql.all<{
    id: number;
    nombre: string;
    familia: string;
    descripcion: string | null;
    alergenos_revisados: number;
    con_alergenos: number;
  }>`SELECT p.id, p.nombre, c.nombre AS familia, p.descripcion, p.alergenos_revisados,
      EXISTS (SELECT 1 FROM producto_alergenos a WHERE a.producto_id = p.id) AS con_alergenos
    FROM productos p JOIN categorias c ON c.id = p.categoria_id
    WHERE p.eliminado = 0 AND c.eliminado = 0 ORDER BY p.id`;
  const productos = vivos.filter(({ familia }) => !esCategoriaDeSistema(familia));
  const pendientes = productos.filter((p) => !p.alergenos_revisados && !p.con_alergenos);
  const ingredientes = ingredientesDeProductos(
    db,
    pendientes.map((p) => p.id),
  );
  const rellenados = pendientes
    .map((p) => ({
      id: p.id,
      nombre: p.nombre,
      alergenos: proponerAlergenos({ ...p, ingredientes: ingredientes.get(p.id) }),
    }))
    .filter(({ alergenos }) => alergenos.length);
  const revisados = productos.filter((p) => p.alergenos_revisados).length;
  return transaccion(db, () => {
    for (const { id, alergenos } of rellenados) guardarAlergenos(db, id, alergenos);
    return {
      revisados_ignorados: revisados,
      con_alergenos_ignorados: productos.length - revisados - pendientes.length,
      rellenados,
      sin_sospechas: pendientes.length - rellenados.length,
    };
  });
}
