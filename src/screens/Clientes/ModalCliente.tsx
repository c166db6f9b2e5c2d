/*
 * Edits one customer, or creates one when it gets null. The values at opening are kept apart from
 * the ones being typed; comparing both tells whether the form was edited and what an update has to
 * send. Saving trims the texts, checks that there is a name or a telephone, calls the server
 * through usarAccion and hands the saved record to onGuardado. Closing the form is left to the
 * parent.
 */
import { useState } from 'react';
import type { Cliente } from '../../../comun/tipos/cliente.ts';
import { aLoAncho, camposDe, GrupoDeCampos } from '../../components/CamposDeFicha.tsx';
import { Interruptor } from '../../components/Interruptor.tsx';
import { ModalFormulario } from '../../components/ModalFormulario.tsx';
import piezas from '../../estilos/piezas.module.css';
import { esIgual, soloLoCambiado } from '../../utils/cambios.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { usarAccion } from '../../utils/usarAccion.ts';

/**
 * The text fields of the form. The type, the starting values and the trimming all derive from this
 * list, but the inputs are written out one by one below, so a new field needs both.
 */
const CAMPOS = [
  'nombre',
  'telefono',
  'direccion',
  'nif',
  'email',
  'razon_social',
  'direccion_fiscal',
] as const;
type CampoDeCliente = (typeof CAMPOS)[number];

/**
 * Builds a record with one text for each entry of CAMPOS. The cast is needed because
 * Object.fromEntries loses the key names.
 */
const textos = (de: (campo: CampoDeCliente) => string) =>
  Object.fromEntries(CAMPOS.map((campo) => [campo, de(campo)])) as Record<CampoDeCliente, string>;

interface PropsDeCliente {
  /** Null for a new one. */
  cliente: Cliente | null;
  onClose(): void;
  onGuardado(cliente: Cliente): void;
}

export function ModalCliente({ cliente, onClose, onGuardado }: PropsDeCliente) {
  // Computed once, on mounting: a new cliente prop does not reset an open form. Missing values
  // become empty strings, which keeps the inputs controlled and the comparison with ficha even.
  const [inicial] = useState(() => ({
    ...textos((campo) => cliente?.[campo] ?? ''),
    siempre_factura_completa: Boolean(cliente?.siempre_factura_completa),
  }));
  const [ficha, ponerFicha] = useState(inicial);
  const { ocupado, error, ponerError, ejecutar } = usarAccion();
  const cambiar = (cambio: Partial<typeof ficha>) => ponerFicha((antes) => ({ ...antes, ...cambio }));
  // The nif is put in capitals as it is typed, so «r123» is already «R123» in the state; other
  // fields keep the text as it comes.
  const campo = camposDe<CampoDeCliente>(ficha, (cual, texto) =>
    cambiar({ [cual]: cual === 'nif' ? texto.toUpperCase() : texto }),
  );

  async function guardar() {
    // The trimmed texts overwrite those of ficha, and the switch passes through. A name of blanks
    // only becomes '' and so fails the check below, while the inputs still show what was typed.
    const datos = { ...ficha, ...textos((cual) => ficha[cual].trim()) };
    if (!datos.nombre && !datos.telefono) return ponerError('Indica al menos el nombre o el teléfono.');
    // An update goes through soloLoCambiado with the opening values as its base; a creation sends
    // the whole record.
    const guardado = await ejecutar(() =>
      cliente
        ? clienteApi.actualizarCliente(cliente.id, soloLoCambiado(datos, inicial))
        : clienteApi.crearCliente(datos),
    );
    // Without a saved record the form stays open with what was typed.
    if (guardado) onGuardado(guardado);
  }

  return (
    <ModalFormulario
      titulo={cliente ? 'Editar cliente' : 'Nuevo cliente'}
      enviar={ocupado ? 'Guardando…' : 'Guardar'}
      ancho="mayor"
      listo
      editado={!esIgual(ficha, inicial)}
      {...{ ocupado, error }}
      alEnviar={guardar}
      alCerrar={onClose}
    >
      <GrupoDeCampos>
        {campo('nombre', 'Nombre', { placeholder: 'p.ej. María García', autoFocus: true })}
        {campo('telefono', 'Teléfono', { placeholder: 'p.ej. +34600000000', inputMode: 'tel' })}
        {campo('direccion', 'Dirección', { placeholder: 'Calle, número, ciudad' })}
      </GrupoDeCampos>
      <GrupoDeCampos titulo="Datos de facturación">
        {campo('nif', 'NIF / CIF', { placeholder: 'p.ej. R12345674', maxLength: 20 })}
        {campo('email', 'Email', { placeholder: 'para enviarle las facturas', type: 'email' })}
        {campo('razon_social', 'Razón social', { placeholder: 'Nombre que sale en la factura' })}
        {campo('direccion_fiscal', 'Dirección fiscal', {
          placeholder: 'Calle, número, código postal, ciudad',
          className: aLoAncho,
        })}
        <div className={aLoAncho}>
          <Interruptor
            activo={ficha.siempre_factura_completa}
            alCambiar={(siempre_factura_completa) => cambiar({ siempre_factura_completa })}
          >
            Siempre factura completa
          </Interruptor>
          <p className={piezas.nota}>
            Con esto marcado, todo lo que cobre este cliente se factura con sus datos (hacen falta NIF, razón
            social y dirección).
          </p>
        </div>
      </GrupoDeCampos>
    </ModalFormulario>
  );
}
