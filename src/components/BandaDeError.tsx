import { Banda } from './Banda.tsx';

/** The last failure of a screen, if there is one, until it is touched. */
export function BandaDeError({ error, ponerError }: { error: string; ponerError(error: string): void }) {
  return (
    error && (
      <Banda tipo="mal" alCerrar={() => ponerError('')}>
        {error}
      </Banda>
    )
  );
}
