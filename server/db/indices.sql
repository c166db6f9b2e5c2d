-- Every index of the base. It runs at the end of each migration, when all columns exist.
-- A partial index serves a query only if the query writes the same condition as a literal.

-- Orders: boards, tills and drivers ask by state, by time and by the moment of payment
CREATE INDEX IF NOT EXISTS idx_pedidos_estado ON pedidos (estado, created_at);
CREATE INDEX IF NOT EXISTS idx_pedidos_created ON pedidos (created_at);
CREATE INDEX IF NOT EXISTS idx_pedidos_cliente ON pedidos (cliente_id, created_at);
CREATE INDEX IF NOT EXISTS idx_pedidos_pagado ON pedidos (coalesce(pagado_at, updated_at)) WHERE estado_pago = 'pagado';
CREATE INDEX IF NOT EXISTS idx_pedidos_cobrado_caja ON pedidos (coalesce(cobrado_caja, 'principal'), coalesce(pagado_at, updated_at)) WHERE estado_pago = 'pagado';
CREATE INDEX IF NOT EXISTS idx_pedidos_tras_cierre ON pedidos (tras_cierre) WHERE tras_cierre IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_pedidos_sin_pagar ON pedidos (estado, created_at) WHERE estado_pago <> 'pagado';
CREATE INDEX IF NOT EXISTS idx_pedidos_retenidos ON pedidos (estado_pago) WHERE cocina_retenida = 1;
CREATE INDEX IF NOT EXISTS idx_pedidos_avisador ON pedidos (created_at) WHERE avisador IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_pedidos_evento ON pedidos (created_at) WHERE evento IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_pedidos_repartidor ON pedidos (repartidor_id, hora_salida) WHERE repartidor_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_pedidos_en_mano ON pedidos (en_mano_de) WHERE en_mano_de IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_pedidos_repartidor_estado ON pedidos (repartidor_id, estado) WHERE repartidor_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_pedidos_vuelta ON pedidos (hora_vuelta);
CREATE UNIQUE INDEX IF NOT EXISTS idx_pedidos_voz_llamada ON pedidos (voz_llamada_id) WHERE voz_llamada_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_items_pedido_pedido ON items_pedido (pedido_id);
CREATE INDEX IF NOT EXISTS idx_items_pedido_producto ON items_pedido (producto_id);
CREATE INDEX IF NOT EXISTS idx_items_pedido_invitados ON items_pedido (pedido_id) WHERE invitacion_tipo IS NOT NULL OR precio_sin_dto IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_items_anulados_pedido ON items_anulados (pedido_id);
CREATE INDEX IF NOT EXISTS idx_items_anulados_producto ON items_anulados (producto_id);
CREATE INDEX IF NOT EXISTS idx_pedido_historial_pedido ON pedido_historial (pedido_id);
CREATE INDEX IF NOT EXISTS idx_notificaciones_pedido ON notificaciones (pedido_id, estado);
CREATE INDEX IF NOT EXISTS idx_notificaciones_estado ON notificaciones (estado);
CREATE INDEX IF NOT EXISTS idx_pedidos_anulados_fecha ON pedidos_anulados (anulado_at);
CREATE INDEX IF NOT EXISTS idx_pedidos_anulados_pedido ON pedidos_anulados (pedido_id);
CREATE INDEX IF NOT EXISTS idx_pedidos_anulados_creado ON pedidos_anulados (pedido_creado_en);
CREATE INDEX IF NOT EXISTS idx_pedidos_anulados_pendientes ON pedidos_anulados (anulado_at) WHERE restaurado_en IS NULL;
CREATE INDEX IF NOT EXISTS idx_anulaciones_registro_fecha ON anulaciones_registro (created_at);
CREATE INDEX IF NOT EXISTS idx_anulaciones_registro_pedido ON anulaciones_registro (pedido_id);
CREATE INDEX IF NOT EXISTS idx_impresiones_pedido ON impresiones (pedido_id, estado);
CREATE INDEX IF NOT EXISTS idx_impresiones_estado ON impresiones (estado);
CREATE INDEX IF NOT EXISTS idx_impresiones_cocina_estado ON impresiones_cocina (estado);
CREATE INDEX IF NOT EXISTS idx_cambios_a_cocina_pedido ON cambios_a_cocina (pedido_id);

-- Catalogue and stock
CREATE INDEX IF NOT EXISTS idx_productos_categoria ON productos (categoria_id);
CREATE INDEX IF NOT EXISTS idx_productos_nombre ON productos (lower(trim(nombre)));
CREATE INDEX IF NOT EXISTS idx_producto_opciones_producto ON producto_opciones (producto_id);
CREATE INDEX IF NOT EXISTS idx_producto_ingredientes_producto ON producto_ingredientes (producto_id);
CREATE INDEX IF NOT EXISTS idx_categoria_extras_categoria ON categoria_extras (categoria_id);
CREATE INDEX IF NOT EXISTS idx_categoria_extra_precios_categoria ON categoria_extra_precios (categoria_id);
CREATE INDEX IF NOT EXISTS idx_producto_grupos_producto ON producto_grupos (producto_id);
CREATE UNIQUE INDEX IF NOT EXISTS idx_producto_grupos_uid ON producto_grupos (uid);
CREATE INDEX IF NOT EXISTS idx_producto_grupo_opciones_grupo ON producto_grupo_opciones (grupo_id);
CREATE INDEX IF NOT EXISTS idx_producto_grupo_opciones_producto ON producto_grupo_opciones (producto_id);
CREATE UNIQUE INDEX IF NOT EXISTS idx_producto_grupo_opciones_uid ON producto_grupo_opciones (uid);
CREATE INDEX IF NOT EXISTS idx_stock_movimientos_articulo ON stock_movimientos (articulo, seq);
CREATE INDEX IF NOT EXISTS idx_stock_movimientos_gseq ON stock_movimientos (gseq);
CREATE INDEX IF NOT EXISTS idx_mermas_fecha ON mermas (created_at);
CREATE INDEX IF NOT EXISTS idx_mermas_producto ON mermas (producto_id);
CREATE INDEX IF NOT EXISTS idx_mermas_gseq ON mermas (gseq);
CREATE INDEX IF NOT EXISTS idx_mermas_eliminadas_gseq ON mermas_eliminadas (gseq);

-- Staff
CREATE UNIQUE INDEX IF NOT EXISTS idx_camareros_codigo ON camareros (codigo_hash) WHERE codigo_hash IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_fichajes_usuario ON fichajes (usuario_id, seq);
CREATE INDEX IF NOT EXISTS idx_fichajes_fecha ON fichajes (fecha_hora);
CREATE INDEX IF NOT EXISTS idx_fichajes_gseq ON fichajes (gseq);
CREATE INDEX IF NOT EXISTS idx_fichajes_camareros_camarero ON fichajes_camareros (camarero_id, seq);
CREATE INDEX IF NOT EXISTS idx_fichajes_camareros_fecha ON fichajes_camareros (fecha_hora);
CREATE INDEX IF NOT EXISTS idx_fichajes_camareros_gseq ON fichajes_camareros (gseq);

-- Payments and the till
CREATE INDEX IF NOT EXISTS idx_pagos_pedido ON pagos (pedido_id);
CREATE INDEX IF NOT EXISTS idx_pagos_fecha ON pagos (created_at);
CREATE INDEX IF NOT EXISTS idx_pagos_referencia ON pagos (referencia_externa) WHERE referencia_externa IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_pagos_referencias_pago ON pagos_referencias (pago_id);
CREATE INDEX IF NOT EXISTS idx_cobros_pedido_pedido ON cobros_pedido (pedido_id);
CREATE INDEX IF NOT EXISTS idx_cobros_pedido_fecha ON cobros_pedido (created_at);
CREATE INDEX IF NOT EXISTS idx_cobros_pedido_caja ON cobros_pedido (coalesce(caja, 'principal'), created_at);
CREATE INDEX IF NOT EXISTS idx_cobros_pedido_tras_cierre ON cobros_pedido (tras_cierre) WHERE tras_cierre IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_cobros_pedido_en_mano ON cobros_pedido (en_mano_de) WHERE en_mano_de IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_cobros_pedido_pago ON cobros_pedido (pago_id) WHERE pago_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_cobros_pedido_master ON cobros_pedido (master_pago_id) WHERE master_pago_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_pagos_master_pedido ON pagos_master (pedido_id);
CREATE INDEX IF NOT EXISTS idx_pagos_master_pago ON pagos_master (master_pago_id);
CREATE INDEX IF NOT EXISTS idx_cobros_efectivo_master_pedido ON cobros_efectivo_master (pedido_id);
CREATE INDEX IF NOT EXISTS idx_cobros_datafono_master_pedido ON cobros_datafono_master (pedido_id);
CREATE INDEX IF NOT EXISTS idx_cierres_caja_hasta ON cierres_caja (hasta);
CREATE INDEX IF NOT EXISTS idx_cierres_caja_caja ON cierres_caja (caja, id);
CREATE INDEX IF NOT EXISTS idx_salidas_caja_fecha ON salidas_caja (created_at);
CREATE INDEX IF NOT EXISTS idx_salidas_caja_cierre ON salidas_caja (cierre_id, created_at);
CREATE INDEX IF NOT EXISTS idx_salidas_caja_caja ON salidas_caja (caja, created_at);
CREATE INDEX IF NOT EXISTS idx_salidas_caja_proveedor ON salidas_caja (proveedor_id, created_at);
CREATE INDEX IF NOT EXISTS idx_salidas_caja_repartidor ON salidas_caja (repartidor_id, created_at) WHERE repartidor_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_salidas_caja_factura ON salidas_caja (factura_id) WHERE factura_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_salidas_caja_gseq ON salidas_caja (gseq);
CREATE INDEX IF NOT EXISTS idx_salidas_caja_eliminadas_gseq ON salidas_caja_eliminadas (gseq);
CREATE INDEX IF NOT EXISTS idx_cajon_aperturas_fecha ON cajon_aperturas (created_at);
CREATE INDEX IF NOT EXISTS idx_cajon_aperturas_cierre ON cajon_aperturas (cierre_id, created_at);
CREATE INDEX IF NOT EXISTS idx_cajon_aperturas_movimiento ON cajon_aperturas (movimiento_id) WHERE movimiento_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_cierres_turno_repartidor ON cierres_turno_repartidor (repartidor_id, hasta);

-- Invoices
CREATE INDEX IF NOT EXISTS idx_fact_facturas_pedido ON fact_facturas (pedido_id, estado);
CREATE INDEX IF NOT EXISTS idx_fact_facturas_fecha ON fact_facturas (fecha, estado);
CREATE INDEX IF NOT EXISTS idx_fact_facturas_emitida ON fact_facturas (emitida_at);
CREATE INDEX IF NOT EXISTS idx_fact_facturas_anulada ON fact_facturas (anulada_at) WHERE estado = 'anulada';
CREATE INDEX IF NOT EXISTS idx_fact_facturas_cliente ON fact_facturas (cliente_id) WHERE cliente_id IS NOT NULL;
CREATE INDEX IF NOT EXISTS idx_fact_lineas_factura ON fact_lineas (factura_id);
CREATE INDEX IF NOT EXISTS idx_fact_auditoria_factura ON fact_auditoria (factura_id, id);
CREATE INDEX IF NOT EXISTS idx_facturas_pedido ON facturas (pedido_id, estado);
CREATE INDEX IF NOT EXISTS idx_facturas_estado ON facturas (estado);
CREATE INDEX IF NOT EXISTS idx_verifactu_registros_pedido ON verifactu_registros (pedido_id);
CREATE INDEX IF NOT EXISTS idx_verifactu_registros_estado ON verifactu_registros (estado);
CREATE INDEX IF NOT EXISTS idx_verifactu_registros_creado ON verifactu_registros (created_at);

-- Feeds to the office and the management web, web orders and calls
CREATE INDEX IF NOT EXISTS idx_oficina_cambios_tipo ON oficina_cambios (tipo, estado, seq);
CREATE INDEX IF NOT EXISTS idx_oficina_cambios_confirmado ON oficina_cambios (confirmado_at) WHERE estado = 'confirmado';
CREATE INDEX IF NOT EXISTS idx_oficina_cambios_registro ON oficina_cambios (tipo, registro_id, seq);
CREATE INDEX IF NOT EXISTS idx_gestion_cambios_tipo ON gestion_cambios (tipo, seq);
CREATE INDEX IF NOT EXISTS idx_gestion_cambios_registro ON gestion_cambios (tipo, registro_id, seq);
CREATE INDEX IF NOT EXISTS idx_pedidos_web_pedido ON pedidos_web (pedido_id);
CREATE INDEX IF NOT EXISTS idx_pedidos_web_ack ON pedidos_web (id) WHERE ack_pendiente = 1;
CREATE INDEX IF NOT EXISTS idx_pedidos_web_devolucion ON pedidos_web (id) WHERE devolucion_pendiente = 1;
CREATE INDEX IF NOT EXISTS idx_llamadas_rechazadas_fecha ON llamadas_rechazadas (created_at);
