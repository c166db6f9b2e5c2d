import { useEffect, useRef } from 'react';
import { Banda } from '../../components/Banda.tsx';

/** Why a long form was not saved: it scrolls into sight when it appears, and whenever `intento` changes. */
export function BandaALaVista({ error, intento }: { error: string; intento?: unknown }) {
  const marco = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new failure has to be seen.
  useEffect(() => {
    marco.current?.scrollIntoView({ block: 'center', behavior: 'smooth' });
  }, [error, intento]);
  return (
    error && (
      <div ref={marco}>
        <Banda tipo="mal">{error}</Banda>
      </div>
    )
  );
}
