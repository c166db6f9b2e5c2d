/*
 * Shows one card for the supervisor PIN and two for the secondary ones, all drawn from a single
 * `EstadoSupervisores`. Each write to the server answers with a whole new state, which `alCambiar`
 * puts in place of the old one, so the cards stay in step without a second read. A card opens
 * `ModalPinNuevo` to set or change its PIN and keeps the outcome in its own `guardado`.
 */
import { KeyRound, Shield } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { EstadoSupervisores, TipoPin } from '../../../../comun/tipos/supervisores.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { textosPin } from '../../../utils/sesion/textosPersonal.ts';
import { Apartado, Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import { ModalPinNuevo } from './ModalPinNuevo.tsx';

/**
 * The keys matter as much as the texts: they are the type of `tipo` in `TarjetaPinSecundario`,
 * which uses them to index the state and to name the PIN to the server. A key added here must
 * exist in `EstadoSupervisores` as well.
 */
const AYUDAS = {
  invitaciones:
    'Se pide al invitar una línea en una comanda (el botón «Invitar» del pedido). Quitar una invitación no lo pide. El consumo personal a coste 0 pide el PIN de supervisor y el 40 % no pide ninguno.',
  facturas:
    'Se pide para modificar facturas (editar, anular, rehacer o marcar «sin factura») y para cambiar los ajustes de facturación. Hacer una factura no lo pide.',
};

export function SeccionSupervisores() {
  const pines = usarDatos((api) => api.getSupervisores(), { eventos: ['supervisores:cambio'] });
  // Undefined until the first state arrives. The cards are not mounted before that, so none of
  // them has to deal with a missing state; `Carga` fills the gap.
  const props = pines.datos && {
    estado: pines.datos,
    // The previous state is ignored on purpose, as `nuevo` is complete. Setting the supervisor
    // PIN, for example, enables the buttons of both secondary cards on the next render.
    alCambiar: (nuevo: EstadoSupervisores) => pines.poner(() => nuevo),
  };
  return (
    <Bloque
      titulo="Supervisores"
      icono={Shield}
      ayuda={
        <>
          Aquí se ponen los PIN que protegen lo delicado: <b>invitar</b> en las comandas, el{' '}
          <b>consumo personal a coste 0</b> (PIN de supervisor), <b>modificar las facturas</b> y los{' '}
          <b>PIN de los repartidores</b>. Los PIN son de 4 cifras y no se pueden volver a ver. Para ponerlos,
          cambiarlos o quitarlos hace falta el <b>PIN de supervisor</b>.
        </>
      }
    >
      <Carga de={pines} />
      {props && (
        <>
          <TarjetaSupervisor {...props} />
          <TarjetaPinSecundario {...props} tipo="invitaciones" />
          <TarjetaPinSecundario {...props} tipo="facturas" />
        </>
      )}
    </Bloque>
  );
}

interface PropsDeTarjeta {
  estado: EstadoSupervisores;
  /**
   * Takes the state of all the PINs, not just the part of the card that calls it.
   */
  alCambiar(estado: EstadoSupervisores): void;
}

function TarjetaSupervisor({ estado, alCambiar }: PropsDeTarjeta) {
  const { configurado, restablecido_en } = estado.supervisor;
  const [abierto, ponerAbierto] = useState(false);
  // Held by the card because the dialog is unmounted on closing and its message must outlive it.
  // The card shows `Mensajes` only while the dialog is closed, so an error is never told in both
  // places; one left by a failed attempt moves to the card when the dialog is dismissed.
  const guardado = usarGuardado();
  return (
    <Tarjeta tipo="supervisor" configurado={configurado}>
      <Ayuda>
        {configurado
          ? 'Es el PIN maestro: con él se cambian los demás.'
          : 'Es el PIN maestro. Hasta que lo pongas, nada de esto está protegido.'}{' '}
        <b>Si lo olvidas</b>, pide al administrador que te ponga uno nuevo desde el panel del master (apartado
        «Supervisores» de tu local): llega solo en cuanto este equipo tiene conexión con el master.
      </Ayuda>
      {restablecido_en && (
        <Ayuda>
          Último restablecimiento desde el master: <b>{fechaHoraServidor(restablecido_en)}</b>.
        </Ayuda>
      )}
      <Linea>
        <Boton onClick={() => ponerAbierto(true)}>
          {configurado ? 'Cambiar PIN' : 'Poner PIN de supervisor'}
        </Boton>
      </Linea>
      {abierto ? (
        <ModalPinNuevo
          titulo="PIN de supervisor"
          rotulo={configurado ? 'PIN de supervisor nuevo' : 'PIN de supervisor'}
          nota={configurado ? 'Al guardar te pedirá el PIN de supervisor actual.' : ''}
          guardado={guardado}
          hecho={configurado ? 'PIN de supervisor cambiado.' : 'PIN de supervisor puesto.'}
          poner={(pin) => clienteApi.ponerPinSupervisor({ pin }).then(alCambiar)}
          alCerrar={() => ponerAbierto(false)}
        />
      ) : (
        <Mensajes de={guardado} />
      )}
    </Tarjeta>
  );
}

function TarjetaPinSecundario({ tipo, estado, alCambiar }: PropsDeTarjeta & { tipo: keyof typeof AYUDAS }) {
  const { configurado } = estado[tipo];
  // Setting or changing a secondary PIN waits for this, as the supervisor PIN is asked for on
  // saving.
  const haySupervisor = estado.supervisor.configurado;
  // Also built into the question and the success messages, so it has to read well after «¿Quitar
  // el» and before «guardado» or «quitado».
  const { titulo } = textosPin(tipo);
  const [abierto, ponerAbierto] = useState(false);
  const guardado = usarGuardado();

  // The question comes before `guardar`: declining it sends nothing and leaves the last message as
  // it was. No catch is needed around the save, since `guardar` turns a failure into a message.
  async function quitar() {
    if (
      !(await preguntar({ titulo: `¿Quitar el ${titulo}?`, texto: 'Dejará de pedirse.', seguir: 'Quitar' }))
    )
      return;
    await guardado.guardar(() => clienteApi.quitarPinSecundario(tipo).then(alCambiar), `${titulo} quitado.`);
  }

  return (
    <Tarjeta tipo={tipo} configurado={configurado}>
      <Ayuda>{AYUDAS[tipo]}</Ayuda>
      {!haySupervisor && (
        <Ayuda>Primero pon el PIN de supervisor (arriba): con él se ponen, cambian y quitan los demás.</Ayuda>
      )}
      <Linea>
        <Boton disabled={!haySupervisor} onClick={() => ponerAbierto(true)}>
          {configurado ? 'Cambiar PIN' : 'Poner PIN'}
        </Boton>
        {configurado && (
          <Boton tono="quita" onClick={quitar}>
            Quitar PIN
          </Boton>
        )}
      </Linea>
      {abierto ? (
        <ModalPinNuevo
          titulo={titulo}
          rotulo={configurado ? 'PIN nuevo' : 'PIN'}
          nota="Al guardar te pedirá el PIN de supervisor."
          guardado={guardado}
          hecho={`${titulo} guardado.`}
          poner={(pin) => clienteApi.ponerPinSecundario(tipo, pin).then(alCambiar)}
          alCerrar={() => ponerAbierto(false)}
        />
      ) : (
        <Mensajes de={guardado} />
      )}
    </Tarjeta>
  );
}

/**
 * The frame shared by the three cards, with the title and badge worked out from the PIN's type and
 * state. Being a `const`, it can stand below the components that use it only because they read it
 * while rendering, once the module has been evaluated.
 */
const Tarjeta = ({
  tipo,
  configurado,
  children,
}: {
  tipo: TipoPin;
  configurado: boolean;
  children: ReactNode;
}) => (
  <Apartado
    titulo={textosPin(tipo).titulo}
    icono={KeyRound}
    insignia={
      <Insignia tono={configurado ? 'bien' : undefined}>{configurado ? 'Puesto' : 'Sin PIN'}</Insignia>
    }
  >
    {children}
  </Apartado>
);
