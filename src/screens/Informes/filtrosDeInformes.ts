/**
 * Holds the choices for the period and the order type. An id of the first list goes to
 * diasDePeriodo by way of usarPeriodo; a value of the second is both the filter of the report and
 * the key by which nombreFiltroTipo finds its label.
 */
export const ATAJOS_PERIODO = [
  { id: 'hoy', label: 'Hoy' },
  { id: 'ayer', label: 'Ayer' },
  { id: 'semana', label: 'Esta semana' },
  { id: 'semana_anterior', label: 'Semana pasada' },
  { id: 'mes', label: 'Este mes' },
  { id: 'mes_anterior', label: 'Mes pasado' },
  { id: 'trimestre', label: 'Este trimestre' },
  { id: 'ano', label: 'Este año' },
];

export const FILTROS_TIPO_PEDIDO = [
  { value: '', label: 'Todos los pedidos' },
  { value: 'mesa', label: 'Solo mesa (local)' },
  { value: 'delivery', label: 'Solo domicilio' },
  { value: 'recogida', label: 'Solo recogida' },
];

/** As the sheet's header words it: «solo domicilio». */
export const nombreFiltroTipo = (tipo: string): string | undefined =>
  FILTROS_TIPO_PEDIDO.find(({ value }) => value === tipo)?.label.toLowerCase();
