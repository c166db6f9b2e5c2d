/*
 * Draws the logo as inline SVG beside the name; its colours are CSS variables, so it follows the
 * theme in force.
 */
import estilos from './Marca.module.css';

/** The product's sign and name. */
export function Marca() {
  return (
    <div className={estilos.marca} title="Tavol">
      <svg viewBox="0 0 22 22" role="img" aria-label="Tavol">
        <rect width="22" height="22" rx="3" fill="var(--acento)" />
        <path d="M4.5 6.5h13M11 6.5v10" stroke="var(--sobre-acento)" strokeWidth="3" />
      </svg>
      <span>Tavol</span>
    </div>
  );
}
