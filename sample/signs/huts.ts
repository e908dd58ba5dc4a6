// The huts, bivouacs and shelters of the sample. Where they stand is true; beds, phones and the rest fit them, and
// are nobody's.
import { normalizeSearchText } from '../../client/core/search-text.ts';
import type { LonLat } from '../../client/geo/lon-lat.ts';
import type { Size } from '../made-up/size.ts';
import { spots } from '../made-up/spots.ts';

/**
 * Turns two small tables of text into the records that the map shows, and makes further huts out
 * of them. Both tables are read once, when the module loads, and joined into one list with the
 * huts before the restaurants. A row's place in its table decides its id, and for huts also which
 * optional details they get, so a row put in the middle changes the records after it. `madeHuts`
 * goes round the joined list and borrows whole records for new places.
 */
export interface SampleHut {
  readonly at: LonLat;
  /** As the page reads it, but for the height: that is the ground's. */
  readonly record: Readonly<Record<string, unknown>>;
}

/**
 * Class, longitude, latitude, beds ("-" for unknown), winter room (its beds, 0 for none, "?" for unknown, "+" for one
 * whose beds nobody counted), club ("-" for none) and name.
 */
const HUTS = `
s 11.1400 46.9970 130 10 DAV Dresdner Hütte
s 11.0750 47.0340 70 8 DAV Amberger Hütte
s 10.8780 46.8680 160 18 DAV Breslauer Hütte
s 11.1870 46.9590 100 14 CAI Becherhaus
s 11.1700 47.0850 170 16 OeAV Franz-Senn-Hütte
s 11.2010 47.0630 75 12 DAV Neue Regensburger Hütte
s 11.1760 46.9990 130 8 DAV Sulzenauhütte
s 11.2150 46.9930 130 20 DAV Nürnberger Hütte
s 11.2600 47.0080 110 13 OeAV Bremer Hütte
s 11.2280 46.9460 80 + CAI Teplitzer Hütte
s 11.2420 46.9370 48 0 CAI Grohmannhütte
s 11.0860 46.9530 70 8 DAV Siegerlandhütte
s 11.0960 46.9720 80 12 DAV Hildesheimer Hütte
s 10.8310 46.8580 120 16 DAV Vernagthütte
s 10.8260 46.8230 58 14 DAV Hochjoch-Hospiz
s 10.8890 46.8000 120 27 DAV Martin-Busch-Hütte
s 10.8720 46.7750 72 12 - Similaunhütte
s 10.9580 46.8380 60 8 DAV Ramolhaus
s 11.0157 46.8243 70 - DAV Langtalereckhütte
s 10.9080 46.9370 120 16 DAV Braunschweiger Hütte
s 10.8520 46.9030 120 10 DAV Taschachhaus
s 11.3780 47.0240 25 0 - Laponesalm
c 11.0630 46.9850 18 12 DAV Hochstubaihütte
c 11.1910 46.9540 - 6 CAI Müllerhütte
c 11.0200 46.7930 - 12 DAV Hochwildehaus
c 11.2960 47.0430 9 + OeAV Innsbrucker Jagdhütte
b 10.9530 47.0060 9 ? DAV Rheinland-Pfalz-Biwak
b 11.2460 46.9680 6 ? CAI Biwak Feuerstein & Pflerscher Pinggl
b 11.0440 46.8810 4 ? - Biwak Timmelsjoch
e 11.1560 47.0290 - ? - Unterstand Mutterberger See
e 11.0210 46.8890 - ? -
s 0.6500 42.6720 92 20 FAM Refugio de la Renclusa
c 0.6330 42.7080 - 10 FFCAM Refuge de Vénasque
b 0.5870 42.6480 4 ? - Cabaña de Literola
`;

/** Restaurants where nobody sleeps. */
const RESTAURANTS = `
11.1500 47.0130 Mutterbergalm
11.1195 46.9963 Eisgrat
10.9780 46.9750 Giggijoch
11.0400 46.8530 Hohe Mut Alm
11.4050 46.9120 Rosskopfhütte
`;

/**
 * Trimming takes off the line breaks at both ends of a table, which would otherwise become empty
 * rows.
 */
const rowsOf = (table: string) => table.trim().split('\n');
/**
 * Signs such as "-", "?" and "+" become undefined, while "0" stays the number 0.
 */
const numberOr = (text: string) => (/^\d+$/.test(text) ? Number(text) : undefined);
const SITE = 'https://huts.example';

/**
 * Columns are parted by single spaces, so a second space would shift the values after it. The name
 * comes last because it may hold spaces itself.
 */
function readHut(row: string, i: number): SampleHut {
  const [k, lon, lat, b, winter, club, ...words] = row.split(' ');
  // A row that ends after the club has no words left; its name becomes undefined rather than an
  // empty text, and `hutsTile` relies on that.
  const n = words.join(' ') || undefined;
  // The class picks the details: a spread of `false` adds nothing, so a row of class "e" keeps
  // just the common fields.
  const isStaffed = k === 's';
  const page = n && normalizeSearchText(n).replaceAll(' ', '-');
  return {
    at: [Number(lon), Number(lat)],
    record: {
      k,
      n,
      b: numberOr(b),
      w: winter === '?' || winter === '-' ? undefined : Number(winter !== '0'),
      wb: numberOr(winter) || undefined,
      cl: club === '-' ? undefined : club,
      src: i % 3 ? 'or' : 'o',
      id: `n${31_000_000 + 977 * i}`,
      rf: i % 3 ? String(4000 + 7 * i) : undefined,
      ...(isStaffed && {
        oh: i % 4 ? 'Mar 1-May 10, Jun 20-Sep 30' : 'Jun 15-Sep 25',
        r: i % 2 ? 'req' : 'rec',
        fee: 'yes',
        o: i % 5 ? undefined : 'Familie Hofer',
        f: ['food', 'water', 'toilet', 'power', ...(i % 3 ? [] : ['shower'])],
        ph: `+43 5226 00 ${100 + i}`,
        em: `info@${page}.example`,
        u: `${SITE}/${page}`,
        bk: i % 2 ? `${SITE}/${page}/book` : undefined,
      }),
      ...(k === 'c' && { r: 'no', fee: '12 €', f: ['stove', 'blanket'] }),
      ...(k === 'b' && {
        fee: 'no',
        f: ['blanket'],
        ds: 'A box of aluminium below the ridge. Bring a sleeping bag, and dig the door free first.',
      }),
    },
  };
}

/**
 * Restaurants count from 0 again, but their ids begin with "w" and those of the huts with "n", so
 * the two cannot collide.
 */
export const HUTS_ON_MAP: readonly SampleHut[] = [
  ...rowsOf(HUTS).map(readHut),
  ...rowsOf(RESTAURANTS).map((row, i): SampleHut => {
    // These rows have neither class nor beds nor club, so the name starts at the third word.
    const [lon, lat, ...words] = row.split(' ');
    const record = { k: 's', n: words.join(' '), d: 1, f: ['food', 'toilet'] };
    return {
      at: [Number(lon), Number(lat)],
      record: { ...record, src: 'o', id: `w${8_100_000 + i}` },
    };
  }),
];

/**
 * The name and id must come after the spread to replace the borrowed ones. With 39 records in the
 * list, made hut 39 takes record 0 again. Details that are not replaced, such as phone and page,
 * stay those of the record it came from.
 */
export const madeHuts = (size: Size): SampleHut[] =>
  spots(size, size.huts, 1).map(({ at, name }, i) => ({
    at,
    record: { ...HUTS_ON_MAP[i % HUTS_ON_MAP.length].record, n: name, id: `n${90_000_000 + i}` },
  }));
