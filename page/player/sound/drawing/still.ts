/** Performance mode, and people who want things to stand still. */
export function standsStill(): boolean {
  const isReduced = document.documentElement.classList.contains('force-reduced-motion');
  return isReduced || document.body.classList.contains('perf');
}
