// The layouts of the customer ticket that the system writes by itself. A restaurant's file with one of these texts was
// never edited, and follows the default. To change the default, first add its present text to the former ones: a run
// from the repository then brings its `ticket-plantilla.txt` up to date too.

export const PLANTILLA_POR_DEFECTO = `[CENTRAR][NEGRITA]{{local}}[/NEGRITA]
{{nif}}
{{direccion_local}}

Pedido Nº [NEGRITA][GRANDE]{{numero_pedido}}[/GRANDE][/NEGRITA]
{{factura}}
{{avisador}}
[NEGRITA]{{tipo_pedido}}[/NEGRITA]
{{fecha}} {{hora}}
{{camarero}}[/CENTRAR]
{{datos_cliente}}
------------------------------------------------
{{cabecera_items}}
------------------------------------------------
{{tabla_items}}
================================================
[GRANDE]{{total_grande}}[/GRANDE]
{{bases_iva}}

[CENTRAR]{{qr}}[/CENTRAR]

[CENTRAR]Gracias por su pedido
`;

/** As they stand on the disks of restaurants. */
export const PLANTILLAS_POR_DEFECTO_ANTERIORES: readonly string[] = [
  `[CENTRAR][NEGRITA]{{local}}[/NEGRITA]
{{nif}}
{{direccion_local}}

Pedido: {{numero_pedido}}
{{factura}}
[NEGRITA][GRANDE]{{avisador}}[/GRANDE][/NEGRITA]
[NEGRITA]{{tipo_pedido}}[/NEGRITA]
{{fecha}} {{hora}}
{{camarero}}[/CENTRAR]
{{datos_cliente}}
------------------------------------------------
{{cabecera_items}}
------------------------------------------------
{{tabla_items}}
================================================
[GRANDE]{{total_grande}}[/GRANDE]
{{bases_iva}}

[CENTRAR]{{qr}}[/CENTRAR]

[CENTRAR]Gracias por su pedido
`,
  `[CENTRAR][NEGRITA]{{local}}[/NEGRITA]
{{nif}}
{{direccion_local}}

[GRANDE]{{factura}}[/GRANDE]
Pedido: {{numero_pedido}}
[NEGRITA][GRANDE]{{avisador}}[/GRANDE][/NEGRITA]
[NEGRITA]{{tipo_pedido}}[/NEGRITA]
{{fecha}} {{hora}}
{{camarero}}[/CENTRAR]
{{datos_cliente}}
------------------------------------------------
{{cabecera_items}}
------------------------------------------------
{{tabla_items}}
================================================
[GRANDE]{{total_grande}}[/GRANDE]
{{bases_iva}}

[CENTRAR]{{qr}}[/CENTRAR]

[CENTRAR]Gracias por su pedido
`,
  `[CENTRAR][NEGRITA]{{local}}[/NEGRITA]
{{nif}}
{{direccion_local}}

[GRANDE]{{factura}}[/GRANDE]
Pedido: {{numero_pedido}}
[NEGRITA][GRANDE]{{avisador}}[/GRANDE][/NEGRITA]
[NEGRITA]{{tipo_pedido}}[/NEGRITA]
{{fecha}} {{hora}}[/CENTRAR]
{{datos_cliente}}
------------------------------------------------
{{cabecera_items}}
------------------------------------------------
{{tabla_items}}
================================================
[GRANDE]{{total_grande}}[/GRANDE]
{{bases_iva}}

[CENTRAR]{{qr}}[/CENTRAR]

[CENTRAR]Gracias por su pedido
`,
  `[CENTRAR]================================
[NEGRITA]{{local}}[/NEGRITA]
[CENTRAR]===============================
Fecha: {{fecha}}
Hora: {{hora}}

Nº pedido: {{numero_pedido}}
Cliente: {{cliente}}
Telefono: {{telefono}}
Tipo: {{tipo}}
Direccion: {{direccion}}

------------------------------------------
[NEGRITA]PEDIDO:[/NEGRITA]
{{items}}

------------------------------------------
Base imponible: {{subtotal}}
IVA ({{iva_porcentaje}}%): {{iva}}
[NEGRITA]TOTAL: {{total}}[/NEGRITA]
================================

[CENTRAR]{{qr}}[/CENTRAR]

[CENTRAR]Gracias por su pedido
`,
  `[CENTRAR]================================
[NEGRITA]{{local}}[/NEGRITA]
================================[/CENTRAR]
Fecha: {{fecha}}
Hora: {{hora}}

Nº pedido: {{numero_pedido}}
Cliente: {{cliente}}
Telefono: {{telefono}}
Tipo: {{tipo}}
Direccion: {{direccion}}

--------------------------------
[NEGRITA]PEDIDO:[/NEGRITA]
{{items}}

--------------------------------
Base imponible: {{subtotal}}
IVA ({{iva_porcentaje}}%): {{iva}}
[NEGRITA]TOTAL: {{total}}[/NEGRITA]
================================

[CENTRAR]{{qr}}[/CENTRAR]

[CENTRAR]Gracias por su pedido[/CENTRAR]
`,
];
