/** Soft outlines that turn into each other: radii by angle, one a degree, the largest 160. */

const DEGREES = 360;
const LARGEST = 160;

/** A circle with lobes, one of them pointing up. */
function lobed(count: number, depth: number): Float32Array {
  return Float32Array.from({ length: DEGREES }, (_, degree) => {
    const fromTop = ((degree - 90) * Math.PI) / 180;
    return LARGEST * (1 - depth + depth * Math.cos(count * fromTop));
  });
}

/** Four rounded corners on the diagonals. */
function cornered(): Float32Array {
  return Float32Array.from({ length: DEGREES }, (_, degree) => {
    return LARGEST * (0.868 - 0.132 * Math.cos((4 * degree * Math.PI) / 180));
  });
}

export const OUTLINES: readonly Float32Array[] = [
  lobed(7, 0.06),
  lobed(9, 0.05),
  lobed(12, 0.042),
  cornered(),
];
