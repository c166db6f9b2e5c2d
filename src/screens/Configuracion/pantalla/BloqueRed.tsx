/*
 * Lists the screens paired over the network and walks the owner through pairing another or
 * removing one. Two pieces of local state decide what shows under the list: the start button when
 * both are empty, the form while a new pairing is being filled in, and the code once the server
 * has issued it. Removing a screen goes through the shared edit state and replaces the loaded
 * settings with the answer. Issuing a code returns no settings, so the list is asked for again
 * when the owner closes the code.
 */
import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { CodigoDePantalla, PantallaEmparejada } from '../../../../comun/tipos/pantallaCliente.ts';
import { Boton } from '../../../components/Boton.tsx';
import { Campo, Entrada } from '../../../components/Campo.tsx';
import { fechaHoraServidor } from '../../../utils/fechas.ts';
import { preguntar } from '../../../utils/preguntar.ts';
import { clienteApi } from '../../../utils/servidor/clienteApi.ts';
import { Ayuda, Bloque, Fila, Filas, Linea } from '../piezas/Bloque.tsx';
import { Eleccion } from '../piezas/Controles.tsx';
import estilos from './pantalla.module.css';
import { type Edicion, nombreDeCaja } from './usarEdicion.ts';

export function BloqueRed({ datos, guardado, hacer, recargar }: Edicion & { recargar(): Promise<void> }) {
  // Holds the form's contents and also decides whether the form shows: undefined means closed. It
  // opens with this PC's own till chosen and an empty name.
  const [nueva, ponerNueva] = useState<{ caja: string; nombre: string }>();
  // The code just issued, kept only in this component, so leaving the section drops it from view.
  const [codigo, ponerCodigo] = useState<CodigoDePantalla>();

  // Asks before revoking, because the screen stops showing sales until it is paired again.
  // Declining leaves everything untouched.
  async function desemparejar({ id, nombre }: PantallaEmparejada) {
    const seguro = await preguntar({
      titulo: `¿Desemparejar «${nombre}»?`,
      texto: 'Dejará de enseñar las ventas hasta que se empareje de nuevo.',
      seguir: 'Desemparejar',
    });
    // The call resolves to the full settings, which hacer puts in place of the loaded ones, so the
    // row goes without a separate reload.
    if (seguro) await hacer(() => clienteApi.revocarPantallaCliente(id), 'Pantalla desemparejada.');
  }

  // Uses guardado.guardar directly instead of hacer, since hacer would store the result as
  // settings and this call answers with a pairing code.
  const generar = (caja: string, nombre: string) =>
    guardado.guardar(async () => {
      // The form closes only after the code has arrived. If the request is rejected neither state
      // changes, so the till and name typed are still there for another try.
      ponerCodigo(await clienteApi.crearCodigoPantallaCliente(caja, nombre));
      ponerNueva(undefined);
    });

  // The pairing itself is completed on the other device, so the settings are fetched again here to
  // pick up a screen that has joined meanwhile. The code is cleared first and the panel goes
  // without waiting for that request.
  function terminar() {
    ponerCodigo(undefined);
    void recargar();
  }

  return (
    <Bloque
      titulo="Por la red: tablet o navegador de otro equipo"
      ayuda={
        <>
          Abre <b>{datos.url_red}</b> en la tablet o en el navegador de otro equipo de la red del local y
          escribe el código de emparejamiento. La pantalla queda asociada a la caja que elijas y enseña solo
          sus ventas.
        </>
      }
    >
      <Filas>
        {datos.pantallas.map((pantalla) => (
          <Fila
            key={pantalla.id}
            titulo={pantalla.nombre}
            detalle={`${nombreDeCaja(datos, pantalla.caja)} · ${pantalla.ultimo_visto ? `vista por última vez ${fechaHoraServidor(pantalla.ultimo_visto)}` : 'aún no ha conectado'}`}
            acciones={
              <Boton
                tono="quita"
                icono={Trash2}
                aria-label={`Desemparejar ${pantalla.nombre}`}
                disabled={guardado.ocupado}
                onClick={() => desemparejar(pantalla)}
              />
            }
          />
        ))}
      </Filas>
      {!nueva && !codigo && (
        <>
          {!datos.pantallas.length && <Ayuda>Todavía no hay ninguna pantalla emparejada por la red.</Ayuda>}
          <Linea>
            <Boton onClick={() => ponerNueva({ caja: datos.caja_de_este_equipo, nombre: '' })}>
              Emparejar una pantalla
            </Boton>
          </Linea>
        </>
      )}
      {nueva && (
        <form
          className={estilos.pila}
          onSubmit={(evento) => {
            // Without this the browser would submit the form itself and reload the page, losing
            // the state held here.
            evento.preventDefault();
            void generar(nueva.caja, nueva.nombre);
          }}
        >
          <Eleccion
            rotulo="Caja que enseñará"
            value={nueva.caja}
            opciones={datos.cajas.map(({ id, nombre }) => ({ value: id, label: nombre }))}
            onChange={(caja) => ponerNueva({ ...nueva, caja })}
          />
          <Campo rotulo="Nombre de la pantalla">
            <Entrada
              value={nueva.nombre}
              maxLength={60}
              placeholder="p.ej. Tablet del mostrador"
              onChange={({ target }) => ponerNueva({ ...nueva, nombre: target.value })}
            />
          </Campo>
          <Linea>
            <Boton onClick={() => ponerNueva(undefined)}>Cancelar</Boton>
            <Boton type="submit" tono="lleno" disabled={guardado.ocupado}>
              Generar código
            </Boton>
          </Linea>
        </form>
      )}
      {codigo && (
        <div role="status" className={estilos.codigo}>
          <span>
            Código de emparejamiento para <b>{nombreDeCaja(datos, codigo.caja)}</b>:
          </span>
          <strong>{codigo.codigo}</strong>
          <Ayuda>Vale para una sola pantalla durante {codigo.minutos} minutos.</Ayuda>
          <Boton onClick={terminar}>Hecho</Boton>
        </div>
      )}
    </Bloque>
  );
}
