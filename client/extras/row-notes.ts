// What stands under a row of the map's extras while it is on: samples of what it draws, and where they come from.
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import { PARK_FACE } from './car-parks/car-parks.ts';
import { ribbonStyle, SEASON_MAX } from './graph/ribbon-style.ts';
import { NETWORK_SOURCES } from './graph/ribbon-words.ts';
import { CLASSES, hutFace } from './huts/hut-class.ts';
import { DIFFICULTY, LIFT_COLOR, type LineStyle, TOUR_STYLE } from './lines/line-style.ts';
import type { Pass } from './passes/pass.ts';
import { wayStyle } from './roads/road-style.ts';
import type { RowId } from './rows.ts';
import { type SignFace, signPicture } from './signs/sign-face.ts';
import { KINDS } from './stops/stop-kind.ts';
import { swatch } from './swatch.ts';
import { WC_FACE } from './toilets/toilets.ts';

interface Note {
  readonly samples?: readonly (readonly [name: string, look: LineStyle | SignFace])[];
  /** Read at a glance; the others once somebody asks for more. */
  readonly short: string;
  readonly more?: readonly string[];
}

/** Of the network of tours, at its brightest. */
const ribbon = (down: boolean) => ribbonStyle({ obj: 1, season: [SEASON_MAX], down }, 0);

const NOTES: Partial<Record<RowId, Note>> = {
  pistes: {
    samples: [
      ['easy', DIFFICULTY.easy],
      ['medium', DIFFICULTY.intermediate],
      ['hard', DIFFICULTY.advanced],
      ['ski route / freeride', DIFFICULTY.skiroute],
      ['lift', { color: LIFT_COLOR, wmul: 0.5 }],
    ],
    short: 'With names and outlines.',
    more: [
      'Ski-area names, outlines, pistes and lifts together.',
      'From OpenSkiData and OpenStreetMap.',
    ],
  },
  tours: {
    samples: [
      ['Route', ribbon(false)],
      ['Way down only', ribbon(true)],
      ['not in the network yet', TOUR_STYLE],
    ],
    short: 'Wide where many tours meet, bright in season.',
    more: [
      'Mapped routes. Width: how many objectives use this stretch. Brightness: in season this month. This is not a count of people.',
      NETWORK_SOURCES,
    ],
  },
  traverses: {
    samples: [['route', TOUR_STYLE]],
    short: 'Ski tours of several days.',
    more: [
      'Multi-day ski traverses (Haute Routes, Transalps) from the same sources as Ski tours: every mapped route longer than 50 km. Not a hazard rating.',
    ],
  },
  winter: {
    short: 'Winter pictures where they exist.',
    more: [
      'The winter orthophotos over the satellite picture where they exist, the summer picture with snow painted on it elsewhere, and the winter colours of the Topo map.',
    ],
  },
  suggest: {
    short: 'The best-scoring tours nearby, not a recommendation.',
    more: [
      'The best-scoring ski tours within 30 km of the view for the chosen day, from the forecast snow, melt and weather and, once the day is checked, filtered by the avalanche bulletin, each with a one-line reason. Not a recommendation and not a hazard rating. Beta.',
    ],
  },
  shadows: {
    short: "The mountains' shadows for the selected day.",
    more: [
      'Drag the sun round the date to change the time of day (that also turns this on); turn this off to go back to now.',
    ],
  },
  roads: {
    samples: [
      ['forest road', wayStyle('t1', false)],
      ['rough track', wayStyle('t4', false)],
      ['minor road', wayStyle('r0', false)],
      ['car park', PARK_FACE],
    ],
    short: 'A forest road may be closed or private.',
    more: ['From OpenStreetMap, shown when zoomed in.'],
  },
  paths: {
    samples: [['marked path', wayStyle('p1', false)]],
    short: 'Not every trail is mapped: check the route before you go.',
    more: [
      'Signed hiking paths (with a difficulty grade) from OpenStreetMap, shown when zoomed in.',
    ],
  },
  huts: {
    samples: [
      ['staffed', CLASSES.s.face],
      ['self-catering', CLASSES.c.face],
      ['bivouac', CLASSES.b.face],
      ['winter room', hutFace('s', true)],
    ],
    short: 'Check with the hut before you go.',
    more: ['From OpenStreetMap and lists of shelters.'],
  },
  webcams: { short: 'The wedge shows where each camera looks.' },
  transit: {
    samples: [
      ['train', KINDS.R.face],
      ['bus', KINDS.B.face],
    ],
    short: 'Check the timetable before you go.',
    more: ['Stations and bus stops from OpenStreetMap.'],
  },
  wc: {
    samples: [['public toilets', WC_FACE]],
    short: 'Often closed in winter: check before you go.',
    more: ['From OpenStreetMap, shown when zoomed in.'],
  },
  stations: {
    short: "Weather-station masts, coloured by the model's error there.",
    more: ['Tap one for its error and season.'],
  },
};

/** Of what the chosen pass does not cover. */
function uncovered({ perLift, short }: Pass): readonly [name: string, style: LineStyle] {
  const name = perLift
    ? t('not on the list of lifts without a scanner')
    : t('not on the {pass}', { pass: short });
  return [name, { color: 0x8b93a1, wmul: 0.8 }];
}

export function noteOf(id: RowId, pass: Pass | null = null): readonly Node[] {
  const note = NOTES[id];
  if (!note) return [];
  const extra = id === 'pistes' && pass ? [uncovered(pass)] : [];
  const samples = [...(note.samples ?? []), ...extra].map(([name, look]) =>
    h('span', 'ln-sample', 'symbol' in look ? signPicture(look) : swatch(look), t(name)),
  );
  const legend = samples.length ? [h('p', 'ln-samples', ...samples)] : [];
  const { short, more } = note;
  const about = more
    ? h(
        'details',
        '',
        h('summary', '', t(short), ' ', h('span', 'link', t('More'))),
        ...more.map((text) => h('p', '', t(text))),
      )
    : h('p', '', t(short));
  return [...legend, about];
}
