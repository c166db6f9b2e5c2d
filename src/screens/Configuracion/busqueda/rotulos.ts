import type { ClaveDeSeccion } from '../pestanasAjustes.ts';

/** The titles and labels that a section shows, so that whoever has read one finds it again. */
export const ROTULOS_DE_SECCION: Readonly<Partial<Record<ClaveDeSeccion, string>>> = {
  cargos: 'para llevar y a domicilio, bolsa de plástico',
  usuarios: 'fichajes de hoy',
  repartidores: 'efectivo diario que se da a cada repartidor',
  camareros: 'código personal para fichar',
  supervisores: 'PIN de invitaciones, PIN de facturas',
  impresora: 'impresora de tickets, plantilla del ticket, avisadores del local',
  equipos: 'PC principal, este equipo',
  cocinas: 'impresora de esta cocina, qué sale en cada comanda por familia',
  impresion_pedidos:
    'imprimir el ticket, comanda principal, copias de cada comanda, QR de pago, comandas de cocina',
  conexion: 'enlace, datos de la conexión, clave de este equipo, clave del servidor, arranque con Windows',
  red: 'Tavol Móvil, token de dispositivos opcional, cortafuegos de Windows',
  modo: 'modo de este equipo, canal, puerto',
  terminales: 'lleva su caja',
  cartaweb: 'activar la integración, token del local, devoluciones pendientes',
  pantalla_cliente:
    'logo y promociones, tamaño de las letras, mensaje de bienvenida, por la red: tablet o navegador de otro equipo, emparejar',
  telefono: 'filtro de saturación, rechazar llamadas, volver a atender',
  facturacion: 'nombre, dirección, teléfono, email, simplificadas, completas, IVA por defecto, envío, bolsa',
  estado_verifactu: 'comprobar certificado',
  copias:
    'copia de seguridad en la nube, al cerrar la caja, copia completa en un solo archivo, copias diarias de la base de datos',
};
