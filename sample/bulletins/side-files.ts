// What comes beside today's bulletins: located advice, translations, and rules read from the prose. Which
// of them apply depends on the slope that somebody taps.
import { vectorOf } from '../../client/bulletins/conditions/vector.ts';
import type {
  AdviceFile,
  AdviceLine,
  AvalancheDayFile,
  Bulletin,
  ConditionsRule,
} from '../../client/bulletins/day-file.ts';
import { levelOf, RIDGE } from './day-file.ts';
import type { FarRegion } from './far-regions.ts';
import { farSituations } from './far-situations.ts';
import { SAID } from './texts.ts';

/**
 * Builds three files from one day's bulletins, each with a map from region id to a place in a
 * list, so the order of the list and the numbers in the map must change together. The day lends
 * src and pub to advice and translations, and the basis of the vectors to conditions. Advice needs
 * bulletins for AT-S1, AT-S4 and IT-S1, translations one for AT-S1; without them, taking src and
 * pub from undefined throws.
 */
const bulletinOf = ({ bulletins = [], regions = {} }: AvalancheDayFile, region: string): Bulletin =>
  bulletins[regions[region]];

/**
 * The fields repeat in figures what the quote says, such as hi for its 2400 m, and have to change
 * with it.
 */
const SUNNY_SLOPES: AdviceLine = {
  text: 'Leave steep sunny slopes below 2,400 m before noon.',
  kind: 'avoid',
  quote: 'Steile Sonnenhänge unterhalb von 2400 m vor Mittag verlassen.',
  problem: 'wet_snow',
  asp: ['SE', 'S', 'SW'],
  hi: 2400,
  slope: 30,
  time: 'afternoon',
};

export function adviceFile(day: AvalancheDayFile): AdviceFile {
  // Copies source and time of issue from the region's bulletin, so that the advice names the issue
  // it was read from. The language is that of the quotes.
  const issueOf = (region: string) => {
    const { src, pub } = bulletinOf(day, region);
    return { src, pub, lang: 'de' };
  };
  // A function, because each region needs the src and pub of its own bulletin with the same
  // advice.
  const windSlabs = (region: string) => ({
    ...issueOf(region),
    summary: 'Wind slabs at high altitude.',
    advice: [
      {
        text: 'Avoid wind-loaded slopes facing northwest to east above 2,300 m.',
        kind: 'avoid',
        quote: 'Frisch eingewehte Nordwest- bis Osthänge oberhalb von 2300 m meiden.',
        asp: ['NW', 'N', 'NE', 'E'],
        lo: 2300,
        slope: 30,
        terrain: ['wind_loaded'],
      },
      {
        text: 'Take care in gullies and bowls.',
        kind: 'caution',
        quote: 'Vorsicht vor allem in Rinnen und Mulden.',
        lo: 2000,
        terrain: ['gully', 'bowl'],
      },
      {
        text: 'Whumpfing sounds are a warning sign.',
        kind: 'info',
        quote: 'Wummgeräusche sind ein Alarmzeichen.',
      },
    ],
  });
  // The numbers are places in items: IT-S1 points to the third.
  return {
    schema: 'velmora.avalanche.advice.v1',
    regions: { 'AT-S1': 0, 'AT-S4': 1, 'IT-S1': 2 },
    items: [
      windSlabs('AT-S1'),
      // Read from an older issue, so it speaks for nobody.
      { ...windSlabs('AT-S4'), pub: '2020-01-01T16:00:00Z' },
      { ...issueOf('IT-S1'), summary: 'Wet avalanches in the afternoon.', advice: [SUNNY_SLOPES] },
    ],
  };
}

/** In the languages that the service does not write itself. */
export function translationsFile(day: AvalancheDayFile, regions: readonly FarRegion[]) {
  const { src, pub } = bulletinOf(day, 'AT-S1');
  // The parameter hides the outer src, while pub stays that of AT-S1 for every item, also for
  // other services.
  const said = (src: string, orig: string, level: 2 | 3 | 4) => {
    const { hl, act } = SAID[level];
    // All languages but the original count as machine-made: for 'de' these are en, fr, it and es.
    // One list serves headline and sentence, which needs both to have the same languages.
    const mt = Object.keys(hl).filter((lang) => lang !== orig);
    return { src, pub, hl, act, orig, mt: { hl: mt, act: mt } };
  };
  const date = day.day ?? '';
  const usual = levelOf(date);
  // Level 1 is left out here, before places are counted, because SAID has no text for it. The
  // first language of the headline is taken as the original: the service's own, or 'de' when
  // made-up regions bring three languages.
  const far = farSituations(date, usual, regions).flatMap(({ service, level, hl, regions }) =>
    level !== 1 ? [{ item: said(service, Object.keys(hl)[0], level), regions }] : [],
  );
  // Three fixed items come first, so far ones count from 3: the second far situation is item 4.
  // Another fixed item would need that 3 raised.
  return {
    schema: 'velmora.avalanche.overview.v1',
    regions: {
      'AT-S1': 0,
      'AT-S2': 0,
      'AT-S3': 1,
      'AT-S4': 1,
      'ES-S1': 2,
      ...Object.fromEntries(far.flatMap(({ regions }, i) => regions.map((id) => [id, 3 + i]))),
    },
    items: [
      said(src, 'de', usual),
      said(src, 'de', levelOf(date, RIDGE)),
      said('ES-S', 'es', 3),
      ...far.map(({ item }) => item),
    ],
  };
}

/**
 * Both regions get this same list, whatever the day's level; heights and aspects follow the German
 * quotes.
 */
const RULES: readonly ConditionsRule[] = [
  {
    event: 'easy_release',
    problem: 'wind_slab',
    trigger: 'single_person',
    frequency: 'some',
    above_m: 2200,
    aspects: ['NW', 'N', 'NE', 'E'],
    slope_min_deg: 30,
    quote:
      'Frische Triebschneeansammlungen oberhalb von 2200 m können leicht ausgelöst werden, besonders an Nordwest- bis Osthängen.',
  },
  {
    event: 'caution',
    problem: 'wind_slab',
    terrain_any: ['gully', 'behind_break'],
    quote: 'Vorsicht vor Triebschnee in Rinnen und hinter Geländekanten.',
  },
  {
    event: 'softening',
    problem: 'wet_snow',
    sun: 'sunny',
    below_m: 2400,
    period: 'later',
    quote: 'Am Nachmittag weicht der Nassschnee an Sonnenhängen unterhalb von 2400 m auf.',
  },
];

/** For two regions; the others speak through their problem zones and the advice. */
export function conditionsFile(day: AvalancheDayFile) {
  // The order here sets both the numbers in the map and the order of the vectors.
  const regions = ['AT-S2', 'IT-S1'];
  return {
    schema: 'velmora.avalanche.conditions.v2',
    regions: Object.fromEntries(regions.map((region, i) => [region, i])),
    vectors: regions.map((region) => {
      // Takes the two notes fields out by naming them; the rest goes on as the vector.
      const { notes: _notes, notes_from: _from, ...vector } = vectorOf(bulletinOf(day, region));
      // The spread comes first, so that the fields after it win over any of the same name.
      return {
        ...vector,
        rules: RULES,
        rules_from: 'text',
        unresolved: [{ quote: 'Die Schneedecke ist sehr unterschiedlich.', reason: 'no place' }],
      };
    }),
  };
}
