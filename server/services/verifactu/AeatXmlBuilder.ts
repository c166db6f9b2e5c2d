// The unsigned document of one registration record. It computes nothing: every value comes as its final text.
import type { TipoDeRegistro } from '../../../comun/tipos/verifactu.ts';
import { bloque, DECLARACION, dato } from './xml.ts';

/**
 * The XML text is built from the inside out: small functions turn values into elements,
 * construirRegistroAlta sets them in order, and the exported function adds the header, the root
 * with its namespaces and the declaration. Issuer, invoice and person data come as lists of
 * elements without a parent, so the same fields can go under differently named parents. The
 * prefixes are declared on the root alone, so an inner part cannot stand as a document by itself.
 */
export interface IdFactura {
  nifEmisor: string;
  numSerieFactura: string;
  /** DD-MM-YYYY. */
  fechaExpedicion: string;
}

interface Persona {
  nombreRazon: string;
  nif: string;
}

interface DetalleDeIva {
  tipoImpositivo: string;
  baseImponible: string;
  cuotaRepercutida: string;
}

/**
 * Being an IdFactura itself, the record can be passed whole to idFactura. Its `huella` has to come
 * from the same texts that are written here: if the total was hashed as "12.1" and is written as
 * "12.10", whoever recomputes the fingerprint gets another one.
 */
export interface RegistroAlta extends IdFactura {
  nombreRazonEmisor: string;
  tipoFactura: TipoDeRegistro;
  /**
   * The invoice that this one replaces; when present, it adds the block of replaced invoices.
   */
  sustituida?: IdFactura;
  destinatario?: Persona;
  descripcionOperacion: string;
  /**
   * One entry for each rate, and each becomes its own DetalleDesglose.
   */
  desglosePorTipo: DetalleDeIva[];
  cuotaTotal: string;
  importeTotal: string;
  /** Absent in the first record of the chain. */
  anterior?: IdFactura & { huella: string };
  sistemaInformatico: Persona & { nombreSistema: string; version: string; numeroInstalacion: string };
  fechaHoraHusoGenRegistro: string;
  huella: string;
}

const ID_VERSION = '1.0';
/**
 * Common start of both namespace names. They are compared as text and not fetched, so a changed
 * character makes every element a different one to the reader.
 */
const ESQUEMAS =
  'https://www2.agenciatributaria.gob.es/static_files/common/internet/dep/aplicaciones/es/aeat/tike/cont/ws';

export function construirSobreRegFactuSistemaFacturacion(registro: RegistroAlta): string {
  // The issuer's tax number is written twice, here and in the invoice's identity; both come from
  // the same field.
  const obligado = persona({ nombreRazon: registro.nombreRazonEmisor, nif: registro.nifEmisor });
  const documento = bloque(
    'sfLR:RegFactuSistemaFacturacion',
    [
      bloque('sfLR:Cabecera', [bloque('sf:ObligadoEmision', obligado)]),
      bloque('sfLR:RegistroFactura', [construirRegistroAlta(registro)]),
    ],
    `xmlns:sfLR="${ESQUEMAS}/SuministroLR.xsd" xmlns:sf="${ESQUEMAS}/SuministroInformacion.xsd"`,
  );
  return DECLARACION + documento;
}

function construirRegistroAlta(registro: RegistroAlta): string {
  const { sustituida, destinatario, anterior } = registro;
  // The order is that of the agency's schema, not of the interface, so a new element has to go in
  // its exact place. The chain holds one of two things: the previous record's identity with its
  // fingerprint, or the mark of a first record.
  return bloque('sf:RegistroAlta', [
    dato('sf:IDVersion', ID_VERSION),
    bloque('sf:IDFactura', idFactura(registro)),
    dato('sf:NombreRazonEmisor', registro.nombreRazonEmisor),
    dato('sf:TipoFactura', registro.tipoFactura),
    sustituida
      ? bloque('sf:FacturasSustituidas', [bloque('sf:IDFacturaSustituida', idFactura(sustituida))])
      : '',
    dato('sf:DescripcionOperacion', registro.descripcionOperacion),
    destinatario ? bloque('sf:Destinatarios', [bloque('sf:IDDestinatario', persona(destinatario))]) : '',
    bloque('sf:Desglose', registro.desglosePorTipo.map(detalleDesglose)),
    dato('sf:CuotaTotal', registro.cuotaTotal),
    dato('sf:ImporteTotal', registro.importeTotal),
    bloque('sf:Encadenamiento', [
      anterior
        ? bloque('sf:RegistroAnterior', [...idFactura(anterior), dato('sf:Huella', anterior.huella)])
        : dato('sf:PrimerRegistro', 'S'),
    ]),
    construirSistemaInformatico(registro.sistemaInformatico),
    dato('sf:FechaHoraHusoGenRegistro', registro.fechaHoraHusoGenRegistro),
    // This code stands for SHA-256.
    dato('sf:TipoHuella', '01'),
    dato('sf:Huella', registro.huella),
  ]);
}

/** The codes say: VAT, in the general regime, subject and not exempt. */
const detalleDesglose = (detalle: DetalleDeIva): string =>
  bloque('sf:DetalleDesglose', [
    dato('sf:Impuesto', '01'),
    dato('sf:ClaveRegimen', '01'),
    dato('sf:CalificacionOperacion', 'S1'),
    dato('sf:TipoImpositivo', detalle.tipoImpositivo),
    dato('sf:BaseImponibleOimporteNoSujeto', detalle.baseImponible),
    dato('sf:CuotaRepercutida', detalle.cuotaRepercutida),
  ]);

/**
 * The name and tax number come first and belong to the system's producer, not to the issuer of the
 * invoice.
 */
const construirSistemaInformatico = (sistema: RegistroAlta['sistemaInformatico']): string =>
  bloque('sf:SistemaInformatico', [
    ...persona(sistema),
    dato('sf:NombreSistemaInformatico', sistema.nombreSistema),
    dato('sf:IdSistemaInformatico', '01'),
    dato('sf:Version', sistema.version),
    dato('sf:NumeroInstalacion', sistema.numeroInstalacion),
    dato('sf:TipoUsoPosibleSoloVerifactu', 'S'),
    dato('sf:TipoUsoPosibleMultiOT', 'N'),
    dato('sf:IndicadorMultiplesOT', 'N'),
  ]);

/**
 * Used for the record itself, the replaced invoice and the previous record, so a change here
 * alters all three.
 */
const idFactura = (factura: IdFactura): string[] => [
  dato('sf:IDEmisorFactura', factura.nifEmisor),
  dato('sf:NumSerieFactura', factura.numSerieFactura),
  dato('sf:FechaExpedicionFactura', factura.fechaExpedicion),
];

const persona = ({ nombreRazon, nif }: Persona): string[] => [
  dato('sf:NombreRazon', nombreRazon),
  dato('sf:NIF', nif),
];
