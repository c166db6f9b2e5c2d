// The pages that customers open on their phones to pay. They load nothing from elsewhere and open no window:
// the gateway must open in the same one, also inside another program's browser.
import { formatoEuros } from '../../../comun/dinero.ts';
import { escaparXml } from '../../utils/escaparXml.ts';
import type { PeticionDePago } from './redsys.ts';

/**
 * The link of paginaCobrar and the submit button of formularioAutoenviado share one rule, so that
 * both steps of the payment look alike.
 */
const ESTILOS = `
  body { margin: 0; min-height: 100vh; display: flex; align-items: center; justify-content: center;
    background: #f3f4f6; color: #111827; font: 18px/1.5 system-ui, sans-serif; }
  main { margin: 16px; padding: 32px 24px; width: 100%; max-width: 400px; box-sizing: border-box;
    border-radius: 16px; background: #fff; box-shadow: 0 4px 24px rgb(0 0 0 / 12%); text-align: center; }
  h1 { margin: 0 0 12px; font-size: 24px; }
  .importe { margin: 12px 0; font-size: 40px; font-weight: 700; }
  .btn-pago, button { display: block; width: 100%; margin-top: 24px; padding: 16px; box-sizing: border-box;
    border: 0; border-radius: 12px; background: #166534; color: #fff; font: inherit; font-weight: 600;
    text-decoration: none; }`;

/** `cuerpo` is HTML: whatever comes from outside or from the base is escaped before. */
const paginaHtml = (titulo: string, cuerpo: string): string => `<!doctype html>
<html lang="es">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escaparXml(titulo)}</title>
<style>${ESTILOS}</style>
</head>
<body><main>${cuerpo}</main></body>
</html>`;

export const paginaPagada = (): string =>
  paginaHtml('Pago realizado', '<h1>✅ ¡Pago realizado!</h1><p>Ya puedes cerrar esta ventana.</p>');

export const paginaNoPagada = (): string =>
  paginaHtml(
    'Pago no completado',
    '<h1>❌ El pago no se ha completado</h1><p>Puedes volver a intentarlo.</p>',
  );

export const paginaSinPedido = (): string =>
  paginaHtml('Pedido no encontrado', '<h1>Pedido no encontrado</h1>');

export const paginaYaPagado = (): string => paginaHtml('Ya pagado', '<h1>✅ Este pedido ya está pagado</h1>');

/**
 * The reason is escaped here because paginaHtml escapes only the title and puts the body in as it
 * comes.
 */
export const paginaEnlaceNoValido = (motivo: string): string =>
  paginaHtml('Enlace no válido', `<h1>No se puede pagar</h1><p>${escaparXml(motivo)}</p>`);

export const paginaSinPasarela = (motivo: string): string =>
  paginaHtml('No se pudo iniciar el pago', `<h1>No se pudo iniciar el pago</h1><p>${escaparXml(motivo)}</p>`);

/**
 * The order number and the amount go in without escaping as they are numbers; the diner's name is
 * free text and is escaped. A null or empty name leaves its paragraph out.
 */
export function paginaCobrar({
  pedidoId,
  importe,
  comensal,
  enlace,
}: {
  pedidoId: number;
  importe: number;
  comensal: string | null;
  /** Absolute. */
  enlace: string;
}): string {
  return paginaHtml(
    'Cobrar pedido',
    `<h1>Pedido #${pedidoId}</h1><p class="importe">${formatoEuros(importe)}</p>${
      comensal ? `<p>${escaparXml(comensal)}</p>` : ''
    }<a class="btn-pago btn-tarjeta" href="${escaparXml(enlace)}">Pagar con tarjeta</a>`,
  );
}

/** Sends the browser on by itself; the button is for one without scripts. */
export function formularioAutoenviado({ url, campos }: Pick<PeticionDePago, 'url' | 'campos'>): string {
  // The names need no escaping: they are the fixed keys of CamposRedsys. The values are escaped
  // for the attribute and the browser undoes it when it reads the page, so the Base64 text is
  // posted exactly as it was signed.
  const ocultos = Object.entries(campos).map(
    ([nombre, valor]) => `<input type="hidden" name="${nombre}" value="${escaparXml(valor)}">`,
  );
  // The script stands after the form because document.forms[0] must already exist when it runs,
  // and this must stay the first form of the page. The button has no name, so it adds no field to
  // the post; one named «submit» would hide the form's own submit method from the script.
  return paginaHtml(
    'Redirigiendo al pago…',
    `<p>Redirigiendo a la pasarela de pago…</p><form method="POST" action="${escaparXml(url)}">${ocultos.join(
      '',
    )}<button type="submit">Continuar al pago</button></form><script>document.forms[0].submit()</script>`,
  );
}
