/*
 * Draws the row of headline figures, each with its change against the compared period. Metricas
 * formats the values and passes the raw change on; the card decides whether to show it, which way
 * the arrow points and whether it counts as good.
 */
import { TrendingDown, TrendingUp } from 'lucide-react';
import { formatoEuros } from '../../../comun/dinero.ts';
import type { Analitica, ResumenDeAnalitica } from '../../../comun/tipos/analitica.ts';
import { Insignia } from '../../components/Insignia.tsx';
import piezas from '../../estilos/piezas.module.css';
import { formatoNumero, formatoPorcentaje } from './formatos.ts';
import estilos from './Metricas.module.css';

/** In percent: up to here a change would read as 0,0%. */
const SIN_CAMBIO = 0.05;

/**
 * variaciones may be missing. Each change is then undefined, the card takes it as 0, and no arrow
 * is drawn.
 */
export function Metricas({ resumen, variaciones }: Pick<Analitica, 'resumen' | 'variaciones'>) {
  return (
    <div className={estilos.metricas}>
      <TarjetaMetrica rotulo="Ventas" valor={formatoEuros(resumen.ventas)} variacion={variaciones?.ventas} />
      <TarjetaMetrica
        rotulo="Pedidos"
        valor={formatoNumero(resumen.numPedidos)}
        variacion={variaciones?.pedidos}
      />
      <TarjetaMetrica
        rotulo="Ticket medio"
        valor={formatoEuros(resumen.ticketMedio)}
        variacion={variaciones?.ticketMedio}
      />
      <TarjetaMetrica
        rotulo="Coste de producto"
        insignia={insigniaDeCoste(resumen)}
        valor={formatoEuros(resumen.costeProducto)}
        detalle={`Food Cost ${formatoPorcentaje(resumen.foodCostPct)}`}
        variacion={variaciones?.costeProducto}
        positivoEsBueno={false}
      />
      <TarjetaMetrica
        rotulo="Margen"
        valor={formatoEuros(resumen.margen)}
        detalle={formatoPorcentaje(resumen.margenPct)}
        variacion={variaciones?.margen}
      />
    </div>
  );
}

/**
 * Tells where the cost figure comes from. Anything but 'real' is marked as an estimate, whatever
 * its origin; a real cost entered as 'manual' gives an empty string, which the card treats as no
 * badge.
 */
function insigniaDeCoste({ costeInfo, origenCoste }: ResumenDeAnalitica): string {
  if (costeInfo !== 'real') return 'est.';
  return origenCoste === 'manual' ? '' : 'Gestión';
}

interface PropsDeTarjeta {
  rotulo: string;
  insignia?: string;
  valor: string;
  detalle?: string;
  /**
   * May be undefined but must be passed, so a new card cannot leave out its change by oversight.
   */
  variacion: number | undefined;
  /**
   * False for figures where a rise is bad, such as cost. It affects the colour, not the arrow.
   */
  positivoEsBueno?: boolean;
}

function TarjetaMetrica({
  rotulo,
  insignia,
  valor,
  detalle,
  variacion = 0,
  positivoEsBueno = true,
}: PropsDeTarjeta) {
  // Direction and judgement are kept apart. A cost change of 3.2 gives sube true against
  // positivoEsBueno false, so it is styled as bad with an upward arrow; -3.2 gives false on both
  // sides and is styled as good. A change of 0 also makes sube false, but the threshold keeps it
  // from being drawn.
  const sube = variacion > 0;
  const Flecha = sube ? TrendingUp : TrendingDown;
  return (
    <section className={estilos.metrica} aria-label={rotulo}>
      <span className={estilos.rotulo}>
        {rotulo}
        {insignia && <Insignia>{insignia}</Insignia>}
      </span>
      <b className={estilos.valor}>{valor}</b>
      {detalle && <span className={piezas.nota}>{detalle}</span>}
      {Math.abs(variacion) > SIN_CAMBIO && (
        <span className={sube === positivoEsBueno ? estilos.bien : estilos.mal}>
          <Flecha aria-hidden />
          {formatoPorcentaje(variacion, true)}
        </span>
      )}
    </section>
  );
}
