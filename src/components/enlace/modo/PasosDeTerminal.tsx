// How a new PC finds its principal and is paired with it.

import { type FormEvent, useEffect, useState } from 'react';
import { PUERTO_POR_DEFECTO } from '../../../../comun/direccionDeRed.ts';
import type { PosConfig, PrincipalEnRed } from '../../../../comun/tipos/puente.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Banda } from '../../Banda.tsx';
import { Boton } from '../../Boton.tsx';
import { Campo, Entrada } from '../../Campo.tsx';
import { EntradaDigitos } from '../../EntradaNumero.tsx';
import { Vacio } from '../../Vacio.tsx';
import estilos from './AsistenteModo.module.css';

/**
 * The three fields that the pairing needs. A search result already has them, and a typed address
 * is given the same shape, so PasoCodigo does not know which way the principal was found.
 */
type Principal = Pick<PrincipalEnRed, 'nombre' | 'ip' | 'puerto'>;

interface PropsDePaso {
  posConfig: PosConfig;
  alVolver(): void;
}

/**
 * Two screens in one component: with no principal it shows the address form and the search
 * results, and with one it shows PasoCodigo. Both the form and the list move on by setting
 * principal, and clearing it comes back.
 */
export function PasosDeTerminal({ posConfig, alVolver }: PropsDePaso) {
  const [principal, ponerPrincipal] = useState<Principal>();
  // The port is kept as text while it is edited, and becomes a number only in continuar.
  const [aMano, ponerAMano] = useState({ ip: '', puerto: String(PUERTO_POR_DEFECTO) });
  const [error, ponerError] = useState('');
  // This return has to stay below the hooks, because React needs the same hooks in every render.
  // The typed address lives here and survives a return from PasoCodigo, while the network search
  // starts again because Encontrados is mounted anew.
  if (principal)
    return (
      <PasoCodigo posConfig={posConfig} principal={principal} alVolver={() => ponerPrincipal(undefined)} />
    );

  function continuar(evento: FormEvent) {
    // Without this the browser would submit the form itself and reload the page.
    evento.preventDefault();
    const ip = aMano.ip.trim();
    ponerError(ip ? '' : 'Escribe la dirección IP del PC principal (p. ej. 192.168.1.10).');
    // An empty port or 0 gives 0 in Number, which is falsy, so PUERTO_POR_DEFECTO is used. The IP
    // doubles as the name, since nothing has told the real one. The address is not contacted here;
    // a wrong one comes to light when the code is sent.
    if (ip) ponerPrincipal({ nombre: ip, ip, puerto: Number(aMano.puerto) || PUERTO_POR_DEFECTO });
  }

  return (
    <form className={estilos.paso} onSubmit={continuar}>
      <h1>Buscando el PC principal</h1>
      <p>El PC principal tiene que estar encendido, con Tavol abierto y en la misma red.</p>
      <div className={estilos.direccion}>
        <Campo rotulo="IP del PC principal" error={error}>
          <Entrada
            placeholder="192.168.1.10"
            error={error}
            value={aMano.ip}
            onChange={(evento) => ponerAMano({ ...aMano, ip: evento.target.value })}
          />
        </Campo>
        <Campo rotulo="Puerto">
          <EntradaDigitos value={aMano.puerto} onChange={(puerto) => ponerAMano({ ...aMano, puerto })} />
        </Campo>
      </div>
      <Encontrados posConfig={posConfig} alElegir={ponerPrincipal} />
      <footer className={estilos.pie}>
        <Boton tecla onClick={alVolver}>
          Atrás
        </Boton>
        <Boton tecla tono="lleno" type="submit">
          Continuar
        </Boton>
      </footer>
    </form>
  );
}

function Encontrados({
  posConfig,
  alElegir,
}: {
  posConfig: PosConfig;
  alElegir(principal: Principal): void;
}) {
  // undefined means that the search is still running, and an empty list that it ended without
  // results. A failed search also stores an empty list, so the user is sent to type the IP instead
  // of waiting forever.
  const [principales, ponerPrincipales] = useState<PrincipalEnRed[]>();
  // void makes the effect return undefined; React would otherwise take the returned promise for a
  // cleanup function.
  useEffect(
    () => void posConfig.buscarPrincipal().then(ponerPrincipales, () => ponerPrincipales([])),
    [posConfig],
  );
  if (!principales) return <Vacio cargando>Buscando en la red…</Vacio>;
  if (principales.length === 0)
    return <Vacio>No se ha encontrado ninguno automáticamente. Puedes escribir su IP a mano.</Vacio>;
  return principales.map((principal) => (
    <button
      key={`${principal.ip}:${principal.puerto}`}
      type="button"
      className={estilos.opcion}
      onClick={() => alElegir(principal)}
    >
      <b>{principal.nombre}</b> <span>{principal.ip}</span>
    </button>
  ));
}

/**
 * The name and the code belong to this screen, so going back discards them. The button needs both
 * to be more than spaces, and the same trimmed values are sent.
 */
function PasoCodigo({ posConfig, principal, alVolver }: PropsDePaso & { principal: Principal }) {
  const { ip, puerto } = principal;
  const [nombre, ponerNombre] = useState('');
  const [codigo, ponerCodigo] = useState('');
  const { ocupado, error, ejecutar } = usarAccion();

  function darDeAlta(evento: FormEvent) {
    evento.preventDefault();
    void ejecutar(async () => {
      const alta = await posConfig.altaTerminal({ ip, puerto, codigo: codigo.trim(), nombre: nombre.trim() });
      // altaTerminal reports a refusal as a value. Throwing turns it into the error that ejecutar
      // shows, and keeps the restart below from running on a PC that was not paired.
      if (!alta.ok) throw new Error(alta.error);
      await posConfig.restartApp();
    });
  }

  return (
    <form className={estilos.paso} onSubmit={darDeAlta}>
      <h1>Dar de alta este terminal</h1>
      <p>
        PC principal: {principal.nombre} ({ip}:{puerto}). Escribe el código que has generado en el master.
      </p>
      <div className={estilos.dos}>
        <Campo rotulo="Nombre de este terminal">
          <Entrada
            autoFocus
            maxLength={40}
            placeholder="Barra, Terraza…"
            value={nombre}
            onChange={(evento) => ponerNombre(evento.target.value)}
          />
        </Campo>
        <Campo rotulo="Código del master">
          <Entrada
            placeholder="Código de alta"
            value={codigo}
            onChange={(evento) => ponerCodigo(evento.target.value)}
          />
        </Campo>
      </div>
      {error && <Banda tipo="mal">{error}</Banda>}
      <footer className={estilos.pie}>
        <Boton tecla disabled={ocupado} onClick={alVolver}>
          Atrás
        </Boton>
        <Boton tecla tono="lleno" type="submit" disabled={ocupado || !nombre.trim() || !codigo.trim()}>
          {ocupado ? 'Dando de alta…' : 'Dar de alta'}
        </Boton>
      </footer>
    </form>
  );
}
