// The head of the menu tab: which menu is open, and what is done to a menu as a whole.
import { Bike, FileUp, Globe, Store, TabletSmartphone, TriangleAlert } from 'lucide-react';
import { Boton } from '../../components/Boton.tsx';
import { Pestanas } from '../../components/Pestanas.tsx';
import { CARTA_POR_ID, CARTAS_CANAL, familiaEnCarta } from '../../utils/catalogo/cartasDeCanal.ts';
import { textoProductos } from '../../utils/catalogo/editorCarta.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import estilos from './CartaScreen.module.css';
import type { Dialogo } from './DialogoDeCarta.tsx';
import type { Avisos } from './usarAvisos.ts';
import type { Catalogo } from './usarCatalogo.ts';

/**
 * Keyed by menu id: PestanasCanal looks up each entry of CARTAS_CANAL here, so a new menu needs
 * its icon too.
 */
const ICONOS_CARTA = { local: Store, kiosko: TabletSmartphone, web: Globe, domicilio: Bike };

export function PestanasCanal({ catalogo: { carta, cuentas, cambiarCarta } }: { catalogo: Catalogo }) {
  const opciones = CARTAS_CANAL.map(({ id, titulo, etiqueta }) => {
    // No count is available until cuentas exists and has this menu. The test is against undefined,
    // not truthiness, so a menu with 0 products still shows its 0, while an unknown count leaves
    // out both the number and the tooltip.
    const cuenta = cuentas?.get(id);
    return {
      value: id,
      label: titulo,
      icono: ICONOS_CARTA[id],
      ...(cuenta !== undefined && {
        cuenta: String(cuenta),
        title: `${textoProductos(cuenta)} en la carta ${etiqueta}`,
      }),
    };
  });
  return <Pestanas etiqueta="Carta" opciones={opciones} value={carta} onChange={cambiarCarta} />;
}

interface PropsDeHerramientas {
  catalogo: Catalogo;
  avisos: Avisos;
  abrir(dialogo: Dialogo): void;
}

/**
 * Two kinds of tool share this row. Import, VAT and emptying only ask the parent to open a dialog
 * through abrir; the sample menus and the allergen draft do their work here, after a confirmation,
 * and report through avisos.
 */
export function HerramientasDeCarta({ catalogo, avisos, abrir }: PropsDeHerramientas) {
  // Only changes how the VAT button looks: above 0 it gains the warning icon and the count, and at
  // 0 the button still opens its dialog.
  const { sinIva } = catalogo;
  const { etiqueta } = CARTA_POR_ID[catalogo.carta];

  async function anadirMenusEjemplo() {
    const sigue = await preguntar({
      titulo: 'Añadir menús de ejemplo',
      texto:
        'Se crearán unos menús de ejemplo (Completo, Hamburguesa, Bocadillo e Infantil) en una categoría "Menús". Los que ya existan con ese nombre no se tocan. Luego puedes editarlos o eliminarlos. ¿Crearlos?',
      seguir: 'Crearlos',
    });
    // Declining stops here, before any request is sent.
    if (!sigue) return;
    await avisos.intentar(async () => {
      const { creados, yaExistian } = await clienteApi.crearMenusEjemplo();
      // The families are asked for again after the creation, because the one that holds the
      // samples may have just been made. It is found by its exact name, so this text must match
      // the name the server gives it.
      const menus = (await clienteApi.getCategorias()).find(({ nombre }) => nombre === 'Menús');
      // The reload is awaited before the family is chosen, so that the choice does not run ahead
      // of the list it belongs to.
      await catalogo.recargar();
      // The family is opened only if it belongs to the menu on show; otherwise the current choice
      // is left alone.
      if (menus && familiaEnCarta(catalogo.carta, menus)) catalogo.elegirFamilia(menus.id);
      // With 3 created and 1 already there the message reads "Creados 3 menús de ejemplo (1 ya
      // existían)." With none created, this part is not used.
      const previos = yaExistian.length ? ` (${yaExistian.length} ya existían)` : '';
      avisos.ponerHecho(
        creados.length
          ? `Creados ${creados.length} menús de ejemplo${previos}.`
          : 'Los menús de ejemplo ya estaban creados.',
      );
    });
  }

  async function pedirBorradorAlergenos() {
    const sigue = await preguntar({
      titulo: 'Borrador de alérgenos',
      texto:
        'Se propondrán alérgenos (como borrador) para los productos que no tienen ninguno, a partir de su nombre, descripción e ingredientes. Ante la duda se marca el alérgeno. Todo queda «sin revisar» hasta que lo revises tú, y no se toca lo que ya tengas cargado. ¿Continuar?',
      seguir: 'Continuar',
    });
    if (!sigue) return;
    // The steps run in order inside one attempt, so a failed request or reload never reaches the
    // success message.
    await avisos.intentar(async () => {
      const { rellenados, sin_sospechas } = await clienteApi.borradorAlergenos();
      // The draft touches products only, so the families are not reloaded, unlike after adding the
      // sample menus.
      await catalogo.recargarProductos();
      avisos.ponerHecho(
        `Borrador hecho: ${rellenados.length} productos con alérgenos propuestos (${sin_sospechas} sin ninguna sospecha). Revísalos en Editar.`,
      );
    });
  }

  return (
    <div className={estilos.herramientas}>
      <Boton
        icono={FileUp}
        title={`Importar un archivo en la carta ${etiqueta} (la que está marcada arriba)`}
        onClick={() => abrir({ tipo: 'importar' })}
      >
        Importar carta
      </Boton>
      <Boton title="Crea unos menús ya montados para que veas cómo funcionan" onClick={anadirMenusEjemplo}>
        Añadir menús de ejemplo
      </Boton>
      <Boton
        title="Propone alérgenos a partir de los ingredientes (siempre quedan sin revisar)"
        onClick={pedirBorradorAlergenos}
      >
        Borrador de alérgenos
      </Boton>
      <Boton
        {...(sinIva > 0 && { className: estilos.ojo, icono: TriangleAlert })}
        title="Revisa el IVA de cada producto para las facturas"
        onClick={() => abrir({ tipo: 'iva' })}
      >
        IVA de los productos{sinIva > 0 && ` (${sinIva} sin IVA)`}
      </Boton>
      <Boton
        tono="quita"
        className={estilos.aparte}
        title={`Vacía la carta ${etiqueta}: sus productos y familias dejan de estar en ella (no se borran; pide confirmación y guarda una copia de seguridad)`}
        onClick={() => abrir({ tipo: 'vaciar' })}
      >
        Vaciar carta
      </Boton>
    </div>
  );
}
