/*
 * Lays out one settings tab: full-width blocks on top, if it has any, and columns below. Each
 * block is either a group of fields or a section with a component of its own, and the same drawing
 * function serves both places. All of them share the campos object, which supplies the values and
 * the reload.
 */
import { Suspense } from 'react';
import { RedDeFallos } from '../../../components/marco/RedDeFallos.tsx';
import { anclaDeCampo, anclaDeGrupo, anclaDeSeccion } from '../busqueda/indiceAjustes.ts';
import { CampoAjuste } from '../CampoAjuste.tsx';
import { grupoDeAjustes } from '../configSchema.ts';
import type { ClaveDeSeccion, ContenidoDePestana, PestanaDeAjustes } from '../pestanasAjustes.ts';
import { Bloque } from '../piezas/Bloque.tsx';
import type { Campos } from '../piezas/usarCampos.ts';
import { SECCIONES } from '../secciones.ts';
import estilos from './CuerpoDePestana.module.css';

/** The blocks of one tab, each inside the anchor by which the search finds it. */
export function CuerpoDePestana({ pestana, campos }: { pestana: PestanaDeAjustes; campos: Campos }) {
  // The 'grupo' key tells the two kinds apart, so a section entry must not carry it.
  const dibujar = (bloque: ContenidoDePestana) =>
    'grupo' in bloque ? (
      <Grupo key={bloque.grupo} {...bloque} campos={campos} />
    ) : (
      <Seccion key={bloque.clave} clave={bloque.clave} campos={campos} />
    );
  return (
    <div className={estilos.pila}>
      {pestana.arriba?.map(dibujar)}
      <div className={estilos.columnas}>
        {pestana.columnas.map((columna) => (
          <div key={JSON.stringify(columna[0])} className={estilos.pila}>
            {columna.map(dibujar)}
          </div>
        ))}
      </div>
    </div>
  );
}

/**
 * The optional final section is drawn inside the group's own block, after its fields. An id with
 * no group draws nothing.
 */
function Grupo({ grupo: id, final, campos }: { grupo: string; final?: ClaveDeSeccion; campos: Campos }) {
  const grupo = grupoDeAjustes(id);
  if (!grupo) return null;
  return (
    <Bloque id={anclaDeGrupo(id)} titulo={grupo.titulo}>
      {grupo.campos.map((campo) => (
        <div key={campo.clave} id={anclaDeCampo(campo.clave)}>
          <CampoAjuste {...campos.propsDe(campo)} />
        </div>
      ))}
      {final && <Seccion clave={final} campos={campos} />}
    </Bloque>
  );
}

/** A section neither waits for another nor takes another down with it. */
function Seccion({ clave, campos }: { clave: ClaveDeSeccion; campos: Campos }) {
  // The anchor stays outside the error net and Suspense, so the search can reach the section while
  // it loads or after it fails.
  const Componente = SECCIONES[clave];
  return (
    <div id={anclaDeSeccion(clave)} className={estilos.seccion}>
      <RedDeFallos>
        <Suspense fallback={<div aria-busy />}>
          <Componente valores={campos.valores} onCambiada={campos.recargar} />
        </Suspense>
      </RedDeFallos>
    </div>
  );
}
