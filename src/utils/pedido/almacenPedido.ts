// The window's one order in progress. It outlives screens, reloads and a killed window.
import { crearAlmacen, usarAlmacen } from '../almacen.ts';
import { abrirCopiaFirme, type CopiaFirme } from '../copiaFirme.ts';
import { crearClaveDeEnvio, idAleatorio } from '../servidor/idempotencia.ts';
import { type PedidoEnCurso, pedidoEnBlanco, pedidoNuevo, pedidoTieneLineas } from './pedidoEnCurso.ts';

const CLAVE = 'tavol_pedido_en_curso';
const CLAVE_SELLO = 'tavol_pedido_en_curso_sello';

type Deposito = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;

function leerPedidoGuardado(deposito?: Pick<Storage, 'getItem'>): PedidoEnCurso {
  try {
    return leerPedido(deposito?.getItem(CLAVE));
  } catch {
    return pedidoNuevo();
  }
}

function leerPedido(texto: string | null | undefined): PedidoEnCurso {
  const leido = JSON.parse(texto ?? 'null') as Partial<PedidoEnCurso> | null;
  if (!leido || !Array.isArray(leido.items) || !Array.isArray(leido.extras)) return pedidoNuevo();
  const { intento, ...pedido } = {
    ...pedidoNuevo(),
    ...leido,
    alergias: Array.isArray(leido.alergias) ? leido.alergias : [],
    envio: leido.envio || idAleatorio(),
    items: leido.items.filter((linea) => linea?.producto?.id && linea.lineaId && linea.cantidad > 0),
  };
  // Earlier versions kept only the lines of what they had sent.
  return intento ? { ...pedido, intento: { ...pedido, ...intento } } : pedido;
}

export function crearAlmacenPedido(deposito?: Deposito, copia?: CopiaFirme) {
  const almacen = crearAlmacen({
    pedido: leerPedidoGuardado(deposito),
    enviando: false,
    retocando: false,
  });
  const leer = () => almacen.leer().pedido;
  let sello = leerSello(deposito);
  let tocado = false;

  function ponerYGuardar(pedido: PedidoEnCurso): void {
    const texto = pedidoEnBlanco(pedido) ? null : JSON.stringify(pedido);
    sello = Math.max(Date.now(), sello + 1);
    copia?.guardar({ sello, texto });
    try {
      if (texto === null) deposito?.removeItem(CLAVE);
      else deposito?.setItem(CLAVE, texto);
      deposito?.setItem(CLAVE_SELLO, String(sello));
    } catch {
      // The order in memory stays right.
    }
    almacen.poner((antes) => ({ ...antes, pedido }));
  }

  function poner(cambio: PedidoEnCurso | ((antes: PedidoEnCurso) => PedidoEnCurso)): void {
    let nuevo = typeof cambio === 'function' ? cambio(leer()) : cambio;
    if (nuevo === leer()) return;
    if (nuevo.descuentoPersonal && !pedidoTieneLineas(nuevo)) nuevo = { ...nuevo, descuentoPersonal: false };
    if (!nuevo.envio && !pedidoEnBlanco(nuevo)) nuevo = { ...nuevo, envio: idAleatorio() };
    tocado = true;
    ponerYGuardar(nuevo);
  }

  /** Takes the copy when it is later than what local storage had time to write. */
  async function recuperar(): Promise<void> {
    const ultima = await copia?.leer();
    if (!ultima || ultima.sello <= sello || tocado) return;
    sello = ultima.sello;
    ponerYGuardar(leerPedidoGuardado({ getItem: () => ultima.texto }));
  }

  const hasta = (cumple: (estado: ReturnType<typeof almacen.leer>) => boolean): Promise<void> =>
    new Promise((resolver) => {
      const mirar = () => {
        if (!cumple(almacen.leer())) return;
        dejar();
        resolver();
      };
      const dejar = almacen.suscribir(mirar);
      mirar();
    });

  return {
    almacen,
    leer,
    poner,
    vaciar: () => poner(pedidoNuevo()),
    suscribir: almacen.suscribir,
    enviando: () => almacen.leer().enviando,
    ponerEnviando: (enviando: boolean) => almacen.poner((antes) => ({ ...antes, enviando })),
    /** Somebody is changing a line, which must not go from under his hands. */
    ponerRetocando: (retocando: boolean) =>
      almacen.poner((antes) => (antes.retocando === retocando ? antes : { ...antes, retocando })),
    sinRetoques: () => hasta(({ retocando }) => !retocando),
    /** Once it is known what became of the order that is being sent. */
    sinEnvio: () => hasta(({ enviando }) => !enviando),
    recuperado: recuperar(),
  };
}

function leerSello(deposito?: Deposito): number {
  try {
    return Number(deposito?.getItem(CLAVE_SELLO)) || 0;
  } catch {
    return 0;
  }
}

function localStorageSiHay(): Storage | undefined {
  try {
    return globalThis.localStorage;
  } catch {
    return undefined;
  }
}

export const almacenPedido = crearAlmacenPedido(localStorageSiHay(), abrirCopiaFirme(CLAVE));

/** Sets one field of the order in progress. */
export const ponerCampo =
  <C extends keyof PedidoEnCurso>(campo: C) =>
  (valor: PedidoEnCurso[C]): void =>
    almacenPedido.poner((pedido) => ({ ...pedido, [campo]: valor }));

export const clavePedido = crearClaveDeEnvio({
  leer: () => almacenPedido.leer().envio ?? '',
  renovar: () => almacenPedido.poner(({ intento: _, ...pedido }) => ({ ...pedido, envio: idAleatorio() })),
});

/** The order in progress, whether it is being sent, and whether somebody is changing one of its lines. */
export const usarPedidoEnCurso = () => usarAlmacen(almacenPedido.almacen);
