/** For what may fail without harm: gives the answer, or what stands in for it. */
export function attempt<Value, Otherwise>(act: () => Value, otherwise: Otherwise): Value | Otherwise {
  try {
    return act();
  } catch {
    return otherwise;
  }
}
