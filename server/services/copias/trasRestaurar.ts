// The first start on a restored base. A copy also brings back what the outside world has moved past since: that is
// taken from the base that the copy has replaced, or forgotten, and the person is told what cannot be known.
import { existsSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { abrirArchivo, type Base, transaccion } from '../../db/sqlite.ts';
import type { Restauracion } from '../../montaje/servidor.ts';
import { fechaLocalDeUtc, horaLocalDeUtc, textoUtc } from '../../utils/fechas.ts';
import { intentar } from '../../utils/segundoPlano.ts';
import { olvidarCartasEnviadas } from '../cartas/cartaMasterActual.ts';
import { conservarVersionesMasAltas } from '../cartas/cartaMasterResultados.ts';
import { desconfiarDeLoSubido } from '../cartaWeb/cartaWebSync.ts';
import {
  borrarConfig,
  estadoSecreto,
  getConfig,
  setConfig,
  usarElCifradoDe,
} from '../config/configService.ts';
import { masterConfigurado, olvidarConexiones, relevoEnCurso } from '../equipos/enlaceMaster.ts';
import { tokenIlegible } from '../equipos/origenPeticion.ts';
import { leerAjustes } from '../facturacion/ajustes.ts';
import {
  continuarNumeracion,
  type NumerosPerdidos,
  ultimosNumeros,
} from '../facturacion/registroFacturas.ts';
import { conservarRevocaciones, conservarSecretos } from '../red/revocarTerminales.ts';
import { olvidarConfigAplicada } from '../tunel/protocolo/configRemota.ts';
import { continuarSeries, ultimosRegistrados } from '../verifactu/contenidoRegistro.ts';
import {
  continuarEnvios,
  continuarRegistros,
  type EnvioSinConfirmar,
} from '../verifactu/enviosRestaurados.ts';
import { ANTES_DE_RESTAURAR } from './archivos.ts';
import {
  ajustesDeEsteEquipo,
  ponerAjustesDeEsteEquipo,
  ponerTokenDeDispositivos,
} from './clavesDeEsteEquipo.ts';
import { leerMarca, quitarMarca } from './marcaDeRestaurada.ts';

/** A line for each, for the screens, until somebody takes them away. */
const AVISOS = 'avisos_tras_restaurar';

/** A start that was cut short does it again, and nothing that fails here stops the restore. */
export function ponerAlDiaLoRestaurado(db: Base, restauracion: Restauracion): void {
  const copia = leerMarca(db);
  if (!copia) return;
  // The start that put the copy in place may be the one that was cut.
  restauracion.aplicada = true;
  const anterior = abrirAnterior(db);
  try {
    transaccion(db, () => {
      const perdidas = anterior && traer(db, anterior, copia);
      paso(db, 'el enlace de la copia', () => {
        if (copia.completa && !(anterior && masterConfigurado(anterior))) olvidarConexiones(db);
      });
      paso(db, 'la configuración aplicada', () => olvidarConfigAplicada(db));
      paso(db, 'las cartas enviadas', () => olvidarCartasEnviadas(db));
      paso(db, 'lo subido a la carta web', () => desconfiarDeLoSubido(db, db));
      const sinConfirmar = paso(db, 'las facturas por enviar', () =>
        continuarEnvios(db, perdidas && anterior),
      );
      paso(db, 'los avisos', () =>
        dejarAvisos(db, [
          ...(perdidas ? [] : [avisoDeFacturas(copia)]),
          ...(perdidas?.length ? [avisoDePerdidas(perdidas)] : []),
          ...(sinConfirmar?.length ? [avisoSinConfirmar(sinConfirmar)] : []),
          ...porRevisar(db),
        ]),
      );
      quitarMarca(db);
    });
  } finally {
    anterior?.close();
  }
}

/** Gives the invoices that only the replaced base holds; undefined unless their numbers go on here. */
function traer(db: Base, anterior: Base, { completa }: { completa: boolean }): NumerosPerdidos[] | undefined {
  paso(db, 'los ajustes de este equipo', () => {
    const propios = ajustesDeEsteEquipo(anterior);
    // A full copy may be all that a new or reinstalled PC has of its link.
    if (!completa || masterConfigurado(anterior)) ponerAjustesDeEsteEquipo(db, propios);
    else ponerTokenDeDispositivos(db, propios);
  });
  paso(db, 'los terminales revocados', () => conservarRevocaciones(db, anterior));
  paso(db, 'los secretos de los terminales', () => conservarSecretos(db, anterior));
  paso(db, 'lo subido a la carta web', () => desconfiarDeLoSubido(db, anterior));
  paso(db, 'las versiones de las cartas', () => conservarVersionesMasAltas(db, anterior));
  paso(db, 'lo enviado a la AEAT', () => continuarRegistros(db, anterior));
  return paso(db, 'la numeración de las facturas', () => {
    if (emisor(db) !== emisor(anterior)) return undefined;
    const perdidas = [...continuarNumeracion(db, anterior), ...continuarSeries(db, anterior)];
    // A PC that takes over may have an old base of this same restaurant.
    return !relevoEnCurso(anterior) && haDadoLosDe(db, anterior) ? perdidas : undefined;
  });
}

const paso = <T>(db: Base, que: string, trabajo: () => T): T | undefined =>
  intentar(`[copia] no se pudo poner al día ${que}:`, () => transaccion(db, trabajo));

const emisor = (db: Base): string =>
  leerAjustes(db)
    .nif.toUpperCase()
    .replace(/[^A-Z0-9]/g, '');

/** Once the numbers go on: a copy of another PC holds some that the replaced base has not given. */
const haDadoLosDe = (db: Base, anterior: Base): boolean =>
  [ultimosNumeros, ultimosRegistrados].every((leer) => isDeepStrictEqual(leer(db), leer(anterior)));

/** Undefined when it cannot be read. */
function abrirAnterior(db: Base): Base | undefined {
  const ruta = join(dirname(db.ruta), ANTES_DE_RESTAURAR, basename(db.ruta));
  return intentar('[copia] no se pudo abrir la base anterior:', () => {
    const anterior = abrirArchivo(ruta, { soloLectura: true });
    usarElCifradoDe(anterior, db);
    return anterior;
  });
}

function dejarAvisos(db: Base, avisos: string[]): void {
  if (avisos.length) setConfig(db, AVISOS, avisos.join('\n'));
  else borrarConfig(db, AVISOS);
}

function avisoDeFacturas({ creada }: { creada: string }): string {
  const fecha = new Date(creada);
  const instante = Number.isNaN(fecha.getTime()) ? '' : textoUtc(fecha);
  const cuando = instante && ` es del ${fechaLocalDeUtc(instante)} a las ${horaLocalDeUtc(instante)}`;
  return `La copia${cuando || ' no dice de cuándo es'}: las facturas emitidas después no están aquí. Si las hubo, pon una serie nueva en Ajustes para no repetir sus números.`;
}

function avisoDePerdidas(perdidas: NumerosPerdidos[]): string {
  const tramos = perdidas.map(({ primero, ultimo }) =>
    primero === ultimo ? primero : `de ${primero} a ${ultimo}`,
  );
  return `Facturas emitidas después de la copia: ${tramos.join(', ')}. Los clientes las tienen, pero ya no están en este PC ni en su libro de IVA. Apunta los números y díselo a tu asesor.`;
}

const MAX_PEDIDOS = 10;

/** No other list gathers them once their day is over. */
function avisoSinConfirmar(envios: EnvioSinConfirmar[]): string {
  const pedidos = envios
    .slice(0, MAX_PEDIDOS)
    .map(
      ({ numero_dia, pedido_id, created_at }) =>
        `pedido ${numero_dia ?? pedido_id} (${fechaLocalDeUtc(created_at)})`,
    );
  const mas = envios.length > MAX_PEDIDOS ? ` y ${envios.length - MAX_PEDIDOS} más` : '';
  return `Facturas sin confirmar: ${pedidos.join(', ')}${mas}. Búscalas en el proveedor de facturación y envía otra vez desde su pedido las que falten.`;
}

const SECRETOS: Readonly<Record<string, string>> = {
  quaderno_api_key: 'Quaderno',
  verifactu_certificado_password: 'contraseña del certificado de Veri*Factu',
  redsys_secret_key: 'Redsys',
  twilio_account_sid: 'SMS y WhatsApp',
  twilio_auth_token: 'SMS y WhatsApp',
  retell_api_key: 'voz por IA',
  retell_firma_api_key: 'voz por IA',
  panel_api_key: 'panel de administración',
  gestion_clave: 'web de gestión',
  github_token: 'actualizaciones',
};

/** What does not work on this PC until somebody sets it again. */
function porRevisar(db: Base): string[] {
  const ilegible = (clave: string) => estadoSecreto(db, clave) === 'ilegible';
  const claves = new Set(
    Object.keys(SECRETOS)
      .filter(ilegible)
      .map((clave) => SECRETOS[clave]),
  );
  const certificado = getConfig(db, 'verifactu_certificado_ruta')?.trim();
  return [
    ...(getConfig(db, 'cartaweb_activa') === 'si' && ilegible('cartaweb_token')
      ? ['La carta web se ha parado: escribe otra vez su token en Ajustes para que vuelvan a entrar pedidos.']
      : []),
    ...(certificado && !existsSync(certificado)
      ? ['Falta el certificado de Veri*Factu en este PC: vuelve a elegirlo en Ajustes.']
      : []),
    ...(claves.size
      ? [
          `Este PC no podía leer estas claves guardadas: ${[...claves].join(', ')}. Escribe otra vez las que Ajustes siga pidiendo.`,
        ]
      : []),
    ...(tokenIlegible(db)
      ? [
          'Los móviles y tablets no pueden entrar: este PC no puede leer su token. Genera uno nuevo en Ajustes, Conexiones, y ponlo en ellos, o desactívalo.',
        ]
      : []),
  ];
}
