/** Short enough to feel immediate, long enough not to click. */
const SMOOTH_S = 0.01;

/** Moves a value of the graph without a step; while the sound sleeps there is nothing to smooth. */
export function glide(
  context: AudioContext,
  param: AudioParam,
  value: number,
  timeConstant = SMOOTH_S,
): void {
  if (context.state !== 'running') {
    jump(param, value);
    return;
  }
  param.cancelAndHoldAtTime(context.currentTime);
  param.setTargetAtTime(value, context.currentTime, timeConstant);
}

export function jump(param: AudioParam, value: number): void {
  param.cancelScheduledValues(0);
  param.value = value;
}

/** Connects the nodes in a row. */
export function chain(...nodes: AudioNode[]): void {
  nodes.reduce((from, to) => from.connect(to));
}
