// How the local network reaches this PC.

interface Red {
  nombre: string;
  /** As Windows names it: «Public», «Private»… */
  categoria: string;
}

export interface EstadoCortafuegos {
  soportado: boolean;
  /** `bloqueada`: Windows forbids it, whatever other rules allow. */
  estado: 'activa' | 'bloqueada' | 'otra-ruta' | 'desactivada' | 'no' | 'desconocido';
  redes: Red[];
}

export interface DireccionLocal {
  interfaz: string;
  direccion: string;
  url: string;
}

/** What GET /api/red answers. */
export interface EstadoDeRed {
  puerto: number;
  direcciones: DireccionLocal[];
  firewall: EstadoCortafuegos & { regla: string };
  token_activo: boolean;
  /** One is set, and no device can have it: this PC cannot read it. */
  token_ilegible: boolean;
  /** Since the first was paired, no other device comes in without the token. */
  hay_terminales: boolean;
}
