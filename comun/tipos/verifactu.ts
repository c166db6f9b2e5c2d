/** The stored certificate, once it could be read; one that cannot is a refusal with its reason. */
export interface ComprobacionDeCertificado {
  ok: true;
  titular: string;
  /** ISO 8601. */
  validoDesde: string;
  validoHasta: string;
  caducado: boolean;
}
