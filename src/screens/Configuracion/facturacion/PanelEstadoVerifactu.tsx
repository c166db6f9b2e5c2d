/*
 * Tells the owner how his invoices stand with the tax agency and lets him test the certificate.
 * Two server queries feed the banners: the overall situation, which avisoDeVerifactu turns into
 * one notice, and the history, from which the refused records are taken. The certificate check is
 * separate: it runs on a button press and its result lives in local state.
 */
import { ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import type { ComprobacionDeCertificado } from '../../../../comun/tipos/verifactu.ts';
import { Banda } from '../../../components/Banda.tsx';
import { Boton } from '../../../components/Boton.tsx';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { traerALaVista } from '../../../utils/traerALaVista.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Linea } from '../piezas/Bloque.tsx';
import { avisoDeVerifactu } from './avisoDeVerifactu.ts';

/**
 * An empty date becomes a dash, because new Date('') would be printed as "Invalid Date".
 */
const fechaDeCertificado = (fecha: string): string =>
  fecha ? new Date(fecha).toLocaleDateString('es-ES') : '—';

const MAX_RECHAZADOS = 5;

/** Whether invoices reach the tax agency, the last that it refused, and whether the certificate can be read. */
export function PanelEstadoVerifactu() {
  // The events alone are not enough: avisoDeVerifactu compares the wait with the clock, so the
  // notice can change with nothing new happening.
  const situacion = usarDatos((api) => api.getSituacionVerifactu(), {
    ambitos: ['config'],
    eventos: ['verifactu:actualizado', 'factura:actualizada'],
    cadaMs: 60_000,
  }).datos;
  const aviso = situacion && avisoDeVerifactu(situacion);
  const registros = usarDatos((api) => api.getHistorialVerifactu(), {
    eventos: ['verifactu:actualizado'],
  }).datos;
  // Filtering comes before slicing, so the limit counts refused records and not the whole history.
  // They stay in the order the server sends them.
  const rechazados = registros?.filter((registro) => registro.estado === 'ERROR').slice(0, MAX_RECHAZADOS);
  const [leido, ponerLeido] = useState<ComprobacionDeCertificado>();
  const { error, ejecutar } = usarAccion();

  async function comprobar() {
    // Clearing first takes the previous reading off the screen while the new check is running.
    ponerLeido(undefined);
    ponerLeido(await ejecutar(clienteApi.comprobarCertificadoVerifactu));
  }

  return (
    <>
      {aviso && (
        <Banda tipo={aviso.tipo}>
          <b>{aviso.titular}</b> {aviso.detalle}
        </Banda>
      )}
      {rechazados?.map(({ id, num_serie_factura, ultimo_error }) => (
        <Banda key={id} tipo="mal">
          Factura <b>{num_serie_factura}</b> sin registrar. {ultimo_error}.
        </Banda>
      ))}
      <Linea>
        <Boton icono={ShieldCheck} ocupado="Comprobando…" onClick={comprobar}>
          Comprobar certificado
        </Boton>
      </Linea>
      {error && (
        <Banda ref={traerALaVista} tipo="mal">
          {error}
        </Banda>
      )}
      {leido && (
        <Banda ref={traerALaVista} tipo={leido.caducado ? 'mal' : 'bien'}>
          Certificado leído correctamente — titular: <b>{leido.titular}</b>. Válido del{' '}
          {fechaDeCertificado(leido.validoDesde)} al {fechaDeCertificado(leido.validoHasta)}
          {leido.caducado && ' (CADUCADO)'}.
        </Banda>
      )}
    </>
  );
}
