// What a key press in the search costs over the places and tours of all ranges, and what a link can make it cost.
import { normalizeSearchText } from '../client/core/search-text.ts';
import type { PlaceRow } from '../client/map/ports/places.ts';
import { resolvePlace, slugOf } from '../client/places/navigation/slugs.ts';
import { rankBlocks } from '../client/places/search/blocks.ts';
import { textsOf } from '../client/places/search/row-texts.ts';
import type { SearchTourRow } from '../client/places/search/tour-rows.ts';
import type { Bench, Figure } from './lab/take.ts';

/**
 * The last figure picks the place at index 29999, so fewer rows than this would leave that lookup
 * undefined, which the `!` there hides from the type check.
 */
const ROWS = 30_000;
/**
 * Tours start at the first places of the list, so this must not exceed ROWS: the slice would come
 * out shorter while the figure still named this count.
 */
const TOURS = 20_000;
const FIRST =
  'Hoher Großer Kleiner Hinterer Vorderer Äußerer Roter Schwarzer Weißer Sankt Obere Untere'.split(
    ' ',
  );
const STEMS =
  'Wild Hoch Stein Gams Ross Fern Schnee Grau Rofen Venter Stubai Ziller Pitz Kauner Ötz'.split(
    ' ',
  );
const ENDS = 'spitze kogel kopf alm joch see ferner hütte dorf wand kar tal egg berg horn'.split(
  ' ',
);
/**
 * One kind in three of these eleven entries is written out as a peak by repetition, so that 3 of
 * 11 rows are peaks.
 */
const KINDS = 'peak peak peak hut town village lake pass glacier valley ski'.split(' ');

function madeRows(): PlaceRow[] {
  return Array.from({ length: ROWS }, (_, i) => {
    // The step says how many rows pass before the next item is taken, and the remainder wraps
    // round at the end of the list.
    const pick = <Item>(list: readonly Item[], step: number) =>
      list[Math.floor(i / step) % list.length]!;
    // Steps of 1, 15 and 225 over lists of 15 work like three digits: row 0 gives
    // "Wildwildspitze", row 226 "Hochwildkogel". After 3375 rows the words begin again, so many
    // places share a word.
    const word = pick(STEMS, 1) + pick(STEMS, 15).toLowerCase() + pick(ENDS, 225);
    const name = i % 3 ? word : `${pick(FIRST, 7)} ${word} im hinteren ${pick(STEMS, 3)}tal`;
    const terms = [name, `${word} ${pick(STEMS, 31)}`].map(normalizeSearchText).join('|');
    // The latitude rises with each row, from 46 to just under 49, so places with the same word
    // still differ in position.
    return { name, terms, kind: pick(KINDS, 1), lat: 46 + i / 1e4, lon: 9 + (i % 997) / 200 };
  });
}

/** Each from one place to another. */
const madeTours = (places: readonly PlaceRow[]): SearchTourRow[] =>
  places.slice(0, TOURS).map((start, i) => {
    // Since 11 shares no factor with 30,000, no two tours have the same destination. Tour 1 leads
    // to place 11, and tour 2728 wraps round to place 8.
    const dest = places[(11 * i) % places.length]!;
    return {
      kind: 'tour',
      name: `${dest.name} von ${start.name}`,
      terms: `${dest.terms}|${start.terms}`,
      lat: start.lat,
      lon: start.lon,
      start: start.name,
      dest: dest.name,
      via: [],
    };
  });

/** Texts that have just been put together are slower to search than those of a file. */
const asRead = <Rows>(rows: Rows): Rows => JSON.parse(JSON.stringify(rows)) as Rows;

/** Typed letter by letter, with errors, and made to be slow. */
const TYPED = [
  'er',
  'wildspitze',
  'hoher stei',
  'wilsdpitze',
  'gamstsein',
  'koepfe',
  'st anton',
  'passo del rombo',
  'les 2 alpes',
  'wildsteinjoch ski',
];
/**
 * Three of these are built to about 120 characters: "aoe" 40 times makes 120, "st-" 39 times with
 * a last "st" makes 119, and a single character 120 times.
 */
const HOSTILE = [
  'st sankt saint st sankt saint xq',
  'st sankt 2 joe saint xq',
  'aoe'.repeat(40),
  'e e e e e e e e e e e e',
  'eeeeeeeee',
  'sankt wildsteinkogel saint hinteren roventaal',
  'saint sankt steinspitzeq',
  'ernste-sankt-saint-hoherspitzenkogelalmjoch',
  `${'st-'.repeat(39)}st`,
  '\ufdfa'.repeat(120),
];

/**
 * Runs each text twice and times only the second run, so work done just once for a text is left
 * out. The label keeps the first 40 characters of a long text, and of equal times the earlier text
 * stays.
 */
function slowest(texts: readonly string[], run: (text: string) => unknown): string {
  let slowestMs = 0;
  let of = '';
  for (const text of texts) {
    run(text);
    const startMs = performance.now();
    run(text);
    const ms = performance.now() - startMs;
    if (ms <= slowestMs) continue;
    slowestMs = ms;
    of = text.length > 40 ? `${text.slice(0, 40)}…` : text;
  }
  return `${slowestMs.toFixed(1)} ms ("${of}")`;
}

async function search(): Promise<Figure[]> {
  const rows = asRead(madeRows());
  // The tours are made from the rows as read, and both lists are copied before the clock starts.
  // The same two lists then serve all figures.
  const tours = asRead(madeTours(rows));
  const startMs = performance.now();
  // The values are thrown away: reading them here puts their cost into the first figure, ahead of
  // the first key press.
  for (const list of [rows, tours].map(textsOf)) void [list.candidates, list.withSmall];
  const readyMs = performance.now();
  // This has to be the first ranking of all, since every later one runs on code and lists that
  // have been used before.
  rankBlocks(rows, tours, 'wil');
  const firstMs = performance.now();
  // Gives the beginnings of each text from two letters up to the whole: "wildspitze" yields nine,
  // from "wi" on, and "er" only itself. A single letter is not measured.
  const typed = TYPED.flatMap((text) => Array.from(text.slice(1), (_, i) => text.slice(0, i + 2)));
  return [
    {
      name: `Making ${ROWS} new places and ${TOURS} tours ready for the search`,
      value: `${(readyMs - startMs).toFixed(1)} ms`,
    },
    { name: 'First key press over them', value: `${(firstMs - readyMs).toFixed(1)} ms` },
    {
      name: 'Slowest key press after it',
      value: slowest(typed, (text) => rankBlocks(rows, tours, text)),
    },
    {
      name: 'Slowest text in the search',
      value: slowest(HOSTILE, (text) => rankBlocks(rows, tours, text)),
    },
    {
      name: 'Slowest address of a link',
      value: slowest([...typed, ...HOSTILE], (text) => resolvePlace(rows, text)),
    },
    {
      name: 'Address of a place that was picked',
      value: slowest(['0', '7000', '29999'], (i) => slugOf(rows[Number(i)]!, rows)),
    },
  ];
}

export const benchSearch: Bench = (take) => take(search);
