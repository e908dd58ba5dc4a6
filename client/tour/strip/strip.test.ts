import { expect, test, vi } from 'vitest';
import { stretchWeights } from '../../snowtemp/sun/sun-weights.ts';
import type { PisteTempSnapshot } from '../../snowtemp/view/tracked-line.ts';
import { stripBars } from './bars.ts';
import { createBoxes } from './label-boxes.ts';
import { createLineMoon } from './line-moon.ts';
import { createLineSun } from './line-sun.ts';
import { paintCursor } from './paint-cursor.ts';
import { lineKey } from './paint-key.ts';
import { paintFlags, placeMarks, placeSteepest } from './paint-marks.ts';
import type { Ink } from './paint-profile.ts';
import { plotOf, runsOf } from './plot.ts';
import { createProfileStrip } from './profile-strip.ts';
import { stripReadout } from './readout.ts';
import { snowBands } from './snow-bands.ts';
import { pointAt, stripLine } from './strip-line.ts';
import type { ProfileSection, StripOptions } from './strip-options.ts';
import { km, wrapText } from './strip-text.ts';
import type { StripView } from './strip-view.ts';

const flat = (value: number) => [value, value, value];
/** Three samples over 100 m. */
function section(given: Partial<ProfileSection> = {}): ProfileSection {
  return {
    s: [0, 50, 100],
    lon: flat(11),
    lat: [47, 47.0005, 47.001],
    h: [2000, 2020, 2040],
    slope: flat(25),
    depth: flat(1.2),
    powder: flat(0.2),
    mode: 'skin',
    ...given,
  };
}
const lineOf = (...given: Partial<ProfileSection>[]) => stripLine(given.map(section))!;

test('sections lie end to end, and those there and back lie twice', () => {
  const line = lineOf({ back: true }, { mode: 'lift' });
  expect([...line.S]).toEqual([0, 50, 100, 150, 200, 200, 250, 300]);
  expect([...line.LOC]).toEqual([0, 1, 2, 1, 0, 0, 1, 2]);
  expect([line.bounds, line.L]).toEqual([[0, 200], 300]);
  expect([pointAt(line, -5), pointAt(line, 74), pointAt(line, 75), pointAt(line, 999)]).toEqual([
    0, 1, 1, 7,
  ]);
  expect(stripLine([section({ s: [0] })])).toBeNull();
});

const sunlight = { weights: null, colours: null, best: null };
const read = (given: Partial<ProfileSection>, options: StripOptions = {}, notes: string[] = []) => {
  const line = lineOf(given);
  const bars = stripBars(line, options, sunlight, null);
  const told = stripReadout({ line, options, bars, cover: null, notes }, 1);
  return { bars, words: told.map(({ text }) => text) };
};

test('the readout names every value of a point, and a lift only its own', () => {
  const avy = {
    on: flat(1 / 3),
    under: flat(0.66),
    underDist: flat(234),
    below: flat(12),
    msa: flat(38.4),
  };
  const { words, bars } = read(
    { aspect: flat(22.5), lc: flat(10), avy, avyEstimated: true, label: 'Skin up', name: 'road' },
    { modes: true, since: () => 1 },
    ['x'.repeat(300)],
  );
  expect(words).toEqual([
    '50 m · 2,020 m',
    'Skin up (road)',
    'snow 120 cm · +20 cm accumulation in 1 day',
    'tree cover',
    'faces NE',
    'slope risk: low* (38° within 40 m) · elevated-risk slope 230 m above · cliff below (10 m drop)',
    '25° steep',
    '⚠',
    `${'x'.repeat(45)}…`,
  ]);
  expect(bars.map(({ label }) => label)).toEqual(['Land', 'Aspect', 'Avalanche*']);
  // A cliff is there all day.
  expect(read({ avy }, { half: () => 'morning' }).words).toContain(
    'slope risk: low (38° within 40 m) · elevated-risk slope 230 m above · in the morning · cliff below (10 m drop)',
  );
  const rough = read({ avy, isRough: true, isRoughlySearched: true }).words;
  expect(rough.join(' ')).toMatch(/slope risk: low \(38° within 40 m\) · searched roughly/);
  expect(rough).toContain('25° steep · coarse terrain');
  const onRock = { ...avy, msa: flat(-1) };
  expect(read({ avy: onRock }).words).toContain(
    'Rock wall · elevated-risk slope 230 m above · cliff below (10 m drop)',
  );
  expect(read({ mode: 'lift' }).words).toEqual(['50 m · 2,020 m']);
  expect(read({ powder: flat(-0.004) }).words[1]).toBe('snow 120 cm · no change');
  expect(read({ aspect: flat(Number.NaN) }).words).toContain('flat');
  const outside = { depth: flat(Number.NaN) };
  expect(read(outside).words[1]).toBe('no snow data');
  expect(read(outside, { pending: () => true }).words).not.toContain('no snow data');
});

test('an empty bar says why', () => {
  const notes = (options: StripOptions, given: Partial<ProfileSection> = {}) =>
    read(given, options).bars.map((bar) => bar.note());
  expect(notes({})).toEqual(['no land cover here', 'flat: faces nowhere']);
  const unread = { slope: flat(Number.NaN) };
  expect(notes({ pending: () => true, temp: () => {} }, unread)).toEqual([
    'reading …',
    'terrain not loaded',
    'reading the terrain …',
  ]);
  expect(notes({ temp: () => {} }, { mode: 'lift', ...unread })).toEqual(['', '', '']);
});

test('danger that is not known leaves its bar open, section by section', () => {
  const sections = (['unread', 'unread', 'reading', 'known'] as const).map((danger) => ({
    danger,
  }));
  const line = lineOf(...sections, { danger: 'known', h: [9, NaN, NaN] }, { mode: 'lift' });
  const bar = stripBars(line, {}, sunlight, null).at(-1)!;
  expect([bar.note(), bar.gaps, bar.read(4)]).toEqual([
    '',
    [
      { from: 0, to: 200, text: 'not searched' },
      { from: 200, to: 300, text: 'reading …' },
      { from: 450, to: 500, text: 'ground not known' },
    ],
    'slope risk: not searched',
  ]);
});

test('where nobody rates the ground its bar is open too, and tells of cliffs all the same', () => {
  const [none, cliff] = [flat(0), flat(12)];
  const avy = { on: [0, NaN, NaN], under: none, underDist: none, below: cliff, msa: flat(33) };
  const bar = stripBars(lineOf({ avy, danger: 'known' }), {}, sunlight, null).at(-1)!;
  const text = 'not rated here';
  expect(bar.gaps).toEqual([{ from: 50, to: 100, text }]);
  const steep = lineOf({ avy, danger: 'known', slope: flat(38) });
  expect(stripBars(steep, {}, sunlight, null).at(-1)!.read(0)).toMatch(
    /^slope risk: very low, but steep enough here for a slab \(33° averaged around here\)/,
  );
  expect([bar.read(0), bar.read(1)]).toEqual([
    'slope risk: very low (33° within 40 m) · cliff below (10 m drop)',
    `slope risk: ${text} · cliff below (10 m drop)`,
  ]);
});

test('harmless ground under a dangerous slope is not told by its own colour alone', () => {
  const avy = {
    on: [0, 1, 0],
    under: [1, 1, 0.33],
    underDist: flat(90),
    below: flat(0),
    msa: flat(20),
  };
  const bar = stripBars(lineOf({ avy, danger: 'known' }), {}, sunlight, null).at(-1)!;
  const high = bar.colour(1);
  expect([0, 1, 2].map((i) => [bar.colour(i), bar.above!(i)])).toEqual([
    [undefined, high],
    [high, undefined],
    [undefined, undefined],
  ]);
});

test('snow that came and went between two days shows as two bands', () => {
  const S = Float64Array.of(0, 100, 200, 300);
  const DP = Float64Array.of(1, 1, 1, 1);
  const TH = Float64Array.of(0.8, 0.8, 1.2, Number.NaN);
  const bands = snowBands({ S, DP, TH }, 0, 3);
  expect(bands.map(({ isGain, points }) => [isGain, points.map(({ s }) => s)])).toEqual([
    [true, [0, 100, 150]],
    [false, [150, 200]],
  ]);
});

test('sections that only a change of slope parts are drawn in one piece', () => {
  const shapes = (isCut: boolean) => [...runsOf(lineOf({}, { isCut }, {}), () => true)];
  expect([shapes(true).length, shapes(false).length]).toEqual([2, 3]);
});

test('each colour of the line is named once, by what one does there, the longest first', () => {
  const climb = { color: '#fb923c', label: 'Skin up', sw: [0, 1, 0] };
  const descent = { color: '#22d3ee', label: 'Ski down', back: true };
  const piste = { color: '#60a5fa', label: 'Piste' };
  expect([...lineKey(lineOf(piste, climb, descent, climb, {}))]).toEqual([
    ['#22d3ee', 'descent'],
    ['#fb923c', 'climb on skins'],
    ['#60a5fa', 'Piste'],
    ['#facc15', 'switchbacks'],
  ]);
});

test('the profile keeps room for its names, and names for each other', () => {
  const size = { w: 600, h: 240, bars: 3, hasFlags: false };
  const plain = plotOf(lineOf({}), size);
  const named = plotOf(lineOf({ summit: 'Habicht' }), size);
  expect(plain.y0).toBe(24);
  expect(named.Y(2040)).toBeGreaterThanOrEqual(30);
  expect([plain.lo, plain.hi]).toEqual([1970, 2040]);
});

test('names over the profile never lie on each other: the lower summit goes without', () => {
  const line = lineOf(
    { summit: 'Foretop', h: [2000, 2050, 2058] },
    { summit: 'Peak', h: [2058, 2050, 2060] },
    { summit: 'Far top', h: [2060, 2050, 2040] },
  );
  const plot = plotOf(line, { w: 600, h: 240, bars: 3, hasFlags: false });
  const boxes = createBoxes(plot);
  const ink = { measureText: () => ({ width: 60 }) } as unknown as Ink;
  const X = (s: number) => ({ 100: 300, 200: 310 })[s] ?? 400;
  const marks = placeMarks({ ink, line, plot: { ...plot, X }, boxes });
  expect(marks.map(({ name, at }) => [name, at?.x])).toEqual([
    ['Peak', 280],
    ['Foretop', undefined],
    ['Far top', 370],
  ]);
  expect(boxes.place(60, 590, 100)?.x).toBe(530);
});

test.each([
  ['up', [2000, 2020, 2040], -20],
  ['down', [2040, 2020, 2000], 0],
])('the steepest angle of a way %s stands clear of the line', (_, h, aside) => {
  const line = lineOf({}, { h, slope: flat(38) }, {});
  const plot = plotOf(line, { w: 600, h: 240, bars: 3, hasFlags: false });
  const ink = { measureText: () => ({ width: 20 }) } as unknown as Ink;
  const steepest = placeSteepest({ ink, line, plot, boxes: createBoxes(plot) });
  expect(steepest).toMatchObject({ words: '38°', at: { x: plot.X(100) + aside } });
});

test('the words of a flag never stand over another flag', () => {
  const line = lineOf({}, {}, {});
  const plot = plotOf(line, { w: 600, h: 240, bars: 3, hasFlags: true });
  const written: [string, number][] = [];
  const ink = new Proxy({} as Ink, {
    get:
      (_, name) =>
      (...args: [string, number]) => {
        if (name === 'fillText') written.push(args.slice(0, 2) as [string, number]);
        return { width: 40 };
      },
    set: () => true,
  });
  const X = (s: number) => ({ 100: 300, 200: 325 })[s] ?? 0;
  const flags = new Map([
    [1, 'skins off'],
    [2, 'skins on'],
  ]);
  paintFlags({ ink, line, plot: { ...plot, X }, boxes: createBoxes(plot) }, flags);
  expect(written).toEqual([
    ['skins off', 252],
    ['skins on', 333],
  ]);
});

test.each([
  { w: 1026 / 2.625, h: 248, told: 4 },
  { w: 1200, h: 248, told: 4 },
  // A phone held sideways has no room for as many words beside the cursor.
  { w: 352, h: 216, told: 7, mayCover: true },
])('the readout keeps its words, and the cursor in view: %j', ({ w, h, told, mayCover }) => {
  const line = lineOf({ s: [0, 500, 1000] });
  const plot = plotOf(line, { w, h, bars: 4, hasFlags: false });
  const roundRect = vi.fn();
  const measureText = ({ length }: string) => ({ width: 5.3 * length });
  const known: Record<string, unknown> = { roundRect, measureText };
  const ink = new Proxy({} as Ink, { get: (_, name: string) => known[name] ?? (() => {}) });
  const words = Array(told).fill({ text: 'snow 189 cm · '.repeat(4), swatch: '#fff' });
  for (let s = 0; s <= 1000; s++) {
    paintCursor(ink, { ...line, S: Float64Array.of(s) }, plot, 0, words);
    const [left, top, width, height] = roundRect.mock.lastCall as [number, number, number, number];
    const x = plot.X(s);
    const isInside = left > 0 && left + width < w && top > 0 && top + height < h;
    expect(isInside && (mayCover || left > x || left + width < x)).toBe(true);
  }
});

test('distances and long texts are short', () => {
  expect([999.4, 999.6, 1049, 12_345].map(km)).toEqual(['999 m', '1000 m', '1.0 km', '12.3 km']);
  expect(wrapText('a bb ccc dddd', 6, 2)).toEqual(['a bb', 'ccc…']);
});

test('sun follows the line, and its best start follows the tour', () => {
  const n = 2;
  const steps = 24;
  const grid = {
    stepMin: 60,
    nT: steps,
    n,
    direct: Float32Array.from({ length: steps * n }, (_, i) => Number(i >= 10 * n && i < 14 * n)),
    el: new Float32Array(steps * n).fill(20),
    cloud: new Float32Array(steps * n),
    moon: new Float32Array(0),
    moonF: new Float32Array(steps),
  };
  const samples = [47, 47.001].map((lat) => ({ lon: 11, lat, breakBefore: false }));
  const at = (minutes: number) =>
    ({
      samples,
      when: { date: '2027-01-20', minutes },
      days: [{ date: '2027-01-20', lo: 0, hi: 1435 }],
      sun: { status: 'ok', grid },
    }) as unknown as PisteTempSnapshot;
  const sunOn = createLineSun();
  // The descent is reached after two hours.
  const line = lineOf({ descent: true, at: 7200, mode: 'ski' });
  const noon = sunOn(line, at(720));
  expect(noon.colours?.[0]).toBe('rgb(253,212,77)');
  expect(noon.best?.minutes).toBe(600);
  // A lift that starts the tour runs from half past eight, and this sun is down by two.
  const byLift = lineOf({ mode: 'lift' }, { descent: true, at: 1800, mode: 'ski' });
  expect(sunOn(byLift, at(720)).best?.minutes).toBe(720);
  const early = { ...grid, direct: grid.direct.map((_, i) => Number(i < 6 * n)) };
  const atDawn = { ...at(720), sun: { status: 'ok', grid: early } } as unknown as PisteTempSnapshot;
  const fromLift = lineOf({ isFromLift: true, descent: true, at: 7200, mode: 'ski' });
  const starts = [line, byLift, fromLift].map((each) => sunOn(each, atDawn).best?.minutes);
  expect(starts).toEqual([120, undefined, undefined]);
  // Nobody is sent onto sunny slopes whose danger rises by then.
  expect(sunOn(line, at(720), true).best).toBeNull();
  // A clear sky's best start would go with the clouds.
  const cloudless = { ...at(720).sun, cloud: 'loading' };
  expect(sunOn(line, { ...at(720), sun: cloudless } as PisteTempSnapshot).best).toBeNull();
  const stale = { cloud: 'ok', stale: true, fetchedAt: Date.UTC(2020, 0, 17, 17, 5) };
  const copy = { ...at(720), sun: { ...at(720).sun, ...stale } } as unknown as PisteTempSnapshot;
  const [sun] = stripBars(line, { temp: () => {} }, noon, copy).filter(({ id }) => id === 'sun');
  expect([sun?.note(), sun?.read(0)]).toEqual([
    'last known, saved 17 Jan 18:05',
    'sun now · sun 10:00–14:00 (last known, saved 17 Jan 18:05)',
  ]);
  expect(sunOn(line, at(60)).colours?.[0]).toBe('rgb(36,38,48)');
  expect(sunOn(line, { samples: [] } as unknown as PisteTempSnapshot).colours).toBeNull();
});

test('the best start by moonlight is looked for once for a way and its times, until that night is over', async () => {
  const flatGround = { ele: 2000, slope: 0, aspect: 0, svf: 1, horizon: new Float32Array(24) };
  const place = { ...flatGround, x: 0, s: 0, seg: 0, breakBefore: false, cluster: 0 };
  const samples = [47, 47.001].map((lat) => ({ ...place, lon: 11, lat }));
  const after = vi.fn((_: number, run: () => void) => {
    run();
    return () => {};
  });
  let nowMs = Date.UTC(2027, 0, 20);
  const clock = { after, nowMs: () => nowMs };
  const found = vi.fn();
  const moon = createLineMoon({ clock, yieldTick: async () => {}, found });
  const line = lineOf({ descent: true, mode: 'ski' });
  const weights = stretchWeights(samples, line.LON, line.LAT);
  // No lift runs at night, nor does the one that leads up to where a tour starts.
  for (const lift of [{ mode: 'lift' }, { isFromLift: true }] as const) {
    moon.look(lineOf(lift, { descent: true, mode: 'ski' }), samples, weights);
  }
  expect(after).not.toHaveBeenCalled();
  moon.look(line, samples, weights);
  const inNewSnow = stripLine([section({ descent: true, mode: 'ski', depth: flat(2) })], line)!;
  moon.look(inNewSnow, samples, weights);
  await vi.waitFor(() => expect(found).toHaveBeenCalled());
  expect(after).toHaveBeenCalledTimes(1);
  expect(moon.startOf(inNewSnow)?.date).toBe('2027-01-22');
  const later = stripLine([section({ descent: true, mode: 'ski', at: 600 })], line);
  expect([moon.startOf(later), moon.startOf(null)]).toEqual([null, null]);
  nowMs = Date.UTC(2027, 0, 24);
  moon.look(line, samples, weights);
  await vi.waitFor(() => expect(moon.startOf(line)?.date).toBe('2027-02-20'));
});

test('the line before comes back when the one on top lets go', () => {
  const view = {
    el: { classList: { toggle: vi.fn() } },
    show: vi.fn(),
    setLine: vi.fn(),
    setBar: vi.fn(),
  };
  const body = { classList: { toggle: vi.fn() } };
  const strip = createProfileStrip(view as unknown as StripView, body as unknown as HTMLElement);
  const onHover = vi.fn();
  const left = vi.fn();
  strip.claim('gpx', { onHover });
  strip.set('gpx', [section()]);
  strip.claim('measure', { solo: true, onHover: left });
  strip.set('gpx', [section(), section()]);
  expect(view.setLine).toHaveBeenCalledTimes(1);
  strip.cursor('gpx', 5);
  expect(view.setBar).not.toHaveBeenCalled();
  strip.release('measure');
  expect([onHover, left].map((heard) => heard.mock.calls)).toEqual([[[null]], [[null]]]);
  expect(view.show.mock.lastCall![0].sections).toHaveLength(2);
  strip.release('gpx');
  expect([strip.holds('gpx'), body.classList.toggle.mock.calls.at(-2)]).toEqual([
    false,
    ['pstrip-on', false],
  ]);

  strip.claim('tour');
  strip.claim('gpx', {}, true);
  expect(view.show.mock.lastCall![0].owner).toBe('tour');
  strip.forgetOthers('tour');
  strip.release('tour');
  expect(body.classList.toggle.mock.calls.at(-2)).toEqual(['pstrip-on', false]);
});
