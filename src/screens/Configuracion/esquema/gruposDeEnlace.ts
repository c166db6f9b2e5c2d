import type { GrupoDeAjustes } from './tipos.ts';

/** How the outside reaches this PC, and this PC the outside. */
export const GRUPOS_DE_ENLACE: readonly GrupoDeAjustes[] = [
  {
    id: 'acceso_remoto',
    titulo: 'Acceso remoto (ngrok / túnel)',
    campos: [
      {
        clave: 'url_publica',
        label: 'URL pública',
        placeholder: 'https://mi-local.ejemplo.com',
        ayuda:
          'Solo hace falta si expones este servidor a internet con ngrok u otro túnel (necesario para el webhook de Redsys, y para que la voz por IA te llame desde fuera de tu red). Pégala aquí sin barra final. El QR de cobro y las notificaciones de Redsys la usarán en vez de la IP de tu red local. Déjalo vacío para volver al funcionamiento normal en la misma WiFi.',
      },
    ],
  },
  {
    id: 'panel_admin',
    titulo: 'Panel de administración',
    campos: [
      {
        clave: 'panel_url',
        label: 'URL del panel',
        placeholder: 'https://panel.ejemplo.com/api/heartbeat',
        ayuda:
          'A esta URL se envía cada cierto tiempo una señal de estado de este local (impresora conectada, túnel activo…) para poder monitorizarlo desde fuera.',
      },
      {
        clave: 'panel_api_key',
        label: 'Clave de este local',
        secret: true,
        ayuda: 'Pega aquí la clave que te haya dado el panel de administración para este local.',
      },
      {
        clave: 'panel_intervalo_minutos',
        label: 'Frecuencia (minutos)',
        placeholder: '5',
        teclado: 'numeric',
        ayuda: 'Cada cuántos minutos se envía la señal de estado. 5 minutos si lo dejas vacío.',
      },
    ],
  },
  {
    id: 'conexion',
    titulo: 'Conexión con el master',
    campos: [
      {
        clave: 'tunel_master_host',
        label: 'Host del master',
        placeholder: 'master.ejemplo.com',
        ayuda:
          'Dirección del servidor (VPS) al que este equipo abre su túnel SSH. Vacío = sin conexión con el master.',
      },
      { clave: 'tunel_ssh_port', label: 'Puerto SSH del master', placeholder: '22', teclado: 'numeric' },
      {
        clave: 'tunel_ssh_user',
        label: 'Usuario SSH en el master',
        placeholder: 'tunnel',
        ayuda:
          'Usuario con el que este equipo entra en el master (su clave pública tiene que estar registrada en ese usuario). "tunnel" si lo dejas vacío.',
      },
      {
        clave: 'tunel_master_host_key_huella',
        label: 'Huella esperada de la host key del master',
        placeholder: 'SHA256:…',
        ayuda:
          'Huella (SHA256) de la clave del servidor. Si la que presenta el master no coincide, la app NO conecta y avisa. Pídesela a quien administra el master, no la copies de la propia conexión.',
      },
      {
        clave: 'tunel_puerto_asignado',
        label: 'Puerto asignado en el master',
        teclado: 'numeric',
        ayuda: 'Puerto de la VPS por el que el master llega a la API de este equipo (túnel inverso).',
      },
      {
        clave: 'tunel_master_api_port',
        label: 'Puerto de la API del master',
        placeholder: '3001',
        teclado: 'numeric',
        ayuda: '3001 si lo dejas vacío.',
      },
      {
        clave: 'tunel_local_port',
        label: 'Puerto local hacia el master',
        placeholder: '3001',
        teclado: 'numeric',
        ayuda:
          'Puerto de este equipo (127.0.0.1) por el que se accede a la API del master. Igual que el de la API del master si lo dejas vacío.',
      },
      {
        clave: 'tunel_slave_api_port',
        label: 'Puerto de escucha para el master (avisos)',
        placeholder: '4001',
        teclado: 'numeric',
        ayuda:
          'Puerto (solo 127.0.0.1) donde este equipo recibe los avisos del master a través del túnel inverso. 4001 si lo dejas vacío.',
      },
      { clave: 'slave_id', label: 'ID de este equipo en el master' },
      {
        clave: 'slave_token',
        label: 'Token de este equipo',
        secret: true,
        ayuda: 'Te lo da el master al registrar este equipo.',
      },
    ],
  },
  {
    id: 'retell',
    titulo: 'Voz por IA',
    campos: [
      {
        clave: 'retell_api_key',
        label: 'Clave del agente de respaldo',
        secret: true,
        generable: true,
        delMaster: true,
        ayuda:
          'Pega este mismo valor en la cabecera x-api-key al configurar la función "registra_pedido" del agente de respaldo.',
      },
      {
        clave: 'retell_firma_api_key',
        label: 'Clave de llamadas entrantes',
        placeholder: 'key_…',
        secret: true,
        delMaster: true,
        ayuda:
          'La clave de tu cuenta del agente de respaldo. Sirve para comprobar que el aviso de llamada entrante viene de verdad de la voz por IA. Sin ella, el agente saluda de forma genérica, sin nombre del cliente.',
      },
      {
        clave: 'voz_token',
        label: 'Token de la voz interna',
        placeholder: 'Lo manda el master',
        secret: true,
        delMaster: true,
        ayuda:
          'Lo genera y lo cambia el master (llega solo con su configuración). Es la contraseña con la que el agente de voz propio del master consulta la carta y los clientes y toma pedidos por dentro del túnel. Sin él, esas rutas rechazan todo y las llamadas pasan al plan B. No hace falta tocarlo.',
      },
    ],
  },
  {
    id: 'twilio',
    titulo: 'Telefonía Config (SMS / WhatsApp)',
    campos: [
      { clave: 'twilio_account_sid', label: 'Account SID', secret: true },
      { clave: 'twilio_auth_token', label: 'Auth Token', secret: true },
      { clave: 'twilio_from_number', label: 'Número de origen', placeholder: '+34600000000' },
      {
        clave: 'notificaciones_canal',
        label: 'Enviar avisos por',
        tipo: 'select',
        opciones: [
          { value: 'sms', label: 'SMS' },
          { value: 'whatsapp', label: 'WhatsApp' },
        ],
        ayuda:
          'Para WhatsApp, el número de origen debe estar habilitado para WhatsApp en tu cuenta de telefonía.',
      },
    ],
  },
];
