/*
 * Looks for principals on the network as soon as it is mounted, lets the user pick one or type its
 * address, and points this terminal there. The list and the typed fields write the same
 * `direccion`, so whichever was touched last is the one used. Nothing is stored until the check at
 * that address raises no objection, and a restart follows the saving. What `usar` throws on the
 * way is shown in the band at the bottom.
 */
import { RefreshCw } from 'lucide-react';
import { useCallback, useEffect, useState } from 'react';
import { esDireccion, esPuerto, PUERTO_POR_DEFECTO } from '../../../../comun/direccionDeRed.ts';
import type { AjustesEquipo, PosConfig } from '../../../../comun/tipos/puente.ts';
import { impedimentoDePrincipal } from '../../../utils/servidor/conexionPrincipal.ts';
import { usarAccion } from '../../../utils/usarAccion.ts';
import { Banda } from '../../Banda.tsx';
import { Boton } from '../../Boton.tsx';
import type { Direccion, Principal } from './altaTerminalEnRed.ts';
import { DireccionAMano, ListaDePrincipales } from './ListaDePrincipales.tsx';
import estilos from './Terminal.module.css';

const direccionDe = ({ ip, puerto }: Principal): Direccion => ({ ip, puerto: String(puerto) });

/** Points this terminal at another address, once the principal there has shown that it knows it. */
export function ElegirPrincipal({
  posConfig,
  guardado,
}: {
  posConfig: PosConfig;
  guardado: AjustesEquipo | undefined;
}) {
  const [principales, ponerPrincipales] = useState<Principal[]>();
  // The port is text here because it is being typed. Both values are taken from `guardado` at the
  // first render only; later changes to that prop leave the fields alone.
  const [direccion, ponerDireccion] = useState({
    ip: guardado?.ip_servidor ?? '',
    puerto: String(guardado?.puerto ?? PUERTO_POR_DEFECTO),
  });
  const { ocupado, error, ejecutar } = usarAccion();
  const [ip, puerto] = [direccion.ip.trim(), Number(direccion.puerto)];

  // `undefined` means still searching and keeps the button busy, while an empty list brings up the
  // note about typing the IP. A search that fails counts as one that found nothing.
  const buscar = useCallback(async () => {
    ponerPrincipales(undefined);
    const encontrados = await posConfig.buscarPrincipal().catch(() => []);
    ponerPrincipales(encontrados);
    // A single find fills in the address, over whatever stood there. With two or more the user has
    // to choose.
    if (encontrados[0] && encontrados.length === 1) ponerDireccion(direccionDe(encontrados[0]));
  }, [posConfig]);
  useEffect(() => void buscar(), [buscar]);

  async function usar() {
    if (!esDireccion(ip) || !esPuerto(puerto))
      throw new Error(
        'Elige un PC principal de la lista o escribe su dirección y su puerto (normalmente 4000).',
      );
    // This comes before the saving, so a refusal leaves the stored address as it was.
    const impedimento = await impedimentoDePrincipal(`http://${ip}:${puerto}`, posConfig.terminalToken);
    if (impedimento) throw new Error(impedimento);
    await posConfig.setDeviceSettings({ modo: 'cliente', ip_servidor: ip, puerto });
    await posConfig.restartApp();
  }

  return (
    <>
      <header className={estilos.cabeza}>
        <h2>PC principal</h2>
        <Boton
          icono={RefreshCw}
          trabajando={!principales}
          ocupado="Buscando…"
          disabled={ocupado}
          onClick={buscar}
        >
          Buscar de nuevo
        </Boton>
      </header>
      {principales?.length === 0 && (
        <p className={estilos.nota}>
          No se ha encontrado ningún PC principal en la red (¿apagado o con Tavol cerrado, otra red wifi, o un
          cortafuegos que bloquea UDP 5353?). Escribe su IP a mano.
        </p>
      )}
      {!!principales?.length && (
        <ListaDePrincipales
          etiqueta="PC principal"
          principales={principales}
          elegido={{ nombre: '', ip, puerto }}
          alElegir={(principal) => ponerDireccion(direccionDe(principal))}
        />
      )}
      <DireccionAMano placeholder="IP, p. ej. 192.168.1.10" value={direccion} onChange={ponerDireccion}>
        <Boton ocupado="Comprobando…" onClick={() => ejecutar(usar)}>
          Usar este principal
        </Boton>
      </DireccionAMano>
      {error && <Banda tipo="mal">{error}</Banda>}
    </>
  );
}
