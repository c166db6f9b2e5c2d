/*
 * Searches the customer records as the user types and hands the chosen one to the parent. The
 * trimmed text drives an effect that waits for a pause, asks the API and fills the list of
 * buttons. Choosing one clears the text, which also closes the list.
 */
import { useEffect, useState } from 'react';
import { conPuntos } from '../../../comun/textos.ts';
import type { ClienteFiscal } from '../../../comun/tipos/cliente.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { Campo, Entrada } from '../Campo.tsx';
import estilos from './BuscarClienteFiscal.module.css';

/**
 * Keys pressed at 0, 100 and 200 ms cause one request, at about 450 ms.
 */
const PAUSA_MS = 250;

export function BuscarClienteFiscal({
  disabled,
  alElegir,
}: {
  disabled: boolean;
  alElegir(ficha: ClienteFiscal): void;
}) {
  const [texto, ponerTexto] = useState('');
  const [fichas, ponerFichas] = useState<ClienteFiscal[]>([]);
  // Trimmed before it reaches the effect, so a space added at the end does not search again.
  const buscado = texto.trim();

  useEffect(() => {
    if (buscado.length < 2) return ponerFichas([]);
    // Clearing the timer cannot stop a request already sent. This flag makes its late answer be
    // ignored, or results for "ma" could replace those for "mar".
    let vigente = true;
    const reloj = setTimeout(async () => {
      // A failed search shows as an empty list, with no message.
      const halladas = await clienteApi.buscarClientesFiscal(buscado).catch(() => []);
      if (vigente) ponerFichas(halladas);
    }, PAUSA_MS);
    return () => {
      vigente = false;
      clearTimeout(reloj);
    };
  }, [buscado]);

  return (
    <>
      <Campo rotulo="Buscar un cliente de la ficha (nombre, teléfono o NIF)">
        <Entrada
          placeholder="Escribe para buscar…"
          disabled={disabled}
          value={texto}
          onChange={(evento) => ponerTexto(evento.target.value)}
        />
      </Campo>
      {fichas.length > 0 && (
        <div className={estilos.lista}>
          {fichas.map((ficha) => (
            <button
              key={ficha.id}
              type="button"
              className={estilos.cliente}
              disabled={disabled}
              onClick={() => {
                ponerTexto('');
                alElegir(ficha);
              }}
            >
              <b>{ficha.razon_social || ficha.nombre || 'Sin nombre'}</b>
              <small>{conPuntos(ficha.nif, ficha.telefono, ficha.direccion_fiscal || ficha.direccion)}</small>
            </button>
          ))}
        </div>
      )}
    </>
  );
}
