import { useEffect, useRef, useState } from 'react';
import type { EntradaConfig } from '../../../../comun/tipos/ajustes.ts';
import { esRechazo, mensajeDeError } from '../../../utils/errores.ts';
import { type ClienteApi, clienteApi, clienteApiDeFondo } from '../../../utils/servidor/clienteApi.ts';
import { usarAvisoDeCambios } from '../../../utils/servidor/usarAvisoDeCambios.ts';
import type { PropsDeCampoAjuste } from '../CampoAjuste.tsx';
import type { CampoDeAjuste, GrupoDeAjustes } from '../esquema/tipos.ts';
import { usarGuardado } from './usarGuardado.ts';

type Textos = Readonly<Record<string, string>>;

const ILEGIBLE = 'La clave guardada viene de otro equipo y aquí no se puede leer: vuelve a escribirla.';

export type Campos = ReturnType<typeof usarCampos>;

/** The stored values of the schema's fields, what has been typed over them, and the save of those of `grupos`. */
export function usarCampos(grupos: readonly GrupoDeAjustes[]) {
  const [filas, ponerFilas] = useState<readonly EntradaConfig[]>();
  const [editados, ponerEditados] = useState<Textos>({});
  /** The secrets that were shown on request: from then on their fields say what is stored, like any other. */
  const [revelados, ponerRevelados] = useState<Textos>({});
  const [rechazo, ponerRechazo] = useState<{ clave: string; motivo: string }>();
  const mensajes = usarGuardado({ conCancelado: true });
  const lecturas = useRef(0);

  async function leer(api: ClienteApi): Promise<void> {
    const mia = ++lecturas.current;
    const leidas = await api.getConfig();
    if (mia === lecturas.current) ponerFilas(leidas);
  }
  const recargar = () => void leer(clienteApi).catch((fallo) => mensajes.ponerError(mensajeDeError(fallo)));
  const hayCambios = Object.keys(editados).length > 0;

  // biome-ignore lint/correctness/useExhaustiveDependencies: the first read happens once.
  useEffect(recargar, []);
  usarAvisoDeCambios(['config'], () => {
    if (!hayCambios) leer(clienteApiDeFondo).catch(() => {});
  });

  const guardados: Textos = {
    ...Object.fromEntries((filas ?? []).map((fila) => [fila.clave, fila.cifrado ? '' : (fila.valor ?? '')])),
    ...revelados,
  };
  const valores: Textos = { ...guardados, ...editados };
  const cifrado = (clave: string) => filas?.some((fila) => fila.clave === clave && fila.cifrado) ?? false;
  const ilegible = (clave: string) => filas?.some((fila) => fila.clave === clave && fila.ilegible);
  const enlazado = ['tunel_master_host', 'slave_id', 'slave_token'].every(
    (clave) => cifrado(clave) || guardados[clave]?.trim(),
  );

  function editar(clave: string, texto: string) {
    ponerEditados((antes) => ({ ...antes, [clave]: texto }));
    if (mensajes.hecho) mensajes.ponerError('');
    if (rechazo?.clave === clave) ponerRechazo(undefined);
  }

  /** What had been typed over it gives way. */
  function revelar(clave: string, valor: string) {
    ponerRevelados((antes) => ({ ...antes, [clave]: valor }));
    ponerEditados(({ [clave]: _, ...otros }) => otros);
  }

  function errorDe(clave: string): string | undefined {
    if (rechazo?.clave === clave) return rechazo.motivo;
    return ilegible(clave) && !editados[clave] ? ILEGIBLE : undefined;
  }

  /**
   * A field that reads again as it was loaded is left alone: another screen may have changed it since. A secret that
   * nobody was shown is not emptied either.
   */
  async function escribir({ clave, secret }: CampoDeAjuste): Promise<void> {
    const escrito = editados[clave];
    if (escrito === undefined) return;
    const texto = secret && !escrito.trim() ? '' : escrito;
    if (texto === (guardados[clave] ?? '')) return;
    try {
      await clienteApi.setConfig(clave, texto, { secret });
    } catch (fallo) {
      if (esRechazo(fallo)) ponerRechazo({ clave, motivo: fallo.message });
      throw fallo;
    }
  }

  /** Writes the edited fields one by one, stopping at the first failure; true when all were written. */
  const guardar = (hecho: string | (() => string)) =>
    mensajes.guardar(async () => {
      ponerRechazo(undefined);
      for (const campo of grupos.flatMap((grupo) => grupo.campos)) await escribir(campo);
      await leer(clienteApi);
      // What was typed while the save ran has not been written, and stays edited.
      ponerEditados((ahora) =>
        Object.fromEntries(Object.entries(ahora).filter(([clave, texto]) => texto !== editados[clave])),
      );
      ponerRevelados({});
    }, hecho);

  return {
    cargados: filas !== undefined,
    /** The text of each key as it is on the screen; an encrypted one is empty. */
    valores,
    guardados,
    hayCambios,
    /** What has been typed is not what is stored. */
    porGuardar: Object.entries(editados).some(([clave, texto]) => texto !== (guardados[clave] ?? '')),
    /** The key whose value the last save was refused for. */
    rechazo,
    mensajes,
    recargar,
    guardar,
    descartar() {
      ponerEditados({});
      ponerRevelados({});
    },
    propsDe: (campo: CampoDeAjuste): PropsDeCampoAjuste => ({
      campo,
      value: valores[campo.clave] ?? '',
      yaConfigurado: cifrado(campo.clave) && !ilegible(campo.clave),
      seQuita: Boolean(campo.secret && guardados[campo.clave] && editados[campo.clave]?.trim() === ''),
      soloLectura: campo.delMaster && enlazado,
      error: errorDe(campo.clave),
      onChange: editar,
      onRevelar: revelar,
    }),
  };
}
