// Runs in the page: the whole tour editor over a made-up mountain, for hands that paint on it. It draws no map.
import { PerspectiveCamera } from 'three';
import { createTourEditor, type OpenTourEditor } from '../../client/editor/editor.ts';
import { beside, cone, fakeEditor, groundOf, SUMMIT } from '../../client/editor/fake-editor.ts';
import type { TourFiles } from '../../client/editor/rooms.ts';
import { Frame } from '../../client/geo/frame.ts';
import { REGIONS } from '../../client/geo/regions.ts';
import type { CellStore } from '../../client/ground/cells/cell-store.ts';
import type { GroundHit } from '../../client/ground/ground-questions.ts';
import { addLeg } from '../../client/route/document/edit.ts';
import { newRoute } from '../../client/route/document/new-route.ts';
import { notes } from '../../client/route/document/notes.ts';
import { strokes } from '../../client/route/document/read.ts';
import { serialize } from '../../client/route/document/text.ts';
import type { SavedMapView } from '../../client/route/document/types.ts';
import { profileStrip } from '../../client/tour/strip/profile-strip.ts';
import { show } from '../app/example.page.ts';

const FRAME = new Frame(REGIONS.alps.frame);
const [SUMMIT_X, SUMMIT_Z] = FRAME.toWorld(...SUMMIT);
/** Of the ground in a CSS pixel. */
const PX_M = 5;
const EYE_M = 100_000;
/** A hut, in CSS pixels, and how far above it its name stands, before ground that is far behind. */
const HUT = [850, 400] as const;
const NAME_PX = 30;
const BEHIND_PX = 3000;
/**
 * A circle of 10 px round (850, 370). The hut itself, at (850, 400), lies outside it.
 */
const isOnName = (x: number, y: number) => Math.hypot(x - HUT[0], y - HUT[1] + NAME_PX) < 10;

/**
 * Pixel (0, 0) is the summit, so (600, 500) lies 3000 m from it along x and 2500 m along z.
 * `lastTips` turns this round.
 */
const groundAt = (x: number, y: number) => [SUMMIT_X + x * PX_M, SUMMIT_Z + y * PX_M] as const;

/** From so high above that a pixel is as large everywhere. */
function eyeAbove(): PerspectiveCamera {
  // Fits the window's height at `EYE_M`: 700 px are 3500 m, so the angle is 2 · atan(1750 /
  // 100000), about 2 degrees. Rays in so narrow a view are nearly parallel, and the height of the
  // ground hardly shifts a pixel.
  const fov = 2 * Math.atan((innerHeight * PX_M) / 2 / EYE_M) * (180 / Math.PI);
  const camera = new PerspectiveCamera(fov, innerWidth / innerHeight, 1000, 2 * EYE_M);
  const [x, z] = groundAt(innerWidth / 2, innerHeight / 2);
  camera.position.set(x, EYE_M, z);
  camera.rotation.set(-Math.PI / 2, 0, 0);
  // Nothing renders this camera here, so its matrices are brought up to its new position by hand.
  camera.updateMatrixWorld();
  return camera;
}

/**
 * Set by `open`, which has to come before the other calls. The functions in `COMING` read it only
 * when they run, so that table can be built earlier.
 */
let editor: OpenTourEditor;
let file = '';

function drawn(title: string) {
  const doc = newRoute({ title });
  addLeg(doc, { coords: [beside(-1500), SUMMIT], mode: 'skin' });
  return doc;
}

export async function open(): Promise<void> {
  await show('#fff', 'sheetTour');
  const { host } = fakeEditor();
  const canvas = document.createElement('canvas');
  // Covers the whole window, so that the mouse meets the canvas wherever a test moves it.
  canvas.style.cssText = 'position: fixed; inset: 0; width: 100%; height: 100%; z-index: 99';
  document.body.append(canvas);
  const finestHeightAt = (x: number, z: number) => cone(...FRAME.toGeo(x, z));
  const ground = { ...groundOf(cone), finestHeightAt, sightHeightAt: finestHeightAt };
  editor = createTourEditor({
    ...host,
    canvas,
    camera: eyeAbove(),
    // On the name the answer is the hut's place, not the ground under the pixel.
    signAt: (x, y) => (isOnName(x, y) ? FRAME.toGeo(...groundAt(...HUT)) : null),
    panel: document.getElementById('sheetTour')!,
    strip: profileStrip(),
    ts: () => ground as unknown as CellStore,
    pick(x, y) {
      // Behind the name the ground is 3000 px, or 15 km, farther off. A stroke that took its tip
      // from here instead of from `signAt` would end far from the hut.
      const [groundX, z] = groundAt(x, isOnName(x, y) ? y - BEHIND_PX : y);
      return { x: groundX, z } as GroundHit;
    },
    fmtSnow: (metres) => `${metres} m`,
    room: () => ({ l: 0, t: 0, r: innerWidth, b: innerHeight }),
    poke() {},
    flyTo() {},
    follow() {},
    showPistes() {},
    viewState: () => ({}) as SavedMapView,
    // Keeps the saved text for `download`, which returns it once `save` is done.
    handOver(_, text) {
      file = text;
    },
    onClose() {},
    dialogOpened: () => () => {},
  });
  await editor.open({ doc: drawn('Own'), start: null });
}

/** Ways for another tour to come. */
const COMING = {
  file: () =>
    editor.openFile({ name: 'x.tour', text: async () => serialize(drawn('From a file')) }),
  draft: () => (editor.files as TourFiles).openKept({ doc: drawn('Kept'), start: null }),
  search: () => editor.open({ doc: drawn('Found'), start: null }),
  spot: () => editor.startAt(...SUMMIT),
  // Goes through the panel's own button, and throws if that is not there.
  clear: async () => document.querySelector<HTMLElement>('.te-clear')!.click(),
  undo: async () => void editor.undo(),
};
export type Coming = keyof typeof COMING;

export async function come(how: Coming): Promise<void> {
  await COMING[how]();
}

export const painted = (): number => strokes(editor.doc).length;
/** Both ends of the last stroke, in CSS pixels. */
export const lastTips = () =>
  [0, -1].map((tip) => {
    // Needs at least one stroke and throws without it.
    const [x, z] = FRAME.toWorld(...strokes(editor.doc).at(-1)!.path.at(tip)!);
    // Rounding takes up the small error of going through degrees and back.
    return [Math.round((x - SUMMIT_X) / PX_M), Math.round((z - SUMMIT_Z) / PX_M)];
  });
/**
 * Answers A also when there is no stroke at all.
 */
export const lastBrush = () => strokes(editor.doc).at(-1)?.brush ?? 'A';

export const beginNote = (): void => editor.setTool('note');
export const written = (): string[] => notes(editor.doc).map(({ properties }) => properties.text);

export async function download(): Promise<string> {
  await editor.files.save();
  return file;
}

export function putAway(): void {
  // The browser's own value is read-only, so a property on the document itself covers it. The page
  // counts as hidden from then on; listeners have been called by the time `dispatchEvent` returns.
  Object.defineProperty(document, 'visibilityState', { value: 'hidden' });
  document.dispatchEvent(new Event('visibilitychange'));
}
