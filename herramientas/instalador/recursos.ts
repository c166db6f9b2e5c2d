// The version resource of a Windows program: what the firewall's prompt and the task manager call it.

const CLAVE = 'VS_VERSION_INFO';
const CABECERA = 6;
/** Where its numbers stand, and how long they are. */
const [NUMEROS, LARGO] = [40, 52];

/** Writes the program's own over the runtime's, which is longer. */
export function ponerNombre(programa: Buffer, nombre: string, version: string): void {
  const inicio = programa.indexOf(CLAVE, 'utf16le') - CABECERA;
  const sitio = programa.subarray(inicio, inicio + programa.readUInt16LE(inicio));
  const numeros = Buffer.from(sitio.subarray(NUMEROS, NUMEROS + LARGO));
  const [mayor = 0, menor = 0, parche = 0] = version.split('.').map(Number);
  // Once for the file and once for the product.
  for (const desde of [8, 16])
    for (const [i, numero] of [menor, mayor, 0, parche].entries())
      numeros.writeUInt16LE(numero, desde + 2 * i);
  const textos = {
    CompanyName: nombre,
    ProductName: nombre,
    FileDescription: nombre,
    FileVersion: version,
    ProductVersion: version,
    OriginalFilename: `${nombre}.exe`,
    InternalName: nombre,
    LegalCopyright: 'Copyright Node.js contributors. MIT license.',
  };
  const [NADA, INGLES_EN_UNICODE] = [Buffer.alloc(0), Buffer.from([0x09, 0x04, 0xb0, 0x04])];
  const tabla = bloque(
    '040904b0',
    NADA,
    ...Object.entries(textos).map(([clave, texto]) => bloque(clave, texto)),
  );
  const nuevo = bloque(
    CLAVE,
    numeros,
    bloque('StringFileInfo', NADA, tabla),
    bloque('VarFileInfo', NADA, bloque('Translation', INGLES_EN_UNICODE)),
  );
  if (nuevo.length > sitio.length) throw new Error('El nombre del programa no cabe en sus recursos.');
  sitio.fill(0).set(nuevo);
}

/** Its own length, the value's and its kind; then the key, the value and what hangs from it, each at a multiple of 4. */
function bloque(clave: string, valor: string | Buffer, ...hijos: Buffer[]): Buffer {
  const esTexto = typeof valor === 'string';
  const datos = esTexto ? utf16(valor) : valor;
  const todo = Buffer.concat([alineado(Buffer.alloc(CABECERA), utf16(clave)), alineado(datos), ...hijos]);
  todo.writeUInt16LE(todo.length, 0);
  todo.writeUInt16LE(esTexto ? datos.length / 2 : datos.length, 2);
  todo.writeUInt16LE(esTexto ? 1 : 0, 4);
  return todo;
}

const utf16 = (texto: string): Buffer => Buffer.from(`${texto}\0`, 'utf16le');

function alineado(...trozos: Buffer[]): Buffer {
  const junto = Buffer.concat(trozos);
  return Buffer.concat([junto, Buffer.alloc(-junto.length & 3)]);
}
