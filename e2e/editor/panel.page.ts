// Runs in the page: the tour editor's panel with a tour over a made-up mountain, and no map behind it.

import { createHistory } from '../../client/editor/document/history.ts';
import { beside, type FakeEditor, fakeEditor, SUMMIT } from '../../client/editor/fake-editor.ts';
import { colourOf } from '../../client/editor/map/leg-look.ts';
import { createNotes } from '../../client/editor/notes/notes.ts';
import { createPanel } from '../../client/editor/panel/panel.ts';
import type { EditorRooms } from '../../client/editor/rooms.ts';
import { NO_SKI_STATUS } from '../../client/extras/status/live-status.ts';
import { Frame } from '../../client/geo/frame.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { REGIONS } from '../../client/geo/regions.ts';
import type { GroundHit } from '../../client/ground/ground-questions.ts';
import { addLeg, addVariant } from '../../client/route/document/edit.ts';
import { addNote, notes } from '../../client/route/document/notes.ts';
import { addStroke } from '../../client/route/document/paint.ts';
import { byId, isNode, legs } from '../../client/route/document/read.ts';
import type { LegRef, TourDocument, TourLeg } from '../../client/route/document/types.ts';
import { profileStrip } from '../../client/tour/strip/profile-strip.ts';
import { show } from '../app/example.page.ts';

/**
 * The status in `open` goes by `k`: `k7` for this lift, `k8` for the run below.
 */
const LIFT: LegRef = {
  src: 'openskimap',
  kind: 'lift',
  id: 'lift7',
  name: 'Karbahn',
  type: 'chair_lift',
  area: ['a', 'Wildkar'],
  k: 'k7',
};

const RUN: LegRef = {
  src: 'openskimap',
  kind: 'run',
  id: 'run8',
  name: 'Karabfahrt',
  difficulty: 'easy',
  area: ['a', 'Wildkar'],
  k: 'k8',
};

const FRAME = new Frame(REGIONS.alps.frame);
/** Of the map that is not there, in CSS pixels; 5 m each. */
const MIDDLE = [Math.round(innerWidth * 0.55), Math.round(innerHeight * 0.3)] as const;
const PX_M = 5;
/**
 * Metres in a degree of latitude. A degree of longitude is shorter by the cosine of the latitude;
 * the summit's value serves for the whole map, which keeps `toScreen` and `toGround` exact
 * opposites. A place 0.001 degrees north of the summit is 111 m away, or 22 px higher on the
 * screen.
 */
const METRES = 111_320;
const EAST = METRES * Math.cos((SUMMIT[1] * Math.PI) / 180);
const toScreen = (lon: number, lat: number) =>
  [
    MIDDLE[0] + ((lon - SUMMIT[0]) * EAST) / PX_M,
    MIDDLE[1] - ((lat - SUMMIT[1]) * METRES) / PX_M,
  ] as const;
const toGround = (x: number, y: number): LonLat => [
  SUMMIT[0] + ((x - MIDDLE[0]) * PX_M) / EAST,
  SUMMIT[1] - ((y - MIDDLE[1]) * PX_M) / METRES,
];

function name(doc: TourDocument, id: string, kind: 'summit' | 'bus' | 'hut', text: string): void {
  // An id that belongs to no node is passed over silently.
  const node = byId(doc, id);
  if (node && isNode(node)) Object.assign(node.properties, { kind, name: text });
}

/** By lift and on skins to the summit, down the far side, and down another way as variant B. */
async function drawTour({ rooms, state }: FakeEditor): Promise<void> {
  const { doc } = state;
  const { addTerrain, desk } = rooms.legs;
  addLeg(doc, { coords: [beside(-3000), beside(-2000)], mode: 'lift', ref: LIFT });
  // Has to be finished before `legs` is read, because the names below go to the ends of the first
  // and the last leg found there.
  await addTerrain(desk, beside(2000, 300), { via: [SUMMIT] });
  const tour = legs(doc);
  const [first, last] = [tour[0].properties, tour[tour.length - 1].properties];
  const top = last.from;
  name(doc, first.from, 'bus', 'Talkirche');
  name(doc, top, 'summit', 'Wildspitzkogel');
  name(doc, last.to, 'hut', 'Karhütte');
  // Added after the names are given, so that `last` is still the leg down from the summit and the
  // hut stands where this run begins.
  addLeg(doc, { coords: [beside(2000, 300), beside(2800, 300)], mode: 'piste', ref: RUN });
  // The variant and its leg both name `top`, so B branches off at the node the tour already has on
  // the summit.
  const b = addVariant(doc, { brush: 'B', from: top, condition: 'in firn' });
  doc.velmora.variants[1].kind = 'descent';
  addLeg(doc, {
    coords: [SUMMIT, beside(700, 900), beside(900, 1900)],
    variant: b,
    from: top,
    mode: 'ski',
  });
  addStroke(doc, { path: [SUMMIT, beside(900, 1900)], radius: 80, brush: 'B' });
  addNote(doc, {
    coords: [beside(900, 60), beside(1100, 120)],
    text: 'big rock field - stay right',
  });
}

let editor: FakeEditor;
let flights = 0;
/** The key of what the resort has closed. */
let closed = 'k8';
/**
 * What the status answers have in common; `open` is added for each leg asked about.
 */
const TOLD = { stale: false, name: 'Wildkar', url: '', updated: '', savedAt: 0, fail: null };

/**
 * One key is closed at a time, so closing `k7` opens the run again. The panel is rendered here
 * because changing the variable alone tells it nothing.
 */
export function closeOnly(key: string): void {
  closed = key;
  editor.rooms.panel.render();
}

export async function open(ground: string, what: 'tour' | 'empty', touchSeen = false) {
  await show(ground, 'sheetTour');
  const canvas = document.getElementById('view')!.appendChild(document.createElement('canvas'));
  canvas.style.cssText = 'width: 100vw; height: 100vh';
  // Goes into the editor empty and is filled further down, because the history, the notes and the
  // panel are each made from the editor that holds it.
  const rooms: Partial<EditorRooms> = {};
  editor = fakeEditor({
    host: {
      panel: document.getElementById('sheetTour')!,
      strip: profileStrip(),
      fmtSnow: (metres) => `${Math.round(100 * metres)} cm`,
      linePending: () => false,
      poke: () => {},
      exag: () => 1,
      room: () => ({ l: 320, t: 100, r: innerWidth, b: innerHeight - 400 }),
      flyTo: () => void flights++,
      // Reads `closed` at each question, so `closeOnly` takes effect without a new editor.
      skiStatus: () => ({ ...NO_SKI_STATUS, of: ({ k }) => ({ ...TOLD, open: k !== closed }) }),
      follow: () => {},
      canvas,
      // The opposite of `toScreen`, carried on into world coordinates. The hit has no height.
      pick: (x, y) => {
        const [worldX, worldZ] = FRAME.toWorld(...toGround(x, y));
        return { x: worldX, z: worldZ } as GroundHit;
      },
    },
    rooms,
  });
  const { state } = editor;
  Object.assign(rooms, {
    route: {
      colourOf: (leg: TourLeg) => colourOf(leg, editor.rooms.legs.isDown(leg), false),
      toScreen,
      isSeen: () => true,
      settle: () => {},
      drawPaint: () => {},
    },
    title: { tip: '', renew: async () => {} },
    brush: { active: false },
  });
  // Looks up both rooms only when it is called, so it can be set before they are made.
  editor.changed = () => {
    editor.rooms.notes.draw();
    editor.rooms.panel.render();
  };
  Object.assign(rooms, { history: createHistory(editor), notes: createNotes(editor) });
  // A call of its own: arguments are worked out before anything is assigned, so in one call with
  // the line above the panel would be made before the history and the notes are in `rooms`.
  Object.assign(rooms, { panel: createPanel(editor) });
  Object.assign(state, { active: true, touchSeen });
  if (what === 'tour') {
    await drawTour(editor);
    state.doc.velmora.title = 'Wildspitzkogel from Talkirche';
  }
  editor.rooms.panel.opened();
  // Draws the notes and the panel once the whole tour is in the document.
  editor.changed();
}

/** A tour that a profile covers as it comes, told of after the panel has been laid out anew. How often the map flew. */
export async function drawFirst(): Promise<number> {
  // Starts from zero, so that flights from `open` or an earlier call are not counted.
  flights = 0;
  const { host, state } = editor;
  addLeg(state.doc, { coords: [SUMMIT, beside(-2000)], mode: 'ski' });
  host.camera.position.set(0, 5000, 0);
  dispatchEvent(new Event('resize'));
  editor.changed();
  // Counts only flights that begin before `changed` returns; one started later would not be in the
  // number.
  return flights;
}

export function close(): void {
  // Comes first, so that the panel closes and the notes are drawn with the editor already
  // inactive.
  editor.state.active = false;
  editor.rooms.panel.closed();
  editor.rooms.notes.draw();
}

/** A stroke round the middle of the map, as the hand hands it on; with a radius of 0 a press there. */
export function circle(radiusPx = 40): void {
  const { notes, panel } = editor.rooms;
  panel.setTool('note');
  // Carries just the position and the pointer's id, which stays the same so that all events belong
  // to one stroke.
  const event = (clientX: number, clientY: number) =>
    ({ clientX, clientY, pointerId: 1 }) as PointerEvent;
  const [x, y] = MIDDLE;
  notes.begin(event(x + radiusPx, y));
  // Places 39 points 9 degrees apart between a beginning and an end at the same spot, so the ring
  // closes. With a radius of 40 neighbours are about 6 px apart, and a quarter of the way round,
  // at i = 10, the point is 40 px below the middle. With 0 they all fall on the middle.
  for (let i = 1; i < 40; i++) {
    const angle = (i / 40) * 2 * Math.PI;
    notes.move(event(x + radiusPx * Math.cos(angle), y + radiusPx * Math.sin(angle)));
  }
  notes.end(event(x + radiusPx, y));
}
/**
 * Aims at the centre of what `circle` draws, which for a radius of 0 is the very place of the
 * press.
 */
export const tap = () => editor.rooms.notes.tap(...MIDDLE);
export const undo = () => editor.rooms.history.undo();
export const notesNow = () =>
  notes(editor.state.doc).map(({ geometry, properties }) => [geometry.type, properties.text]);
/** For whoever works on it in the same page. */
export const editorNow = (): FakeEditor => editor;

export const select = (brush: 'A' | 'B') => editor.rooms.panel.selectBrush(brush);
export const busy = (text: string) => editor.rooms.panel.busy(text);
