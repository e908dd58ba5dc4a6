// Runs in the page: a name, a webcam and a hut as squares beside each other, on a map that rests.
import '../../client/styles/look.css';
import '../../client/styles/map.css';
import { createMapSheets } from '../../client/places/map-sheets.ts';

const SIDE_PX = 10;
const canvases = ['rangeCanvas', 'ovCanvas', 'hutCanvas'].map((id) =>
  Object.assign(document.createElement('canvas'), { id, className: 'over-map' }),
);
document.body.replaceChildren(...canvases);
const sheets = createMapSheets(canvases);
let isLocated = false;
for (const [i, { painters }] of sheets.entries()) {
  painters.push({
    isEmpty: () => false,
    draw: (pen) => pen.fillRect(i * SIDE_PX, 0, SIDE_PX, SIDE_PX),
    isCovered: () => isLocated,
  });
}
const nextFrame = () => new Promise(requestAnimationFrame);

function opacityAt(i: number): number {
  const shares = canvases.map((canvas) => {
    if (!canvas.width) return 0;
    const { data } = canvas.getContext('2d')!.getImageData((i + 0.5) * SIDE_PX, 1, 1, 1);
    return (data[3]! / 255) * Number(getComputedStyle(canvas).opacity);
  });
  return shares.reduce((sum, share) => sum + share);
}

const canvasesInUse = () => canvases.filter(({ width }) => width).length;

/** How well each is seen, and on how many canvases they stand: in the first frame, and once nothing fades. */
export async function seenUnder(panel: string) {
  document.body.className = panel;
  await Promise.resolve();
  await nextFrame();
  const atOnce = canvasesInUse();
  await nextFrame();
  await Promise.all(document.getAnimations().map(({ finished }) => finished));
  await nextFrame();
  return { seen: canvases.map((_, i) => opacityAt(i)), atOnce, on: canvasesInUse() };
}

/** With the reader's own place, which stands over names and under signs. */
export async function drawFrame(withPlace = false): Promise<void> {
  isLocated = withPlace;
  await nextFrame();
  sheets[0]!.paint(innerWidth, innerHeight);
}
