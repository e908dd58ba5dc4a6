import { expect, test } from 'vitest';
import type { AvyLayer } from '../../avalanche/layer.ts';
import { coarseAvalancheAt } from '../../bulletins/card/coarse-reading.ts';
import { avalancheCardModel, type CardPlace, regionCardModel } from './cards.ts';

/** Two services: one ends at noon in Vienna, the other in the evening. */
const daily = {
  day: '2026-12-21',
  bulletins: [
    { src: 'AT-07', to: '2026-12-22T11:00:00Z' },
    { src: 'IT-32', to: '2026-12-22T16:00:00Z' },
  ],
  regions: { 'AT-07-01': 0, 'IT-32-01': 1 },
};

function layerWith(state: object, more: object = {}): AvyLayer {
  const known = { valid: true, paint: true, day: '2026-12-21', want: '2026-12-22', age: 1 };
  const validity = { from: null, to: '2026-12-22T16:00:00Z' };
  const days = {
    daily,
    day: '2026-12-21',
    state: { ...known, validity, period: 'morning', ...state },
    overviewFor: () => null,
    hasEnded: () => false,
    today: () => '2026-12-22',
    wantedDay: () => '2026-12-22',
  };
  return { status: 'ok', errorWords: '', days, ...more } as unknown as AvyLayer;
}

function cardOf(layer: AvyLayer, reading: object, mode: 'hover' | 'card') {
  const S = {
    ts: { avalancheAt: () => reading, drawnSpacingAt: () => null, slopeAspectAt: () => null },
    merc: null,
  };
  const place = { S, layer, far: { regionNumberAt: () => 7 } } as unknown as CardPlace;
  return avalancheCardModel(place, { x: 0, z: 0, h: 2400 } as never, mode);
}
const labelOf = (layer: AvyLayer, reading: object) => cardOf(layer, reading, 'hover').bulletin;

test('an earlier issue stands in for a region until its own bulletin ends', () => {
  const layer = layerWith({ kind: 'previous-issue' });
  const rated = {
    inputs: { dl: 3, flags: 0 },
    says: null,
    fine: null,
    cov: { nodata: true },
    label: 'high',
  };
  const until = (region: string) => labelOf(layer, { ...rated, region })?.label;
  expect(until('AT-07-01')).toMatch(/level 3 · .*valid until Tue 22 Dec, 12:00$/);
  const core = { ...rated, inputs: { dl: 8 / 3, flags: 0 }, region: 'AT-07-01' };
  expect(labelOf(layer, core)?.label).toContain('level 3- ·');
  expect(until('IT-32-01')).toMatch(/valid until Tue 22 Dec, 17:00$/);
});

test('a day that is being read is not one without a bulletin', () => {
  const unrated = {
    region: 'AT-07-01',
    inputs: null,
    says: null,
    fine: null,
    cov: { nodata: true },
  };
  const fallback = (state: object) => labelOf(layerWith(state), unrated)?.fallback;
  expect(fallback({ loading: true, valid: false })).toMatch(/^Loading/);
  expect(fallback({})).toBe('No bulletin');
  const unread = { kind: 'unavailable', valid: false, reason: 'no connection' };
  expect(fallback(unread)).toMatch(/^No valid bulletin: .* could not be read: no connection$/);
});

test('a point whose region is still unknown is not one without a bulletin', () => {
  const { days, ...layer } = layerWith(
    { kind: 'official' },
    {
      ids: [null, 'AT-07-01'],
      regionAt: () => null,
      regionOf: () => null,
      reader: {
        atCoarse: (region: null, at: object) =>
          coarseAvalancheAt({ daily, state: days.state, region, ...at } as never),
      },
    },
  );
  const S = { ts: null, merc: null };
  const fallback = (isRead: boolean) => {
    const place = { S, layer: { ...layer, days }, far: { regionNumberAt: () => 0, isRead } };
    const at = { x: 0, z: 0, h: 2400 } as never;
    return avalancheCardModel(place as unknown as CardPlace, at, 'hover').bulletin?.fallback;
  };
  expect(fallback(false)).toMatch(/^Loading/);
  expect(fallback(true)).toMatch(/^No avalanche bulletin/);
});

test('where a slope has no heights, its region still has a bulletin', () => {
  const vector = { mode: 'bulletin', aspect: null, level: 3, sub: '', src: 'AT-07' };
  const nothing = { source: null, says: null, summary: null, overview: null };
  const layer = layerWith(
    { kind: 'official' },
    {
      // Known from the far picture alone.
      regionAt: () => null,
      regionOf: (k: number) => (k === 7 ? { id: 'AT-07-01', name: 'Sellrain' } : null),
      reader: { atCoarse: () => ({ ...vector, ...nothing }) },
    },
  );
  const hole = { region: 'AT-07-01', inputs: null, msa: Number.NaN, wall: false, says: null };
  expect(labelOf(layer, hole)?.label).toMatch(/^Sellrain · Bulletin Mon.* · level 3$/);
});

test('an estimate quotes no service', () => {
  const headline = { hl: { text: 'Considerable danger', lang: 'en' }, act: null };
  const layer = layerWith({ kind: 'official' });
  Object.assign(layer.days, { overviewFor: () => headline });
  const estimate = {
    region: 'AT-07-01',
    inputs: { dl: 2.3, flags: 1 },
    estimated: true,
    says: { src: 'AT-07', region: { title: 'Sellrain' }, lines: [], every: [] },
    ...{ fine: null, cov: { nodata: true }, label: 'elevated', rr: 2 },
  };
  const { bulletin, more } = cardOf(layer, estimate, 'card');
  expect(bulletin?.label).toMatch(/estimate · level 2\.3\*$/);
  expect(more).toMatchObject({ quotes: [], region: null, source: null });
});

test('a whole region tells its levels at all heights, then what its service says', () => {
  const said = { hl: { text: 'New snow', lang: 'en' }, act: null };
  const reading = {
    ...{ mode: 'bulletin', aspect: null, level: null, sub: '', src: 'AT-07', source: null },
    ...{ says: null, summary: { title: 'Level 3 above 2,200 m', lines: ['Wind slab'] } },
    overview: said,
  };
  const layer = layerWith({ kind: 'official' }, { reader: { atCoarse: () => reading } });
  const region = { id: 'AT-07-01', name: 'Sellrain' };
  const { bulletin, more, vuror } = regionCardModel(layer, region, 'card');
  expect(bulletin?.label).toMatch(/^Sellrain · Bulletin Mon/);
  expect(bulletin?.rows.map(({ text }) => text)).toEqual(['Level 3 above 2,200 m', 'New snow']);
  expect(more?.region).toEqual({ title: '', lines: ['Wind slab'], notes: [] });
  expect(vuror).toBeNull();
});
