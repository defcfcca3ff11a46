/** Enhancer, equalizers and effects. Each is in the sound's path only while it does something. */

import type { AudioSettings, HqSettings } from '../../../shell/records';
import { makeDistortionCurve, makeHarmonicCurve } from './curves';
import { hqVoicing } from './enhancer';
import { glide } from './glide';
import { buildSend, type Sends, type Stages } from './stages';

/** The speed at which a song has to be played, and whether it keeps the pitch. */
export function playbackOf({ speed, speedPitch, pitch }: AudioSettings): {
  rate: number;
  preservePitch: boolean;
} {
  const isTape = speedPitch !== 1 || pitch !== 0;
  return isTape
    ? { rate: speedPitch * 2 ** (pitch / 12), preservePitch: false }
    : { rate: speed, preservePitch: true };
}

/** Whether any of them differs from neutral. */
export function changesSound(settings: AudioSettings): boolean {
  const { speed, speedPitch, volume, pitch, reverb, distortion, echo } = settings;
  const isChanged = speed !== 1 || speedPitch !== 1 || volume !== 1 || pitch !== 0;
  return isChanged || reverb > 0 || distortion > 0 || echo > 0 || isEqActive(settings);
}

function isEqActive({ eq, eqBands }: AudioSettings): boolean {
  return [eq.low, eq.mid, eq.high, ...eqBands].some((gain) => gain !== 0);
}

export class Rack {
  private readonly sends: Partial<Sends> = {};
  /** Which of its parts are connected. */
  private _routingState = '';
  private isMeasured = false;

  constructor(
    private readonly ctx: BaseAudioContext,
    private readonly stages: Stages,
  ) {}

  apply(settings: AudioSettings, hqEnabled: boolean): void {
    this._updateRouting(settings, hqEnabled);
    this.applyEqualizers(settings);
    this.applyEffects(settings);
  }

  applyHqParams(settings: HqSettings): void {
    const { hqSaturation, hqCompressor, hqBass, hqVocal, hqAir } = this.stages;
    const { saturation, ratio, bass, vocal, air } = hqVoicing(settings);
    hqSaturation.curve = makeHarmonicCurve(saturation);
    hqCompressor.ratio.value = ratio;
    this.set(hqBass.gain, bass);
    this.set(hqVocal.gain, vocal);
    this.set(hqAir.gain, air);
  }

  /** Drops what echo and reverb still hold; the next `apply` starts them anew. */
  flush(): void {
    this.dropSend('echo');
    this.dropSend('reverb');
    this._routingState = '';
  }

  /** From the first call on: it costs something all the time, and only few listeners want even loudness. */
  measure(): AnalyserNode {
    const { bus, levelAnalyser } = this.stages;
    if (!this.isMeasured) bus.connect(levelAnalyser);
    this.isMeasured = true;
    return levelAnalyser;
  }

  private _updateRouting(settings: AudioSettings, hqEnabled: boolean): void {
    const { distortion, echo, reverb } = settings;
    const hasEq = isEqActive(settings);
    const sends = { distortion: distortion > 0, echo: echo > 0, reverb: reverb > 0 };
    const key = [hqEnabled, hasEq, ...Object.values(sends)].join('_');
    if (key === this._routingState) return;
    this._routingState = key;

    const { input, hqCompressor, hqLimiter, eqLow, eqBands, bus, dryGain, levelAnalyser } = this.stages;
    const eqEnd = eqBands.at(-1) ?? eqLow;
    for (const node of [input, hqLimiter, eqEnd, bus]) node.disconnect();
    let end: AudioNode = input;
    if (hqEnabled) {
      end.connect(hqCompressor);
      end = hqLimiter;
    }
    if (hasEq) {
      end.connect(eqLow);
      end = eqEnd;
    }
    end.connect(bus);
    bus.connect(dryGain);
    if (this.isMeasured) bus.connect(levelAnalyser);
    for (const name of ['distortion', 'echo', 'reverb'] as const) {
      if (sends[name]) bus.connect(this.openSend(name).input);
      else this.dropSend(name);
    }
  }

  private openSend<Name extends keyof Sends>(name: Name): Sends[Name] {
    const open = this.sends[name];
    if (open) return open;
    const send: Sends[Name] = buildSend[name](this.ctx);
    send.output.connect(this.stages.masterGain);
    this.sends[name] = send;
    return send;
  }

  private dropSend(name: keyof Sends): void {
    this.sends[name]?.output.disconnect();
    delete this.sends[name];
  }

  private applyEqualizers({ eq, eqBands }: AudioSettings): void {
    this.set(this.stages.eqLow.gain, eq.low);
    this.set(this.stages.eqMid.gain, eq.mid);
    this.set(this.stages.eqHigh.gain, eq.high);
    this.stages.eqBands.forEach((band, index) => {
      this.set(band.gain, eqBands[index] ?? 0);
    });
  }

  private applyEffects({ distortion, echo, reverb }: AudioSettings): void {
    const { sends } = this;
    this.set(this.stages.dryGain.gain, 1 - (distortion / 100) * 0.4);
    if (sends.distortion) {
      sends.distortion.input.curve = makeDistortionCurve(distortion);
      this.set(sends.distortion.output.gain, (distortion / 100) * 0.75);
    }
    if (sends.echo) this.set(sends.echo.output.gain, echo / 100);
    if (sends.reverb) this.set(sends.reverb.output.gain, reverb / 100);
  }

  private set(param: AudioParam, value: number): void {
    glide(this.ctx, param, value);
  }
}
