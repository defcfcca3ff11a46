/** Enhancer, equalizers and effects. Each is in the sound's path only while it does something. */

import type { AudioSettings, EffectName, HqSettings } from '../../../shell/records';
import { makeHarmonicCurve } from './curves';
import { EFFECT_NAMES, EFFECTS, hasEffects, type Send } from './effects';
import { hqVoicing } from './enhancer';
import { chain, glide } from './glide';
import type { Stages } from './stages';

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
  const { speed, speedPitch, volume, pitch } = settings;
  const isChanged = speed !== 1 || speedPitch !== 1 || volume !== 1 || pitch !== 0;
  return isChanged || hasEffects(settings) || isEqActive(settings);
}

function isEqActive({ eq, eqBands }: AudioSettings): boolean {
  return [eq.low, eq.mid, eq.high, ...eqBands].some((gain) => gain !== 0);
}

/** An effect that is in the path. */
interface OpenEffect extends Send {
  level: GainNode;
}

export class Rack {
  private readonly open = new Map<EffectName, OpenEffect>();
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

  /** Drops what the effects still hold; the next `apply` starts them anew. */
  flush(): void {
    for (const name of EFFECT_NAMES) this.dropEffect(name);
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
    const hasEq = isEqActive(settings);
    const key = [hqEnabled, hasEq, ...EFFECT_NAMES.map((name) => settings[name] > 0)].join('_');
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
    for (const name of EFFECT_NAMES) {
      if (settings[name] > 0) bus.connect(this.openEffect(name).input);
      else this.dropEffect(name);
    }
  }

  private openEffect(name: EffectName): OpenEffect {
    const open = this.open.get(name);
    if (open) return open;
    const effect = { ...EFFECTS[name].buildSend(this.ctx), level: new GainNode(this.ctx, { gain: 0 }) };
    chain(effect.output, effect.level, this.stages.masterGain);
    this.open.set(name, effect);
    return effect;
  }

  private dropEffect(name: EffectName): void {
    this.open.get(name)?.level.disconnect();
    this.open.delete(name);
  }

  private applyEqualizers({ eq, eqBands }: AudioSettings): void {
    this.set(this.stages.eqLow.gain, eq.low);
    this.set(this.stages.eqMid.gain, eq.mid);
    this.set(this.stages.eqHigh.gain, eq.high);
    this.stages.eqBands.forEach((band, index) => {
      this.set(band.gain, eqBands[index] ?? 0);
    });
  }

  private applyEffects(settings: AudioSettings): void {
    let dry = 1;
    for (const [name, { level, follow }] of this.open) {
      const { loudest, replaces } = EFFECTS[name];
      const share = settings[name] / 100;
      follow?.(settings[name]);
      this.set(level.gain, share * loudest);
      dry *= 1 - share * replaces;
    }
    this.set(this.stages.dryGain.gain, dry);
  }

  private set(param: AudioParam, value: number): void {
    glide(this.ctx, param, value);
  }
}
