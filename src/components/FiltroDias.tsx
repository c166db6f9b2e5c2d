import { CalendarDays, X } from 'lucide-react';
import { fechaHoy } from '../utils/fechas.ts';
import { conDesde, conHasta, RANGO_VACIO, type RangoDeDias } from '../utils/rangoDeDias.ts';
import { Boton } from './Boton.tsx';
import { Entrada } from './Campo.tsx';
import estilos from './FiltroDias.module.css';

interface PropsDeFiltro {
  valor: RangoDeDias;
  onChange(rango: RangoDeDias): void;
  tituloQuitar?: string;
}

export function FiltroDias({
  valor,
  onChange,
  tituloQuitar = 'Quitar el filtro (vuelve a lo de este periodo)',
}: PropsDeFiltro) {
  const hoy = fechaHoy();
  return (
    <fieldset className={estilos.filtro} aria-label="Filtrar por días">
      <CalendarDays aria-hidden />
      <Entrada
        type="date"
        aria-label="Desde el día"
        value={valor.desde}
        max={hoy}
        onChange={(evento) => onChange(conDesde(valor, evento.target.value))}
      />
      –
      <Entrada
        type="date"
        aria-label="Hasta el día"
        value={valor.hasta}
        min={valor.desde || undefined}
        max={hoy}
        onChange={(evento) => onChange(conHasta(valor, evento.target.value))}
      />
      {valor.desde && (
        <Boton
          tono="llano"
          icono={X}
          aria-label="Quitar el filtro de días"
          title={tituloQuitar}
          onClick={() => onChange(RANGO_VACIO)}
        />
      )}
    </fieldset>
  );
}
