import { useEffect, useState } from 'react';

/** The text of a screen's error band: the failure of its load, or of an action, until it is put away. */
export function usarError(deCarga: string) {
  const [error, ponerError] = useState(deCarga);
  useEffect(() => ponerError(deCarga), [deCarga]);
  return { error, ponerError };
}
