// Runs in the page: panels over a map of plain stripes, frosted by the browser or by the map.
import '../../client/styles/look.css';
import { Color, WebGLRenderer } from 'three';
import { MapGlass } from '../../client/glass/map-glass.ts';

// `#scrim` and `#frame` must come after `#panels > *`: the selectors weigh the same, so the later
// rules win and lower these two from z-index 5 to 4 and 3. `#moving` shifts by `--x`, which
// `drawsFor` sets.
document.head.insertAdjacentHTML(
  'beforeend',
  `<style>
    body { margin: 0; background: #000; }
    canvas { position: fixed; inset: 0; }
    #overMap { position: fixed; inset: 0; z-index: 2; }
    #overMap::before { content: ""; position: absolute; inset: 100px 0 auto; height: 1px; background: red; }
    #panels > * { position: fixed; z-index: 5; box-shadow: none; }
    #scrim { inset: 0; z-index: 4; background: rgb(120 0 0 / 0.3); }
    #frame { inset: 0; z-index: 3; border-radius: 0;
      clip-path: polygon(0 0, 30px 0, 30px 190px, 320px 190px, 320px 220px, 0 220px); }
    #moving { translate: var(--x, 0); }
  </style>`,
);
document.body.insertAdjacentHTML(
  'beforeend',
  `<div id="overMap"></div>
  <div id="panels">
    <div id="scrim"></div>
    <div id="frame" class="g-read"></div>
    <div class="g-act" style="inset:10px auto auto 40px;width:170px;height:50px">
      <div class="g-well" style="position:absolute;inset:5px auto auto 10px;width:70px;height:40px"></div>
    </div>
    <div id="moving" class="g-ctl" style="inset:85px auto auto 50px;width:60px;height:40px"></div>
    <div class="g-read" style="inset:80px auto auto 130px;width:70px;height:90px;opacity:0.6"></div>
    <div class="g-read" style="inset:20px auto auto 235px;width:70px;height:150px"></div>
  </div>`,
);

/**
 * Keeping the drawing buffer lets the last picture of the map still be read after it has been
 * shown, also when a step draws nothing new.
 */
const renderer = new WebGLRenderer({ antialias: true, preserveDrawingBuffer: true });
renderer.setSize(innerWidth, innerHeight);
document.body.prepend(renderer.domElement);

export function drawMap(): void {
  // The scissor confines a clear to one upright band of the canvas, so a clear serves as a filled
  // rectangle.
  const fill = (x: number, width: number, colour: number) => {
    renderer.setScissor(x, 0, width, innerHeight);
    renderer.setClearColor(new Color(colour));
    renderer.clear();
  };
  renderer.setScissorTest(true);
  fill(0, innerWidth, 0xe8f0f8);
  // In a window 320 pixels wide the dark stripes start at 0, 80, 160 and 240, each 30 wide.
  for (let x = 0; x < innerWidth; x += 80) fill(x, 30, 0x406028);
  // Left on, the last stripe's scissor would clip whatever is drawn to the canvas next.
  renderer.setScissorTest(false);
}

let glass: MapGlass | null = null;
let asked = 0;

/** A step of the map's loop; answers whether it drew. */
function step(changed: boolean): boolean {
  if (!glass?.on) {
    drawMap();
    return true;
  }
  // `tick` stands first so that it runs at every step, even when the map has changed and the
  // answer is already settled.
  if (!glass.tick() && !changed) return false;
  // A changed map, or one that was never grabbed, is drawn and grabbed anew. Otherwise the kept
  // picture is put back, and `prepare` is told by `false` that it is the same one.
  if (changed || !glass.grabRT) {
    drawMap();
    glass.prepare(glass.grab(), true);
  } else {
    glass.blitBack();
    glass.prepare(glass.grabRT.texture, false);
  }
  // The panels go on last, since both branches above first fill the canvas with the bare map.
  glass.drawPanels();
  return true;
}

export function frost(): void {
  glass = new MapGlass(renderer, {
    refresh: 1,
    trail: 1,
    // Both callbacks answer at once, so neither holds anything back until after the first step
    // below.
    refract: () => true,
    link: (_, linked) => linked(),
    // Only counts the request and draws nothing: the functions below set `asked` to 0 and look
    // whether it has grown.
    onChange: () => asked++,
  });
  step(true);
}

const nextFrame = () => new Promise(requestAnimationFrame);

/** What steps without a change of the map draw: at rest, after a panel has moved, and at rest again. */
export async function drawsFor(): Promise<boolean[]> {
  await nextFrame(); // new panels tell their sizes
  await nextFrame();
  // This step takes up whatever is still pending, so its answer is dropped; only the next one
  // tells of rest.
  step(false);
  const atRest = step(false);
  asked = 0;
  document.getElementById('moving')?.style.setProperty('--x', '5px');
  await nextFrame();
  // The elements are evaluated from left to right: `asked` is read before the steps, the first of
  // which takes up the move while the second finds rest again.
  return [atRest, asked > 0, step(false), step(false)];
}

/** Whether new words in a panel ask for a step before the next frame, which already shows them. */
export async function asksForWords(): Promise<boolean> {
  asked = 0;
  document.getElementById('moving')?.replaceChildren('…');
  await null; // observers are told first
  return asked > 0;
}

/** A lost context gives no extensions. */
const context = renderer.getContext().getExtension('WEBGL_lose_context');

export async function loseContext(): Promise<void> {
  const canvas = renderer.domElement;
  const told = (type: string) => new Promise((done) => canvas.addEventListener(type, done));
  // The listener is in place before the context is given up, so the event cannot be missed.
  const lost = told('webglcontextlost');
  context?.loseContext();
  await lost;
}

export async function restoreContext(): Promise<void> {
  const back = new Promise((done) =>
    renderer.domElement.addEventListener('webglcontextrestored', done),
  );
  context?.restoreContext();
  await back;
  // Objects made on the lost context are gone, so the glass has to reset before the next step uses
  // it. The renderer's own listener was added earlier than `done` and has run by now.
  glass?.resetGL();
  step(true);
}

/** Mean colours of squares of 10 pixels. */
export async function squares(png: string): Promise<number[][]> {
  const picture = await createImageBitmap(
    await (await fetch(`data:image/png;base64,${png}`)).blob(),
  );
  const whole = new OffscreenCanvas(picture.width, picture.height).getContext('2d');
  if (!whole) throw new Error('no canvas');
  whole.drawImage(picture, 0, 0);
  const { data, width } = whole.getImageData(0, 0, picture.width, picture.height);
  const means: number[][] = [];
  // Both sides of the picture must be multiples of 10, or the last squares would reach past its
  // edge.
  for (let y = 0; y < picture.height; y += 10) {
    for (let x = 0; x < width; x += 10) {
      const sum = [0, 0, 0];
      for (let at = 0; at < 100; at++) {
        // `at` walks the square row by row: 37 is row 3, column 7. Each pixel takes four bytes, of
        // which alpha is left out.
        const from = 4 * ((y + Math.floor(at / 10)) * width + x + (at % 10));
        for (const channel of [0, 1, 2]) sum[channel] += data[from + channel] / 100;
      }
      means.push(sum);
    }
  }
  return means;
}
