import type { GrupoDeAjustes } from './tipos.ts';

/** Invoicing, copies, updates and card payments. */
export const GRUPOS_DE_SERVICIOS: readonly GrupoDeAjustes[] = [
  {
    id: 'quaderno',
    titulo: 'Quaderno (facturación / Verifactu)',
    campos: [
      {
        clave: 'quaderno_cuenta',
        label: 'Nombre de cuenta',
        placeholder: 'p.ej. tuempresa',
        ayuda:
          'El subdominio de tu cuenta de Quaderno: si entras por tuempresa.quadernoapp.com, escribe «tuempresa».',
      },
      { clave: 'quaderno_api_key', label: 'API Key', secret: true },
      {
        clave: 'quaderno_entorno',
        label: 'Entorno',
        tipo: 'select',
        opciones: [
          { value: 'sandbox', label: 'Pruebas (sandbox)' },
          { value: 'produccion', label: 'Producción' },
        ],
        ayuda:
          'En sandbox no se generan facturas reales — úsalo para probar la conexión. Cambia a producción cuando quieras facturar de verdad.',
      },
    ],
  },
  {
    id: 'verifactu',
    titulo: 'Veri*Factu (conexión directa con la AEAT)',
    campos: [
      {
        clave: 'verifactu_activo',
        label: 'Veri*Factu',
        tipo: 'select',
        opciones: [
          { value: 'no', label: 'Desactivado (por ahora): no se envía nada a la AEAT' },
          { value: 'si', label: 'Activado: enviar las facturas a la AEAT' },
        ],
        ayuda:
          'Está DESACTIVADO por defecto (se ha aplazado): Tavol no envía nada a Hacienda y las facturas y la pantalla de cliente no llevan el QR ni la leyenda de Veri*Factu. La numeración y el resto de la facturación no cambian. Para enviar las facturas hacen falta dos ajustes: «Activado» aquí (o lo activa el master) y «Directo a la AEAT» en «¿Quién factura?». Antes, configura el NIF y el certificado y prueba en el entorno de pruebas.',
      },
      {
        clave: 'verifactu_proveedor',
        label: '¿Quién factura?',
        tipo: 'select',
        opciones: [
          { value: 'quaderno', label: 'Quaderno (como hasta ahora)' },
          { value: 'aeat_direct', label: 'Directo a la AEAT (sin Quaderno)' },
        ],
        ayuda:
          'Decide qué camino se usa para facturar cada pedido cobrado. No pruebes "Directo a la AEAT" en producción sin haberlo probado antes en el entorno de pruebas y sin tener el certificado digital configurado — si falla, los pedidos esperan sin factura hasta que se arregle.',
      },
      {
        clave: 'verifactu_entorno',
        label: 'Entorno (solo para "Directo a la AEAT")',
        tipo: 'select',
        opciones: [
          { value: 'pruebas', label: 'Pruebas (sandbox de la AEAT)' },
          { value: 'produccion', label: 'Producción' },
        ],
        ayuda:
          'En pruebas se envía al entorno de test de la AEAT (prewww1.aeat.es) — nunca genera obligaciones fiscales reales.',
      },
      { clave: 'verifactu_nif_emisor', label: 'NIF del emisor', placeholder: 'B12345678' },
      {
        clave: 'verifactu_serie',
        label: 'Serie de facturación',
        placeholder: 'A',
        ayuda:
          'Prefijo de la numeración fiscal de las facturas emitidas por esta vía (independiente del "Nº pedido" del día a día).',
      },
      {
        clave: 'verifactu_certificado_ruta',
        label: 'Ruta del certificado (.p12/.pfx)',
        placeholder: 'C:\\ruta\\a\\tu\\certificado.p12',
        ayuda:
          'Certificado digital de la FNMT o sello de empresa. El archivo se queda donde lo tengas — aquí solo se guarda la ruta.',
      },
      { clave: 'verifactu_certificado_password', label: 'Contraseña del certificado', secret: true },
      {
        clave: 'verifactu_sistema_nombre',
        label: 'Nombre del sistema informático',
        placeholder: 'Tavol',
        ayuda:
          'Identifica al PROGRAMA (no al restaurante) ante la AEAT, como exige la declaración responsable del sistema. Este valor es el mismo para todas las instalaciones de Tavol.',
      },
      {
        clave: 'verifactu_sistema_nif',
        label: 'NIF del productor del software',
        ayuda: 'El de quien desarrolla o distribuye Tavol, no el del restaurante.',
      },
    ],
  },
  {
    id: 'backup',
    titulo: 'Copias de seguridad',
    campos: [
      {
        clave: 'backup_carpeta',
        label: 'Carpeta de destino',
        placeholder: 'Documents\\Tavol\\Copias de seguridad (por defecto)',
        ayuda:
          'Dónde se guardan las copias automáticas de la base de datos (una vez al día). Déjalo vacío para usar la carpeta por defecto. Más adelante puedes apuntar aquí a una carpeta de red o a la ruta del servidor central sin tocar nada más.',
      },
      {
        clave: 'backup_retener_dias',
        label: 'Días que se conservan',
        placeholder: '30',
        teclado: 'numeric',
        ayuda: 'Las copias más antiguas que estos días se borran automáticamente para no llenar el disco.',
      },
    ],
  },
  {
    id: 'actualizaciones',
    titulo: 'Actualizaciones',
    campos: [
      {
        clave: 'actualizaciones_url',
        label: 'Servidor de actualizaciones (opcional)',
        placeholder: 'https://… (vacío = el de siempre)',
        ayuda:
          'Déjalo vacío salvo que tu proveedor te dé una dirección: entonces las actualizaciones se descargan de ese servidor y no hace falta ningún token. Solo se lee al abrir la aplicación.',
      },
      {
        clave: 'github_token',
        label: 'Token de GitHub (solo lectura)',
        secret: true,
        ayuda:
          'Solo hace falta si el repositorio de releases es privado. Un Personal Access Token con permiso de solo lectura sobre ese repositorio — la app lo usa para comprobar y descargar actualizaciones, y solo al abrirla. Si el equipo está conectado al master, normalmente llega solo con su configuración (no hace falta escribirlo).',
      },
    ],
  },
  {
    id: 'redsys',
    titulo: 'Redsys (pasarela de pago)',
    campos: [
      { clave: 'redsys_merchant_code', label: 'Código de comercio (FUC)', teclado: 'numeric' },
      { clave: 'redsys_terminal', label: 'Terminal', placeholder: '1', teclado: 'numeric' },
      { clave: 'redsys_secret_key', label: 'Clave secreta (SHA-256)', secret: true },
      {
        clave: 'redsys_entorno',
        label: 'Entorno',
        tipo: 'select',
        opciones: [
          { value: 'pruebas', label: 'Pruebas (sandbox)' },
          { value: 'produccion', label: 'Producción' },
        ],
      },
    ],
  },
];
