/** A paired terminal as every answer shows it; its device id is `t<id>`. */
export interface Terminal {
  id: number;
  master_id: string | null;
  nombre: string;
  estado: 'activo' | 'revocado';
  ultimo_visto: string | null;
  ultima_ip: string | null;
  created_at: string;
}
