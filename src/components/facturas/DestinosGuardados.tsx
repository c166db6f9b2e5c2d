/*
 * Shows the destinations saved for one channel as buttons: a touch hands the text to the parent
 * through `alElegir`, and the cross beside it removes the entry after a question. The text of the
 * field belongs to the parent and serves here to mark the matching button as pressed. The list is
 * read again when the channel or `version` changes, and after each confirmed removal.
 */
import { X } from 'lucide-react';
import type { CanalDeEnvio, DestinoDeEnvio } from '../../../comun/tipos/envioFacturas.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../utils/servidor/usarDatos.ts';
import { Boton } from '../Boton.tsx';
import estilos from './DestinosGuardados.module.css';
import formularios from './formularios.module.css';

interface PropsDeDestinos {
  canal: CanalDeEnvio;
  /** What the field holds. */
  valor: string;
  alElegir(destino: string): void;
  /** The list is read again whenever it changes. */
  version: number;
}

/** Where invoices were sent before, to be chosen with a touch. */
export function DestinosGuardados({ canal, valor, alElegir, version }: PropsDeDestinos) {
  // The answer carries the channel it was asked for, so it can be matched with the one on show. A
  // failed read becomes an empty list, which shows the hint and no error.
  const { datos, recargar } = usarDatos(
    async (api) => ({ canal, ...(await api.getDestinosEnvio(canal).catch(() => ({ destinos: [] }))) }),
    { claves: [canal, version] },
  );
  // While the data still belongs to the other channel this is undefined, and neither hint nor
  // buttons appear. Without the test, phone numbers could be offered for an email.
  const destinos = datos?.canal === canal ? datos.destinos : undefined;
  const cuales = canal === 'email' ? 'correos' : 'teléfonos';

  async function quitar({ id, destino }: DestinoDeEnvio) {
    const titulo = `¿Quitar «${destino}» de la lista?`;
    if (!(await preguntar({ titulo, texto: 'Lo ya enviado queda igual.', seguir: 'Quitar' }))) return;
    // Another device may have removed it first: the list shows how things stand.
    await clienteApi.borrarDestinoEnvio(id).catch(() => {});
    await recargar();
  }

  // The pressed button is found ignoring case and the spaces around the field's text: ` ABC ` in
  // the field marks `abc`.
  return (
    <fieldset className={estilos.destinos} aria-label={`${cuales} ya usados`}>
      {destinos?.length === 0 && (
        <p className={formularios.apunte}>
          Los {cuales} a los que envíes se guardan aquí para elegirlos con un toque.
        </p>
      )}
      {destinos?.map((uno) => (
        <span key={uno.id} className={estilos.destino}>
          <Boton
            pulsado={uno.destino.toLowerCase() === valor.trim().toLowerCase()}
            onClick={() => alElegir(uno.destino)}
          >
            {uno.destino}
          </Boton>
          <Boton
            icono={X}
            aria-label={`Quitar ${uno.destino}`}
            title="Quitar de la lista"
            onClick={() => quitar(uno)}
          />
        </span>
      ))}
    </fieldset>
  );
}
