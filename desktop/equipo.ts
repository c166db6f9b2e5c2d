// What this PC is: principal or terminal, with which token, and where its API is.

import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { PUERTO_POR_DEFECTO } from '../comun/direccionDeRed.ts';
import type { ModoEquipo } from '../comun/tipos/puente.ts';
import type { Cifrado } from '../server/services/config/configService.ts';
import type { Ajustes } from './ajustes.ts';

interface EstadoDelModo {
  modo: ModoEquipo;
  /** The first-run wizard has still to choose the role. */
  pendiente: boolean;
}

function decidirModo(datos: {
  modoGuardado: string | undefined;
  existeBaseDeDatos: boolean;
  pedirAsistente: boolean;
}): EstadoDelModo {
  const { modoGuardado, existeBaseDeDatos, pedirAsistente } = datos;
  if (modoGuardado === 'servidor' || modoGuardado === 'cliente')
    return { modo: modoGuardado, pendiente: false };
  return { modo: 'servidor', pendiente: pedirAsistente && !existeBaseDeDatos };
}

export type Equipo = ReturnType<typeof crearEquipo>;

export function crearEquipo({
  ajustes,
  cifrado,
  carpetaDatos,
  pedirAsistente,
}: {
  ajustes: Ajustes;
  cifrado: Cifrado;
  carpetaDatos: string;
  pedirAsistente: boolean;
}) {
  const tieneBase = (): boolean => existsSync(join(carpetaDatos, 'pos.db'));
  const estadoDelModo = (): EstadoDelModo =>
    decidirModo({
      modoGuardado: ajustes.leer().modo,
      existeBaseDeDatos: tieneBase(),
      pedirAsistente,
    });
  const puerto = (): number => Number(ajustes.leer().puerto) || PUERTO_POR_DEFECTO;

  const cifrar = (texto: string): string => cifrado.cifrar(texto).toString('base64');

  /** Empty without one, and for another user or machine than the one that stored it. */
  function descifrar(guardado = ''): string {
    try {
      return guardado && cifrado.descifrar(Buffer.from(guardado, 'base64'));
    } catch {
      return '';
    }
  }

  function leerTokenTerminal(): string {
    const { terminal_token: token = '', terminal_token_cifrado: cifrada } = ajustes.leer();
    return cifrada ? descifrar(token) : token;
  }

  return {
    estadoDelModo,
    tieneBase,
    puerto,

    /** The terminal token is never written in the clear. */
    guardarTokenTerminal(token: string, secreto = ''): void {
      if (token && !cifrado.disponible())
        throw new Error('El cifrado de claves no está disponible en este equipo.');
      ajustes.guardar({
        terminal_token: token ? cifrar(token) : undefined,
        terminal_token_cifrado: true,
        terminal_secreto: secreto ? cifrar(`${secreto} ${token}`) : undefined,
      });
    },

    leerTokenTerminal,

    guardarSecretoTerminal: (secreto: string): void =>
      ajustes.guardar({ terminal_secreto: cifrar(`${secreto} ${leerTokenTerminal()}`) }),

    /** Empty without one. An older version may have paired again since, and left the one of before. */
    leerSecretoTerminal(): string {
      const [secreto = '', token] = descifrar(ajustes.leer().terminal_secreto).split(' ');
      return token === leerTokenTerminal() ? secreto : '';
    },

    resolveApiBaseUrl(): string {
      if (estadoDelModo().modo !== 'cliente') return `http://localhost:${puerto()}`;
      const { ip_servidor: ip } = ajustes.leer();
      if (!ip)
        throw new Error(
          'Este equipo está en modo "cliente" pero no tiene configurada la IP del servidor (device-settings.json).',
        );
      return `http://${ip}:${puerto()}`;
    },
  };
}
