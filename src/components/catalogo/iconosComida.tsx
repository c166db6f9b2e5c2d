// The families' drawings: lines on a square of 96 by 96 in the colour of the text.
import { type ReactNode, useId } from 'react';

/** Solid shapes hide what lies behind them. */
const FONDO = 'var(--icono-fondo, white)';

/**
 * A circle as path data, given by its centre and radius. It takes two half arcs because SVG draws
 * nothing for an arc that ends where it starts. `circulo(48, 48, 36)` starts at the leftmost
 * point, 12 48, goes 72 to the right passing below the centre, and returns above it. Both arcs
 * keep the same sweep flag; with different ones the same half would be traced twice.
 */
const circulo = (x: number, y: number, r: number): string =>
  `M${x - r} ${y}a${r} ${r} 0 1 0 ${2 * r} 0a${r} ${r} 0 1 0 ${-2 * r} 0z`;

/**
 * A rectangle with rounded corners, drawn clockwise from just after the top left corner. `caja(14,
 * 56, 68, 11, 5.5)` starts at 19.5 56, runs 57 to the right and turns down to 82 61.5; the
 * straight side is 11 - 11 = 0, so the ends are half circles. The radius cannot exceed half the
 * shorter side: beyond that the straight runs turn negative and the outline folds back on itself.
 */
const caja = (x: number, y: number, ancho: number, alto: number, r: number): string =>
  `M${x + r} ${y}h${ancho - 2 * r}a${r} ${r} 0 0 1 ${r} ${r}v${alto - 2 * r}a${r} ${r} 0 0 1 ${-r} ${r}h${2 * r - ancho}a${r} ${r} 0 0 1 ${-r} ${-r}v${2 * r - alto}a${r} ${r} 0 0 1 ${r} ${-r}z`;

/**
 * The pieces are joined with nothing between them and become one path, which works because each
 * begins with an absolute `M`. One that began with a lowercase `m` would be placed from the end of
 * the piece before it. There is no fill of its own, so it takes the `none` set on the svg in
 * `IconoFamilia`.
 */
const lineas = (...trazos: string[]): ReactNode => <path d={trazos.join('')} />;
/**
 * Covers the parts drawn before it. Pieces given in one call share a single path and do not hide
 * each other's lines, so shapes that overlap need a call each, as the rings of `aros` have. An
 * open outline is filled as if closed, but the missing side gets no line. Where `--icono-fondo` is
 * not defined the fill is white.
 */
const solido = (...trazos: string[]): ReactNode => <path d={trazos.join('')} fill={FONDO} />;
/**
 * Overrides the stroke inherited from the svg. It stands out on large icons, whose lines are 2.5
 * wide; below the `PEQUENO` size the svg already uses 3.5 and both look alike.
 */
const gruesas = (...trazos: string[]): ReactNode => <path d={trazos.join('')} strokeWidth={3.5} />;
/**
 * The parts are painted in the order given, so they go from back to front. In `hamburguesa` the
 * bun comes before its seeds, since its solid fill would cover them.
 */
const dibujo = (...partes: ReactNode[]): ReactNode =>
  // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a drawing never move.
  partes.map((parte, i) => <g key={i}>{parte}</g>);

/** Cuts its content to an outline. Each instance has a clip of its own: a hidden one would take the others along. */
function RecorteIcono({ forma, children }: { forma: string; children: ReactNode }) {
  // The drawings are elements made once, when the module loads, but this component runs wherever
  // one is mounted. Each place therefore gets an id of its own, even with the same icon on screen
  // twice.
  const id = useId();
  // The outline in the `clipPath` marks the visible area and is not painted. A drawing that wants
  // its edge has to add it afterwards, as `cucurucho` does with `lineas(CONO)`, which also covers
  // the cut ends of the pattern.
  return (
    <>
      <clipPath id={id}>
        <path d={forma} />
      </clipPath>
      <g clipPath={`url(#${id})`}>{children}</g>
    </>
  );
}

/**
 * Top bun of `hamburguesa` and `hamburguesa-pollo`, so a change moves both. It rises from 14 40 to
 * its top at 48 16, comes down to 82 40 and closes with a flat base. `hamburguesa-doble` has a
 * flatter one of its own.
 */
const PAN = 'M14 40c0-15 15-24 34-24s34 9 34 24z';
/**
 * Five short strokes between heights 23 and 34, which keeps them inside `PAN`. If the bun changes
 * shape, these have to follow.
 */
const SESAMO = 'M32 29l3-2M46 23l4 0M62 27l3 2M40 33l3-1M54 33l3 1';
/**
 * Five waves that each return to height 47. Four are 14.5 wide and the last is 14, so they run
 * from 12 to 12 + 58 + 14 = 84, standing out 2 on either side of the bun. They dip to about 52,
 * which leaves them between the base of the bun at 40 and the patty of `hamburguesa` at 56.
 */
const LECHUGA = 'M12 47c5 7 10 7 14.5 0c5 7 10 7 14.5 0c5 7 10 7 14.5 0c5 7 10 7 14.5 0c5 7 9 7 14 0';
/**
 * Used twice in `cucurucho`, as the clip of the waffle pattern and as the line around it, so that
 * both match. The pattern starts outside the triangle, for instance at 24 52, and relies on being
 * cut.
 */
const CONO = 'M30 44h36L48 88z';
/**
 * Five fries side by side, from 32 to 69 across. Each starts at height 44, goes up to its own top,
 * between 14 and 26, and comes back down without closing. `solido` fills them all the same, but no
 * line is drawn along the bottom. The carton is painted after them.
 */
const PATATAS = 'M32 44V24h7v20M39 44V16h8v28M47 44V20h8v24M55 44V14h8v30M63 44V26h6v18';

/**
 * The keys are the names that `IconoFamilia` looks up, taken from its `icono` or worked out from
 * the family's name. An unknown name falls back to `cloche`, so that entry has to exist, and
 * renaming another one turns its families into a cloche with no error: with `string` as key type
 * the compiler does not notice. Lines are centred on their path, so a drawing needs a margin of
 * half a stroke inside the 96 by 96 square or its edge is cut.
 */
export const iconosComida: Readonly<Record<string, ReactNode>> = {
  hamburguesa: dibujo(
    solido(PAN),
    lineas(SESAMO, LECHUGA),
    solido(caja(14, 56, 68, 11, 5.5)),
    solido('M34 56h28l-14 9z'),
    solido('M16 73h64v3a8 8 0 0 1-8 8H24a8 8 0 0 1-8-8z'),
  ),
  'hamburguesa-doble': dibujo(
    solido('M16 31c0-13 14-21 32-21s32 8 32 21z'),
    lineas('M34 21l3-2M46 17h4M60 20l3 2'),
    solido(caja(14, 37, 68, 9, 4.5), caja(14, 58, 68, 9, 4.5)),
    lineas('M13 51c5 6 9 6 14 0c5 6 9 6 14 0c5 6 9 6 14 0c5 6 9 6 14 0c5 6 9 6 14 0'),
    solido('M16 73h64v4a8 8 0 0 1-8 8H24a8 8 0 0 1-8-8z'),
  ),
  'hamburguesa-pollo': dibujo(
    solido(PAN),
    lineas(SESAMO, LECHUGA),
    solido('M18 56c-6 1-7 10 1 11c3 5 9 1 13 2c4 3 9 0 13 0c5 2 9 1 13 0c5 1 10 3 14-1c8 0 10-9 4-12z'),
    lineas('M28 61h1M40 63h1M53 61h1M66 63h1'),
    solido('M16 74h64v2a8 8 0 0 1-8 8H24a8 8 0 0 1-8-8z'),
  ),
  'pizza-entera': dibujo(
    lineas('M56 22A32 32 0 1 0 78 48L46 52z', 'M53 29A25 25 0 1 0 71 50'),
    solido(circulo(32, 44, 4), circulo(38, 65, 4), circulo(56, 66, 4)),
    solido('M54 44L62 12a33 33 0 0 1 24 22z'),
    lineas('M61 19a27 27 0 0 1 18 17', circulo(66, 32, 3)),
  ),
  'pizza-mitades': dibujo(
    solido(circulo(48, 48, 36)),
    lineas(circulo(48, 48, 29), 'M48 12v72'),
    solido(circulo(34, 36, 4), circulo(30, 54, 4), circulo(40, 66, 4)),
    lineas('M57 32l8 5M66 46l-6 7M56 62l9 2M58 44l2-3'),
  ),
  'pizza-gusto': dibujo(
    solido(circulo(42, 54, 25)),
    lineas(circulo(42, 54, 19)),
    solido(circulo(36, 48, 3.5), circulo(49, 53, 3.5), circulo(38, 62, 3.5)),
    gruesas('M76 12v18M67 21h18'),
    lineas(circulo(20, 20, 6), 'M40 12c6 0 8 5 4 9M80 46c-5 2-5 8 0 10M76 74l8 6M84 72l-8 10'),
  ),
  'pizza-trozo': dibujo(
    solido('M48 88L16 26c18-13 46-13 64 0z'),
    lineas('M20 34c16-10 40-10 56 0'),
    solido(circulo(40, 44, 5), circulo(57, 46, 5), circulo(48, 62, 4.5)),
  ),
  baguette: dibujo(
    solido('M13 66L66 13c8-6 22 8 16 16L29 82c-9 7-23-7-16-16z'),
    lineas('M19 74L74 19', 'M30 50l7 1M42 38l7 1M54 26l7 1'),
    lineas('M34 66c1-5 5-5 6-6s1-5 6-6s5-5 6-6s1-5 6-6s5-5 6-6'),
  ),
  perrito: dibujo(
    solido('M18 52c0-10 8-16 16-16h28c8 0 16 6 16 16v8c0 8-6 14-14 14H32c-8 0-14-6-14-14z'),
    solido('M16 40h64a9 9 0 0 1 0 18H16a9 9 0 0 1 0-18z'),
    gruesas('M18 50c5-6 8-6 12 0s8 6 12 0s8-6 12 0s8 6 12 0s7-6 12 0'),
  ),
  sandwich: dibujo(
    solido('M12 42L48 18l36 24z'),
    lineas('M12 50c6 6 12 6 18 0c6 6 12 6 18 0c6 6 12 6 18 0c6 6 12 6 18 0'),
    solido('M12 58h72v6H12z', 'M12 70h72v6a4 4 0 0 1-4 4H16a4 4 0 0 1-4-4z'),
  ),
  refresco: dibujo(
    lineas('M50 28l5-18h11'),
    solido('M24 36h48l-5 44a6 6 0 0 1-6 5H35a6 6 0 0 1-6-5z'),
    solido(caja(20, 28, 56, 9, 4)),
    lineas('M27 54h42'),
  ),
  lata: dibujo(
    solido('M32 14h32l6 10v50l-6 9H32l-6-9V24z'),
    lineas('M26 24h44M26 74h44M43 19h10', 'M30 58c12-18 24 4 36-14'),
  ),
  botella: dibujo(
    solido('M41 10h14v14c0 8 11 12 11 24v32a6 6 0 0 1-6 6H36a6 6 0 0 1-6-6V48c0-12 11-16 11-24z'),
    lineas('M41 18h14'),
    solido('M30 52h36v18H30z'),
  ),
  zumo: dibujo(
    lineas('M52 34L60 10h10'),
    solido('M26 30h44l-5 50a6 6 0 0 1-6 5H37a6 6 0 0 1-6-5z'),
    lineas('M28 46h40'),
    solido(circulo(70, 32, 13)),
    lineas('M70 24v16M62 32h16M64 26l12 12M76 26L64 38'),
  ),
  cerveza: dibujo(
    lineas('M66 42h10a8 8 0 0 1 8 8v12a8 8 0 0 1-8 8H66'),
    solido('M22 34h44v46a6 6 0 0 1-6 6H28a6 6 0 0 1-6-6z'),
    lineas('M34 50v24M44 50v24M54 50v24'),
    solido(
      'M22 42c-10 0-11-15 0-16c2-11 15-13 20-6c6-8 19-5 20 4c12 1 12 17 1 18c-4 0-6-3-9-3c-5 0-5 6-9 6s-4-6-9-6s-8 3-14 3z',
    ),
  ),
  vino: dibujo(
    solido('M30 12h36c3 22-2 38-18 38S27 34 30 12z'),
    lineas('M29 28c12-6 24 6 38 0', 'M48 50v32M33 84h30'),
  ),
  coctel: dibujo(
    solido('M14 22h68L48 56z'),
    lineas('M24 32h48M48 56v27M32 84h32', 'M44 40L66 10'),
    solido(circulo(52, 29, 6)),
  ),
  cafe: dibujo(
    lineas('M36 30c-5-6 5-8 0-15M48 30c-5-6 5-8 0-15M60 30c-5-6 5-8 0-15'),
    lineas('M70 46h5a8 8 0 0 1 0 18h-8'),
    solido('M22 40h50v14c0 12-8 20-20 20H42c-12 0-20-8-20-20z'),
    lineas('M14 82h68'),
  ),
  patatas: dibujo(solido(PATATAS), solido('M24 40c14 10 34 10 48 0l-6 42a4 4 0 0 1-4 4H34a4 4 0 0 1-4-4z')),
  aros: dibujo(
    solido(circulo(34, 32, 17)),
    solido(circulo(34, 32, 8)),
    solido(circulo(62, 30, 15)),
    solido(circulo(62, 30, 7)),
    solido('M14 50h68l-9 32a4 4 0 0 1-4 3H27a4 4 0 0 1-4-3z'),
    lineas('M20 62h56M34 50l4 35M62 50l-4 35M48 50v35'),
  ),
  nuggets: dibujo(
    solido('M36 26h44l-5 54a4 4 0 0 1-4 4H45a4 4 0 0 1-4-4z'),
    solido('M40 28c-2-12 10-17 16-9c8-6 20 0 18 10z'),
    lineas('M52 24h1M64 23h1M39 48h39'),
    solido('M12 66c0-9 14-13 20-7c9 0 12 10 7 16c-4 9-16 9-20 5c-7 0-9-8-7-14z'),
    lineas('M22 68h1M30 74h1M31 65h1'),
  ),
  pollo: dibujo(
    solido('M34 62L22 74c-4-4-11 0-9 6c1 3 3 3 5 3c0 3 1 5 4 5c6 1 9-6 5-10l12-11z'),
    solido('M32 64C20 44 40 12 64 12c14 0 22 12 20 24c-4 24-32 42-52 28z'),
    lineas('M44 40c4-9 12-15 20-16'),
  ),
  ensalada: dibujo(
    solido('M20 46c-6-12 8-20 15-13c2-14 20-16 24-4c10-7 22 3 17 17z'),
    solido(circulo(58, 38, 8)),
    lineas('M35 33c1 6-2 9-4 13M44 26c2 8 0 14 0 20'),
    solido('M12 46h72c0 20-11 32-25 36H37C23 78 12 66 12 46z'),
    lineas('M36 86h24'),
  ),
  sundae: dibujo(
    lineas('M64 40L78 14'),
    solido('M26 42c-4-14 8-20 14-16c4-9 20-8 22 2c8 1 10 8 8 14z'),
    solido(circulo(48, 15, 5)),
    solido('M22 42h52L62 72H34z'),
    lineas('M30 54h36M48 72v10M34 84h28'),
  ),
  cucurucho: dibujo(
    solido('M28 44c-9-3-7-15 2-15c-2-12 10-19 18-19s20 7 18 19c9 0 11 12 2 15z'),
    <RecorteIcono key="barquillo" forma={CONO}>
      {lineas('M24 52l36 36M36 44l36 36M24 76l44-44M36 88l36-36')}
    </RecorteIcono>,
    lineas(CONO),
  ),
  tarta: dibujo(
    lineas('M36 34V22M48 34V22M60 34V22M36 16v-3M48 16v-3M60 16v-3'),
    solido(caja(26, 34, 44, 20, 4)),
    solido(caja(14, 54, 68, 28, 4)),
    lineas(
      'M26 42c5 5 10 5 15 0c5 5 10 5 14 0c5 5 10 5 15 0M14 64c6 6 11 6 17 0c6 6 11 6 17 0c6 6 11 6 17 0c6 6 11 6 17 0',
    ),
  ),
  donut: dibujo(
    solido(circulo(48, 48, 36)),
    lineas('M16 52c5 8 11 2 16 8s9 12 16 8s10 4 17-2s9-6 15-14'),
    solido(circulo(48, 46, 11)),
    lineas('M30 32l4 4M46 22l5-1M64 28l-2 5M72 42l-5 2M26 46l5-1M62 56l4 3M36 58l-1-4'),
  ),
  salsa: dibujo(
    solido('M64 12h6l3 14c6 4 9 9 9 17v34a7 7 0 0 1-7 7H59a7 7 0 0 1-7-7V43c0-8 3-13 9-17z'),
    lineas('M52 48h30M52 66h30'),
    solido('M12 58h44l-5 22a5 5 0 0 1-5 4H22a5 5 0 0 1-5-4z'),
    solido('M12 58c0-9 44-9 44 0s-44 9-44 0z'),
  ),
  'salsa-botella': dibujo(
    solido('M44 8h8l4 18c8 4 12 10 12 20v32a8 8 0 0 1-8 8H36a8 8 0 0 1-8-8V46c0-10 4-16 12-20z'),
    lineas('M40 26h16'),
    solido('M48 46c7 8 10 12 10 17a10 10 0 0 1-20 0c0-5 3-9 10-17z'),
  ),
  'salsa-tarro': dibujo(
    lineas('M56 34L72 10'),
    solido('M22 38h48c6 6 8 12 8 20v18a8 8 0 0 1-8 8H22a8 8 0 0 1-8-8V58c0-8 2-14 8-20z'),
    solido(caja(18, 28, 56, 10, 4)),
    solido('M26 54h40v18H26z'),
  ),
  menu: dibujo(
    lineas('M28 34l4-14h7'),
    solido('M14 36h24l-3 36H17z'),
    lineas('M12 36h28'),
    solido('M44 48V28h5v20M49 48V22h6v26M55 48V30h5v18'),
    solido('M41 44h22l-3 28H44z'),
    solido('M58 56c0-8 6-12 14-12s14 4 14 12z'),
    solido(caja(57, 60, 30, 5, 2.5)),
    solido('M59 67h26v1a5 5 0 0 1-5 5H64a5 5 0 0 1-5-5z'),
    lineas('M8 74h80l-4 9H12z'),
  ),
  bolsa: dibujo(
    solido('M20 30h56l5 54H15z'),
    lineas('M36 38V24a12 12 0 0 1 24 0v14', 'M36 60c5 10 19 10 24 0'),
  ),
  cesta: dibujo(
    lineas('M26 44C28 20 68 20 70 44'),
    solido(caja(12, 42, 72, 10, 4)),
    solido('M17 52h62l-7 30a4 4 0 0 1-4 3H28a4 4 0 0 1-4-3z'),
    lineas('M20 66h56M36 52l4 33M60 52l-4 33'),
  ),
  chuleta: dibujo(
    solido('M18 40C20 22 42 12 60 16c18 4 26 18 22 32c-4 12-14 12-20 18c-8 8-8 18-20 18c-16 0-26-24-24-44z'),
    lineas('M26 44c2-12 18-20 32-18c12 2 18 10 15 20c-3 7-11 8-17 14c-7 7-7 14-14 14c-9 0-17-16-16-30z'),
    solido(circulo(58, 40, 6)),
  ),
  filete: dibujo(
    solido('M12 48c0-20 20-32 42-30c20 2 32 14 30 28c-2 10-10 10-16 18c-6 9-14 16-28 16C22 80 12 64 12 48z'),
    gruesas('M30 36l26 26M42 28l28 28M24 50l20 20'),
  ),
  pescado: dibujo(
    solido('M12 48c10-16 24-24 38-22c12 2 20 10 26 18l12-14v36L76 52c-6 8-14 16-26 18c-14 2-28-6-38-22z'),
    lineas('M34 32c6 10 6 22 0 32M48 42c4 4 4 8 0 12M60 40c3 5 3 11 0 16M24 44h1'),
  ),
  huevo: dibujo(
    solido(
      'M30 22c12-14 30-6 34 6c4 9 18 10 20 24c2 18-14 28-28 24c-10-3-16 8-28 6C12 80 8 62 16 52c6-9 6-20 14-30z',
    ),
    solido(circulo(48, 50, 15)),
    lineas('M40 47c1-4 4-6 8-6'),
  ),
  croissant: dibujo(
    solido(
      'M10 66c2-28 18-46 38-46s36 18 38 46c-10 6-18 2-21-6c-4-8-10-12-17-12s-13 4-17 12c-3 8-11 12-21 6z',
    ),
    lineas('M36 23l-1 29M60 23l1 29M21 37l12 19M75 37L63 56'),
  ),
  infantil: dibujo(
    solido('M16 40h64v40a5 5 0 0 1-5 5H21a5 5 0 0 1-5-5z'),
    solido('M16 40l12-14h40l12 14z'),
    lineas('M36 26v-6a12 12 0 0 1 24 0v6', 'M34 66c6 10 22 10 28 0M36 54h1M59 54h1'),
    solido('M78 10l3 6 7 1-5 5 1 7-6-3-6 3 1-7-5-5 7-1z'),
  ),
  cloche: dibujo(
    solido('M14 66c0-20 15-34 34-34s34 14 34 34z'),
    solido(circulo(48, 27, 5)),
    lineas('M24 58c2-9 8-15 16-17'),
    solido(caja(8, 66, 80, 9, 4)),
  ),
  cubiertos: dibujo(
    <g transform="rotate(45 48 48)">
      {solido('M46 2c10 8 13 24 11 42H46z')}
      {gruesas('M46 44v48')}
    </g>,
    <g transform="rotate(-45 48 48)">
      {lineas('M38 4v18a10 10 0 0 0 20 0V4M48 4v26')}
      {gruesas('M48 32v60')}
    </g>,
  ),
  gorro: dibujo(
    solido('M26 58C10 56 8 34 26 32c4-18 40-18 44 0c18 2 16 24 0 26v24H26z'),
    lineas('M26 70h44M38 48l2 10M58 48l-2 10M48 46v12'),
  ),
  estrella: dibujo(solido('M48 10l11 25 27 3-20 18 6 27-24-14-24 14 6-27-20-18 27-3z')),
};
