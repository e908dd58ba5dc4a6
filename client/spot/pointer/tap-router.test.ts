import { expect, test } from 'vitest';
import { fakeNeighbours } from '../../app/fake-neighbours.ts';
import type { SpotHost } from '../host.ts';
import type { OpenSpot } from '../spot.ts';
import { createTapRouter } from './tap-router.ts';

const SPOT = { x: 1, z: 2, h: 3 };
/** Behind the mountain that lies under the tap. */
const DOT = { x: 100, z: 0, h: 3 };
const AREA = { slug: 'area', name: 'Area' };

/** By what their names are called here. */
const PLACES = {
  'area name': { kind: 'ski' },
  'town name': { kind: 'town' },
  'summit name': { kind: 'peak' },
  'pass name': { kind: 'pass', ele: 2094 },
};

interface Scene {
  /** What lies under the tap. */
  has?: ('station' | 'hut' | 'dot' | keyof typeof PLACES | 'tour' | 'piste' | 'outline' | 'sky')[];
  /** The whole range is drawn. */
  overview?: boolean;
  /** A finger is close to the name, but on what else lies there. */
  beside?: boolean;
  card?: boolean;
  /** The spot's sheet is open: low on a phone, a drawer beside a mouse. */
  peek?: boolean;
  report?: boolean;
  /** It is open, and the tap is on a dot of its own or not. */
  editor?: 'on a dot' | 'beside its dots';
}

/** What one tap does, or one right press, in order. */
function tap(
  kind: string,
  {
    has = [],
    overview = false,
    beside = false,
    card = false,
    peek = false,
    report = false,
    editor,
  }: Scene,
) {
  const did: string[] = [];
  const isThere = (what: NonNullable<Scene['has']>[number]) => has.includes(what);
  const none = fakeNeighbours();
  const named = (Object.keys(PLACES) as (keyof typeof PLACES)[]).find(isThere);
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
      skiAreaAtHit: () =>
        isThere('outline') ? { area: AREA, openPanel: true, standsFor() {} } : null,
      openSkiAreaSummary: () => did.push('area by outline'),
    },
    tourEd: {
      ...none.tourEd,
      active: editor !== undefined,
      consume: () => editor === 'on a dot',
    },
    places: {
      ...none.places,
      showPlace: async () => void did.push('flight'),
      labelPlaceAt: () =>
        named
          ? {
              place: { name: named, lon: 0, lat: 0, ...PLACES[named] },
              isLettered: false,
              openCard: named === 'town name' ? () => did.push('card') : null,
            }
          : null,
    },
    placeNav: {
      ...none.placeNav,
      push: () => did.push('its address'),
      opened: () => did.push('its address'),
    },
    mapOv: {
      ...none.mapOv,
      signAt: () =>
        isThere('hut') ? { at: [11, 47], open: () => void did.push('hut card') } : null,
      pick: (...[, , , lines]: Parameters<typeof none.mapOv.pick>) =>
        lines?.beforeLines?.() || (isThere('piste') && did.push('piste card') > 0),
    },
  };
  const groundUnder = () => (isThere('sky') ? null : SPOT);
  const host = {
    S: { ts: {}, frame: { toWorld: () => [0, 0] } },
    env: { labels: { overview, hitTest: () => (named && !beside ? {} : null) } },
    map: {
      aimRay() {},
      pickAimed: groundUnder,
      hitAt: groundUnder,
      view: { heightAt: () => 3000 },
    },
    mqPhone: { matches: peek },
    neighbours,
  };
  const spot: Partial<OpenSpot> = {
    isCardOpen: card,
    spotOpen: () => peek,
    reportingMap: () => report,
    closeReadout: () => void did.push('no spot'),
    openReadout: (_at, hit, { name = '', surveyedM = '', isOwn = false } = {}) =>
      void did.push(`${isOwn && hit === DOT ? 'own spot' : 'spot'} ${name} ${surveyedM}`.trim()),
  };
  const router = createTapRouter(host as unknown as SpotHost, spot as OpenSpot, {
    tellTour: () => isThere('tour') && did.push('the tour there') > 0,
    groundOfDot: () => (isThere('dot') ? DOT : null),
  });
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
  ['touch', { peek: true, has: ['tour', 'piste'] }, 'the tour there, no spot'],
  ['touch', { editor: 'beside its dots', has: ['dot', 'tour', 'hut'] }, 'the tour there'],
  ['touch', { editor: 'on a dot', has: ['tour'] }, ''],
  ['touch', {}, 'spot'],
  ['touch', { has: ['sky'] }, 'no spot'],
  ['touch', { has: ['dot', 'tour', 'piste'] }, 'own spot'],
  ['touch', { has: ['dot', 'hut'] }, 'no spot, hut card'],
  ['touch', { has: ['dot', 'summit name'], beside: true }, 'own spot'],
  ['mouse', { has: ['dot', 'piste'] }, 'piste card'],
  ['touch', { has: ['area name', 'piste'] }, 'area by name'],
  ['touch', { has: ['town name', 'station', 'hut', 'piste'] }, 'no spot, card'],
  ['touch', { has: ['summit name', 'tour', 'outline'] }, 'spot summit name, its address'],
  ['touch', { has: ['pass name'] }, 'spot pass name 2094, its address'],
  ['touch', { peek: true, has: ['summit name'] }, 'spot summit name, its address'],
  ['mouse', { card: true, has: ['summit name', 'piste'] }, 'spot summit name, its address'],
  ['mouse', { overview: true, has: ['summit name'] }, 'no spot, its address, flight'],
  ['touch', { beside: true, has: ['summit name', 'hut'] }, 'no spot, hut card'],
  ['touch', { peek: true, has: ['hut', 'piste'] }, 'no spot, hut card'],
  ['touch', { has: ['piste'] }, 'piste card'],
  ['touch', { peek: true, has: ['piste'] }, 'spot'],
  ['touch', { report: true, has: ['station', 'piste'] }, ''],
  ['right press', { card: true }, 'spot'],
  ['right press', { has: ['dot'] }, 'own spot'],
  ['right press', { card: true, has: ['sky'] }, 'no spot'],
  ['right press', { peek: true, has: ['sky'] }, ''],
])('a %s with %o does: %s', (kind, scene, does) => {
  expect(tap(kind, scene)).toBe(does);
});
