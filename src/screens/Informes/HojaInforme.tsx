/*
 * Shows one report as a zoomable sheet and offers to recompute, print or export it. usarInforme
 * supplies the data and the error state; failures of the PDF request, of a deletion and of the
 * loss form are written into that same error, so one banner serves them all. The CSV is built here
 * from the loaded report, while the PDF is asked for with the same id and filters. A report that
 * carries acciones also gets the loss form, and a record or a deletion that succeeds ends in
 * recargar.
 */
import { ArrowLeft, Download, FileText, Minus, Plus, Printer, RefreshCw, TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { fechaES } from '../../../comun/dias.ts';
import {
  esInformeAncho,
  formatearFechaHora,
  formatearValor,
  informeACsv,
  nombreCsvInforme,
  nombrePdfInforme,
} from '../../../comun/formatoInformes.ts';
import type {
  EntradaDeCatalogo,
  FilaDeInforme,
  FiltrosInforme,
  Informe,
} from '../../../comun/tipos/informe.ts';
import { Banda } from '../../components/Banda.tsx';
import { BandaDeError } from '../../components/BandaDeError.tsx';
import { Boton } from '../../components/Boton.tsx';
import { Plegable } from '../../components/Plegable.tsx';
import { Vacio } from '../../components/Vacio.tsx';
import { clases } from '../../utils/clases.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { guardarArchivo } from '../../utils/guardarArchivo.ts';
import { preguntar } from '../../utils/preguntar.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { FormularioMerma } from './FormularioMerma.tsx';
import { nombreFiltroTipo } from './filtrosDeInformes.ts';
import estilos from './HojaInforme.module.css';
import { SeccionHoja, TablaInforme } from './TablaInforme.tsx';
import { usarInforme } from './usarInforme.ts';

/** In percent. */
const ZOOM = { minimo: 75, normal: 100, maximo: 150, paso: 25 };

interface PropsDeHoja {
  entrada: EntradaDeCatalogo;
  filtros: Required<FiltrosInforme>;
  alVolver(): void;
}

/** One report as a page to read, print and save. */
export function HojaInforme({ entrada, filtros, alVolver }: PropsDeHoja) {
  const { datos: informe, cargando, error, cargar, ponerError } = usarInforme(entrada.id, filtros);
  // Both buttons test for equality with a limit, so the limits must lie a whole number of steps
  // from the normal value: 100 goes down once to 75, or up through 125 to 150. The sheet gets the
  // value divided by 100, so 125 becomes 1.25.
  const [zoom, ponerZoom] = useState(ZOOM.normal);
  // 'pedida' marks a load the user asked for, unlike the 'callada' one that usarInforme starts by
  // itself after events.
  const recargar = () => cargar('pedida');
  const mostrarFallo = (fallo: unknown) => ponerError(mensajeDeError(fallo));

  // The file name takes its period from the loaded report, the content comes from the server. A
  // rejected request goes to mostrarFallo and saves nothing.
  const guardarPdf = ({ id, periodo }: Informe) =>
    clienteApi
      .getPdfInforme(id, filtros)
      .then((pdf) => guardarArchivo(nombrePdfInforme(id, periodo), pdf), mostrarFallo);

  // Asks first and does nothing if the answer is no. The report is loaded again only once the
  // deletion has succeeded, since the row leaves the sheet only with a new report; after a failure
  // the banner tells why.
  async function borrarMerma({ id, concepto }: FilaDeInforme) {
    const titulo = `¿Borrar la merma de "${concepto}"?`;
    if (!(await preguntar({ titulo, texto: 'Si descontó stock, se devuelve.', seguir: 'Borrar' }))) return;
    await clienteApi.eliminarMerma(Number(id)).then(recargar, mostrarFallo);
  }

  // As long as there is a report the sheet shows it, even during a new load; the waiting text is
  // for when there is none yet. A table gets alBorrar only if the report has acciones and at least
  // one of its rows has an id.
  return (
    <section className={estilos.pantalla}>
      <div className={estilos.mandos}>
        <Boton tono="llano" icono={ArrowLeft} className={estilos.volver} onClick={alVolver}>
          Informes
        </Boton>
        <Boton
          icono={Minus}
          aria-label="Reducir"
          disabled={zoom === ZOOM.minimo}
          onClick={() => ponerZoom(zoom - ZOOM.paso)}
        />
        <output>{zoom} %</output>
        <Boton
          icono={Plus}
          aria-label="Ampliar"
          disabled={zoom === ZOOM.maximo}
          onClick={() => ponerZoom(zoom + ZOOM.paso)}
        />
        <Boton icono={RefreshCw} title="Volver a calcular" disabled={cargando} onClick={recargar}>
          Actualizar
        </Boton>
        <Boton icono={Printer} disabled={!informe} onClick={() => window.print()}>
          Imprimir
        </Boton>
        <Boton
          icono={FileText}
          title="Descargar el informe en PDF"
          ocupado="Exportando…"
          disabled={!informe}
          onClick={() => informe && guardarPdf(informe)}
        >
          Exportar PDF
        </Boton>
        <Boton
          tono="lleno"
          icono={Download}
          disabled={!informe}
          onClick={() => informe && guardarArchivo(nombreCsvInforme(informe), informeACsv(informe))}
        >
          Exportar CSV
        </Boton>
      </div>
      <BandaDeError error={error} ponerError={ponerError} />
      <div className={estilos.mesa}>
        {informe?.acciones && (
          <FormularioMerma motivos={informe.acciones.motivos} alRegistrar={recargar} alFallar={ponerError} />
        )}
        <article
          className={clases(estilos.hoja, informe && esInformeAncho(informe) && estilos.ancha)}
          style={{ zoom: zoom / 100 }}
        >
          <Cabecera titulo={entrada.titulo} filtros={filtros} informe={informe} />
          {cargando && !informe && <Vacio cargando>Calculando…</Vacio>}
          {informe && (
            <>
              <Plegable titulo="¿Qué es este informe y qué contiene?" className={estilos.sinImprimir}>
                <p>{informe.ayuda}</p>
              </Plegable>
              {informe.nota && <Banda tipo="ojo">{informe.nota}</Banda>}
              <Resumen resumen={informe.resumen} />
              {informe.tablas.map((tabla) => (
                <TablaInforme
                  key={tabla.titulo}
                  tabla={tabla}
                  alBorrar={informe.acciones && tabla.filas.some(({ id }) => id) ? borrarMerma : undefined}
                />
              ))}
            </>
          )}
        </article>
      </div>
    </section>
  );
}

/**
 * The days and the order type come from the filters, so they can stand there before the report
 * arrives. The till's name and the time of calculation come from the report itself, since the
 * filters hold only the till's id.
 */
function Cabecera({
  titulo,
  filtros,
  informe,
}: Pick<PropsDeHoja, 'filtros'> & { titulo: string; informe?: Informe }) {
  // A blank, null or undefined value comes back as it is and React draws nothing for it, so the
  // label goes too.
  const dato = (nombre: string, valor: string | null | undefined) =>
    valor && (
      <span>
        {nombre}: <b>{valor}</b>
      </span>
    );
  return (
    <header className={estilos.cabecera}>
      <h1>Listado de {titulo}</h1>
      <p>
        {dato('Desde', fechaES(filtros.desde))}
        {dato('Hasta', fechaES(filtros.hasta))}
        {dato('Pedidos', filtros.tipo && nombreFiltroTipo(filtros.tipo))}
        {dato('Caja', informe?.filtros.caja && informe.filtros.cajaNombre)}
        {informe && <span>Generado {formatearFechaHora(informe.generado)}</span>}
      </p>
    </header>
  );
}

/**
 * etiqueta is the React key, so the labels within one summary must differ.
 */
function Resumen({ resumen }: Pick<Informe, 'resumen'>) {
  return (
    <SeccionHoja titulo="Resumen del periodo">
      <dl className={estilos.resumen}>
        {resumen.map(({ etiqueta, valor, tipo, aviso }) => (
          <div key={etiqueta} className={clases(aviso && estilos.aviso)}>
            <dt>{etiqueta}</dt>
            <dd>
              {aviso && <TriangleAlert role="img" aria-label="Atención" />}
              {formatearValor(valor, tipo)}
            </dd>
          </div>
        ))}
      </dl>
    </SeccionHoja>
  );
}
