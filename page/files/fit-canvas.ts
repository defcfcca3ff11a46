interface Surface {
  pen: CanvasRenderingContext2D;
  width: number;
  height: number;
}

/** Empties a canvas and makes it as sharp as the screen, to be drawn on in CSS pixels. Null while it is out of sight. */
export function fitCanvas(canvas: HTMLCanvasElement | null): Surface | null {
  if (!canvas?.clientWidth) return null;
  const pen = canvas.getContext('2d');
  if (!pen) return null;
  const { clientWidth: width, clientHeight: height } = canvas;
  const [across, down] = [Math.round(width * devicePixelRatio), Math.round(height * devicePixelRatio)];
  if (canvas.width !== across) canvas.width = across;
  if (canvas.height !== down) canvas.height = down;
  pen.setTransform(across / width, 0, 0, down / height, 0, 0);
  pen.clearRect(0, 0, width, height);
  return { pen, width, height };
}
