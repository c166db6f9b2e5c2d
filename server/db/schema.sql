-- Every table of the base. It runs at each opening, on old bases too; indexes live in indices.sql,
-- which runs once every column exists. Money is whole cents and instants are UTC text, unless a
-- comment says otherwise.

-- Settings, and the stored answers of repeated requests (created_at in epoch milliseconds)
CREATE TABLE IF NOT EXISTS configuracion (
  clave TEXT PRIMARY KEY,
  valor TEXT,
  cifrado INTEGER NOT NULL DEFAULT 0,
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS idempotencia (
  clave TEXT NOT NULL,
  ruta TEXT NOT NULL,
  estado INTEGER NOT NULL,
  cuerpo TEXT NOT NULL,
  created_at INTEGER NOT NULL,
  PRIMARY KEY (clave, ruta)
);

-- Catalogue
CREATE TABLE IF NOT EXISTS categorias (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  nombre TEXT NOT NULL,
  orden INTEGER NOT NULL DEFAULT 0,
  activo INTEGER NOT NULL DEFAULT 1,
  eliminado INTEGER NOT NULL DEFAULT 0,
  canal_barra INTEGER NOT NULL DEFAULT 1,
  canal_kiosco INTEGER NOT NULL DEFAULT 1,
  canal_web INTEGER NOT NULL DEFAULT 1,
  canal_telefono INTEGER NOT NULL DEFAULT 1,
  canal_domicilio INTEGER NOT NULL DEFAULT 1,
  cocina INTEGER CHECK (cocina IS NULL OR cocina IN (1, 2)),
  en_sigue INTEGER CHECK (en_sigue IS NULL OR en_sigue IN (0, 1)),
  sigue_json TEXT,
  extra_precio INTEGER,
  extra_precio_grande INTEGER,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- coste is in cents and typed by hand; coste_gestion is in euros without VAT
CREATE TABLE IF NOT EXISTS productos (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  categoria_id INTEGER NOT NULL REFERENCES categorias(id) ON DELETE RESTRICT,
  eliminado INTEGER NOT NULL DEFAULT 0,
  nombre TEXT NOT NULL,
  descripcion TEXT,
  precio INTEGER NOT NULL,
  coste INTEGER,
  iva_porcentaje REAL,
  foto_path TEXT,
  disponible INTEGER NOT NULL DEFAULT 1,
  orden INTEGER NOT NULL DEFAULT 0,
  stock_gestionado INTEGER NOT NULL DEFAULT 0,
  stock_actual INTEGER,
  cocina INTEGER CHECK (cocina IS NULL OR cocina IN (1, 2)),
  sin_cocina INTEGER NOT NULL DEFAULT 0,
  precio_libre INTEGER NOT NULL DEFAULT 0,
  grupo_barra TEXT,
  descuenta_de INTEGER,
  visible_web INTEGER NOT NULL DEFAULT 0,
  canal_barra INTEGER NOT NULL DEFAULT 1,
  canal_kiosco INTEGER NOT NULL DEFAULT 1,
  canal_telefono INTEGER NOT NULL DEFAULT 1,
  canal_domicilio INTEGER NOT NULL DEFAULT 1,
  alergenos_revisados INTEGER NOT NULL DEFAULT 0,
  titulos_pasos TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  agotado_auto INTEGER NOT NULL DEFAULT 0,
  agotado_tavol INTEGER NOT NULL DEFAULT 0,
  minimo REAL,
  recuento_at TEXT,
  coste_gestion REAL
);

CREATE TABLE IF NOT EXISTS producto_opciones (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  producto_id INTEGER NOT NULL REFERENCES productos(id) ON DELETE CASCADE,
  texto TEXT NOT NULL,
  orden INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS producto_ingredientes (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  producto_id INTEGER NOT NULL REFERENCES productos(id) ON DELETE CASCADE,
  texto TEXT NOT NULL,
  orden INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS producto_alergenos (
  producto_id INTEGER NOT NULL REFERENCES productos(id) ON DELETE CASCADE,
  alergeno TEXT NOT NULL CHECK (alergeno IN ('gluten', 'crustaceos', 'huevo', 'pescado', 'cacahuetes', 'soja', 'lacteos', 'frutos_cascara', 'apio', 'mostaza', 'sesamo', 'sulfitos', 'altramuces', 'moluscos')),
  PRIMARY KEY (producto_id, alergeno)
);

CREATE TABLE IF NOT EXISTS categoria_extras (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  categoria_id INTEGER NOT NULL REFERENCES categorias(id) ON DELETE CASCADE,
  texto TEXT NOT NULL,
  suplemento INTEGER NOT NULL DEFAULT 0,
  orden INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS categoria_extra_precios (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  categoria_id INTEGER NOT NULL REFERENCES categorias(id) ON DELETE CASCADE,
  texto TEXT NOT NULL,
  precio INTEGER NOT NULL,
  precio_grande INTEGER,
  orden INTEGER NOT NULL DEFAULT 0
);

-- Steps and options: their row ids change at every save, their uids never do
CREATE TABLE IF NOT EXISTS producto_grupos (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  producto_id INTEGER NOT NULL REFERENCES productos(id) ON DELETE CASCADE,
  nombre TEXT NOT NULL,
  obligatorio INTEGER NOT NULL DEFAULT 1,
  max_selecciones INTEGER NOT NULL DEFAULT 1,
  orden INTEGER NOT NULL DEFAULT 0,
  solo_si_grupo TEXT,
  solo_si_opcion TEXT,
  uid INTEGER
);

CREATE TABLE IF NOT EXISTS producto_grupo_opciones (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  grupo_id INTEGER NOT NULL REFERENCES producto_grupos(id) ON DELETE CASCADE,
  texto TEXT NOT NULL,
  suplemento INTEGER NOT NULL DEFAULT 0,
  orden INTEGER NOT NULL DEFAULT 0,
  producto_id INTEGER REFERENCES productos(id) ON DELETE SET NULL,
  uid INTEGER,
  articulo TEXT
);

CREATE TABLE IF NOT EXISTS uid_contadores (
  clave TEXT PRIMARY KEY,
  valor INTEGER NOT NULL DEFAULT 0
);

-- Stock: ingredients are identified by their name key, supplies are never sold
CREATE TABLE IF NOT EXISTS ingredientes (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  clave TEXT NOT NULL UNIQUE,
  nombre TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  stock_actual REAL,
  unidad TEXT,
  gestionar_stock INTEGER NOT NULL DEFAULT 0,
  agotado INTEGER NOT NULL DEFAULT 0,
  agotado_auto INTEGER NOT NULL DEFAULT 0,
  minimo REAL,
  nivel_at TEXT,
  recuento_at TEXT,
  clase TEXT
);

CREATE TABLE IF NOT EXISTS insumos (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  nombre TEXT NOT NULL,
  unidad TEXT,
  stock_actual REAL NOT NULL DEFAULT 0,
  orden INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  gestionar_stock INTEGER NOT NULL DEFAULT 1,
  agotado INTEGER NOT NULL DEFAULT 0,
  agotado_auto INTEGER NOT NULL DEFAULT 0,
  minimo REAL,
  nivel_at TEXT,
  recuento_at TEXT
);

CREATE TABLE IF NOT EXISTS stock_movimientos (
  seq INTEGER PRIMARY KEY AUTOINCREMENT,
  id TEXT NOT NULL UNIQUE,
  articulo TEXT NOT NULL,
  tipo TEXT NOT NULL CHECK (tipo IN ('venta', 'entrada', 'ajuste', 'merma', 'recuento')),
  cantidad REAL NOT NULL,
  stock_despues REAL,
  unidad TEXT,
  motivo TEXT,
  fecha_hora TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  origen TEXT NOT NULL DEFAULT 'tavol',
  gseq INTEGER
);

CREATE TABLE IF NOT EXISTS stock_entradas_gestion (
  id TEXT PRIMARY KEY,
  aplicada_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS mermas (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  producto_id INTEGER REFERENCES productos(id) ON DELETE SET NULL,
  concepto TEXT NOT NULL,
  cantidad REAL NOT NULL CHECK (cantidad > 0),
  motivo TEXT NOT NULL,
  valor INTEGER NOT NULL DEFAULT 0,
  nota TEXT,
  descontado_stock INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  gseq INTEGER
);

CREATE TABLE IF NOT EXISTS mermas_eliminadas (
  id INTEGER PRIMARY KEY,
  datos_json TEXT NOT NULL,
  eliminada_at TEXT NOT NULL DEFAULT (datetime('now')),
  gseq INTEGER
);

CREATE TABLE IF NOT EXISTS proveedores (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  nombre TEXT NOT NULL,
  nif TEXT,
  telefono TEXT,
  notas TEXT,
  activo INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  razon_social TEXT,
  direccion TEXT,
  codigo_postal TEXT,
  poblacion TEXT,
  provincia TEXT,
  pais TEXT,
  persona_contacto TEXT,
  movil TEXT,
  email TEXT,
  web TEXT,
  categoria TEXT,
  productos TEXT,
  registro_sanitario TEXT,
  dias_pedido TEXT,
  dias_reparto TEXT,
  titular_cuenta TEXT,
  forma_pago TEXT,
  plazo_pago_dias INTEGER,
  iban TEXT,
  pedido_minimo INTEGER
);

-- People: customers, drivers, waiters and users (locks and session times in epoch milliseconds)
CREATE TABLE IF NOT EXISTS clientes (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  nombre TEXT,
  telefono TEXT UNIQUE,
  direccion TEXT,
  veces_llamado INTEGER NOT NULL DEFAULT 0,
  nombre_manual INTEGER NOT NULL DEFAULT 0,
  direccion_manual INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  nif TEXT,
  razon_social TEXT,
  direccion_fiscal TEXT,
  cp_fiscal TEXT,
  localidad_fiscal TEXT,
  provincia_fiscal TEXT,
  email TEXT,
  siempre_factura_completa INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS repartidores (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  nombre TEXT NOT NULL,
  telefono TEXT,
  activo INTEGER NOT NULL DEFAULT 1,
  estado_turno TEXT NOT NULL DEFAULT 'fuera_turno' CHECK (estado_turno IN ('disponible', 'en_reparto', 'fuera_turno')),
  turno_inicio TEXT,
  fondo_turno INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS camareros (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  nombre TEXT NOT NULL,
  activo INTEGER NOT NULL DEFAULT 1,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  codigo_hash TEXT
);

CREATE TABLE IF NOT EXISTS usuarios (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  uuid TEXT NOT NULL UNIQUE,
  nombre TEXT NOT NULL UNIQUE COLLATE NOCASE,
  rol TEXT NOT NULL CHECK (rol IN ('dueno', 'encargado', 'caja', 'cocina', 'repartidor')),
  pin_hash TEXT NOT NULL,
  password_hash TEXT,
  activo INTEGER NOT NULL DEFAULT 1,
  repartidor_id INTEGER REFERENCES repartidores(id) ON DELETE SET NULL,
  fallos INTEGER NOT NULL DEFAULT 0,
  bloqueado_hasta INTEGER NOT NULL DEFAULT 0,
  fallos_password INTEGER NOT NULL DEFAULT 0,
  bloqueado_password_hasta INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS sesiones_usuario (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  token_hash TEXT NOT NULL UNIQUE,
  usuario_id INTEGER NOT NULL REFERENCES usuarios(id) ON DELETE CASCADE,
  dispositivo TEXT,
  creada_en INTEGER NOT NULL,
  ultimo_uso INTEGER NOT NULL,
  elevada_hasta INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS registro_acciones (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  usuario_id INTEGER REFERENCES usuarios(id) ON DELETE SET NULL,
  usuario_nombre TEXT,
  accion TEXT NOT NULL,
  pedido_id INTEGER,
  motivo TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- Kept apart from configuracion, whose list the settings screen shows
CREATE TABLE IF NOT EXISTS supervisor_ajustes (
  clave TEXT PRIMARY KEY,
  valor TEXT,
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- Clock-ins; their times are ISO 8601 with a trailing Z
CREATE TABLE IF NOT EXISTS fichajes (
  seq INTEGER PRIMARY KEY AUTOINCREMENT,
  id TEXT NOT NULL UNIQUE,
  usuario_id INTEGER NOT NULL,
  usuario_nombre TEXT NOT NULL,
  tipo TEXT NOT NULL CHECK (tipo IN ('entrada', 'salida', 'pausa_inicio', 'pausa_fin')),
  fecha_hora TEXT NOT NULL,
  terminal TEXT,
  origen TEXT NOT NULL DEFAULT 'pin',
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  gseq INTEGER
);

CREATE TABLE IF NOT EXISTS fichajes_camareros (
  seq INTEGER PRIMARY KEY AUTOINCREMENT,
  id TEXT NOT NULL UNIQUE,
  camarero_id INTEGER NOT NULL,
  camarero_nombre TEXT NOT NULL,
  tipo TEXT NOT NULL CHECK (tipo IN ('entrada', 'salida')),
  fecha_hora TEXT NOT NULL,
  equipo TEXT,
  metodo TEXT NOT NULL DEFAULT 'codigo',
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  gseq INTEGER
);

CREATE TABLE IF NOT EXISTS fichajes_camareros_ajustes (
  clave TEXT PRIMARY KEY,
  valor TEXT NOT NULL
);

-- Devices: paired terminals, their tills and printers, and customer displays
CREATE TABLE IF NOT EXISTS terminales (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  master_id TEXT UNIQUE,
  nombre TEXT NOT NULL,
  token_hash TEXT NOT NULL UNIQUE,
  estado TEXT NOT NULL DEFAULT 'activo' CHECK (estado IN ('activo', 'revocado')),
  ultimo_visto TEXT,
  ultima_ip TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  revocado_at TEXT,
  alta_hash TEXT,
  equipo TEXT,
  eliminado_at TEXT,
  -- The principal proves itself to the terminal with it; plain, or a copy restored on another PC could not read it
  secreto TEXT,
  -- 1 once the terminal has said that it keeps it: from then on it never travels
  secreto_guardado INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS equipos_ajustes (
  equipo TEXT PRIMARY KEY,
  caja_propia INTEGER NOT NULL DEFAULT 1 CHECK (caja_propia IN (0, 1)),
  imprime_tickets INTEGER NOT NULL DEFAULT 0 CHECK (imprime_tickets IN (0, 1)),
  impresora_nombre TEXT,
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS pantallas_cliente (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  nombre TEXT NOT NULL,
  caja TEXT NOT NULL,
  token_hash TEXT NOT NULL UNIQUE,
  ultimo_visto TEXT,
  ultima_ip TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- Orders. The rebuild of old bases cuts this definition out of the file by its first and last line.
CREATE TABLE IF NOT EXISTS pedidos (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  tipo TEXT NOT NULL CHECK (tipo IN ('mesa', 'recogida', 'delivery')),
  mesa_numero TEXT,
  cliente_id INTEGER REFERENCES clientes(id) ON DELETE SET NULL,
  estado TEXT NOT NULL DEFAULT 'pendiente' CHECK (estado IN ('pendiente', 'aceptado', 'en_preparacion', 'listo', 'en_reparto', 'entregado', 'cancelado')),
  estado_pago TEXT NOT NULL DEFAULT 'pendiente' CHECK (estado_pago IN ('pendiente', 'pagado', 'fallido')),
  total INTEGER NOT NULL DEFAULT 0,
  notas TEXT,
  direccion TEXT,
  origen TEXT NOT NULL DEFAULT 'tpv' CHECK (origen IN ('tpv', 'retell', 'web', 'kiosko', 'camarero')),
  numero_dia INTEGER,
  repartidor_id INTEGER REFERENCES repartidores(id) ON DELETE SET NULL,
  hora_salida TEXT,
  hora_vuelta TEXT,
  metodo_pago TEXT CHECK (metodo_pago IS NULL OR metodo_pago IN ('efectivo', 'tarjeta')),
  pagado_at TEXT,
  cierre_turno_id INTEGER REFERENCES cierres_turno_repartidor(id) ON DELETE SET NULL,
  evento TEXT,
  evento_nombre TEXT,
  avisador INTEGER,
  pago_previsto TEXT,
  cocina_retenida INTEGER NOT NULL DEFAULT 0,
  alergias TEXT,
  efectivo_recibido INTEGER,
  efectivo_cambio INTEGER,
  cobro_repartidor_cobro_id TEXT,
  paga_con INTEGER,
  propina INTEGER NOT NULL DEFAULT 0,
  voz_llamada_id TEXT,
  impresion_diferida INTEGER NOT NULL DEFAULT 0,
  aviso_menu TEXT,
  total_agente INTEGER,
  tiempo_estimado_min INTEGER,
  descuento_personal INTEGER,
  camarero_id INTEGER REFERENCES camareros(id) ON DELETE SET NULL,
  equipo TEXT,
  cobrado_equipo TEXT,
  cobrado_caja TEXT,
  pagado_antes_de_salir INTEGER NOT NULL DEFAULT 0,
  en_mano_de INTEGER,
  efectivo_devuelto INTEGER,
  tras_cierre INTEGER,
  usuario_id INTEGER REFERENCES usuarios(id) ON DELETE SET NULL,
  cobrado_usuario_id INTEGER REFERENCES usuarios(id) ON DELETE SET NULL,
  estado_actualizado_en TEXT NOT NULL DEFAULT (datetime('now')),
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS contador_pedidos (
  dia TEXT PRIMARY KEY,
  ultimo INTEGER NOT NULL
);

CREATE TABLE IF NOT EXISTS items_pedido (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  producto_id INTEGER NOT NULL REFERENCES productos(id) ON DELETE RESTRICT,
  cantidad INTEGER NOT NULL DEFAULT 1,
  precio_unitario INTEGER NOT NULL,
  notas TEXT,
  invitacion_tipo TEXT CHECK (invitacion_tipo IS NULL OR invitacion_tipo IN ('invitacion', 'consumo_personal')),
  precio_original INTEGER,
  precio_sin_dto INTEGER,
  pendiente_cocina INTEGER NOT NULL DEFAULT 0,
  adelantado_cocina INTEGER NOT NULL DEFAULT 0,
  invitacion_usuario_id INTEGER REFERENCES usuarios(id) ON DELETE SET NULL,
  invitacion_motivo TEXT,
  detalle_json TEXT,
  venta_nombre TEXT,
  venta_familia TEXT,
  venta_iva REAL,
  iva_facturado REAL
);

CREATE TABLE IF NOT EXISTS items_anulados (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  producto_id INTEGER NOT NULL REFERENCES productos(id) ON DELETE RESTRICT,
  cantidad INTEGER NOT NULL,
  precio_unitario INTEGER NOT NULL,
  notas TEXT,
  detalle_json TEXT,
  impreso INTEGER NOT NULL DEFAULT 0,
  usuario_nombre TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  pendiente_cocina INTEGER NOT NULL DEFAULT 0,
  adelantado_cocina INTEGER NOT NULL DEFAULT 0,
  invitacion_tipo TEXT,
  precio_original INTEGER,
  invitacion_usuario_id INTEGER REFERENCES usuarios(id) ON DELETE SET NULL,
  invitacion_motivo TEXT
);

CREATE TABLE IF NOT EXISTS pedido_historial (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  evento TEXT NOT NULL,
  detalle TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS notificaciones (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  canal TEXT NOT NULL CHECK (canal IN ('sms', 'whatsapp')),
  estado TEXT NOT NULL DEFAULT 'pendiente' CHECK (estado IN ('pendiente', 'enviado', 'error')),
  intentos INTEGER NOT NULL DEFAULT 0,
  ultimo_error TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- Deleted orders, and the register of everything taken off an order: both outlive the order
CREATE TABLE IF NOT EXISTS pedidos_anulados (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER,
  numero_dia INTEGER,
  tipo TEXT,
  mesa_numero TEXT,
  cliente_nombre TEXT,
  cliente_telefono TEXT,
  total INTEGER NOT NULL DEFAULT 0,
  estado_previo TEXT,
  estado_pago TEXT,
  metodo_pago TEXT,
  factura TEXT,
  pedido_creado_en TEXT,
  motivo TEXT NOT NULL DEFAULT 'Eliminado',
  items_json TEXT NOT NULL DEFAULT '[]',
  anulado_at TEXT NOT NULL DEFAULT (datetime('now')),
  usuario_id INTEGER REFERENCES usuarios(id) ON DELETE SET NULL,
  usuario_nombre TEXT,
  datos_json TEXT,
  restaurado_en TEXT,
  restaurado_pedido_id INTEGER
);

CREATE TABLE IF NOT EXISTS anulaciones_registro (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  tipo TEXT NOT NULL CHECK (tipo IN ('linea', 'cantidad', 'pedido', 'cancelado')),
  pedido_id INTEGER,
  numero_dia INTEGER,
  pedido_anulado_id INTEGER,
  anulado_id INTEGER,
  nombre TEXT NOT NULL,
  familia TEXT,
  iva REAL,
  cantidad INTEGER NOT NULL,
  importe INTEGER NOT NULL,
  cobrado INTEGER NOT NULL DEFAULT 0,
  usuario_nombre TEXT,
  equipo TEXT,
  caja TEXT NOT NULL DEFAULT 'principal',
  rescatada_at TEXT
);

-- Print queues: customer tickets, and one row for each order and kitchen
CREATE TABLE IF NOT EXISTS impresiones (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  estado TEXT NOT NULL DEFAULT 'pendiente' CHECK (estado IN ('pendiente', 'enviado', 'error')),
  intentos INTEGER NOT NULL DEFAULT 0,
  ultimo_error TEXT,
  impresora_nombre TEXT,
  equipo TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS impresiones_cocina (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  cocina INTEGER NOT NULL CHECK (cocina IN (1, 2)),
  estado TEXT NOT NULL DEFAULT 'pendiente' CHECK (estado IN ('pendiente', 'enviado', 'error')),
  intentos INTEGER NOT NULL DEFAULT 0,
  ultimo_error TEXT,
  impresora_nombre TEXT,
  repetida INTEGER NOT NULL DEFAULT 0,
  -- Failures of which only five are let happen: of another copy, or of a paper that may have come out after all.
  contados INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (pedido_id, cocina)
);

-- What a kitchen was sent of an order that changed, until its paper is out: «anadido» or «modificado»
CREATE TABLE IF NOT EXISTS cambios_a_cocina (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  cocina INTEGER NOT NULL,
  papel TEXT NOT NULL,
  dice_json TEXT NOT NULL,
  intentos INTEGER NOT NULL DEFAULT 0,
  contados INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- What each kitchen has read of an order's notes and allergies, from the first change of one on
CREATE TABLE IF NOT EXISTS notas_en_papel (
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  cocina INTEGER NOT NULL,
  leido_json TEXT NOT NULL,
  PRIMARY KEY (pedido_id, cocina)
);

-- Payments: card gateway attempts with every order number given out for them, and parts collected
CREATE TABLE IF NOT EXISTS pagos (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  proveedor TEXT NOT NULL DEFAULT 'redsys' CHECK (proveedor IN ('redsys', 'bizum')),
  estado TEXT NOT NULL DEFAULT 'iniciado' CHECK (estado IN ('iniciado', 'autorizado', 'denegado', 'error')),
  importe INTEGER NOT NULL,
  referencia_externa TEXT,
  raw_response TEXT,
  parcial INTEGER NOT NULL DEFAULT 0,
  detalle_json TEXT,
  comensal TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS pagos_referencias (
  referencia TEXT PRIMARY KEY,
  pago_id INTEGER NOT NULL REFERENCES pagos(id) ON DELETE CASCADE,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS cobros_pedido (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  importe INTEGER NOT NULL CHECK (importe > 0),
  metodo TEXT NOT NULL CHECK (metodo IN ('efectivo', 'tarjeta')),
  origen TEXT NOT NULL DEFAULT 'manual' CHECK (origen IN ('manual', 'redsys')),
  pago_id INTEGER REFERENCES pagos(id) ON DELETE SET NULL,
  comensal TEXT,
  detalle_json TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  usuario_id INTEGER REFERENCES usuarios(id) ON DELETE SET NULL,
  fuente TEXT,
  master_pago_id TEXT,
  equipo TEXT,
  caja TEXT,
  antes_de_salir INTEGER NOT NULL DEFAULT 0,
  en_mano_de INTEGER,
  tras_cierre INTEGER
);

-- The till
CREATE TABLE IF NOT EXISTS cierres_caja (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  desde TEXT NOT NULL,
  hasta TEXT NOT NULL,
  pedidos_contados INTEGER NOT NULL DEFAULT 0,
  ventas_efectivo INTEGER NOT NULL DEFAULT 0,
  ventas_tarjeta INTEGER NOT NULL DEFAULT 0,
  ventas_total INTEGER NOT NULL DEFAULT 0,
  efectivo_inicial INTEGER NOT NULL DEFAULT 0,
  efectivo_esperado INTEGER NOT NULL DEFAULT 0,
  efectivo_contado INTEGER NOT NULL DEFAULT 0,
  descuadre INTEGER NOT NULL DEFAULT 0,
  notas TEXT,
  total_salidas INTEGER NOT NULL DEFAULT 0,
  total_entradas INTEGER NOT NULL DEFAULT 0,
  total_entregas INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  caja TEXT NOT NULL DEFAULT 'principal',
  usuario_nombre TEXT,
  recuento_json TEXT,
  cambio_billetes INTEGER,
  cambio_apertura INTEGER,
  retirado INTEGER,
  pedidos_dia INTEGER,
  pedidos_noche INTEGER,
  jornada TEXT,
  informe_json TEXT
);

CREATE TABLE IF NOT EXISTS salidas_caja (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  concepto TEXT NOT NULL,
  importe INTEGER NOT NULL CHECK (importe > 0),
  nota TEXT,
  repartidor_id INTEGER REFERENCES repartidores(id) ON DELETE SET NULL,
  repartidor_nombre TEXT,
  cierre_id INTEGER REFERENCES cierres_caja(id) ON DELETE SET NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  tipo TEXT NOT NULL DEFAULT 'salida',
  origen TEXT NOT NULL DEFAULT 'caja',
  usuario_nombre TEXT,
  caja TEXT NOT NULL DEFAULT 'principal',
  equipo TEXT,
  proveedor_id INTEGER,
  proveedor_nombre TEXT,
  gseq INTEGER,
  factura_id INTEGER,
  ya_rebajada INTEGER,
  tras_cierre INTEGER
);

CREATE TABLE IF NOT EXISTS salidas_caja_eliminadas (
  id INTEGER PRIMARY KEY,
  datos_json TEXT NOT NULL,
  eliminada_at TEXT NOT NULL DEFAULT (datetime('now')),
  gseq INTEGER
);

CREATE TABLE IF NOT EXISTS cajon_aperturas (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  motivo TEXT NOT NULL,
  tipo TEXT NOT NULL CHECK (tipo IN ('entrada', 'salida', 'sin_movimiento')),
  importe INTEGER NOT NULL DEFAULT 0,
  movimiento_id INTEGER REFERENCES salidas_caja(id) ON DELETE SET NULL,
  abierto INTEGER NOT NULL DEFAULT 1,
  error TEXT,
  usuario_nombre TEXT,
  cierre_id INTEGER REFERENCES cierres_caja(id) ON DELETE SET NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  origen TEXT NOT NULL DEFAULT 'manual',
  pedido_id INTEGER,
  caja TEXT NOT NULL DEFAULT 'principal',
  equipo TEXT,
  tras_cierre INTEGER
);

CREATE TABLE IF NOT EXISTS caja_motivos (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  tipo TEXT NOT NULL,
  texto TEXT NOT NULL,
  clave TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (tipo, clave)
);

-- Own invoices. fact_reabiertas marks settled orders whose payment was undone after their invoice.
CREATE TABLE IF NOT EXISTS fact_facturas (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  serie TEXT NOT NULL,
  anio INTEGER NOT NULL,
  numero INTEGER NOT NULL,
  numero_texto TEXT NOT NULL,
  tipo TEXT NOT NULL CHECK (tipo IN ('simplificada', 'completa', 'rectificativa')),
  estado TEXT NOT NULL DEFAULT 'emitida' CHECK (estado IN ('emitida', 'anulada', 'modificada')),
  pedido_id INTEGER REFERENCES pedidos(id) ON DELETE SET NULL,
  fecha TEXT NOT NULL,
  emitida_at TEXT NOT NULL DEFAULT (datetime('now')),
  cliente_id INTEGER REFERENCES clientes(id) ON DELETE SET NULL,
  cliente_nif TEXT,
  cliente_nombre TEXT,
  cliente_direccion TEXT,
  cliente_cp TEXT,
  cliente_localidad TEXT,
  cliente_provincia TEXT,
  cliente_email TEXT,
  forma_pago TEXT,
  base INTEGER NOT NULL DEFAULT 0,
  iva INTEGER NOT NULL DEFAULT 0,
  total INTEGER NOT NULL DEFAULT 0,
  total_original INTEGER,
  rectifica_id INTEGER REFERENCES fact_facturas(id) ON DELETE SET NULL,
  reemplazada_por_id INTEGER REFERENCES fact_facturas(id) ON DELETE SET NULL,
  rehecha_de_id INTEGER REFERENCES fact_facturas(id) ON DELETE SET NULL,
  importe_rectificado INTEGER,
  motivo TEXT,
  nota TEXT,
  origen TEXT NOT NULL DEFAULT 'tpv',
  editada_veces INTEGER NOT NULL DEFAULT 0,
  usuario_id INTEGER REFERENCES usuarios(id) ON DELETE SET NULL,
  usuario_nombre TEXT,
  anulada_at TEXT,
  devolucion TEXT,
  desglose_json TEXT,
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (serie, anio, numero)
);

CREATE TABLE IF NOT EXISTS fact_lineas (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  factura_id INTEGER NOT NULL REFERENCES fact_facturas(id) ON DELETE CASCADE,
  orden INTEGER NOT NULL DEFAULT 0,
  descripcion TEXT NOT NULL,
  cantidad REAL NOT NULL DEFAULT 1,
  precio_unitario INTEGER NOT NULL DEFAULT 0,
  descuento INTEGER NOT NULL DEFAULT 0,
  iva_porcentaje REAL NOT NULL DEFAULT 10,
  base INTEGER NOT NULL DEFAULT 0,
  cuota INTEGER NOT NULL DEFAULT 0,
  total INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS fact_contadores (
  serie TEXT NOT NULL,
  anio INTEGER NOT NULL,
  ultimo INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (serie, anio)
);

CREATE TABLE IF NOT EXISTS fact_auditoria (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  factura_id INTEGER REFERENCES fact_facturas(id) ON DELETE SET NULL,
  numero_texto TEXT,
  accion TEXT NOT NULL,
  usuario_id INTEGER,
  usuario_nombre TEXT,
  motivo TEXT,
  antes_json TEXT,
  despues_json TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS fact_sin_factura (
  pedido_id INTEGER PRIMARY KEY,
  motivo TEXT,
  usuario_nombre TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS fact_reabiertas (
  pedido_id INTEGER PRIMARY KEY REFERENCES pedidos(id) ON DELETE CASCADE,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS envio_destinos (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  canal TEXT NOT NULL,
  destino TEXT NOT NULL,
  clave TEXT NOT NULL,
  veces INTEGER NOT NULL DEFAULT 1,
  usado_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (canal, clave)
);

-- Outside invoicing: the provider's queue, the tax agency's record chain, and full invoices asked by the office
CREATE TABLE IF NOT EXISTS facturas (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  estado TEXT NOT NULL DEFAULT 'pendiente' CHECK (estado IN ('pendiente', 'enviado', 'error')),
  referencia_externa TEXT,
  url_pdf TEXT,
  intentos INTEGER NOT NULL DEFAULT 0,
  ultimo_error TEXT,
  en_duda INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- A record outlives its order: its number and its place in the chain are taken for good
CREATE TABLE IF NOT EXISTS verifactu_registros (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pedido_id INTEGER NOT NULL,
  serie TEXT NOT NULL,
  numero INTEGER NOT NULL,
  num_serie_factura TEXT NOT NULL,
  fecha_expedicion TEXT NOT NULL,
  tipo_factura TEXT NOT NULL DEFAULT 'F2',
  cuota_total INTEGER NOT NULL,
  importe_total INTEGER NOT NULL,
  huella_anterior TEXT,
  huella_actual TEXT NOT NULL,
  fecha_hora_huso_gen_registro TEXT NOT NULL,
  xml_firmado TEXT NOT NULL,
  qr_url TEXT NOT NULL,
  csv_rvs TEXT,
  estado TEXT NOT NULL DEFAULT 'PENDING' CHECK (estado IN ('PENDING', 'SYNCHRONIZED', 'ERROR')),
  intentos INTEGER NOT NULL DEFAULT 0,
  ultimo_error TEXT,
  pudo_llegar INTEGER NOT NULL DEFAULT 0,
  fallos_soap INTEGER NOT NULL DEFAULT 0,
  origen TEXT NOT NULL DEFAULT 'local',
  destinatario_nif TEXT,
  destinatario_nombre TEXT,
  destinatario_direccion TEXT,
  factura_sustituida TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (serie, numero)
);

CREATE TABLE IF NOT EXISTS solicitudes_factura (
  solicitud_id TEXT PRIMARY KEY,
  factura_id TEXT,
  factura_numero TEXT,
  nif TEXT,
  razon_social TEXT,
  direccion TEXT,
  cp TEXT,
  municipio TEXT,
  creada TEXT,
  estado TEXT NOT NULL DEFAULT 'recibida' CHECK (estado IN ('recibida', 'emitiendo', 'emitida', 'rechazada')),
  pedido_id INTEGER,
  registro_max INTEGER,
  facturas_max INTEGER,
  codigo TEXT,
  motivo TEXT,
  registro_id INTEGER,
  referencia TEXT,
  serie TEXT,
  fecha_hora TEXT,
  resultado_enviado INTEGER NOT NULL DEFAULT 0,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  factura_propia_id INTEGER
);

CREATE TABLE IF NOT EXISTS facturas_pdf (
  ref TEXT PRIMARY KEY,
  pdf BLOB NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- Delivery: shift close-outs, changes still to be sent, what the central server knows, and web accesses
CREATE TABLE IF NOT EXISTS cierres_turno_repartidor (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  repartidor_id INTEGER NOT NULL REFERENCES repartidores(id) ON DELETE CASCADE,
  desde TEXT NOT NULL,
  hasta TEXT NOT NULL,
  pedidos_contados INTEGER NOT NULL DEFAULT 0,
  efectivo_total INTEGER NOT NULL DEFAULT 0,
  fondo INTEGER NOT NULL DEFAULT 0,
  propina_efectivo INTEGER NOT NULL DEFAULT 0,
  propina_tarjeta INTEGER NOT NULL DEFAULT 0,
  detalle_json TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  entregado INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS reparto_marcas (
  pedido_id INTEGER PRIMARY KEY,
  creada_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS reparto_master (
  pedido_id INTEGER PRIMARY KEY,
  enviado TEXT NOT NULL,
  enviado_at TEXT NOT NULL DEFAULT (datetime('now')),
  en_duda TEXT
);

CREATE TABLE IF NOT EXISTS acceso_web_reparto (
  uuid TEXT PRIMARY KEY,
  nombre TEXT NOT NULL UNIQUE COLLATE NOCASE,
  rol TEXT NOT NULL CHECK (rol IN ('dueno', 'encargado', 'repartidor')),
  repartidor_id INTEGER REFERENCES repartidores(id) ON DELETE SET NULL,
  activo INTEGER NOT NULL DEFAULT 1,
  pin_bcrypt TEXT NOT NULL,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- Payments through the central server: links, and what drivers collected (never twice by cobro_id)
CREATE TABLE IF NOT EXISTS pagos_master (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  pago_ref TEXT NOT NULL UNIQUE,
  pedido_id INTEGER NOT NULL REFERENCES pedidos(id) ON DELETE CASCADE,
  importe INTEGER NOT NULL,
  master_pago_id TEXT,
  url TEXT,
  caduca TEXT,
  propina INTEGER,
  estado TEXT NOT NULL DEFAULT 'enlace' CHECK (estado IN ('enlace', 'pagado', 'discrepante')),
  detalle TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS cobros_efectivo_master (
  cobro_id TEXT PRIMARY KEY,
  pedido_id INTEGER,
  importe INTEGER NOT NULL,
  recibido INTEGER,
  cambio INTEGER,
  propina INTEGER,
  repartidor_id TEXT,
  repartidor_nombre TEXT,
  confirmado_en TEXT,
  estado TEXT NOT NULL,
  registrado_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS cobros_datafono_master (
  cobro_id TEXT PRIMARY KEY,
  pedido_id INTEGER,
  importe INTEGER NOT NULL,
  propina INTEGER,
  repartidor_id TEXT,
  repartidor_nombre TEXT,
  confirmado_en TEXT,
  forma_pago_prevista TEXT,
  estado TEXT NOT NULL,
  registrado_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- Central server: events still to be sent, PIN hashes of its users, and the office's changes and marks
CREATE TABLE IF NOT EXISTS cola_eventos_master (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  event_id TEXT NOT NULL UNIQUE,
  tipo TEXT NOT NULL,
  severidad TEXT NOT NULL DEFAULT 'info' CHECK (severidad IN ('info', 'warning', 'error')),
  ocurrido_en TEXT NOT NULL,
  duracion_s INTEGER,
  detalles TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS usuarios_pin_master (
  uuid TEXT PRIMARY KEY,
  pin_bcrypt TEXT NOT NULL,
  updated_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS oficina_marcas (
  tipo TEXT NOT NULL,
  ref TEXT NOT NULL,
  creada_at TEXT NOT NULL DEFAULT (datetime('now')),
  PRIMARY KEY (tipo, ref)
);

CREATE TABLE IF NOT EXISTS oficina_cambios (
  seq INTEGER PRIMARY KEY AUTOINCREMENT,
  tipo TEXT NOT NULL CHECK (tipo IN ('ventas', 'facturas', 'cierres', 'anulaciones', 'descuentos')),
  registro_id TEXT NOT NULL,
  payload TEXT NOT NULL,
  estado TEXT NOT NULL DEFAULT 'pendiente' CHECK (estado IN ('pendiente', 'confirmado', 'rechazado')),
  intentos INTEGER NOT NULL DEFAULT 0,
  ultimo_error TEXT,
  creado_at TEXT NOT NULL DEFAULT (datetime('now')),
  confirmado_at TEXT,
  enviado_at TEXT
);

-- The orders that the office may have as sales, remembered after their changes are purged
CREATE TABLE IF NOT EXISTS oficina_ventas_enviadas (
  id INTEGER PRIMARY KEY,
  enviada_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- Management web: its change feed, the feed's counters, and costs in euros
CREATE TABLE IF NOT EXISTS gestion_marcas (
  tipo TEXT NOT NULL,
  ref TEXT NOT NULL,
  creada_at TEXT NOT NULL DEFAULT (datetime('now')),
  PRIMARY KEY (tipo, ref)
);

CREATE TABLE IF NOT EXISTS gestion_cambios (
  seq INTEGER PRIMARY KEY,
  tipo TEXT NOT NULL CHECK (tipo IN ('ventas', 'cierres', 'anulaciones', 'descuentos', 'facturas')),
  registro_id TEXT NOT NULL,
  payload TEXT NOT NULL,
  creado_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS gestion_seq (
  clave TEXT PRIMARY KEY,
  valor INTEGER NOT NULL DEFAULT 0
);

CREATE TABLE IF NOT EXISTS gestion_costes_opcion (
  opcion_ref TEXT NOT NULL,
  producto_ref TEXT NOT NULL DEFAULT '',
  coste REAL NOT NULL,
  PRIMARY KEY (opcion_ref, producto_ref)
);

-- Online menu and telephone
CREATE TABLE IF NOT EXISTS pedidos_web (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  externo_id INTEGER NOT NULL,
  -- The address and token that it last came through, as a short hash: each shop numbers its own orders.
  destino TEXT NOT NULL DEFAULT '',
  codigo TEXT,
  pedido_id INTEGER REFERENCES pedidos(id) ON DELETE SET NULL,
  estado_web TEXT NOT NULL DEFAULT 'recibido' CHECK (estado_web IN ('recibido', 'aceptado', 'rechazado')),
  ack_pendiente INTEGER NOT NULL DEFAULT 0,
  devolucion_pendiente INTEGER NOT NULL DEFAULT 0,
  -- The customer has his money back: it is never owed again.
  devuelto INTEGER NOT NULL DEFAULT 0,
  -- Its rejection gave the stock back, so deleting or restoring the order moves none.
  stock_devuelto INTEGER NOT NULL DEFAULT 0,
  minutos INTEGER,
  motivo_rechazo TEXT,
  total INTEGER,
  payload_json TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now')),
  updated_at TEXT NOT NULL DEFAULT (datetime('now')),
  UNIQUE (externo_id, destino)
);

CREATE TABLE IF NOT EXISTS cartaweb_fotos (
  producto_id INTEGER PRIMARY KEY REFERENCES productos(id) ON DELETE CASCADE,
  huella TEXT NOT NULL,
  subida_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS llamadas_rechazadas (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  numero TEXT,
  motivo TEXT NOT NULL CHECK (motivo IN ('saturado', 'pausa')),
  pendientes INTEGER,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

-- History of updates and of backup copies
CREATE TABLE IF NOT EXISTS actualizaciones (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  evento TEXT NOT NULL,
  version TEXT,
  detalle TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);

CREATE TABLE IF NOT EXISTS copias_seguridad (
  id INTEGER PRIMARY KEY AUTOINCREMENT,
  estado TEXT NOT NULL CHECK (estado IN ('ok', 'error')),
  ruta TEXT,
  tamano_bytes INTEGER,
  detalle TEXT,
  created_at TEXT NOT NULL DEFAULT (datetime('now'))
);
