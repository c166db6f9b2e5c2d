/*
 * Renders one row for each ingredient of the product, in one of two forms: a single toggle when
 * the carousel offers no extra for it, or separate buttons to leave it out, ask for more and take
 * one back. Nothing is stored here. The rows read `elecciones`, where `marcadas` holds the
 * removals as texts and `veces` holds the number of extras by the extra's text. A touch builds a
 * new `elecciones` and hands it to `cambiar`, so the owner of that state redraws the rows.
 */
import { Check, Minus, X } from 'lucide-react';
import { MAX_VECES } from '../../../comun/extras.ts';
import { clave } from '../../../comun/nombres.ts';
import type { ExtraOfrecido } from '../../../comun/tipos/extras.ts';
import { pedirExtraDeIngrediente, quitarIngrediente, sumarExtra } from '../../utils/catalogo/carrusel.ts';
import { textoSinIngrediente } from '../../utils/catalogo/ingredientes.ts';
import { suplementoConSigno } from '../../utils/catalogo/pasosCarrusel.ts';
import { clases } from '../../utils/clases.ts';
import { Boton } from '../Boton.tsx';
import type { PropsDePaso } from './PasoGrupo.tsx';
import estilos from './pasos.module.css';

/** What the product is made of: taken off, or asked for twice. */
export const PasoIngredientes = (props: PropsDePaso) => (
  <ul className={estilos.ingredientes}>
    {props.carrusel.producto.ingredientes.map((ingrediente) => {
      // The lookup goes through `clave`, so the name as written would miss wherever `clave` alters
      // it.
      const extra = props.carrusel.extrasDeIngrediente.get(clave(ingrediente));
      return extra ? (
        <ConExtra key={ingrediente} {...props} ingrediente={ingrediente} extra={extra} />
      ) : (
        <SinExtra key={ingrediente} {...props} ingrediente={ingrediente} />
      );
    })}
  </ul>
);

function SinExtra({ ingrediente, elecciones, cambiar }: PropsDePaso & { ingrediente: string }) {
  // A removal is a text in `marcadas`, the same set where `PasoOpciones` keeps the simple options.
  const quitado = elecciones.marcadas.has(textoSinIngrediente(ingrediente));
  return (
    <li className={clases(quitado && estilos.quitado)}>
      <button
        type="button"
        className={clases(estilos.opcion, estilos.entero)}
        aria-pressed={quitado}
        onClick={() => cambiar(quitarIngrediente(elecciones, ingrediente))}
      >
        <span className={clases(estilos.marca, estilos.varias)}>{quitado && <X aria-hidden />}</span>
        <b>{ingrediente}</b>
        <small aria-hidden>{quitado ? 'Quitado' : 'Quitar'}</small>
      </button>
    </li>
  );
}

function ConExtra({
  ingrediente,
  extra,
  elecciones,
  cambiar,
}: PropsDePaso & { ingrediente: string; extra: ExtraOfrecido }) {
  // Minus rewrites `veces` alone and leaves `marcadas` as it is. The other two buttons hand the
  // whole `elecciones` to their helper, together with the extra.
  const quitado = elecciones.marcadas.has(textoSinIngrediente(ingrediente));
  // An extra not yet asked for has no entry and counts as 0: an empty span then takes the place of
  // the minus button. At 1 the button reads "Extra" with a check, at 2 "Extra ×2", and at
  // `MAX_VECES` it is disabled.
  const veces = elecciones.veces.get(extra.texto) ?? 0;
  const suplemento = suplementoConSigno(extra.suplemento);
  return (
    <li className={clases(estilos.ingrediente, quitado && estilos.quitado)}>
      <b>{ingrediente}</b>
      {veces > 0 ? (
        <Boton
          icono={Minus}
          aria-label={`Quitar uno de extra ${ingrediente}`}
          onClick={() => cambiar({ ...elecciones, veces: sumarExtra(elecciones.veces, extra.texto, -1) })}
        />
      ) : (
        <span />
      )}
      <Boton
        className={estilos.sin}
        aria-label={`Sin ${ingrediente}`}
        pulsado={quitado}
        onClick={() => cambiar(quitarIngrediente(elecciones, ingrediente, extra))}
      >
        Sin
      </Boton>
      <Boton
        aria-label={`Extra de ${ingrediente}${suplemento && ` ${suplemento}`}`}
        pulsado={veces > 0}
        icono={veces > 0 ? Check : undefined}
        disabled={veces >= MAX_VECES}
        onClick={() => cambiar(pedirExtraDeIngrediente(elecciones, ingrediente, extra))}
      >
        Extra{veces > 1 && ` ×${veces}`} <span className={estilos.nota}>{suplemento}</span>
      </Boton>
    </li>
  );
}
