import type { AudioSettings } from '../../../shell/records';

/** The settings on the way from one sound to another, gently at both ends. */
export function blend(from: AudioSettings, to: AudioSettings, progress: number): AudioSettings {
  const eased = progress ** 2 * (3 - 2 * progress);
  const mix = (a: number, b: number) => (eased === 1 ? b : a + (b - a) * eased);
  return {
    speed: mix(from.speed, to.speed),
    speedPitch: mix(from.speedPitch, to.speedPitch),
    pitch: mix(from.pitch, to.pitch),
    reverb: mix(from.reverb, to.reverb),
    distortion: mix(from.distortion, to.distortion),
    echo: mix(from.echo, to.echo),
    volume: mix(from.volume, to.volume),
    eq: {
      low: mix(from.eq.low, to.eq.low),
      mid: mix(from.eq.mid, to.eq.mid),
      high: mix(from.eq.high, to.eq.high),
    },
    eqBands: to.eqBands.map((gain, index) => mix(from.eqBands[index] ?? 0, gain)),
  };
}
