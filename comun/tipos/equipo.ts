// The devices that sell and their tills. A till bears the id of the device that carries it.

export interface AjustesDeEquipo {
  equipo: string;
  cajaPropia: boolean;
  /** Its main tickets and its drawer pulse go out through its own printer. */
  imprimeTickets: boolean;
  impresora: string | null;
  /** Only on the principal while it has no till: the terminal till that receives its money. */
  cajaDestino?: string;
}

export interface Caja {
  /** `principal`, or `t` and the number of a paired terminal. */
  id: string;
  nombre: string;
  principal: boolean;
  estado: 'activo' | 'revocado';
}

export interface Equipo extends Caja, AjustesDeEquipo {
  /** Only on terminals. */
  ultimoVisto?: string | null;
}

export type EquipoConectado = Equipo & { conectado: boolean };

/** What PUT /api/equipos/:id takes; a missing field keeps its value. */
export interface CambiosDeEquipo {
  caja_propia?: boolean;
  imprime_tickets?: boolean;
  impresora_nombre?: string;
  /** Only for the principal. */
  caja_destino?: string;
}

/** `principalRecupera`: the till that was given up received the principal's money, so the principal has its own again. */
export type EquipoCambiado = EquipoConectado & { principalRecupera?: boolean };

export const PRINCIPAL = 'principal';
/** Stands for every till in filters. */
export const TODAS = 'todas';
