// The bulletins of a day, each region with a case of its own. The levels follow from the snow that the
// sample's weather brought, as the forecast does.
import type {
  AvalancheDayFile,
  Bulletin,
  DangerBand,
  ProblemZone,
} from '../../client/bulletins/day-file.ts';
import { advanceDay, viennaInstant } from '../../client/core/days/vienna-clock.ts';
import { dayNumber, newSnowCm } from '../snow/weather.ts';
import type { FarRegion } from './far-regions.ts';
import { farSituations } from './far-situations.ts';
import { QUIET, SAID } from './texts.ts';

const HIGH_M = 2500;
const EVENING_MIN = 17 * 60;
const NOON_MIN = 12 * 60;

const NORTHERLY = ['NW', 'N', 'NE', 'E'];
const SOUTHERLY = ['SE', 'S', 'SW'];

/** What the main ridge gets, as a share of what falls before it. */
export const RIDGE = 1.5;

/** From the new snow of three days. */
export function levelOf(day: string, share = 1): 2 | 3 | 4 {
  const today = dayNumber(day);
  const cm = share * [0, 1, 2].reduce((sum, ago) => sum + newSnowCm(today - ago, HIGH_M), 0);
  return cm < 20 ? 2 : cm < 40 ? 3 : 4;
}

const at = (day: string, minutes: number) => new Date(viennaInstant(day, minutes)).toISOString();

export interface Issue {
  /** From the evening before until that minute of a day. */
  readonly until?: readonly [day: string, minutes: number];
  /** Published the day before, with levels only, but for the service that writes two days at once. */
  readonly outlook?: true;
  /** Beyond the detailed ones. */
  readonly far?: readonly FarRegion[];
}

const AHEAD = 'IT-S';

export function dayFile(
  day: string,
  { until, outlook, far: regions }: Issue = {},
): AvalancheDayFile {
  const level = levelOf(day);
  const lower = level - 1;
  const onRidge = levelOf(day, RIDGE);
  const eve = advanceDay(day, -1);
  const times = {
    pub: at(outlook ? advanceDay(day, -2) : eve, EVENING_MIN),
    from: at(eve, EVENING_MIN),
    to: until ? at(...until) : at(day, EVENING_MIN + 7 * 60),
  };
  const bulletin = (
    src: string,
    id: string,
    danger: Bulletin['danger'],
    problems: readonly ProblemZone[],
    hl: Bulletin['hl'],
  ): Bulletin => {
    const levels = Object.values(danger ?? {}).flatMap((bands) => bands.map(({ lvl = 0 }) => lvl));
    return {
      src,
      id: `${id}-${day}`,
      ...times,
      max: Math.max(...levels),
      danger,
      ...(outlook && src !== AHEAD ? { outlook } : { hl, problems }),
      tend: { type: levelOf(advanceDay(day, 1)) > level ? 'increasing' : 'steady' },
    };
  };
  const allDay = (...bands: DangerBand[]) => ({ all_day: bands });
  const hl = { de: SAID[level].hl.de };
  const windSlab: ProblemZone = {
    type: 'wind_slab',
    asp: NORTHERLY,
    lo: 2200,
    stab: 'poor',
    freq: level > 2 ? 'some' : 'few',
    size: level > 2 ? 2 : 1,
  };
  const bulletins = [
    bulletin('AT-S', 'nw', allDay({ lvl: level }), [{ ...windSlab, lo: 2000 }], hl),
    bulletin(
      'AT-S',
      'ne',
      allDay({ lvl: level, lo: 2200 }, { lvl: lower, hi: 2200 }),
      [windSlab],
      hl,
    ),
    bulletin(
      'AT-S',
      'west',
      allDay({ lvl: onRidge, sub: '+' }),
      [
        { ...windSlab, lvl: onRidge, sub: '+', lo: 2400 },
        { type: 'persistent_weak_layers', lvl: level, sub: '-', asp: ['N', 'NE'], lo: 2300 },
      ],
      { de: SAID[onRidge].hl.de },
    ),
    bulletin(
      'AT-S',
      'east',
      allDay({ lvl: onRidge, lo: 'treeline' }, { lvl: lower, hi: 'treeline' }),
      [{ ...windSlab, lo: 'treeline' }],
      { de: SAID[onRidge].hl.de },
    ),
    bulletin(
      'IT-S',
      'passeier',
      // Whatever the weather brought: the sun of the day makes it.
      { earlier: [{ lvl: 2 }], later: [{ lvl: 4 }] },
      [
        { type: 'wet_snow', per: 'later', asp: SOUTHERLY, hi: 2400, stab: 'very_poor', size: 3 },
        { ...windSlab, lo: 2400, freq: 'few', size: 1 },
      ],
      { de: 'Am Nachmittag steigt die Gefahr von nassen Lawinen.' },
    ),
    bulletin('IT-R', 'ridnaun', allDay({ lvl: level }), [windSlab], hl),
    bulletin('FR-S', 'luchon', allDay({ lvl: 1 }), [{ type: 'favourable_situation' }], {
      fr: QUIET.fr,
    }),
    bulletin(
      'ES-S',
      'aneto',
      allDay({ lvl: 3 }),
      // Rated one by one: the lesser is not the region's level.
      [
        { ...windSlab, lvl: 3, lo: 2400, freq: 'some', size: 2 },
        { type: 'gliding_snow', lvl: 2, hi: 2400, freq: 'few', size: 2 },
      ],
      { es: SAID[3].hl.es },
    ),
  ];
  const far = farSituations(day, level, regions);
  const answered = { status: 'ok', from: times.from, to: times.to, published: times.pub };
  const source = (name: string, lang: string) => ({
    name,
    links: { [lang]: `https://avalanche.example/${lang}/{day}` },
  });
  return {
    day,
    bulletins: [
      ...bulletins,
      ...far.map(({ service, level, splitM, hl, part }) =>
        level > 1
          ? bulletin(
              service,
              `${level}-${splitM}${part}`,
              allDay({ lvl: level, lo: splitM }, { lvl: level - 1, hi: splitM }),
              [{ ...windSlab, lo: splitM }],
              hl,
            )
          : bulletin(
              service,
              `1${part}`,
              allDay({ lvl: 1 }),
              [{ type: 'favourable_situation' }],
              hl,
            ),
      ),
    ],
    regions: {
      ...Object.fromEntries(
        far.flatMap(({ regions }, i) => regions.map((id) => [id, bulletins.length + i])),
      ),
      'AT-S1': 0,
      'AT-S2': 1,
      'AT-S3': 2,
      'AT-S4': 3,
      'IT-S1': 4,
      'IT-S2': 5,
      'FR-S1': 6,
      'ES-S1': 7,
    },
    coverage: {
      'AT-S': answered,
      'IT-S': answered,
      'IT-R': { status: 'error' },
      'FR-S': answered,
      'ES-S': answered,
      'CH-S': answered,
      'DE-S': answered,
      'SI-S': { status: 'error' },
    },
    sources: {
      'AT-S': source('Lawinenwarndienst der Beispielwelt', 'de'),
      'IT-S': source('Lawinenwarndienst Süd der Beispielwelt', 'de'),
      'IT-R': source('Lawinenwarndienst Ridnaun der Beispielwelt', 'de'),
      'FR-S': source('Service d’exemple', 'fr'),
      'ES-S': source('Servicio de ejemplo', 'es'),
      'CH-S': source('Lawinendienst West der Beispielwelt', 'de'),
      'DE-S': source('Lawinendienst Nord der Beispielwelt', 'de'),
    },
    estimates: { 'IT-S2': { dl: level - 0.3, ce: 2200, asp: NORTHERLY } },
  };
}

/** Valid, and says that nobody is rated. */
export const emptyDay = (day: string): AvalancheDayFile => ({
  day,
  bulletins: [],
  regions: {},
  coverage: { 'AT-S': { status: 'ok', from: at(day, 0), to: at(advanceDay(day, 1), 0) } },
  sources: {},
  estimates: {},
});

/** An earlier day's issue that still holds in the morning, but for one service that ended before. */
export function staleDay(day: string, issue: Issue = {}): AvalancheDayFile {
  const file = dayFile(day, { ...issue, until: [advanceDay(day, 1), NOON_MIN] });
  const ended = at(day, EVENING_MIN);
  return {
    ...file,
    bulletins: file.bulletins?.map((each) => (each.src === 'IT-S' ? { ...each, to: ended } : each)),
  };
}
