const TONOS_HZ = [880, 1175];
const DURACION_S = 0.15;

let audioCompartido: AudioContext | undefined;

/** Two short tones; a PC without sound stays silent. */
export function pitidoPedidoNuevo(): void {
  try {
    audioCompartido ??= new AudioContext();
    const audio = audioCompartido;
    if (audio.state === 'suspended') audio.resume().catch(() => {});
    TONOS_HZ.forEach((frequency, i) => {
      const inicio = audio.currentTime + i * DURACION_S;
      const tono = new OscillatorNode(audio, { type: 'sine', frequency });
      const volumen = new GainNode(audio);
      volumen.gain
        .setValueAtTime(0, inicio)
        .linearRampToValueAtTime(0.3, inicio + 0.02)
        .linearRampToValueAtTime(0, inicio + DURACION_S);
      tono.connect(volumen).connect(audio.destination);
      tono.start(inicio);
      tono.stop(inicio + DURACION_S + 0.01);
    });
  } catch {
    // The card is on the board all the same.
  }
}
