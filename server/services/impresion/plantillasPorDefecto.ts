// The ticket layouts that the system has written by itself, to tell them from one that the owner edited.

interface DisenoDeTabla {
  /** What identifies the order, under the restaurant's details. */
  pedido: string;
  conCamarero?: boolean;
}

const disenoDeTabla = ({ pedido, conCamarero = true }: DisenoDeTabla): string =>
  `[CENTRAR][NEGRITA]{{local}}[/NEGRITA]
{{nif}}
{{direccion_local}}

${pedido}
[NEGRITA]{{tipo_pedido}}[/NEGRITA]
{{fecha}} {{hora}}${conCamarero ? '\n{{camarero}}' : ''}[/CENTRAR]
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

export const PLANTILLA_POR_DEFECTO = disenoDeTabla({
  pedido: `Pedido Nº [NEGRITA][GRANDE]{{numero_pedido}}[/GRANDE][/NEGRITA]
{{factura}}
{{avisador}}`,
});

const AVISADOR_GRANDE = '[NEGRITA][GRANDE]{{avisador}}[/GRANDE][/NEGRITA]';
const FACTURA_GRANDE = `[GRANDE]{{factura}}[/GRANDE]
Pedido: {{numero_pedido}}
${AVISADOR_GRANDE}`;

const disenoDeLista = (cabecera: string, raya: string, final: string): string => `${cabecera}
Fecha: {{fecha}}
Hora: {{hora}}

Nº pedido: {{numero_pedido}}
Cliente: {{cliente}}
Telefono: {{telefono}}
Tipo: {{tipo}}
Direccion: {{direccion}}

${raya}
[NEGRITA]PEDIDO:[/NEGRITA]
{{items}}

${raya}
Base imponible: {{subtotal}}
IVA ({{iva_porcentaje}}%): {{iva}}
[NEGRITA]TOTAL: {{total}}[/NEGRITA]
================================

[CENTRAR]{{qr}}[/CENTRAR]

${final}
`;

export const PLANTILLAS_POR_DEFECTO_ANTERIORES: readonly string[] = [
  disenoDeTabla({ pedido: `Pedido: {{numero_pedido}}\n{{factura}}\n${AVISADOR_GRANDE}` }),
  disenoDeTabla({ pedido: FACTURA_GRANDE }),
  disenoDeTabla({ pedido: FACTURA_GRANDE, conCamarero: false }),
  disenoDeLista(
    `[CENTRAR]================================
[NEGRITA]{{local}}[/NEGRITA]
[CENTRAR]===============================`,
    '------------------------------------------',
    '[CENTRAR]Gracias por su pedido',
  ),
  disenoDeLista(
    `[CENTRAR]================================
[NEGRITA]{{local}}[/NEGRITA]
================================[/CENTRAR]`,
    '--------------------------------',
    '[CENTRAR]Gracias por su pedido[/CENTRAR]',
  ),
];
