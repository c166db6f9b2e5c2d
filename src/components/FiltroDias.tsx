/*
 * Shows two day fields whose range is held by the parent. An edit passes through `arrastrando`,
 * along with which field was changed, before it reaches `onChange`. The clearing button sends up
 * `RANGO_VACIO` and is drawn only while `valor.desde` is set.
 */
import { X } from 'lucide-react';
import { fechaHoy } from '../utils/fechas.ts';
import { arrastrando, RANGO_VACIO, type RangoDeDias } from '../utils/rangoDeDias.ts';
import { Boton } from './Boton.tsx';
import { CamposDeDias } from './CamposDeDias.tsx';

interface PropsDeFiltro {
  valor: RangoDeDias;
  onChange(rango: RangoDeDias): void;
  tituloQuitar?: string;
}

/** Days up to today, which can be taken off again. */
export function FiltroDias({
  valor,
  onChange,
  tituloQuitar = 'Quitar el filtro (vuelve a lo de este periodo)',
}: PropsDeFiltro) {
  // Read again on each render, so the upper limit of both fields follows the date once something
  // redraws them.
  const hoy = fechaHoy();
  return (
    <CamposDeDias
      valor={valor}
      desde={{ 'aria-label': 'Desde el día', max: hoy }}
      hasta={{ 'aria-label': 'Hasta el día', min: valor.desde, max: hoy }}
      onChange={(dias, cambiado) => onChange(arrastrando(dias, cambiado))}
    >
      {valor.desde && (
        <Boton
          tono="llano"
          icono={X}
          aria-label="Quitar el filtro de días"
          title={tituloQuitar}
          onClick={() => onChange(RANGO_VACIO)}
        />
      )}
    </CamposDeDias>
  );
}
