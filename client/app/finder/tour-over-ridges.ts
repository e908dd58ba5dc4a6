// A tour on show, for tests of all that the page says of its danger: over two ridges that run from north to south, and
// along the valley between them, whose stream is the border of two warning regions. The search for danger is real.
import { gridFeatures } from '../../avalanche/route/features.ts';
import { routeHazardsAsync } from '../../avalanche/route/hazards.ts';
import { createDangerChecks } from '../../editor/checks/danger-checks.ts';
import { bulletinAlone, fakeEditor } from '../../editor/fake-editor.ts';
import { createTourFiles } from '../../editor/files/tour-files.ts';
import type { BulletinSource } from '../../editor/hazards/bulletins.ts';
import { hazardWords } from '../../editor/hazards/hazards.ts';
import { tourSections } from '../../editor/panel/tour-sections.ts';
import { replaceTour } from '../../editor/state.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { addLeg } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { legs } from '../../route/document/read.ts';
import { ROUTE_FINDER } from '../../route/search/finder.ts';
import { createRouteJobs } from '../../route/worker/jobs.ts';
import type { RouteWorkerPort } from '../../route/worker/lane.ts';
import { createRouteClient } from '../../route/worker/route-client.ts';
import { stripBars } from '../../tour/strip/bars.ts';
import { stripLine } from '../../tour/strip/strip-line.ts';
import { slopeRisk } from '../../tour/view/slope-risk.ts';

/** Metres above the sea. */
export const VALLEY_M = 2010;
export const CREST_M = 2424;
export const FLANK_DEG = 37;
/** Where ways over the ridges may turn, in metres east of the border: foot and crest in turns, the valley at 0. */
const TURNS_M = [-1150, -600, 0, 600, 1150];
const STREAM_M = 22;
/** From the stream to a way along it. */
const ASIDE_M = 25;

/** From west to east; two rise from the valley. */
export const FLANKS = [
  { region: 'here', facing: 'W', isAboveValley: false },
  { region: 'here', facing: 'E', isAboveValley: true },
  { region: 'there', facing: 'W', isAboveValley: true },
  { region: 'there', facing: 'E', isAboveValley: false },
] as const;

/** Over some flanks, from one turn to another; or along the valley on one side of the stream. */
export type Way =
  { readonly from: number; readonly to: number } | { readonly along: 'here' | 'there' };

const LAT = 47.55;
const METRES = { east: 111_320 * Math.cos((LAT * Math.PI) / 180), north: 111_320 };
const at = (eastM: number, northM = 0): LonLat => [
  11 + eastM / METRES.east,
  LAT + northM / METRES.north,
];

function heightAt(lon: number): number {
  const fromBorderM = Math.abs(lon - 11) * METRES.east;
  const fromFootM = 550 - Math.abs(600 - fromBorderM);
  return VALLEY_M + Math.max(0, fromFootM) * Math.tan((FLANK_DEG * Math.PI) / 180);
}

function legsOf(way: Way) {
  if ('along' in way) {
    const eastM = way.along === 'here' ? -ASIDE_M : ASIDE_M;
    return [{ coords: [at(eastM, -200), at(eastM, 200)], mode: 'skin' as const }];
  }
  const { from, to } = way;
  const isOverBorder = Math.min(from, to) < 2 && Math.max(from, to) > 2;
  // Who doesn't go over to the other region keeps to this side of the stream.
  const valleyM = isOverBorder ? 0 : Math.sign(from + to - 4) * ASIDE_M;
  const turn = (i: number) => at(TURNS_M[i] || valleyM);
  const step = Math.sign(to - from);
  return Array.from({ length: Math.abs(to - from) }, (_, i) => {
    const [start, end] = [from + step * i, from + step * (i + 1)];
    const isUp = end % 2 === 1;
    return { coords: [turn(start), turn(end)], mode: isUp ? ('skin' as const) : ('ski' as const) };
  });
}

/** On this thread, with the real jobs. */
function spawn(): RouteWorkerPort {
  const port: RouteWorkerPort = {
    onmessage: null,
    onerror: null,
    terminate() {},
    postMessage: (message) => queueMicrotask(() => receive(message)),
  };
  const receive = createRouteJobs({
    post: (data) => port.onmessage?.({ data } as MessageEvent),
    finder: ROUTE_FINDER,
    loadFast: async () => ({ ...ROUTE_FINDER, recycle() {} }),
    loadHazards: async () => ({ gridFeatures, routeHazardsAsync }),
    yieldTick: async () => {},
    wait: async () => {},
    nowMs: () => 0,
  });
  return port;
}

/** One editor for many days, which reads its ground once. */
export function openTours() {
  let bulletin: BulletinSource;
  let heard: Parameters<BulletinSource['listen']>[0] = () => {};
  const rooms = {};
  const danger = bulletinAlone({
    issue: () => bulletin.issue(),
    standing: () => bulletin.standing(),
    listen(listener) {
      heard = listener;
      return () => {};
    },
  });
  const editor = fakeEditor({ heightAt, rooms, host: { danger } });
  const ctx = { ...editor, router: createRouteClient(ROUTE_FINDER, { spawn }) };
  const { runtime, state } = editor;
  const checks = createDangerChecks(ctx);
  Object.assign(rooms, { checks });
  const files = createTourFiles(ctx);
  state.viewing = true;

  /** All that the page says once the search has ended. */
  async function told() {
    const way = legs(state.doc);
    const sample = () => way.map((leg) => editor.rooms.legs.sample(leg));
    do {
      await runtime.advance(700);
      await new Promise((done) => void setTimeout(done));
    } while (sample().some((leg) => leg.danger === 'reading'));
    const sampled = sample();
    const view = files.summary();
    if (!view.sum) throw new Error('a tour without numbers');
    const line = stripLine(tourSections(state.doc, way, sampled, () => ''));
    const sunlight = { weights: null, colours: null, best: null };
    const bar = line && stripBars(line, { half: () => view.half }, sunlight, null).at(-1);
    return {
      risk: slopeRisk(view.sum, view),
      levels: view.levels,
      hazards: hazardWords(danger, sampled).lines.map(({ text }) => text),
      /** Point by point, but for the stream itself: there the map takes either region. */
      profile: Array.from(line?.LON ?? [], (lon, i) => ({
        at: [lon, line!.LAT[i]!] as const,
        eastM: (lon - 11) * METRES.east,
        text: bar?.note() || bar?.read(i) || '',
      })).filter(({ eastM }) => Math.abs(eastM) > STREAM_M),
    };
  }

  return {
    told,
    /** What searches the ground. */
    ctx,

    /** Nothing is remembered of the days and ways before. */
    async show(source: BulletinSource, way: Way) {
      bulletin = source;
      bulletin.listen(heard);
      checks.forget();
      replaceTour(state, { doc: newRoute() });
      for (const leg of legsOf(way)) addLeg(state.doc, leg);
      checks.follow();
      return told();
    },
  };
}
