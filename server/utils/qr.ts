import QRCode from 'qrcode';

/** A QR code as a PNG data URL. */
export const qrDataUrl = (texto: string): Promise<string> => QRCode.toDataURL(texto);
