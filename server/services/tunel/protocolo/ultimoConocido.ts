/**
 * A reading of the base that gives its last good value when the base fails: that failure is just what the
 * heartbeat has to report.
 */
export function conUltimoConocido<T>(leer: () => T, inicial: T): () => T {
  let ultimo = inicial;
  return () => {
    try {
      ultimo = leer();
    } catch {
      // The heartbeat's status says that the base does not answer.
    }
    return ultimo;
  };
}
