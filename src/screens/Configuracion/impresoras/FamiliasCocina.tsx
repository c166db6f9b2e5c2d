/*
 * Decides, family by family, which kitchen prints it large and what the remaining kitchens show of
 * it. There is no save button: a choice is sent as soon as it is made, carrying just the field
 * that changed. The server answers with the whole family, which replaces the old one in the loaded
 * list, and the row is drawn from there. A failed save therefore leaves the previous choice in
 * view, with the message under its row.
 */
import { esCategoriaDeSistema } from '../../../../comun/filasDeSistema.ts';
import type { CambioDeFamilia, Cocina, FamiliaCocina, RolSigue } from '../../../../comun/tipos/cocina.ts';
import { Vacio } from '../../../components/Vacio.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Fila, Filas, Linea } from '../piezas/Bloque.tsx';
import { Eleccion } from '../piezas/Controles.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';

/**
 * Here null is a choice of its own, not a missing one: it keeps the usual behaviour, while 'nada'
 * leaves the family out.
 */
const OPCIONES_SIGUE: readonly { value: RolSigue | null; label: string }[] = [
  { value: null, label: 'Como siempre' },
  { value: 'nada', label: 'No sale' },
  { value: 'sigue', label: 'Solo «sigue, sigue» (sin detallar)' },
  { value: 'detalle', label: 'Detallada en pequeño' },
  { value: 'detalle_si_solo', label: 'Detallada solo si no hay nada más' },
  { value: 'detalle_sin_otras', label: 'Detallada solo si no hay otras familias' },
  { value: 'detalle_llevar', label: 'Detallada solo en llevar, recoger y domicilio' },
];

/** For each family, the kitchen that prints it large, and what the other kitchen's ticket shows of it. */
export function FamiliasCocina({ cocinas }: { cocinas: Cocina[] }) {
  const familias = usarDatos((api) => api.getFamiliasCocina());
  // System categories are recognised by name and hidden from view, but they remain in the loaded
  // list. While loading this is undefined, so the notice about having no families does not appear
  // too early.
  const visibles = familias.datos?.filter(({ nombre }) => !esCategoriaDeSistema(nombre));
  // Works on the list as it is when the answer arrives, so saving two rows in quick succession
  // does not undo the first.
  const alGuardar = (nueva: FamiliaCocina) =>
    familias.poner((antes) => antes?.map((familia) => (familia.id === nueva.id ? nueva : familia)));
  return (
    <Apartado
      titulo="Qué sale en cada comanda (por familia)"
      ayuda="Elige para cada familia en qué cocina se imprime, en letra grande. Y, en la comanda de la otra cocina, qué pinta: nada, solo la línea «sigue, sigue», o el detalle en pequeño debajo. «Como siempre» deja el comportamiento de antes. Las familias sin cocina (bebidas, helados…) no salen en grande en ninguna comanda."
    >
      <Carga de={familias} />
      {visibles?.length === 0 && <Vacio>Todavía no hay familias de productos.</Vacio>}
      <Filas>
        {visibles?.map((familia) => (
          <FilaDeFamilia key={familia.id} familia={familia} cocinas={cocinas} alGuardar={alGuardar} />
        ))}
      </Filas>
    </Apartado>
  );
}

interface PropsDeFila {
  familia: FamiliaCocina;
  cocinas: Cocina[];
  alGuardar(familia: FamiliaCocina): void;
}

function FilaDeFamilia({ familia, cocinas, alGuardar }: PropsDeFila) {
  // One per row, so that a message appears beside the family it concerns.
  const guardado = usarGuardado();
  // The list is updated after the server has accepted: choosing kitchen 2 sends { cocina: 2 }, and
  // alGuardar receives the family that comes back.
  const guardar = (cambio: CambioDeFamilia) =>
    guardado.guardar(() => clienteApi.guardarFamiliaCocina(familia.id, cambio).then(alGuardar));
  // With kitchens 1 and 2 and a family printed large in 1, the row has a second selector just for
  // kitchen 2. With no kitchen chosen, it has one for each. A kitchen with no entry in sigue is
  // shown as «Como siempre».
  return (
    <Fila titulo={familia.nombre}>
      <Linea>
        <Eleccion
          rotulo="Sale en grande en"
          ariaLabel={`Cocina de ${familia.nombre}`}
          opciones={[
            { value: null, label: 'Ninguna' },
            ...cocinas.map(({ id, nombre }) => ({ value: id, label: nombre })),
          ]}
          value={familia.cocina}
          onChange={(cocina) => guardar({ cocina })}
        />
        {cocinas
          .filter(({ id }) => id !== familia.cocina)
          .map(({ id, nombre }) => (
            <Eleccion
              key={id}
              rotulo={`En la comanda de ${nombre}`}
              ariaLabel={`${familia.nombre} en la comanda de ${nombre}`}
              opciones={OPCIONES_SIGUE}
              value={familia.sigue[id] ?? null}
              onChange={(rol) => guardar({ sigue: { [id]: rol } })}
            />
          ))}
      </Linea>
      <Mensajes de={guardado} />
    </Fila>
  );
}
