import type { GrupoDeAjustes } from './tipos.ts';

/** The premises and their working day. */
export const GRUPOS_DEL_LOCAL: readonly GrupoDeAjustes[] = [
  {
    id: 'local',
    titulo: 'Datos del local',
    campos: [
      { clave: 'local_nombre', label: 'Nombre del local', placeholder: 'p.ej. Casa Remedios' },
      {
        clave: 'local_nif',
        label: 'NIF / CIF de la empresa',
        placeholder: 'p.ej. R12345674',
        ayuda: 'Sale en la comanda, debajo del nombre del local, y en las facturas.',
      },
      { clave: 'local_direccion', label: 'Dirección', placeholder: 'Calle, número, ciudad' },
      {
        clave: 'mesas_terraza',
        label: 'Mesas de la terraza',
        placeholder: '10',
        teclado: 'numeric',
        ayuda: 'Cuántas mesas tiene la terraza (T1, T2, T3…). Con 0 la zona no se muestra.',
      },
      {
        clave: 'mesas_salon',
        label: 'Mesas del salón',
        placeholder: '20',
        teclado: 'numeric',
        ayuda: 'Cuántas mesas tiene el salón (S1, S2, S3…). Con 0 la zona no se muestra.',
      },
      {
        clave: 'mesas_barra',
        label: 'Mesas de la barra',
        placeholder: '6',
        teclado: 'numeric',
        ayuda:
          'Cuántos puestos o mesas tiene la barra (B1, B2, B3…). Con 0 la zona no se muestra. El total de mesas (analítica) es la suma de las tres zonas.',
      },
      {
        clave: 'iva_porcentaje',
        label: 'IVA (%)',
        placeholder: '10',
        teclado: 'decimal',
        ayuda:
          'Porcentaje de IVA ya incluido en los precios de la carta (10% es lo habitual en hostelería en España). Es el de los productos que no tienen su propio IVA, también en las facturas, salvo que «Pagos y facturación» tenga otro «IVA por defecto». No cambia el precio final.',
      },
    ],
  },
  {
    id: 'jornada',
    titulo: 'Jornada',
    campos: [
      {
        clave: 'jornada_fin',
        label: 'La jornada termina a las',
        tipo: 'hora',
        placeholder: '06:00',
        ayuda:
          'Lo que se vende antes de esta hora cuenta en el día anterior: el sábado por la noche, cerrado a las 02:00, es del sábado. Sin elegir: 06:00. Se usa en el cierre de caja, en los informes de cierre y en Tavol Gestión.',
      },
      {
        clave: 'jornada_noche',
        label: 'La noche empieza a las',
        tipo: 'hora',
        placeholder: '17:00',
        ayuda:
          'Los pedidos hechos desde esta hora hasta el final de la jornada cuentan como «noche»; los anteriores, como «día». Sin elegir: 17:00.',
      },
    ],
  },
  {
    id: 'reparto',
    titulo: 'Reparto a domicilio',
    campos: [
      {
        clave: 'repartidor_aviso_minutos',
        label: 'Aviso si un repartidor lleva fuera más de (minutos)',
        placeholder: '45',
        teclado: 'numeric',
        ayuda:
          'En la pestaña Pedidos > Repartidores, la columna de un repartidor se marca en rojo cuando lleva en reparto más de este tiempo. Por defecto 45 minutos.',
      },
    ],
  },
  {
    id: 'inventario',
    titulo: 'Inventario',
    campos: [
      {
        clave: 'inventario_habilitado',
        label: '¿Gestión de stock activada?',
        tipo: 'select',
        opciones: [
          { value: 'si', label: 'Sí' },
          { value: 'no', label: 'No' },
        ],
        ayuda:
          'Tavol lleva los productos, sus cantidades y el stock disponible (Tavol Gestión calcula los escandallos con las recetas). Con esto en Sí, en la Carta puedes marcar qué productos, ingredientes y opciones llevan stock, ver cuántas unidades quedan y marcarlos como agotados (se puede desactivar en cualquier momento sin perder las cantidades guardadas).',
      },
    ],
  },
];
