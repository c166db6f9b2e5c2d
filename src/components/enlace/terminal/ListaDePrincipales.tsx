// What the two forms that choose a principal share: the list of those found, and an address typed by hand.
import { CircleCheck, Server } from 'lucide-react';
import type { ReactNode } from 'react';
import { conPuntos } from '../../../../comun/textos.ts';
import { Entrada } from '../../Campo.tsx';
import { EntradaDigitos } from '../../EntradaNumero.tsx';
import { type Direccion, mismoPrincipal, type Principal } from './altaTerminalEnRed.ts';
import estilos from './Terminal.module.css';

interface PropsDeLista {
  etiqueta: string;
  principales: readonly Principal[];
  elegido: Principal | null | undefined;
  alElegir(principal: Principal): void;
  /** What is known of one, and whether it can be chosen. */
  detalleDe?(principal: Principal): { texto: string; elegible: boolean };
}

export function ListaDePrincipales({ etiqueta, principales, elegido, alElegir, detalleDe }: PropsDeLista) {
  return (
    <div role="radiogroup" aria-label={etiqueta} className={estilos.lista}>
      {principales.map((principal) => {
        const { nombre, ip, puerto, version } = principal;
        const { texto = '', elegible = true } = detalleDe?.(principal) ?? {};
        const marcado = mismoPrincipal(principal, elegido);
        return (
          // biome-ignore lint/a11y/useSemanticElements: a tile is hit with a finger, a radio input is not.
          <button
            key={`${ip}:${puerto}`}
            type="button"
            role="radio"
            aria-checked={marcado}
            className={estilos.principal}
            disabled={!elegible}
            onClick={() => alElegir(principal)}
          >
            {marcado ? <CircleCheck aria-hidden /> : <Server aria-hidden />}
            <b>{nombre || 'PC principal'}</b>{' '}
            <span>{conPuntos(`${ip}:${puerto}`, version && `versión ${version}`, texto)}</span>
          </button>
        );
      })}
    </div>
  );
}

interface PropsDeDireccion {
  value: Direccion;
  onChange(direccion: Direccion): void;
  placeholder: string;
  /** The button that uses it. */
  children: ReactNode;
}

export function DireccionAMano({ value, onChange, placeholder, children }: PropsDeDireccion) {
  return (
    <div className={estilos.direccion}>
      <Entrada
        aria-label="IP del PC principal"
        placeholder={placeholder}
        value={value.ip}
        onChange={(evento) => onChange({ ...value, ip: evento.target.value })}
      />
      <EntradaDigitos
        aria-label="Puerto"
        value={value.puerto}
        onChange={(puerto) => onChange({ ...value, puerto })}
      />
      {children}
    </div>
  );
}
