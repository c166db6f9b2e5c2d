/*
 * Lays out the form for sending a PDF, with its state held in the envio object it receives. The
 * channel picked there selects the label, keyboard and placeholder of the destination field, which
 * can also be filled from the saved destinations. A banner below tells how the sending went, and a
 * link in the result adds a button to open the message again.
 */
import { ExternalLink, Mail, MessageCircle } from 'lucide-react';
import type { CanalDeEnvio } from '../../../comun/tipos/envioFacturas.ts';
import { abrirMensaje } from '../../utils/facturas/entregarPdf.ts';
import { Banda } from '../Banda.tsx';
import { Boton } from '../Boton.tsx';
import { Campo, Entrada } from '../Campo.tsx';
import { Grupo } from '../Grupo.tsx';
import { DestinosGuardados } from './DestinosGuardados.tsx';
import estilos from './formularios.module.css';
import type { Envio } from './usarEnvio.ts';

/**
 * The const assertion keeps the values as the literals 'email' and 'whatsapp' instead of plain
 * strings.
 */
const CANALES = [
  { value: 'email', label: 'Por email', icono: Mail },
  { value: 'whatsapp', label: 'Por WhatsApp', icono: MessageCircle },
] as const;

interface PropsDeEnvio {
  envio: Envio;
  /**
   * One label per channel is required, since the field looks its own up by the current channel.
   */
  rotulos: Readonly<Record<CanalDeEnvio, string>>;
  ejemploDeEmail: string;
  /** What will happen, until something has. */
  explicacion: string;
}

/** Where a PDF goes, and how its sending went. */
export function CamposDeEnvio({ envio, rotulos, ejemploDeEmail, explicacion }: PropsDeEnvio) {
  const { canal, destino, ponerDestino, resultado, error } = envio;
  // Present only when the result includes a message to open. The button reuses it, so nothing is
  // sent or saved again.
  const enlace = resultado?.enlace;
  // Stays undefined until there is a result. The banner puts an error first, then this text, then
  // the explanation, so an error hides an earlier success.
  const hecho =
    resultado && `Guarda «${resultado.nombre}»${enlace ? ' y adjúntalo al mensaje que se ha abierto' : ''}.`;
  return (
    <>
      <Grupo
        etiqueta="Por dónde enviarlo"
        className={estilos.repartido}
        opciones={CANALES}
        value={canal}
        onChange={envio.elegirCanal}
      />
      <Campo rotulo={rotulos[canal]}>
        <Entrada
          inputMode={canal === 'email' ? 'email' : 'tel'}
          placeholder={canal === 'email' ? ejemploDeEmail : '34600111222'}
          value={destino}
          onChange={(evento) => ponerDestino(evento.target.value)}
        />
      </Campo>
      <DestinosGuardados canal={canal} valor={destino} alElegir={ponerDestino} version={envio.envios} />
      <Banda tipo={error ? 'mal' : hecho ? 'bien' : 'nota'}>{error || hecho || explicacion}</Banda>
      {enlace && (
        <Boton tono="llano" icono={ExternalLink} onClick={() => abrirMensaje(enlace)}>
          Abrir el mensaje otra vez
        </Boton>
      )}
    </>
  );
}
