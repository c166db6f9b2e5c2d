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

/** `este`: the one that asks. */
export type TerminalEnLista = Terminal & { conectado: boolean; este: boolean };

/** What GET /api/terminal answers. */
export interface ListaDeTerminales {
  terminales: TerminalEnLista[];
  activos: number;
  principal: { nombre: string; este: boolean };
}

/** How far a PC that has just become the principal has got with taking over. */
export interface ProgresoDeRelevo {
  fase: 'activando' | 'restaurando' | 'reiniciando' | 'error';
  mensaje: string;
}
