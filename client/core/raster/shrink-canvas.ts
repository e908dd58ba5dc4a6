/** Gives back the memory of a full-screen canvas whose layer is off; its owner sizes it again. */
export function shrinkCanvas(canvas: { width: number; height: number } | null | undefined): void {
  if (!canvas?.width) return;
  canvas.width = 0;
  canvas.height = 0;
}
