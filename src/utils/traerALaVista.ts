/** Scrolls no more than it takes to show the element; as a `ref`, it does so when that appears. */
export const traerALaVista = (elemento: HTMLElement | null): void =>
  void elemento?.scrollIntoView({ block: 'nearest' });
