/*
 * Lists the daily database copies and makes one on demand. The settings and the history are loaded
 * as a pair, and a manual copy ends by loading both again, so the table is not patched by hand.
 * Loading and copying report their messages separately, so a failed copy leaves the list already
 * on screen.
 */
import { CircleAlert, CircleCheck, DatabaseBackup } from 'lucide-react';
import type { RegistroDeCopia } from '../../../../comun/tipos/copias.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Insignia } from '../../../components/Insignia.tsx';
import { type Columna, Tabla } from '../../../components/Tabla.tsx';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { usarDatos } from '../../../utils/servidor/usarDatos.ts';
import { Apartado, Ayuda, Linea } from '../piezas/Bloque.tsx';
import { Carga, Mensajes } from '../piezas/Mensajes.tsx';
import { usarGuardado } from '../piezas/usarGuardado.ts';
import estilos from './copias.module.css';
import { megasDeRegistro, nombreDeArchivo } from './textos.ts';

/**
 * Defined outside the component, so the table gets the same array at each render. The detail
 * column shows the stored detail, then the file name taken from the path, then a dash.
 */
const COLUMNAS: Columna<RegistroDeCopia>[] = [
  { id: 'fecha', titulo: 'Fecha', celda: ({ created_at }) => fechaHoraServidor(created_at) },
  {
    id: 'estado',
    titulo: 'Estado',
    // Any state other than 'ok' is shown as an error, including values that this screen does not
    // know.
    celda: ({ estado }) =>
      estado === 'ok' ? (
        <Insignia tono="bien" icono={CircleCheck}>
          Correcta
        </Insignia>
      ) : (
        <Insignia tono="mal" icono={CircleAlert}>
          Error
        </Insignia>
      ),
  },
  { id: 'tamano', titulo: 'Tamaño', cifra: true, celda: ({ tamano_bytes }) => megasDeRegistro(tamano_bytes) },
  { id: 'detalle', titulo: 'Detalle', celda: ({ detalle, ruta }) => detalle || nombreDeArchivo(ruta) || '—' },
];

export function PanelCopiasDiarias() {
  // Promise.all makes the pair succeed or fail as one: if either request rejects, neither value is
  // available.
  const carga = usarDatos((api) => Promise.all([api.getEstadoBackup(), api.getHistorialBackup()]));
  const copia = usarGuardado();
  // Before the first load both names are undefined, not empty. That keeps the "no copies yet" text
  // hidden until a history of length 0 has really arrived.
  const [estado, historial] = carga.datos ?? [];

  async function copiarAhora() {
    await copia.guardar(async () => {
      const resultado = await clienteApi.hacerBackupAhora();
      // The call reports a failed copy by resolving with ok false. Throwing turns that into a
      // rejection, so guardar handles it like a failed request; without it the failure would pass
      // for a success.
      if (!resultado.ok) throw new Error(resultado.error);
    });
    // Outside the action and without a check of its result, so the history is also read again
    // after a failed copy.
    await carga.recargar();
  }

  return (
    <Apartado
      titulo="Copias diarias de la base de datos"
      ayuda={
        estado && (
          <>
            Carpeta actual: <code>{estado.carpeta}</code> — se conservan {estado.retenerDias} días.
          </>
        )
      }
    >
      <Linea>
        <Boton icono={DatabaseBackup} ocupado="Haciendo copia…" onClick={copiarAhora}>
          Hacer copia ahora
        </Boton>
      </Linea>
      <Mensajes de={copia} />
      <Carga de={carga} />
      {historial?.length === 0 && <Ayuda>Todavía no se ha hecho ninguna copia.</Ayuda>}
      {!!historial?.length && (
        <div className={estilos.historial}>
          <Tabla
            etiqueta="Historial de copias"
            columnas={COLUMNAS}
            filas={historial}
            claveDeFila={({ id }) => id}
          />
        </div>
      )}
    </Apartado>
  );
}
