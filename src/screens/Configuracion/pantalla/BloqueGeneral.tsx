/*
 * Edits the general settings of the customer-facing screen, plus the second monitor of the
 * computer in use. Switches save as soon as they are touched, while the name and the welcome
 * message stay as a draft until their button is pressed. Everything comes from a single edit
 * object made by the parent: ajustes holds the values on screen, datos the loaded ones, and the
 * difference between them tells whether there is something to save. The monitor choice goes
 * through cambiarVentana and not through the shared settings.
 */
import { colapsar } from '../../../../comun/nombres.ts';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';
import { Eleccion } from '../piezas/Controles.tsx';
import { type Edicion, nombreDeCaja } from './usarEdicion.ts';

export function BloqueGeneral(edicion: Edicion) {
  const { datos, ajustes, guardado, guardar, editar } = edicion;
  const { nombre, bienvenida, nombre_del_local: delLocal } = ajustes;
  // Both texts go through colapsar before the comparison, so a difference which that function
  // removes does not count as a change. What the button sends is the text as typed.
  const sinCambios =
    colapsar(nombre) === datos.ajustes.nombre && colapsar(bienvenida) === datos.ajustes.bienvenida;
  // Builds the common props of the four switches; the union limits it to fields that hold a
  // boolean. They are disabled during a save, so a second change cannot start from here before the
  // first ends.
  const interruptor = (campo: 'activa' | 'mostrar_hora' | 'mostrar_desglose' | 'mostrar_qr_pago') => ({
    activo: ajustes[campo],
    disabled: guardado.ocupado,
    // Sends that one field, so a name or message still being edited is not saved along with it.
    alCambiar: (valor: boolean) => guardar({ [campo]: valor }),
  });
  return (
    <Bloque
      titulo="Pantalla"
      ayuda="La segunda pantalla, de cara al cliente: enseña lo que se le está cobrando (productos, total, QR para pagar y cambio). Cada pantalla enseña solo la venta de su caja y funciona sin internet."
    >
      <EnEsteEquipo {...edicion} />
      <Interruptor {...interruptor('activa')}>
        Pantalla de cliente activada en todo el local
        <Ayuda>Desactivada, no se abre en ningún equipo y las tablets emparejadas se quedan en negro.</Ayuda>
      </Interruptor>
      <Campo
        rotulo="Nombre que se enseña en la pantalla"
        ayuda={`Sale centrado arriba durante la venta. Si lo dejas vacío se usa el nombre del local${delLocal && ` (${delLocal})`}.`}
      >
        <Entrada
          value={nombre}
          maxLength={80}
          placeholder={delLocal || 'Nombre del local'}
          onChange={({ target }) => editar({ nombre: target.value })}
        />
      </Campo>
      <Campo rotulo="Mensaje de bienvenida (pantalla de espera)">
        <Entrada
          value={bienvenida}
          maxLength={200}
          placeholder="p.ej. ¡Bienvenido! Pide aquí"
          onChange={({ target }) => editar({ bienvenida: target.value })}
        />
      </Campo>
      <Linea>
        <BotonGuardar
          pendiente={!guardado.ocupado && !sinCambios}
          onClick={() => guardar({ bienvenida, nombre }, 'Guardado.')}
        >
          Guardar nombre y mensaje
        </BotonGuardar>
      </Linea>
      <Interruptor {...interruptor('mostrar_hora')}>Mostrar la hora en la pantalla de espera</Interruptor>
      <Interruptor {...interruptor('mostrar_desglose')}>Mostrar subtotal e IVA además del total</Interruptor>
      <Interruptor {...interruptor('mostrar_qr_pago')}>
        Mostrar el QR de pago al cobrar con tarjeta
        <Ayuda>
          El cliente lo escanea con el móvil («Escanea para pagar»). Sin conexión con el master no se enseña.
        </Ayuda>
      </Interruptor>
    </Bloque>
  );
}

function EnEsteEquipo({ datos, ventana, cambiarVentana }: Edicion) {
  // Without window data for this computer there is nothing to configure, and this part is left
  // out.
  if (!ventana) return null;
  // Any value other than 'no' counts as on. Turning the switch on writes 'auto'.
  const encendida = ventana.ventana !== 'no';
  // The main monitor is left out of the choice. In the selector an empty value means automatic,
  // and it is turned into null before being sent, just as a null monitor is shown as empty.
  const libres = ventana.monitores.filter(({ principal }) => !principal);
  return (
    <>
      <Interruptor activo={encendida} alCambiar={(si) => cambiarVentana({ ventana: si ? 'auto' : 'no' })}>
        Segunda pantalla en este equipo
      </Interruptor>
      <Ayuda>
        Desmárcalo para que este equipo no abra la pantalla de cliente en su segundo monitor. Marcado, se abre
        sola al arrancar, a pantalla completa y sin quitarle el foco ni el táctil al TPV. Caja de este equipo:{' '}
        <b>{nombreDeCaja(datos, datos.caja_de_este_equipo)}</b>.{' '}
        {ventana.hay_segundo_monitor
          ? `Ahora mismo ${ventana.abierta ? 'está' : 'no está'} abierta.`
          : 'Ahora mismo Windows solo ve un monitor: se abrirá sola en cuanto haya un segundo.'}
      </Ayuda>
      <Eleccion
        rotulo="Monitor de la segunda pantalla"
        disabled={!encendida}
        value={ventana.monitor ?? ''}
        opciones={[
          { value: '', label: 'Automático (el que no es el del TPV)' },
          ...libres.map(({ id, etiqueta }) => ({ value: id, label: etiqueta })),
        ]}
        onChange={(monitor) => cambiarVentana({ monitor: monitor || null })}
      />
    </>
  );
}
