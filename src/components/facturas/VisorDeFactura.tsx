import { Printer } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { FacturaCompleta } from '../../../comun/tipos/factura.ts';
import { mensajeDeError } from '../../utils/errores.ts';
import { clienteApi } from '../../utils/servidor/clienteApi.ts';
import { Boton } from '../Boton.tsx';
import { Vacio } from '../Vacio.tsx';
import estilos from './ModalFactura.module.css';

const SIN_DIALOGO = 'No se pudo abrir el diálogo de impresión desde aquí: usa «Imprimir A4».';

/** The invoice's PDF. It comes as a file of this window's own: a frame of another origin cannot be printed. */
export function VisorDeFactura({
  factura,
  alFallar,
}: {
  factura?: FacturaCompleta;
  alFallar(texto: string): void;
}) {
  const marco = useRef<HTMLIFrameElement>(null);
  const [pdf, ponerPdf] = useState<{ direccion?: string; error?: string }>({});
  // Every load goes into the invoice's trail: only a change of the invoice asks for it again, not each sale.
  const version = JSON.stringify(factura);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the version stands for the invoice.
  useEffect(() => {
    if (!factura) return;
    let vigente = true;
    let direccion = '';
    clienteApi.getPdfFactura(factura.id).then(
      (archivo) => {
        if (!vigente) return;
        direccion = URL.createObjectURL(archivo);
        ponerPdf({ direccion });
      },
      (fallo) => vigente && ponerPdf({ error: mensajeDeError(fallo) }),
    );
    return () => {
      vigente = false;
      URL.revokeObjectURL(direccion);
      ponerPdf({});
    };
  }, [version]);

  function imprimir() {
    // A browser without a screen has no print dialog, and asking for one would end the page.
    if (navigator.userAgent.includes('Headless')) return alFallar(SIN_DIALOGO);
    try {
      marco.current?.contentWindow?.print();
    } catch {
      alFallar(SIN_DIALOGO);
    }
  }

  return (
    <div className={estilos.visor}>
      <Boton icono={Printer} disabled={!pdf.direccion} onClick={imprimir}>
        Imprimir desde aquí
      </Boton>
      {pdf.direccion ? (
        <iframe
          ref={marco}
          title={`Factura ${factura?.numero_texto}`}
          src={`${pdf.direccion}#toolbar=0&view=FitH`}
        />
      ) : (
        <Vacio cargando={!pdf.error}>{pdf.error || 'Cargando el PDF…'}</Vacio>
      )}
    </div>
  );
}
