/*
 * Shows what was given away in the chosen days: the totals by kind at the top and one row per line
 * below. The data are asked for with the filter it receives and again on the till events, and the
 * error and the refresh control come from that same hook. The totals arrive already added up, so
 * they are not worked out from the rows. They appear only when there is at least one line;
 * otherwise the table explains why it is empty.
 */
import { Gift } from 'lucide-react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { DiasDeCaja, LineaInvitada } from '../../../comun/tipos/caja.ts';
import type { TipoInvitacion } from '../../../comun/tipos/pedido.ts';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { type Columna, Tabla } from '../../components/Tabla.tsx';
import { cuandoEn, esRango } from '../../utils/rangoDeDias.ts';
import { usarError } from '../../utils/usarError.ts';
import estilos from './caja.module.css';
import { Dato, Panel } from './piezas.tsx';
import type { NombreEquipo } from './textosCaja.ts';
import { EVENTOS_DE_CAJA } from './usarCajas.ts';
import { usarDatosDeDias } from './usarDatosDeDias.tsx';

/**
 * The type demands a text for each kind of invitation, so adding a kind does not compile until it
 * has one.
 */
const ETIQUETAS_INVITACION: Readonly<Record<TipoInvitacion, string>> = {
  invitacion: 'Invitación',
  consumo_personal: 'Consumo personal',
};

/** What was given away in some days. */
export function InvitacionesConsumo({
  filtro,
  nombreEquipo,
}: {
  filtro: DiasDeCaja;
  nombreEquipo: NombreEquipo;
}) {
  // The filter goes in twice: inside the request, and on its own so that the hook knows which days
  // the data belong to.
  const { datos, error, cargando, refrescar } = usarDatosDeDias(
    (api) => api.getInvitacionesCaja(filtro),
    filtro,
    EVENTOS_DE_CAJA,
  );
  // Gives both the heading and the text of the first column, so the two agree whether it is one
  // day or several.
  const cuando = cuandoEn(filtro);
  const columnas: Columna<LineaInvitada>[] = [
    { id: 'hora', titulo: cuando.titulo, celda: ({ fecha }) => cuando.texto(fecha) },
    { id: 'pedido', titulo: 'Pedido', celda: ({ numero }) => `#${numero}` },
    {
      id: 'producto',
      titulo: 'Producto',
      // The quantity is written only above one and the notes only if there are any: 2 with a note
      // gives "2 × Café (con hielo)", and 1 without notes just "Café".
      celda: ({ cantidad, producto, notas }) =>
        `${cantidad > 1 ? `${cantidad} × ` : ''}${producto}${notas ? ` (${notas})` : ''}`,
    },
    {
      id: 'que',
      titulo: 'Qué',
      // A kind without a label is shown as it comes instead of leaving a gap. The discount is
      // added only when it is not zero: 40 gives "Consumo personal −40 %".
      celda: ({ tipo, descuento }) =>
        `${ETIQUETAS_INVITACION[tipo] ?? tipo}${descuento ? ` −${descuento} %` : ''}`,
    },
    { id: 'valor', titulo: 'Valor', cifra: true, celda: ({ valor }) => formatoEuros(valor) },
    { id: 'quien', titulo: 'Quién', celda: ({ quien }) => quien || '—' },
    { id: 'motivo', titulo: 'Motivo', celda: ({ motivo }) => motivo || '—' },
    { id: 'equipo', titulo: 'Equipo', celda: ({ equipo }) => nombreEquipo(equipo) },
  ];
  // Used only once the data have come: while loading the table says so, and after a failure
  // without data it does not claim that there was nothing.
  const ninguna = `No ha habido invitaciones ni consumo del personal${esRango(filtro) ? ' en esos días' : ''}.`;
  return (
    <>
      <BandaDeError {...usarError(error)} />
      <Panel
        lleno
        titulo="Invitaciones y consumo del personal"
        icono={Gift}
        ayuda="No entran en el efectivo: aquí se ve lo que se ha regalado, a precio de carta (con el 40 % de consumo personal, solo lo descontado)."
        acciones={refrescar}
        visor={
          datos?.lineas[0] && (
            <>
              <Dato de={`Invitaciones ${datos.invitacion.unidades} ud.`} valor={datos.invitacion.valor} />
              <Dato
                de={`Consumo personal ${datos.consumo_personal.unidades} ud.`}
                valor={datos.consumo_personal.valor}
              />
              <Dato de="Total" valor={datos.valor} className={estilos.mayor} />
            </>
          )
        }
      >
        <Tabla
          etiqueta="Invitaciones"
          className={estilos.tabla}
          columnas={columnas}
          filas={datos?.lineas ?? []}
          claveDeFila={(_, posicion) => posicion}
          vacia={cargando ? 'Cargando…' : datos && ninguna}
        />
      </Panel>
    </>
  );
}
