// Runs in the page: names on made-up mountains, under a camera that is moved from outside. Metres of a
// frame with x east and z south; each drawn frame takes 50 ms.
import {
  type BufferAttribute,
  Color,
  DirectionalLight,
  HemisphereLight,
  Mesh,
  MeshStandardMaterial,
  PerspectiveCamera,
  PlaneGeometry,
  Scene,
  WebGLRenderer,
} from 'three';
import { browserRuntime } from '../../client/core/runtime.ts';
import '../../client/styles/look.css';
import '../../client/styles/page.css';
import '../../client/places/labels/labels.css';
import { steppedLabels } from '../../client/places/labels/fake-labels.ts';
import type { Label } from '../../client/places/labels/label.ts';
import { pageSheet } from '../../client/places/labels/label-sheet.ts';
import { catmullRom, polylineLength } from '../../client/places/labels/range-curve.ts';
import { createRangePainter } from '../../client/places/labels/range-painter.ts';
import { fractal } from '../../sample/ground/noise.ts';

const SIDE_M = 60_000;
const CELLS = 300;
const CELL_M = SIDE_M / CELLS;
const FRAME_MS = 50;

export interface Look {
  readonly x: number;
  readonly z: number;
  /** From the camera to the look point. */
  readonly d: number;
  /** Degrees from straight down, and clockwise from north. */
  readonly tilt: number;
  readonly bearing?: number;
  /** 1 for the flat map. */
  readonly flat?: number;
}

/** Ridges where noise crosses 0. */
const heightAt = (x: number, z: number): number =>
  600 + 2900 * (1 - Math.min(1, 2 * Math.abs(fractal(x / 14_000, z / 14_000, 5, 4)))) ** 2;

const view = document.createElement('div');
view.innerHTML = '<canvas class="over-map"></canvas><div id="labels" class="over-map"></div>';
const [canvas, layer] = view.children as unknown as [HTMLCanvasElement, HTMLElement];
const renderer = new WebGLRenderer({ antialias: true, preserveDrawingBuffer: true });
document.body.append(renderer.domElement, view);
renderer.setSize(innerWidth, innerHeight);
renderer.domElement.style.cssText = 'position:fixed;inset:0';

const scene = new Scene();
scene.background = new Color('#a9c8e8');
scene.add(new HemisphereLight('#dfeaff', '#8090a0', 1.6));
const sun = new DirectionalLight('#fff5e0', 2.4);
sun.position.set(-1, 1, -0.4);
scene.add(sun);
const ground = new PlaneGeometry(SIDE_M, SIDE_M, CELLS, CELLS).rotateX(-Math.PI / 2);
const corners = ground.getAttribute('position') as BufferAttribute;
for (let i = 0; i < corners.count; i++) {
  corners.setY(i, heightAt(corners.getX(i), corners.getZ(i)));
}
ground.computeVertexNormals();
const mesh = new Mesh(ground, new MeshStandardMaterial({ color: '#c9d3df', roughness: 1 }));
scene.add(mesh);

const camera = new PerspectiveCamera(46, innerWidth / innerHeight, 20, 400_000);
let pokes = 0;
const { labels, step } = steppedLabels(pageSheet(layer, browserRuntime), camera, heightAt);
labels.poke = () => pokes++;
const painter = createRangePainter({ canvas });
labels.measure = painter.advances;

const SYLLABLES = [
  'Ram',
  'ol',
  'Ker',
  'spitz',
  'Hoch',
  'wand',
  'Lär',
  'chen',
  'Grau',
  'stein',
  'Fer',
  'ner',
];
const nameOf = (seed: number) =>
  SYLLABLES[(2 * seed) % 12] +
  SYLLABLES[(2 * Math.floor(seed / 6) + 1) % 12] +
  (seed % 5 ? '' : 'kogel');

function add(kind: string, x: number, z: number, prio: number, name: string, ele = 0): Label {
  const height = ele ? `<span class="e">${Math.round(ele)}</span>` : '';
  const label = labels.add(x, z, `<i></i>${name}${height}`, `lbl k-${kind}`, 30_000, 25, prio);
  label.kind = kind;
  label.hoverable = true;
  return label;
}

/** A peak on every top and a village in every hollow. */
export function fill(): number {
  const at = (i: number) => (i - CELLS / 2) * CELL_M;
  const STEP = 4;
  for (let i = STEP; i < CELLS - STEP; i += STEP) {
    for (let j = STEP; j < CELLS - STEP; j += STEP) {
      const h = heightAt(at(i), at(j));
      const around = [-1, 0, 1]
        .flatMap((a) => [-1, 0, 1].map((b) => [a, b]))
        .filter(([a, b]) => a || b)
        .map(([a, b]) => heightAt(at(i + a * STEP), at(j + b * STEP)));
      const seed = i * 7 + j * 3;
      if (h > Math.max(...around)) add('peak', at(i), at(j), h / 10, nameOf(seed), h);
      else if (h < Math.min(...around))
        add('village', at(i), at(j), 250 - h / 20, nameOf(seed + 1));
    }
  }
  const range = add('range', 0, 0, 485, 'Ramoler Alpen');
  const axis = catmullRom(
    [
      [-9000, 4000],
      [0, 0],
      [9000, 3000],
    ],
    10,
  );
  Object.assign(range, {
    axis,
    axisLen: polylineLength(axis),
    axisY: 2500,
    text: 'RAMOLER ALPEN',
    curvePx: 15,
  });
  return labels.items.length;
}

export function addOne(kind: string, x: number, z: number, prio: number, name: string): void {
  add(kind, x, z, prio, name);
}

export function clear(): void {
  labels.clear();
}

function place({ x, z, d, tilt, bearing = 0, flat = 0 }: Look): void {
  const exag = 1 - flat;
  const [down, turn] = [(tilt * Math.PI) / 180, (bearing * Math.PI) / 180];
  const y = heightAt(x, z) * exag;
  const back = d * Math.sin(down);
  camera.up.set(Math.sin(turn), tilt < 1 ? 0 : 1, -Math.cos(turn));
  camera.position.set(x - back * Math.sin(turn), y + d * Math.cos(down), z + back * Math.cos(turn));
  camera.lookAt(x, y, z);
  mesh.scale.y = Math.max(exag, 0.001);
  labels.viewD = d;
  labels.flat = flat;
  step(FRAME_MS, exag);
  painter.draw(labels.curves, innerWidth, innerHeight, false, labels);
}

export interface Shown {
  /** Tells names apart that are spelled alike. */
  readonly id: number;
  readonly name: string;
  readonly opacity: number;
  readonly box: readonly [left: number, top: number, right: number, bottom: number];
}

const shown = (): Shown[] =>
  labels.drawn.map(({ seq, node, alpha, bx0, by0, bx1, by1 }) => ({
    id: seq,
    name: node?.textContent ?? '',
    opacity: alpha,
    box: [bx0, by0, bx1, by1],
  }));

/** What the page tells of the names, by their elements. */
export const told = () =>
  [...layer.children].map((node) => {
    const { left, top } = node.getBoundingClientRect();
    return { name: node.textContent, left, top };
  });

/** What is shown on each frame of a camera in motion. The ground is not drawn, which takes longest. */
export function move(looks: readonly Look[]): Shown[][] {
  labels.moving = true;
  return looks.map((look) => {
    place(look);
    return shown();
  });
}

/** What a movement writes to the page. */
export async function writesOf(looks: readonly Look[]): Promise<number> {
  const watch = new MutationObserver(() => {});
  watch.observe(layer, { subtree: true, childList: true, attributes: true });
  move(looks);
  const writes = watch.takeRecords().length;
  watch.disconnect();
  return writes;
}

/** Draws until the labels ask for nothing more, then tells what one more frame writes to the page. */
export async function rest(
  look: Look,
): Promise<{ shown: Shown[]; writes: number; frames: number }> {
  await document.fonts.ready;
  labels.moving = false;
  let frames = 0;
  do {
    pokes = 0;
    place(look);
    frames++;
  } while (pokes && frames < 100);
  const watch = new MutationObserver(() => {});
  watch.observe(layer, { subtree: true, childList: true, attributes: true });
  place(look);
  const writes = watch.takeRecords().length;
  watch.disconnect();
  renderer.render(scene, camera);
  return { shown: shown(), writes, frames };
}

export function hover(x: number, y: number): string | null {
  const label = labels.hitTest(x, y);
  labels.setHover(label);
  return label?.node?.textContent ?? null;
}

export const curves = () =>
  labels.curves.map(({ text, alpha, cv }) => ({ text, alpha, glyphs: cv.glyphs }));

/** Pixels of the names' canvas that names along lines are painted on. */
export function inkedShare(): number {
  painter.draw(labels.curves, innerWidth, innerHeight, false);
  if (!canvas.width) return 0;
  const { data } = canvas.getContext('2d')!.getImageData(0, 0, canvas.width, canvas.height);
  let inked = 0;
  for (let i = 3; i < data.length; i += 4) if (data[i]) inked++;
  return inked / (canvas.width * canvas.height);
}
