/*
 * Plays twelve random steps on one tour for each seed and checks that legs away from a change keep
 * their line, mode and name. Before each step the view, network, snow and published line ids may
 * change; then the step paints on, drags a bend, or paints and takes it back. The legs are
 * compared with a copy made between the two, so the change of surroundings must not show in them
 * later. Readings run on a fake clock, which is why their promises are awaited through `done`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { randomFrom } from '../../core/fake-runtime.ts';
import { fakeLineApi } from '../../extras/lines/fake-line-api.ts';
import { PisteLayer } from '../../extras/lines/piste-layer.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { WP } from '../../route/bends/waypoint-rules.ts';
import { addLeg } from '../../route/document/edit.ts';
import { legs } from '../../route/document/read.ts';
import type { TourLeg } from '../../route/document/types.ts';
import { metresApart } from '../../route/line/polyline.ts';
import { createHistory } from '../document/history.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import { NO_DOT, type RouteHits } from '../hand/route-hits.ts';
import { startDrag } from '../hand/waypoint-drag.ts';
import { endPoint } from '../legs/leg-writer.ts';
import type { EditorRooms, RouteOnMap } from '../rooms.ts';
import { createReading } from './reading.ts';

// Readings report their failures by `console.warn`; here only the resulting legs count.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));

/**
 * Also used as a direction: the entries of `SIDES` are unit steps that `along` multiplies by
 * metres.
 */
type Place = readonly [northM: number, eastM: number];

/** Lifts run up to the summit's shoulders, with a piste beside each. */
const SIDES: readonly Place[] = [
  [1, 0],
  [0, 1],
  [-1, 0],
  [0, -1],
];
/**
 * `asideM` goes to the right of somebody who looks outwards. On the north side, 400 out and 300
 * aside is 400 m north and 300 m east; on the east side it is 400 m east and 300 m south.
 */
const along = ([north, east]: Place, outM: number, asideM = 0): LonLat =>
  beside(north * outM - east * asideM, east * outM + north * asideM);

/**
 * The lines are the same for whatever `firstId`, so a second release differs from the first in its
 * ids alone.
 */
function tileOf(firstId: number) {
  const line = (points: readonly LonLat[]) => {
    const units = points.map((at) => at.map((deg) => Math.round(deg * 1e5)));
    // The first point is written in full, each later one as its difference from the point before:
    // [10.5, 47] and [10.501, 46.999] become 1050000, 4700000, 100, -100. Rounding comes before
    // the subtraction, so errors don't add up along the line.
    return units.flatMap((at, i) => at.map((unit, k) => unit - (units[i - 1]?.[k] ?? 0)));
  };
  return {
    lifts: SIDES.map((side, k) => ({
      id: firstId + k,
      type: 'chair_lift',
      name: `Lift ${k}`,
      line: line([along(side, 2000), along(side, 400)]),
    })),
    runs: SIDES.map((side, k) => ({
      id: firstId + k,
      difficulty: 'easy',
      name: `Run ${k}`,
      line: line([along(side, 400, 300), along(side, 1200, 500), along(side, 2000, 300)]),
    })),
  };
}

/** Ten metres a pixel, the summit in the corner. */
const PX_M = 10;
/**
 * The reverse of `pick` in the fake host; both must keep the same scale and origin. A place 500 m
 * north and 300 m east of the summit is at [30, -50], as y grows southwards.
 */
const onScreen = ([lon, lat]: LonLat): [x: number, y: number] => {
  const [east, north] = [
    metresApart([SUMMIT[0], lat], [lon, lat]),
    metresApart([lon, SUMMIT[1]], [lon, lat]),
  ];
  // `metresApart` gives no direction, so the signs come from the degrees.
  return [(Math.sign(lon - SUMMIT[0]) * east) / PX_M, (Math.sign(SUMMIT[1] - lat) * north) / PX_M];
};

/** An editor with the real lifts and pistes of the map, which anything may happen to. */
async function openEditor() {
  const api = fakeLineApi(SUMMIT);
  const folder = './places/overlays/pistes/alps';
  const tiles = ['E0110_N0465', 'E0105_N0465', 'E0110_N0470', 'E0105_N0470'];
  // Each of the four tiles gets the full set of lines under the same ids.
  const publish = (firstId: number) => {
    const entries = tiles.map((key) => [key, { bytes: 500 }]);
    api.files.set(`${folder}/index.json`, { tiles: Object.fromEntries(entries) });
    for (const key of tiles) api.files.set(`${folder}/${key}.json`, tileOf(firstId));
  };
  publish(1);
  const layer = new PisteLayer(api);
  layer.setOn(true);
  const ignore = () => {};
  const route = { bent: null, bend: ignore, unbend: ignore, hold: ignore, settle: ignore };
  // Filled in two steps: the reading and the history need the editor, and the reading looks up
  // `rooms.history` only once it has work.
  const rooms: Partial<EditorRooms> = {
    route: { ...route, pulse: ignore, drawPaint: ignore } as unknown as RouteOnMap,
  };
  let snowM = 1;
  const editor = fakeEditor({
    rooms,
    host: {
      pistes: () => layer,
      snowAt: () => ({ depth: snowM, change: 0 }),
      pick(x, y) {
        const [worldX, z] = editor.host.frame()!.toWorld(...beside(-PX_M * y, PX_M * x));
        return { x: worldX, y: 0, z, h: 0 };
      },
    },
  });
  const reading = createReading(editor);
  Object.assign(rooms, { reading, history: createHistory(editor) });
  const done = async (work: Promise<unknown>) => {
    let isDone = false;
    void work.finally(() => {
      isDone = true;
    });
    // The fake clock moves timers on, and the real timeout lets promises and the event loop have
    // their turn. Awaiting the work directly would hang as soon as it waits for the fake clock.
    while (!isDone) {
      await api.clock.advance(100);
      await new Promise((resolve) => setTimeout(resolve));
    }
    await work;
  };
  return {
    ...editor,
    reading,
    done,
    /** Another view, network, day and release. */
    async change(random: () => number) {
      // Every choice draws from the seeded `random`, so one more or one fewer draw here alters all
      // later steps of a seed.
      api.view.d = random() < 0.5 ? 3000 : 40_000;
      api.view.isOnline = random() < 0.6;
      snowM = random() < 0.5 ? 1 : 0;
      publish(random() < 0.7 ? 1 : 101);
      if (random() < 0.5) layer.relocate();
      layer.frame(800, 600, 1, 1);
      await api.clock.advance(1000);
    },
  };
}

/**
 * Ids are left out, since another release may give the same lift or piste a new one.
 */
const told = ({ geometry, properties: { mode, ref } }: TourLeg) => ({
  mode,
  name: ref?.name,
  line: geometry.coordinates,
});

const holds = (now: TourLeg, leg: TourLeg) => {
  // As text, an unbroken run of the same points is found inside a longer line. A single moved
  // point, or another order, counts as lost.
  const [line, part] = [now, leg].map(({ geometry }) => geometry.coordinates.join(' '));
  const isAlike = told(now).mode === told(leg).mode && told(now).name === told(leg).name;
  return isAlike && line.includes(part);
};
/**
 * One vertex in reach is enough here, while `isAround` wants all of them. Both look at vertices
 * and not at the segments between.
 */
const isNear = ({ geometry }: TourLeg, at: LonLat, withinM: number) =>
  geometry.coordinates.some((each) => metresApart(each, at) < withinM);
const isAround = ({ geometry }: TourLeg, at: LonLat, withinM: number) =>
  geometry.coordinates.every((each) => metresApart(each, at) < withinM);

test.each([1, 2, 3, 4, 5, 6, 7, 8])(
  'what nobody touches stays as it is, whatever the map knows of it by then (%i)',
  async (seed) => {
    const random = randomFrom(seed);
    const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
    const editor = await openEditor();
    const { change, done, reading, rooms, state } = editor;
    // Ends 50 m outside the lower end of the northern lift, so `paint` has an end to go on from at
    // the first step.
    const bus = [along(SIDES[0], 3500), along(SIDES[0], 2050)];
    addLeg(state.doc, { coords: bus, mode: 'transit' });
    const main = () => legs(state.doc, 'main');

    /** Up a lift or on skins, then down a piste or beside it, on any side. */
    function paint(): LonLat[] {
      const { at } = endPoint(rooms.legs.desk)!;
      // Within 1000 m of the summit the tour goes down next, otherwise up. The side is drawn
      // freely, so paint may begin far from where the tour ends.
      const isHigh = metresApart(at, SUMMIT) < 1000;
      const side = pick(SIDES);
      const asideM = isHigh ? pick([300, 300, 900]) : pick([0, 0, -700]);
      const outM = isHigh ? [400, 800, 1200, 1600, 2000] : [2000, 1600, 1200, 800, 400];
      // Follows the curve of the piste: 0 at 400 m, 100 at 800 m and 200 at 1200 m, which makes
      // 500 aside there, as in `tileOf`.
      const belly = (m: number) => (isHigh && asideM === 300 ? 200 - Math.abs(m - 1200) / 4 : 0);
      return outM.map((m) => along(side, m, asideM + belly(m)));
    }

    async function bend(leg: TourLeg): Promise<LonLat> {
      const line = leg.geometry.coordinates;
      // Returned as it was before the drag, since the caller judges by it which legs were near
      // enough to change.
      const at = line[line.length >> 1];
      const hits = {
        dotAt: () => NO_DOT,
        liftAt: () => null,
        bendAt: () => ({ leg, at }),
      } as unknown as RouteHits;
      const [x, y] = onScreen(at);
      const drag = startDrag(x, y, { ctx: editor, hits, input: 'mouse', drawn() {}, chosen() {} })!;
      for (let i = 0; i < 3; i++) {
        // Each move is 100 m east of the grabbed point, and 0, 50 and then 100 m south of it.
        drag.move(x + 10, y + 5 * i);
        await done(editor.runtime.advance(2000));
      }
      await done(drag.release());
      await done(reading.rebuildStale());
      return at;
    }

    for (let step = 0; step < 12; step++) {
      await change(random);
      // A deep copy, because readings change legs in place. It is taken after `change`, when
      // nothing has been read again yet.
      const before = structuredClone(main());
      const free = before.filter(({ properties: { by, ref } }) => by && !ref);
      /** As they were, or as parts of longer ones. */
      const expectToStay = (isUntouched: (leg: TourLeg) => boolean) => {
        // Lists the lost legs instead of counting them, so a failure shows which ones.
        const isLost = (leg: TourLeg) => !main().some((now) => holds(now, leg));
        expect(before.filter((leg) => isUntouched(leg) && isLost(leg)).map(told)).toEqual([]);
      };
      const dice = random();
      if (dice < 0.6 || !free.length) {
        await done(reading.paintDone(paint(), 60));
        // The last leg may be another one now that the tour goes on, with what is left of a leg before it.
        const last = before.at(-1)!;
        // Legs that lie wholly within 300 m of where the last one began are let off too.
        expectToStay((leg) => leg !== last && !isAround(leg, last.geometry.coordinates[0], 300));
      } else if (dice < 0.8) {
        const at = await bend(pick(free));
        // Legs with a `ref` must stay even right beside the bend; free ones only if no vertex is
        // within `WP.SPAN_MAX_M`.
        expectToStay((leg) => !free.includes(leg) || !isNear(leg, at, WP.SPAN_MAX_M));
      } else {
        // Not awaited before the undo: `paintDone` records and adds its stroke at once, but the
        // reading starts later, so the undo meets it while it is still under way.
        const unread = reading.paintDone(paint(), 60);
        rooms.history.undo();
        await done(unread);
        expect(main().map(told)).toEqual(before.map(told));
        // Goes back past the copied state and returns to it, with a reading after each move.
        // Neither may alter what the redo brings back.
        rooms.history.undo();
        await done(reading.rebuildStale());
        rooms.history.redo();
        await done(reading.rebuildStale());
        expect(main().map(told)).toEqual(before.map(told));
      }
    }
  },
);
