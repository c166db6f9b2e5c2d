/*
 * Takes one photo from the form field 'file', stores it under a random name and answers 201 with
 * its path. The multer reader applies the limits and writes to disk, and the route turns its
 * outcome into that path or a 400.
 */
import { randomUUID } from 'node:crypto';
import { extname } from 'node:path';
import multer, { MulterError } from 'multer';
import { carpetaSubidasDe, crearRouter } from '../compartidos.ts';
import { fallo } from '../utils/fallo.ts';

const EXTENSIONES = new Set(['.jpg', '.jpeg', '.png', '.webp']);
const extension = (nombre: string): string => extname(nombre).toLowerCase();

// The reader removes what it had written when a file passes the limit.
const lector = multer({
  storage: multer.diskStorage({
    destination: (req, _archivo, listo) => listo(null, carpetaSubidasDe(req)),
    // The sender's name gives only the extension, in lower case, so two photos both called
    // FOTO.JPG do not overwrite each other.
    filename: (_req, archivo, listo) => listo(null, randomUUID() + extension(archivo.originalname)),
  }),
  limits: { fileSize: 5 * 1024 * 1024, files: 1 },
  fileFilter: (_req, archivo, listo) => listo(null, EXTENSIONES.has(extension(archivo.originalname))),
}).single('file');

export const uploadsRouter = crearRouter();

uploadsRouter.post('/', (req, res, next) => {
  lector(req, res, (error: unknown) => {
    if (error) {
      const pesa = error instanceof MulterError && error.code === 'LIMIT_FILE_SIZE';
      return next(
        fallo(
          pesa
            ? 'La foto pesa más de 5 MB: elige una más pequeña.'
            : 'No se ha podido guardar la foto: vuelve a intentarlo.',
          400,
        ),
      );
    }
    // A file refused by the filter raises no error in multer: it is skipped, and lands here like a
    // request without a file.
    if (!req.file) return next(fallo('archivo no válido (solo jpg/png/webp, máx. 5MB)', 400));
    res.status(201).json({ path: `/uploads/${req.file.filename}` });
  });
});
