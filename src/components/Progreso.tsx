import estilos from './Progreso.module.css';

/** A bar at so many per cent; its words stand beside it. */
export function Progreso({ valor }: { valor: number }) {
  return <progress className={estilos.barra} max={100} value={valor} aria-label="Progreso" />;
}
