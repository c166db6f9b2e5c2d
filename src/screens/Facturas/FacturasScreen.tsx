/*
 * The invoice screen: filters, summary boxes, a table with marks and the two dialogs opened from
 * it. Filters, search text and sort order are remembered, and the combined filters feed
 * usarListaDeFacturas, which supplies the rows, totals, marks and actions used by the rest. Every
 * filter control reports a partial change to filtrar, the one place that writes them back. Opening
 * an invoice or joining the marked ones only sets a piece of state, and the matching dialog is
 * drawn while that state has a value.
 */
import { FileSpreadsheet, FunnelX, Layers, ReceiptText, Send } from 'lucide-react';
import { useState } from 'react';
import { formatoEurosAgrupado } from '../../../comun/dinero.ts';
import { pluralizar } from '../../../comun/textos.ts';
import { cuantasFacturas, totalEnVigor } from '../../../comun/textosFactura.ts';
import type { FormatoDePaquete } from '../../../comun/tipos/envioFacturas.ts';
import type { FiltrosDeFacturas } from '../../../comun/tipos/listasFacturas.ts';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Boton } from '../../components/Boton.tsx';
import { BotonRefrescar } from '../../components/BotonRefrescar.tsx';
import { CamposDeDias } from '../../components/CamposDeDias.tsx';
import { ModalFactura } from '../../components/facturas/ModalFactura.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import { recordarEstado } from '../../utils/memoria.ts';
import type { Orden } from '../../utils/ordenarFilas.ts';
import { usarImpedimento } from '../../utils/sesion/usarImpedimento.ts';
import { CajasDeResumen } from './CajasDeResumen.tsx';
import estilos from './FacturasScreen.module.css';
import { OtrosFiltros } from './Filtros.tsx';
import { ModalEnviarFacturas } from './ModalEnviarFacturas.tsx';
import { TablaDeFacturas } from './TablaDeFacturas.tsx';
import { type ListaDeFacturas, usarListaDeFacturas } from './usarListaDeFacturas.ts';

/**
 * An empty string means that the filter is not applied. Besides being the starting value, this
 * whole object is passed to filtrar to clear everything at once, search and dates included.
 */
const FILTROS_FACTURAS_VACIOS: FiltrosDeFacturas = {
  desde: '',
  hasta: '',
  tipo: '',
  forma_pago: '',
  serie: '',
  cliente: '',
  q: '',
};

/** The order in which the server gives them. */
const RECIENTES_PRIMERO: Orden = { columna: 'fecha', sentido: 'desc' };

export function FacturasScreen() {
  // The saved filters carry an empty q; the real search text is in the next entry. Read filtros
  // below, not guardados, to get both.
  const [guardados, guardar] = recordarEstado('facturas_filtros', FILTROS_FACTURAS_VACIOS);
  const [busqueda, ponerBusqueda] = recordarEstado('facturas_busqueda', '');
  const [orden, ordenar] = recordarEstado('facturas_orden', RECIENTES_PRIMERO);
  // Holds the id of the open invoice, not the invoice itself.
  const [abierta, abrir] = useState<number>();
  // Serves both as the sign that the sending dialog is open and as the format it starts with.
  const [formato, ponerFormato] = useState<FormatoDePaquete>();
  const filtros = { ...guardados, q: busqueda };
  const lista = usarListaDeFacturas(filtros);
  const { facturas, total, cargando, cuantosFiltros } = lista;
  // Also true for an empty result, as 0 is not less than 0, so nothing more is offered to load.
  const completa = facturas.length >= total;
  // In the server's own order the loaded rows are the true first ones. In another order only the
  // loaded part is sorted: with 50 of 120 loaded and sorted by amount, a larger one may still be
  // missing, so the footer says so.
  const comoLlegan = orden.columna === 'fecha' && orden.sentido === 'desc';

  // Merges the change over the current filters and then splits the result between the two
  // remembered entries. Changing serie alone therefore keeps the search text, and changing q alone
  // keeps the other filters.
  function filtrar(cambio: Partial<FiltrosDeFacturas>) {
    const { q, ...resto } = { ...filtros, ...cambio };
    guardar({ ...resto, q: '' });
    ponerBusqueda(q);
  }

  // The empty notice waits until loading has ended without error, so a failed load is not
  // presented as having no invoices. The button for more rows stays in the tree when everything is
  // loaded, disabled and with a different class. A change made in the invoice dialog refreshes the
  // list, since the row, the totals and the summary may all depend on it.
  return (
    <div className={estilos.pantalla}>
      <header className={estilos.fila}>
        <h1>Facturas</h1>
        <CamposDeDias
          valor={filtros}
          desde={{ max: filtros.hasta }}
          hasta={{ min: filtros.desde }}
          onChange={filtrar}
        />
        <Boton icono={FunnelX} disabled={!cuantosFiltros} onClick={() => filtrar(FILTROS_FACTURAS_VACIOS)}>
          Quitar filtros{cuantosFiltros > 0 && ` (${cuantosFiltros})`}
        </Boton>
        <Boton
          tono="lleno"
          icono={FileSpreadsheet}
          title="Descarga en Excel todas las facturas del periodo y de los filtros que ves, con su tipo (simplificada, completa, rectificativa) y su estado"
          ocupado="Preparando…"
          disabled={!total}
          onClick={lista.descargarExcel}
        >
          Descargar Excel
        </Boton>
        <BotonRefrescar disabled={cargando} onClick={lista.refrescar} />
      </header>
      <BandaDeError error={lista.error} ponerError={lista.ponerError} />
      <CajasDeResumen resumen={lista.resumen} />
      <OtrosFiltros filtros={filtros} alCambiar={filtrar} />
      <Marcas lista={lista} alJuntar={ponerFormato} />
      <div className={estilos.lista}>
        <TablaDeFacturas {...{ lista, orden }} alOrdenar={ordenar} alAbrir={abrir} />
        {!facturas.length && !cargando && !lista.error && (
          <Vacio icono={ReceiptText}>
            {cuantosFiltros ? 'Ninguna factura coincide con los filtros.' : 'Todavía no hay facturas.'}
          </Vacio>
        )}
      </div>
      <footer className={estilos.fila}>
        <span>
          {facturas.length} de {cuantasFacturas(total)}
          {!completa && !comoLlegan && '. Solo se ordenan las cargadas.'}
        </span>
        <Boton
          className={completa ? estilos.oculto : undefined}
          disabled={cargando || completa}
          onClick={lista.cargarMas}
        >
          Cargar más
        </Boton>
      </footer>
      {abierta && (
        <ModalFactura facturaId={abierta} alCambiar={lista.refrescar} alCerrar={() => abrir(undefined)} />
      )}
      {formato && (
        <ModalEnviarFacturas
          seleccion={lista.marcadas}
          formatoInicial={formato}
          alCerrar={() => ponerFormato(undefined)}
        />
      )}
    </div>
  );
}

/**
 * The bar for the marked invoices. The marks belong to lista, so this component keeps no state,
 * and both joining buttons open the same dialog with a different starting format.
 */
function Marcas({ lista, alJuntar }: { lista: ListaDeFacturas; alJuntar(formato: FormatoDePaquete): void }) {
  const cuantas = lista.marcadas.length;
  // Shared by the two joining buttons, which lead to the same request: both need at least one mark
  // and both are subject to the same impediment. The hook must run on every render, so it can't be
  // moved into a condition.
  const juntar = { disabled: !cuantas, impedido: usarImpedimento('POST', '/api/facturas/paquete') };
  // The count covers all the marked invoices, but the amount comes from totalEnVigor, so the two
  // may not refer to the same set. Marking all is disabled while it is under way, when there is
  // nothing to mark and when all are marked already.
  return (
    <div className={estilos.fila}>
      <span role="status">
        {cuantas ? (
          <b>
            {pluralizar(cuantas, 'marcada', 'marcadas')} ·{' '}
            {formatoEurosAgrupado(totalEnVigor(lista.marcadas))}
          </b>
        ) : (
          <small>Marca facturas para agruparlas o enviarlas</small>
        )}
      </span>
      <Boton
        disabled={lista.marcandoTodas || !lista.total || lista.todasMarcadas}
        onClick={lista.marcarTodas}
      >
        {lista.cuantosFiltros ? 'Seleccionar las filtradas' : 'Seleccionar todas'} ({lista.total})
      </Boton>
      <Boton disabled={!cuantas} onClick={lista.desmarcar}>
        Quitar selección
      </Boton>
      <Boton
        {...juntar}
        tono="lleno"
        icono={Layers}
        title="Un solo PDF con las cantidades de las marcadas, por factura, por día o por mes"
        onClick={() => alJuntar('resumen')}
      >
        Agrupar
      </Boton>
      <Boton
        {...juntar}
        tono="lleno"
        icono={Send}
        title="Las facturas marcadas en un PDF, por correo o WhatsApp"
        onClick={() => alJuntar('facturas')}
      >
        Enviar
      </Boton>
    </div>
  );
}
