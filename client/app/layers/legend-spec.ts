// What the legend says of the layer on the map. Pure.

import { levelName } from '../../bulletins/conditions/danger-title.ts';
import { DANGER_COLORS } from '../../bulletins/danger/danger-scale.ts';
import { addDays, fmtDate } from '../../core/days/dates.ts';
import { foreignNote } from '../../core/foreign-data.ts';
import { joined } from '../../core/joined.ts';
import { language, number, t } from '../../core/language/i18n.ts';
import { tick } from '../../core/language/units.ts';
import type { CoverId, SnowId, SnowLayer, TerrainCover } from '../../core/map-layers.ts';
import { bySentence } from '../../forecast/calendar.ts';
import type { DayRow } from '../../forecast/records.ts';
import type { LegendSpec } from '../../look/legend.ts';
import type { AvalancheLegend } from '../../map/ports/avalanche.ts';
import { avySwatch } from '../../shading/avy-classes.ts';
import { hardStopBar } from '../../shading/colour.ts';
import {
  ASPECT_WHEEL,
  aspectSwatch,
  CMAPS,
  LANDCOVER_CLASSES,
  landcoverSwatch,
  POWDER_GAIN,
  POWDER_MELT,
  POWDER_NEG_FLOOR_CM,
  powderBarCss,
  powderBarX,
} from '../../shading/ramps.ts';
import { SLOPE_BANDS, slopeSwatch } from '../../shading/slope.ts';

/** Danger levels, without that of no rating. */
const RATED = [1, 2, 3, 4, 5];

/** Metres between the heights of ground whose slopes are told too gentle. */
const COARSE_M = 30;

export interface LegendFacts {
  readonly layer: SnowLayer;
  readonly terrain: TerrainCover;
  /** Null before the first day is shown. */
  readonly row: DayRow | null;
  /** Why the day has no snow to show; "" where it has some. */
  readonly gap: string;
  readonly since: number;
  /** Whether there is snow of the day that a change is counted from. */
  readonly hasBase: boolean;
  /** Ground in view has no snow to show, and is dark. */
  readonly hasDarkGround: boolean;
  /** Metres at full colour, and the text of a depth on that scale. */
  readonly depthTopM: number;
  depthText(metres: number): string;
  /** The graded day, while stations are on the map. */
  readonly stationsDay: string | null;
  /** Ends the note; "" for nothing to say. */
  readonly modelNote: string;
  /** Whose snow it is, or else whose ground, and under a cover that alone, where it is not the site's; else "". */
  readonly foreignHost: string;
  /** Credit of the land cover; false for none published, null while nobody knows. */
  readonly landcover: string | false | null;
  readonly hasLandcoverFailed: boolean;
  /** Metres between the heights of the ground that is looked at; NaN while there is none. */
  readonly terrainM: number;
  readonly avalanche: AvalancheLegend;
  /** Percent of the cover's opacity, while it is too low for the colours to be read; else null. */
  readonly faintAt: number | null;
}

const LANDCOVER_NAMES = [
  'Trees',
  'Shrubs',
  'Grass',
  'Crops',
  'Built-up',
  'Bare rock',
  'Snow and ice',
  'Water',
  'Wetland',
  'Moss, lichen',
];

function landcoverNote(credit: LegendFacts['landcover'], hasFailed: boolean): string {
  if (credit === false) return t('Land cover tiles are not published yet.');
  return credit ?? (hasFailed ? t('Land cover could not be read yet. Trying again …') : '');
}

function tags({ row, gap, stationsDay, foreignHost }: LegendFacts): [string, string][] {
  if (!row) return [];
  const kind =
    row.rel === 0 ? 'forecast for tonight' : row.rel > 0 ? 'forecast' : 'model, not measured';
  const all: [string, string][] = [];
  if (row.isExample) all.push([t('Example, last winter'), 'warn']);
  else if (!gap) all.push([t(kind), '']);
  if (foreignHost) all.push([foreignNote(foreignHost), 'warn']);
  if (stationsDay) all.push([`${t('station error')} · ${fmtDate(stationsDay)}`, 'st']);
  return all;
}

const darkGround = ({ hasDarkGround }: LegendFacts) =>
  hasDarkGround ? t('Dark ground: no forecast') : undefined;

function depth(facts: LegendFacts): LegendSpec {
  const head = {
    title: facts.row ? t('Snow depth {until}', { until: bySentence(facts.row) }) : t('Snow depth'),
    short: t('Depth'),
    tags: tags(facts),
  };
  // Colours would promise something to see.
  if (facts.gap) return { ...head, note: facts.gap };
  const note = t('Colours adjust to the deepest snow.');
  return {
    ...head,
    cmap: CMAPS.snow,
    vmin: 0,
    vmax: facts.depthTopM,
    labelFn: facts.depthText,
    besides: darkGround(facts),
    note: note + facts.modelNote,
  };
}

function change(facts: LegendFacts): LegendSpec {
  const { row, hasBase, since, modelNote } = facts;
  const days = t(since === 1 ? '{n} day' : '{n} days', { n: number(since) });
  const cmTick = (cm: number): [number, string] => [
    cm / 100,
    tick(cm / 100, cm === 120 ? `${number(cm)} cm` : number(cm)),
  ];
  const head = {
    title: row ? t('Zuvere {until}', { until: bySentence(row) }) : t('Zuvere'),
    short: t('Zuvere'),
    tags: [[days, ''], ...tags(facts)] as const,
  };
  const start = row && fmtDate(addDays(row.date, -since));
  // Colours would promise something to see.
  if (facts.gap) return { ...head, note: facts.gap };
  if (start && !hasBase) {
    const missing = 'No data for {date}. Pick another day, shorten the window, or switch to Depth.';
    return { ...head, note: t(missing, { date: start }) + modelNote };
  }
  const note =
    start &&
    !row.isExample && // its dates are this winter's
    t('From {start} to {end}. Orange shows settling and melt.', {
      start,
      end: fmtDate(row.date),
    });
  return {
    ...head,
    cmap: CMAPS.powder,
    barBg: powderBarCss(),
    vmin: POWDER_NEG_FLOOR_CM / 100,
    vmax: POWDER_GAIN,
    tickX: (metres) => powderBarX(100 * metres),
    ticks: [POWDER_NEG_FLOOR_CM, 0, 20, 40, 80, 120].map(cmTick),
    besides: darkGround(facts),
    note: note ? note + modelNote : undefined,
  };
}

const riskBands = () => ({
  bands: ['low', 'elevated', 'high'].map((label) => ({ label: t(label) })),
  barBg: avySwatch(),
  hasTick: true,
});

const levelBands = (isAlone: boolean) => ({
  bands: RATED.map((level) => ({
    label: isAlone ? `${level} ${levelName(level, language)}` : `${level}`,
  })),
  barBg: hardStopBar(RATED.map((level) => DANGER_COLORS[level])),
  hasTick: false,
});

/** Orange is a slope's risk near by and a region's level far away: each bar says whose colours it has. */
function dangerBars({
  scales,
  areMixed,
  bare,
  note,
  issued,
}: AvalancheLegend): Partial<LegendSpec> {
  const isAlone = scales.length === 1;
  const areApart = !isAlone && !areMixed;
  const bars = {
    slopes: () => ({
      name: t(areApart ? 'Near: risk of each slope' : 'Risk of each slope'),
      ...riskBands(),
    }),
    regions: () => ({
      name: t(areApart ? 'Far: danger level' : 'Danger level by region'),
      ...levelBands(isAlone),
    }),
  };
  const ofSlopes = [t('Pale stripes: only an estimate'), t('Dark stripes: no mobile signal'), bare];
  return {
    bars: scales.map((scale) => bars[scale]()),
    // Small windows cut its end: first whose word the colours are.
    note: joined(
      note,
      ...(scales.includes('slopes') ? ofSlopes : []),
      t('Dark grey: not known'),
      issued,
    ),
  };
}

interface SnowLegend {
  legend(facts: LegendFacts): LegendSpec;
  /** Metres at either end of the map's colours. */
  ends(depthTopM: number): readonly [low: number, high: number];
}

const SNOW: Readonly<Record<SnowId, SnowLegend>> = {
  snow: { legend: depth, ends: (depthTopM) => [0, depthTopM] },
  powder: { legend: change, ends: () => [-POWDER_MELT, POWDER_GAIN] },
};

export const colourEnds = (layer: SnowId, depthTopM: number) => SNOW[layer].ends(depthTopM);

const COVERS: Readonly<Record<CoverId, (facts: LegendFacts) => LegendSpec>> = {
  slope: ({ terrainM }) => ({
    title: t('Slope'),
    bands: SLOPE_BANDS.map(({ label }) => ({ label })),
    barBg: slopeSwatch(),
    vmin: 0,
    vmax: SLOPE_BANDS.length,
    besides: [
      ...(terrainM >= COARSE_M
        ? [t('{n} m terrain: slopes can be steeper than shown', { n: number(terrainM) })]
        : []),
      t('Dark grey: not known'),
    ].join(' · '),
  }),
  aspect: () => ({
    title: t('Aspect'),
    bands: ASPECT_WHEEL.map(({ label }) => ({ label: t(label) })),
    barBg: aspectSwatch(),
    vmin: 0,
    vmax: ASPECT_WHEEL.length,
    note: t('the direction the slope faces; flat ground is blank'),
  }),
  landcover: ({ landcover, hasLandcoverFailed }) => ({
    title: t('Land cover'),
    bands: LANDCOVER_CLASSES.map((_, i) => ({ label: t(LANDCOVER_NAMES[i]) })),
    barBg: landcoverSwatch(),
    note: landcoverNote(landcover, hasLandcoverFailed),
  }),
  avalanche: ({ avalanche, avalanche: { note, warnings, hasColours, halves } }) => ({
    title: t('Avalanche'),
    tags: warnings.map((text) => [text, 'warn'] as const),
    choices: halves.map(({ level, ...half }) => ({ ...half, dot: DANGER_COLORS[level ?? -1] })),
    note,
    // They would promise a level to find on the map.
    ...(hasColours && dangerBars(avalanche)),
  }),
};

/** Null with no layer on: the legend slides away. */
export function legendSpec(facts: LegendFacts): LegendSpec | null {
  if (facts.layer !== 'off') return SNOW[facts.layer].legend(facts);
  return facts.terrain === 'off' ? null : coverSpec(facts, facts.terrain);
}

/** Steepness and all that rests on it can be made up as well as a bulletin. */
function coverSpec(facts: LegendFacts, terrain: CoverId): LegendSpec {
  const spec = COVERS[terrain](facts);
  if (facts.faintAt !== null) {
    // All else speaks of colours, and ground that seems to have none would pass for safe.
    const percent = number(facts.faintAt / 100, { style: 'percent' });
    return { title: spec.title, note: t('The colours are hidden: opacity {percent}', { percent }) };
  }
  const note = foreignNote(facts.foreignHost);
  const tags = spec.tags ?? [];
  if (!note || tags.some(([text]) => text === note)) return spec;
  return { ...spec, tags: [...tags, [note, 'warn']] };
}
