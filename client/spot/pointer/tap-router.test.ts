import { expect, test } from 'vitest';
import { noNeighbours } from '../../app/neighbours.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { SpotHost } from '../host.ts';
import type { OpenSpot } from '../spot.ts';
import { createTapRouter } from './tap-router.ts';

const SPOT = { x: 1, z: 2, h: 3 };
const AREA = { slug: 'area', name: 'Area' };

interface Scene {
  /** What lies under the tap. */
  has?: ('station' | 'label' | 'tour' | 'piste' | 'outline' | 'sky')[];
  card?: boolean;
  /** The spot's sheet is open: low on a phone, a drawer beside a mouse. */
  peek?: boolean;
  report?: boolean;
}

/** What one tap does, or one right press, in order. */
function tap(kind: string, { has = [], card = false, peek = false, report = false }: Scene) {
  const did: string[] = [];
  const isThere = (what: NonNullable<Scene['has']>[number]) => has.includes(what);
  const none = noNeighbours(fakeRuntime());
  const neighbours = {
    ...none,
    stations: {
      ...none.stations,
      pickStation: () => (isThere('station') ? { s: {}, i: 0 } : null),
      openStation: () => did.push('station card'),
    },
    skiAreas: {
      ...none.skiAreas,
      skiAreaLabelTap: () => did.push('area by name') > 0,
      skiAreaAtHit: () => (isThere('outline') ? { area: AREA, openPanel: true, owns() {} } : null),
      openSkiAreaSummary: () => did.push('area by outline'),
    },
    tourView: { ...none.tourView, tv: { ...none.tourView.tv, on: isThere('tour') } },
    mapOv: {
      ...none.mapOv,
      pick: (...[, , , lines]: Parameters<typeof none.mapOv.pick>) =>
        lines?.beforeLines?.() || (isThere('piste') && did.push('piste card') > 0),
    },
  };
  const groundUnder = () => (isThere('sky') ? null : SPOT);
  const host = {
    S: { ts: {}, frame: {} },
    env: { labels: { hitTest: () => (isThere('label') ? { kind: 'ski', place: {} } : null) } },
    map: { aimRay() {}, pickAimed: groundUnder, hitAt: groundUnder },
    mqPhone: { matches: peek },
    neighbours,
  };
  const spot: Partial<OpenSpot> = {
    isCardOpen: card,
    spotOpen: () => peek,
    reportingMap: () => report,
    closeReadout: () => void did.push('no spot'),
    openReadout: () => void did.push('spot'),
  };
  const tellTour = () => did.push('the tour there') > 0;
  const router = createTapRouter(host as unknown as SpotHost, spot as OpenSpot, tellTour);
  const at = { clientX: 0, clientY: 0 };
  if (kind === 'right press') router.spotAt(at);
  else router.runTap(at, 0, kind);
  return did.join(', ');
}

test.each<[string, Scene, string]>([
  ['mouse', {}, ''],
  ['mouse', { card: true, has: ['piste', 'outline'] }, 'no spot'],
  ['mouse', { card: true, has: ['station'] }, 'no spot, station card'],
  ['mouse', { has: ['piste', 'outline'] }, 'piste card'],
  ['mouse', { has: ['outline'] }, 'area by outline'],
  ['mouse', { has: ['tour', 'piste'] }, 'the tour there'],
  ['touch', { has: ['tour', 'piste'] }, 'the tour there'],
  ['touch', {}, 'spot'],
  ['touch', { has: ['sky'] }, 'no spot'],
  ['touch', { has: ['label', 'piste'] }, 'area by name'],
  ['touch', { has: ['piste'] }, 'piste card'],
  ['touch', { peek: true, has: ['piste'] }, 'spot'],
  ['touch', { report: true, has: ['station', 'piste'] }, ''],
  ['right press', { card: true }, 'spot'],
  ['right press', { card: true, has: ['sky'] }, 'no spot'],
  ['right press', { peek: true, has: ['sky'] }, ''],
])('a %s with %o does: %s', (kind, scene, does) => {
  expect(tap(kind, scene)).toBe(does);
});
