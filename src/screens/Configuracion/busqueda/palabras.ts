// What finds a block of the settings besides its title.
import type { ClaveDeSeccion } from '../pestanasAjustes.ts';

/**
 * `deSeccion` spreads one of these records into an index entry. The title is what the result list
 * shows, and it also stands as the section's name unless `seccion` is given. The words are only
 * searched.
 */
interface PalabrasDeSeccion {
  /**
   * Matches here weigh more than those in `palabras`, so the words people are likeliest to type
   * belong in it. Within a tab it also has to be unique: of two entries with the same title the
   * search keeps one.
   */
  titulo: string;
  /** The name of its block, where it is not the title. */
  seccion?: string;
  /**
   * Separated by spaces; case, accents, order and repeats make no difference. Only the beginning
   * of a word is compared, so «imp» finds «impresora» but «presora» does not, and spellings that
   * differ are listed side by side, as «kiosco» and «kiosko» are under `modo`.
   */
  palabras: string;
}

/**
 * A section without a record here gets no entry of its own, even if `ROTULOS_DE_SECCION` has
 * labels for it, as with `copias`. Such labels are searched only when the section is the `final`
 * of a group, whose entry then takes them in. The `personales` record is also the mould for the
 * entries of the app's options, which replace its title and words but keep its section.
 */
export const SECCIONES_BUSQUEDA: Readonly<Partial<Record<ClaveDeSeccion, PalabrasDeSeccion>>> = {
  cargos: {
    titulo: 'Cargos automáticos',
    palabras: 'bolsa servicio a domicilio recogida importe cargo extra coste envío',
  },
  personales: {
    titulo: 'Ajustes personales de la app',
    palabras:
      'ajustes personales mostrar ocultar pestañas avisador solo web kiosko cocina qr fichas productos pequeñas',
  },
  usuarios: {
    titulo: 'Usuarios y PIN',
    palabras: 'usuarios pin dueño encargado caja cocina repartidor contraseña acceso bloqueo roles entrar',
  },
  camareros: {
    titulo: 'Camareros',
    palabras: 'camareros personal alta baja camarero que coge la comanda nombre',
  },
  supervisores: {
    titulo: 'Supervisores (PIN)',
    palabras: 'supervisor pin invitaciones facturas contraseña proteger olvidado restablecer cambiar quitar',
  },
  acceso_repartidores: {
    titulo: 'Accesos de repartidores a la web',
    palabras: 'web de repartidores acceso usuario pin repartidor móvil enlace crear desbloquear',
  },
  impresora: {
    titulo: 'Impresora',
    palabras:
      'impresora ticket térmica ethernet red ip usb puerto papel probar impresión comanda principal logo cajón',
  },
  equipos: {
    titulo: 'Equipos: caja e impresora de cada uno',
    palabras:
      'equipos terminales caja propia con caja sin caja impresora de tickets cajón cada terminal barra domicilio principal imprime tickets abrir cajón',
  },
  cocinas: {
    titulo: 'Cocinas',
    palabras: 'cocinas cocina 1 cocina 2 impresora de cocina nombre familias sigue sigue detalle comanda',
  },
  impresion_pedidos: {
    titulo: 'Impresión de los pedidos nuevos',
    palabras:
      'impresión pedidos nuevos cuándo imprimir comanda ticket local domicilio recogida web teléfono kiosko automático',
  },
  red: {
    titulo: 'Red local',
    palabras: 'red local ip puerto dirección tablets app camarero móvil qr conexión wifi',
  },
  modo: {
    titulo: 'Modo del equipo',
    palabras: 'modo del equipo principal terminal kiosco kiosko servidor otro pc',
  },
  terminales: {
    titulo: 'Terminales',
    palabras: 'terminales otros pc código de alta revocar dar de alta equipo secundario',
  },
  cartaweb: {
    titulo: 'Carta web',
    palabras: 'carta web publicar url token dominio pedidos online zoved-uvi',
  },
  gestion: {
    titulo: 'Tavol Gestión',
    palabras:
      'tavol gestión web de gestión escandallos costes coste agotados stock clave de enlace permitir puerto túnel local fichajes empleados ventas conexión',
  },
  pantalla_cliente: {
    titulo: 'Pantalla de cliente (segunda pantalla)',
    palabras:
      'pantalla de cliente segunda pantalla monitor tablet espera tamaño letras colores fondo foto logo promociones carrusel bienvenida hora qr de pago tipo de letra',
  },
  telefono: {
    titulo: 'Teléfono',
    palabras: 'teléfono llamadas agente de voz ia pedidos por voz pausar reanudar rechazos números',
  },
  tiempo_entrega: {
    titulo: 'Tiempo de entrega',
    palabras:
      'tiempo de entrega cuánto tarda minutos tramos pedidos pendientes agente de voz teléfono hora y media una hora 30 60 90 espera demora',
  },
  facturacion: {
    titulo: 'Facturación',
    palabras:
      'factura facturas facturación serie series iva nif cif emisor rectificativa rectificativas razón social pie modo verifactu veri*factu editar anular datos fiscales',
  },
  reset: {
    titulo: 'Reset de fábrica',
    palabras: 'reset de fábrica restablecer borrar todo dejar como nuevo reinstalar empezar de cero',
  },
  conexion: {
    titulo: 'Conexión con el panel central (master)',
    seccion: 'Conexión con el panel central',
    palabras:
      'conexión master panel central túnel ssh código de activación estado detalles técnicos servidor dueño',
  },
  voz: {
    titulo: 'Voz (agente de voz propio)',
    seccion: 'Voz',
    palabras: 'voz agente de voz propio token llamadas teléfono ia',
  },
};

/**
 * Keyed by the id of the group. The keys are plain strings, so the compiler does not notice a
 * mistyped one: the group would just lose these words and still be found by its title. They go to
 * the group's own entry and not to those of its fields. «verifactu» stands beside «veri*factu»
 * because the second is split into «veri» and «factu», and neither of those begins with the whole
 * word.
 */
export const PALABRAS_GRUPOS_AJUSTES: Readonly<Record<string, string>> = {
  reparto: 'repartidores alta baja repartidor fondo diario efectivo turno aviso minutos reparto a domicilio',
  backup: 'copia de seguridad backup restaurar guardar datos',
  verifactu: 'verifactu veri*factu factura aeat huella qr',
  twilio: 'twilio sms whatsapp mensaje de prueba notificaciones aviso al cliente',
};
