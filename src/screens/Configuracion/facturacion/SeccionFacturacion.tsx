/*
 * Edits the issuer's data, the invoice series, the VAT rates and the Veri*Factu mode. The section
 * mounts the form once the settings have loaded. The form keeps what has been typed apart from the
 * stored values, and its save button sends the fields that differ. The server answers a save with
 * the complete settings, which replace the loaded ones, and the typed text is then dropped, so the
 * screen goes back to showing what is stored.
 */
import { CircleCheck, TriangleAlert } from 'lucide-react';
import { type InputHTMLAttributes, useState } from 'react';
import type { AjustesFactura, RespuestaAjustesFactura } from '../../../../comun/tipos/factura.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { ModalIvaProductos } from '../../../components/catalogo/ModalIvaProductos.tsx';
import { Interruptor } from '../../../components/Interruptor.tsx';
import { clases } from '../../../utils/clases.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { type Datos, usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Ayuda, Bloque, Linea } from '../piezas/Bloque.tsx';
import { BotonGuardar } from '../piezas/BotonGuardar.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import estilos from './SeccionFacturacion.module.css';

/**
 * One row of the form. Formulario takes these apart by position, so the order of the elements
 * matters. The key serves both to read the stored value and to send the new one, and the width is
 * the name of a CSS class.
 */
type CampoDeFacturacion = readonly [
  clave: string,
  rotulo: string,
  /** The value in force, which an empty field shows. */
  efectivo: keyof AjustesFactura | null,
  ancho: 'entero' | 'mitad' | 'tercio' | 'serie',
  entrada?: InputHTMLAttributes<HTMLInputElement>,
];

/**
 * This overrides the general limit of 250 characters, because the row's own attributes are spread
 * after it.
 */
const SERIE = { maxLength: 3 };
/**
 * Without "as const" the type would widen to string, which inputMode does not accept.
 */
const IVA = { inputMode: 'decimal' } as const;

/**
 * The fields appear on screen in this order. A null in the third place means that there is no
 * value in force to show, which leaves room for the row's own placeholder.
 */
const CAMPOS: readonly CampoDeFacturacion[] = [
  ['fact_emisor_nombre', 'Nombre o razón social', 'nombre', 'entero'],
  ['fact_emisor_nif', 'NIF / CIF', 'nif', 'mitad'],
  ['fact_emisor_telefono', 'Teléfono', 'telefono', 'mitad', { inputMode: 'tel' }],
  ['fact_emisor_direccion', 'Dirección', 'direccion', 'entero'],
  ['fact_emisor_email', 'Email de contacto', 'email', 'entero', { inputMode: 'email' }],
  [
    'fact_serie_simplificada',
    'Serie de las facturas simplificadas (tickets)',
    'serieSimplificada',
    'serie',
    SERIE,
  ],
  [
    'fact_serie_completa',
    'Serie de las facturas completas (con datos del cliente)',
    'serieCompleta',
    'serie',
    SERIE,
  ],
  ['fact_serie_rectificativa', 'Serie de las rectificativas', 'serieRectificativa', 'serie', SERIE],
  ['fact_iva_defecto', 'IVA por defecto (%)', 'ivaDefecto', 'tercio', IVA],
  ['fact_iva_envio', 'IVA gastos de envío (%)', 'ivaEnvio', 'tercio', IVA],
  ['fact_iva_bolsa', 'IVA de la bolsa (%)', 'ivaBolsa', 'tercio', IVA],
  [
    'fact_pie',
    'Texto al pie de la factura (opcional)',
    null,
    'entero',
    { placeholder: 'p.ej. Gracias por su visita' },
  ],
];

export function SeccionFacturacion() {
  // The whole query object goes down to the form, not just its data, because the form also has to
  // replace the settings after a save and reload them after the VAT of the products is changed.
  const ajustes = usarDatos((api) => api.getAjustesFacturacion());
  return (
    <Bloque
      titulo="Facturación"
      ayuda="Tavol emite las facturas él mismo al cobrar. Estos datos salen en cada factura. En el ticket salen el NIF y el nombre, si no es el del local. Lo que dejes en blanco usa los datos del local de siempre. Para cambiar algo de aquí se pide el PIN de facturas."
    >
      <Carga de={ajustes} />
      {ajustes.datos && <Formulario {...ajustes.datos} ajustes={ajustes} />}
    </Bloque>
  );
}

function Formulario({
  valores,
  efectivos,
  comprobaciones,
  ajustes,
}: RespuestaAjustesFactura & { ajustes: Datos<RespuestaAjustesFactura> }) {
  // Holds the touched fields alone. An empty string here counts as typed, so clearing a field
  // shows it empty instead of bringing the stored value back.
  const [escritos, ponerEscritos] = useState<Record<string, string>>({});
  const [revisando, ponerRevisando] = useState(false);
  const guardado = usarGuardado({ conCancelado: true });
  // With 10 stored for fact_iva_defecto, typing 21 leaves one pair to send, and typing 10 again
  // leaves none, which also puts the save button back to rest.
  const cambiados = Object.entries(escritos).filter(([clave, texto]) => texto !== valores[clave]);

  const guardar = (cambios: Record<string, string>, hecho: string) =>
    guardado.guardar(async () => {
      // If this call throws, the two lines below do not run and the typed text stays in the form
      // for another try.
      const respuesta = await clienteApi.guardarAjustesFacturacion(cambios);
      ajustes.poner(() => respuesta);
      ponerEscritos({});
    }, hecho);

  function escribir(clave: string, texto: string) {
    // The NIF is put in capitals while it is typed, so the comparison with the stored value and
    // the text that is sent both use the capitals.
    ponerEscritos({ ...escritos, [clave]: clave === 'fact_emisor_nif' ? texto.toUpperCase() : texto });
    // Typing again withdraws the message of the previous save, which no longer describes what is
    // in the fields.
    if (guardado.hecho) guardado.ponerError('');
  }

  async function cambiarModo(activo: boolean) {
    const texto =
      'Si activas el modo Veri*Factu, las facturas ya no se podrán editar: solo rectificar o anular. ¿Activarlo?';
    // Confirmation is asked just for switching on, the step that takes away the editing of
    // invoices. Answering no leaves before anything is sent, and the switch stays put because it
    // is drawn from the value in force.
    if (activo && !(await preguntar({ titulo: 'Modo Veri*Factu', texto, seguir: 'Activar' }))) return;
    // The mode is stored as the text 'si' or 'no' under its own key, through the same route as the
    // fields, though it has no row in CAMPOS.
    await guardar(
      { fact_modo_verifactu: activo ? 'si' : 'no' },
      `Modo Veri*Factu ${activo ? 'activado' : 'apagado'}.`,
    );
  }

  // In the fields, the order of the attributes counts: a row's extras come after the general limit
  // and placeholder and can replace them, but before value and onChange, which they cannot. With
  // 10 in force for ivaDefecto, an empty field reads «Se usa: 10».
  return (
    <>
      <ul aria-label="Comprobación de los datos">
        {comprobaciones.map(({ clave, etiqueta, ok, detalle }) => (
          <li key={clave} className={estilos.comprobacion}>
            {ok ? (
              <CircleCheck className={estilos.bien} aria-label="Correcto" />
            ) : (
              <TriangleAlert className={estilos.ojo} aria-label="Revisar" />
            )}
            <span>
              <b>{etiqueta}</b> <span className={estilos.detalle}>{detalle}</span>
            </span>
          </li>
        ))}
      </ul>
      <div className={estilos.campos}>
        {CAMPOS.map(([clave, rotulo, efectivo, ancho, entrada]) => (
          <Campo key={clave} rotulo={rotulo} className={estilos[ancho]}>
            <Entrada
              maxLength={250}
              placeholder={
                efectivo && efectivos[efectivo] !== '' ? `Se usa: ${efectivos[efectivo]}` : undefined
              }
              {...entrada}
              value={escritos[clave] ?? valores[clave] ?? ''}
              onChange={(evento) => escribir(clave, evento.target.value)}
            />
          </Campo>
        ))}
      </div>
      <Linea>
        <BotonGuardar
          ocupado="Guardando…"
          pendiente={cambiados.length > 0}
          onClick={() => guardar(Object.fromEntries(cambiados), 'Guardado.')}
        >
          Guardar
        </BotonGuardar>
        <Boton onClick={() => ponerRevisando(true)}>Revisar el IVA de los productos</Boton>
      </Linea>
      {revisando && <ModalIvaProductos alGuardar={ajustes.recargar} alCerrar={() => ponerRevisando(false)} />}
      <Mensajes de={guardado} />
      <div className={clases(estilos.modo, efectivos.modoVerifactu && estilos.activo)}>
        <Interruptor activo={efectivos.modoVerifactu} alCambiar={cambiarModo}>
          Modo Veri*Factu: {efectivos.modoVerifactu ? 'ACTIVADO' : 'apagado'}
        </Interruptor>
        <Ayuda>
          No se usará hasta 2028. Si se activa, las facturas ya no se podrán editar: solo rectificar o anular.
        </Ayuda>
      </div>
    </>
  );
}
