/** `supervisor` is the master PIN: it sets and changes the other two. */
export type TipoPin = 'supervisor' | 'invitaciones' | 'facturas';

export interface EstadoSupervisores {
  supervisor: { configurado: boolean; restablecido_en: string | null };
  invitaciones: { configurado: boolean };
  facturas: { configurado: boolean };
}
