/*
 * Lets the user decide, for each order type, when a new order prints its ticket and its kitchen
 * slips, and how many copies. The rules are loaded from the server, and the chosen tab picks the
 * one that is drawn. There is no draft: each control sends just the field it touches through the
 * same save function, which then merges the server's answer into the loaded rules, so the controls
 * and the one-line summary change together. Copying a rule to the other types and going back to
 * the defaults ask first, then use that same function with a whole set of fields.
 */
import { CircleCheck, Copy, RotateCcw } from 'lucide-react';
import { Fragment } from 'react';
import type {
  AjustesImpresion,
  ImpresionPedidos,
  MomentoCocina,
  ReglaImpresion,
} from '../../../../comun/tipos/impresion.ts';
import type { TipoPedido } from '../../../../comun/tipos/pedido.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { Pestanas } from '../../../components/Pestanas.tsx';
import { recordarEstado } from '../../../utils/memoria.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Bloque, Linea } from '../piezas/Bloque.tsx';
import { Eleccion } from '../piezas/Controles.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import estilos from './impresoras.module.css';
import {
  campoDeCocina,
  momentosDeTipo,
  reglaPara,
  resumenReglaImpresion,
  textoCopias,
} from './reglasDeImpresion.ts';
import { TiposSinImprimir } from './TiposSinImprimir.tsx';

/**
 * The literal types kept by "as const" let the chosen value go straight into the qr field of a
 * change without a cast. With 'heredar' the rule takes no side of its own on the QR, which is why
 * the summary stays silent about it.
 */
const OPCIONES_QR = [
  { value: 'heredar', label: 'Como en Ajustes personales' },
  { value: 'si', label: 'Con QR de pago' },
  { value: 'no', label: 'Sin QR de pago' },
] as const;

export function SeccionImpresionPedidos() {
  // One answer feeds the whole block: tipos holds the rules, cocinas the kitchens to list,
  // defectos the values to go back to and copias_max the length of the copies list.
  const reglas = usarDatos((api) => api.getImpresionPedidos(), {
    ambitos: ['config'],
    eventos: ['cocinas:actualizadas'],
  });
  // Just the names are needed here. Until they arrive the list is empty, and the printer choice
  // still offers the usual printer and the one already saved in the rule.
  const impresoras = usarDatos((api) => api.listarImpresoras()).datos?.map(({ nombre }) => nombre) ?? [];
  // Holds the id of the tab rather than the rule itself, so the rule shown is looked up again in
  // the loaded data on each render and a saved change appears at once.
  const [tipo, ponerTipo] = recordarEstado<TipoPedido>('ajustes_impresion_tipo', 'mesa');
  const guardado = usarGuardado();
  const { datos } = reglas;
  // Undefined while nothing is loaded or when tipos is empty, and then the body below is not
  // drawn. An id that matches no loaded type falls back to the first one, and the tabs mark
  // regla.id, not tipo, so the marked tab agrees with the rule shown.
  const regla = datos?.tipos.find(({ id }) => id === tipo) ?? datos?.tipos[0];

  // The type is passed in rather than read from the open tab, because copying saves types other
  // than the one on screen. If the request fails the merge below is not reached, so the controls
  // keep showing the last saved values.
  const guardar = (id: TipoPedido, cambios: Partial<AjustesImpresion>) =>
    guardado.guardar(async () => {
      const nueva = await clienteApi.guardarImpresionPedidos(id, cambios);
      // Merges what the server returned, not what was asked for. Starting from antes matters when
      // two types are saved together: each update replaces its own entry and keeps the other's.
      // With nothing loaded there is nothing to merge into, and antes is handed back as it is.
      reglas.poner(
        (antes) =>
          antes && {
            ...antes,
            tipos: antes.tipos.map((una) => (una.id === id ? { ...una, ...nueva } : una)),
          },
      );
    }, 'Guardado');

  // Every field of the origin replaces that of the target, except id and nombre, which reglaPara
  // drops. Copying a Domicilio rule whose ticket prints on 'reparto' leaves mesa with 'entrar',
  // because that moment exists for delivery alone; the question warns of this before anything is
  // sent.
  async function copiarAOtrosTipos(origen: ReglaImpresion, tipos: ReglaImpresion[]) {
    const otros = tipos.filter(({ id }) => id !== origen.id);
    const seguro = await preguntar({
      titulo: `¿Copiar esta configuración de ${origen.nombre} a ${otros.map(({ nombre }) => nombre).join(' y ')}?`,
      texto:
        'Se sustituye lo que tengan (lo de «En reparto» solo vale en Domicilio: en los otros se pone «al entrar el pedido»).',
      seguir: 'Copiar',
    });
    // They queue up, and a failure of the first stays on show after the second.
    if (seguro) await Promise.all(otros.map(({ id }) => guardar(id, reglaPara(id, origen))));
  }

  // Sends the whole set of defaults that came with the rules. The question describes them in fixed
  // words, so if the default values change, this title has to change with them.
  async function volverALoDeSiempre({ id, nombre }: ReglaImpresion, defectos: AjustesImpresion) {
    const titulo = `¿Volver a lo de siempre en ${nombre} (ticket y comandas de cocina al entrar el pedido, una copia)?`;
    if (await preguntar({ titulo, seguir: 'Volver a lo de siempre', volver: 'Cancelar' }))
      await guardar(id, defectos);
  }

  // Success shows as a badge next to the buttons, so Mensajes is drawn for errors alone; otherwise
  // the same result could appear twice.
  return (
    <Bloque
      titulo="Impresión de los pedidos nuevos"
      ayuda="Qué se imprime cuando entra un pedido en cada pestaña de Pedidos y cuándo, por separado para el ticket y para cada cocina. Vale para todos los pedidos de ese tipo, vengan de donde vengan (TPV, teléfono o carta web); los del kiosko y los de la app del camarero siguen sus reglas de siempre. Los botones «Imprimir comanda», «Imprimir en cocinas» y «Reimprimir» sacan el papel siempre, diga lo que diga aquí."
    >
      <Carga de={reglas} />
      {datos && regla && (
        <>
          <Pestanas<TipoPedido>
            etiqueta="Tipo de pedido"
            opciones={datos.tipos.map(({ id, nombre }) => ({ value: id, label: nombre }))}
            value={regla.id}
            onChange={ponerTipo}
          />
          <p role="status" className={estilos.resumen}>
            <b>{regla.nombre}:</b> {resumenReglaImpresion(regla, datos.cocinas)}
          </p>
          <Regla
            regla={regla}
            datos={datos}
            impresoras={impresoras}
            cambiar={(cambios) => guardar(regla.id, cambios)}
          />
          <Linea>
            <Boton icono={Copy} onClick={() => copiarAOtrosTipos(regla, datos.tipos)}>
              Copiar a los otros tipos
            </Boton>
            <Boton icono={RotateCcw} onClick={() => volverALoDeSiempre(regla, datos.defectos)}>
              Volver a lo de siempre
            </Boton>
            {guardado.hecho && (
              <Insignia tono="bien" icono={CircleCheck}>
                {guardado.hecho}
              </Insignia>
            )}
          </Linea>
          {guardado.error && <Mensajes de={guardado} />}
        </>
      )}
    </Bloque>
  );
}

interface PropsDeRegla {
  regla: ReglaImpresion;
  /**
   * The whole answer is passed, not just the rule, because the copies limit, the kitchens and the
   * rules of the other types are needed too.
   */
  datos: ImpresionPedidos;
  impresoras: string[];
  /**
   * Takes just the fields that change. Nothing is kept locally, so a control shows its new value
   * once the save has updated regla.
   */
  cambiar(cambios: Partial<AjustesImpresion>): void;
}

function Regla({ regla, datos, impresoras, cambiar }: PropsDeRegla) {
  // Shared by the ticket and the kitchens, so both offer the same moments for this type. The
  // kitchens put 'no' in front of them, while the ticket has its own switch for that.
  const momentos = momentosDeTipo(regla.id);
  // Runs from 1 to copias_max, both included: with a maximum of 3 the values are 1, 2 and 3. The
  // index starts at 0, hence the + 1, and zero copies is not on offer.
  const copias = Array.from({ length: datos.copias_max }, (_, i) => ({
    value: i + 1,
    label: textoCopias(i + 1),
  }));
  // The saved printer goes in even when it is not among the detected ones, so that the choice can
  // still show it. The Set removes the repeat when it is: 'Barra' saved with 'Cocina' and 'Barra'
  // detected gives 'Barra', 'Cocina'. An empty name is filtered out because the option for the
  // usual printer already has that value.
  const nombres = [...new Set([regla.impresora, ...impresoras])].filter(Boolean);
  return (
    <>
      <Apartado titulo="Ticket (comanda principal)">
        <Interruptor activo={regla.ticket === 'si'} alCambiar={(si) => cambiar({ ticket: si ? 'si' : 'no' })}>
          Imprimir el ticket
        </Interruptor>
        {regla.ticket === 'si' && (
          <>
            <Eleccion
              rotulo="Cuándo imprimir"
              ayuda={
                regla.ticket_cuando === 'reparto' &&
                'Es el ticket de salida del repartidor (con el QR de pago si el pedido no está pagado). Sale cada vez que el pedido sale a repartir.'
              }
              opciones={momentos}
              value={regla.ticket_cuando}
              onChange={(ticket_cuando) => cambiar({ ticket_cuando })}
            />
            <Linea>
              <Eleccion
                rotulo="Copias"
                opciones={copias}
                value={regla.ticket_copias}
                onChange={(ticket_copias) => cambiar({ ticket_copias })}
              />
              <Eleccion
                rotulo="QR de pago"
                opciones={OPCIONES_QR}
                value={regla.qr}
                onChange={(qr) => cambiar({ qr })}
              />
            </Linea>
            <Eleccion
              rotulo="Impresora del ticket"
              ayuda={
                regla.id === 'mesa' &&
                'El cajón del PC principal se abre por esta impresora: elige la que lo tiene conectado.'
              }
              opciones={[
                { value: '', label: 'La de siempre (Impresora de tickets)' },
                ...nombres.map((nombre) => ({ value: nombre, label: nombre })),
              ]}
              value={regla.impresora}
              onChange={(impresora) => cambiar({ impresora })}
            />
            <Interruptor
              activo={regla.ticket_pagados === 'si'}
              alCambiar={(si) => cambiar({ ticket_pagados: si ? 'si' : 'no' })}
            >
              Imprimirlo también si el pedido ya viene pagado (carta web)
            </Interruptor>
          </>
        )}
      </Apartado>
      <Apartado
        titulo="Comandas de cocina"
        ayuda="Cada cocina tiene su propio «cuándo». Solo sale la comanda de las cocinas que tengan algo del pedido."
      >
        {datos.cocinas.map((cocina) => (
          <Fragment key={cocina.id}>
            <Eleccion<MomentoCocina>
              rotulo={`${cocina.nombre} · ${cocina.impresora || 'sin impresora asignada'}`}
              opciones={[{ value: 'no', label: 'No imprimir' }, ...momentos]}
              value={regla[campoDeCocina(cocina.id)]}
              onChange={(momento) => cambiar({ [campoDeCocina(cocina.id)]: momento })}
            />
            <TiposSinImprimir cocina={cocina} tipos={datos.tipos} />
          </Fragment>
        ))}
        <Eleccion
          rotulo="Copias de cada comanda"
          opciones={copias}
          value={regla.cocinas_copias}
          onChange={(cocinas_copias) => cambiar({ cocinas_copias })}
        />
      </Apartado>
    </>
  );
}
