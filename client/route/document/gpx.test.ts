/*
 * Checks tours on their way out to GPX and back in. Written text is compared line by line once,
 * and elsewhere held against a small table of the GPX 1.1 schema by breach, which walks the
 * elements that readXml returns. Reading goes through parseGpx into columns of degrees and
 * heights, then through fromGpx into a tour that validate must find sound. The inputs are files in
 * the style of several kinds of program, texts that must be refused, and one good file damaged in
 * 500 rounds.
 */
import { MathUtils } from 'three';
import { expect, test } from 'vitest';
import { SITE_HOST } from '../../core/site.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { type GpxLegs, gpxLegs } from '../../tour/gpx/gpx-legs.ts';
import { addLeg, addVariant, splitLeg } from './edit.ts';
import { exampleTour } from './example-tour.ts';
import { fromGpx, toGpx } from './gpx.ts';
import { newRoute } from './new-route.ts';
import { addNote } from './notes.ts';
import { parseGpx } from './parse-gpx.ts';
import { legs, nodes } from './read.ts';
import { setTitle } from './title.ts';
import type { TourDocument } from './types.ts';
import { validate } from './validate.ts';
import { attribute, readXml, textOf } from './xml.ts';

const POINT =
  'ele? time? magvar? geoidheight? name? cmt? desc? src? link* sym? type? fix? sat? hdop? vdop? pdop? ageofdgpsdata? dgpsid? extensions?';

/** GPX 1.1: what may stand inside an element, in this order; texts have no entry. */
const INNER: Readonly<Record<string, string>> = {
  gpx: 'metadata? wpt* rte* trk* extensions?',
  metadata: 'name? desc? author? copyright? link* time? keywords? bounds? extensions?',
  author: 'name? email? link?',
  wpt: POINT,
  trk: 'name? cmt? desc? src? link* number? type? extensions? trkseg*',
  trkseg: 'trkpt* extensions?',
  trkpt: POINT,
};

/**
 * Heights must be plain decimals and times whole seconds in UTC. An element that is not listed
 * here may hold any text.
 */
const TEXT: Readonly<Record<string, RegExp>> = {
  ele: /^-?\d+(\.\d+)?$/,
  time: /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/,
};

/** The first breach of the schema. */
function breach(text: string): string | undefined {
  const all = readXml(text);
  if (!all) return 'no XML';
  if (attribute(all[0], 'xmlns') !== 'http://www.topografix.com/GPX/1/1') return 'no namespace';
  if (attribute(all[0], 'version') !== '1.1' || !attribute(all[0], 'creator')) return 'no version';
  // The elements stand in one flat list in document order, and `end` is the index behind an
  // element's last descendant. A step of one goes on to the children, while a jump to `end` passes
  // over extensions, whose content is free.
  for (let at = 0; at < all.length; ) {
    const { name, end } = all[at];
    const text = textOf(all[at]);
    const inner: string[] = [];
    // Goes from child to child by way of `end`, so that grandchildren are not counted in.
    for (let i = at + 1; i < end; i = all[i].end) inner.push(`${all[i].name} `);
    // Turns the list into a pattern: 'name? link*' becomes '(?:name )?(?:link )*', which fits
    // 'name link link ' but not 'link name '. An element without an entry gets an empty pattern
    // and so may have no children.
    const order = (INNER[name] ?? '').replace(/(\w+)([?*]) ?/g, '(?:$1 )$2');
    const isOwn = name === 'extensions';
    if (!isOwn && !new RegExp(`^${order}$`).test(inner.join('')))
      return `${name}: ${inner.join('')}`;
    if (TEXT[name]?.test(text) === false) return `${name}: ${text}`;
    if (INNER[name] === POINT) {
      const [lat, lon] = ['lat', 'lon'].map((key) => attribute(all[at], key) ?? '');
      // Exponents are refused along with text: 1e-7 is a number to JavaScript, but not a decimal
      // in the schema.
      const isPlaced = [lat, lon].every((deg) => /^-?\d+(\.\d+)?$/.test(deg));
      if (!isPlaced || Math.abs(Number(lat)) > 90 || Math.abs(Number(lon)) > 180)
        return `${lat} ${lon}`;
    }
    at = isOwn ? end : at + 1;
  }
  return undefined;
}

const FIRST = [
  '<?xml version="1.0" encoding="UTF-8"?>',
  `<gpx version="1.1" creator="${SITE_HOST}" xmlns="http://www.topografix.com/GPX/1/1" xmlns:velmora="https://${SITE_HOST}/ns/route/1">`,
];

test('a tour is written line by line as other programs read it', () => {
  const tour = newRoute({ title: 'Ski & Skin' }, 0);
  const [start, north]: LonLat[] = [
    [11, 47],
    [11, 47.1],
  ];
  // With `back` the line is written there and back as a, b, c, b, a, with the turning point once.
  addLeg(tour, { coords: [start, [11.1, 47], [11.2, 47]], mode: 'skin', back: true });
  const ref = { src: 'gpx', kind: 'lift', name: '<7>' } as const;
  addLeg(tour, { coords: [start, north], mode: 'lift', from: 'n2', ref });
  // Comes out trimmed and without the control character, which XML 1.0 does not allow, at 47.05,
  // halfway along its line. The blank note after it gives no waypoint.
  addNote(tour, { coords: [start, north], text: ' Ice\u0007 ' });
  addNote(tour, { coords: [start, north], text: ' ' });
  // NaN means that no height is known, and the point is then written without an ele element.
  const heightAt = (lon: number) => (lon === 11 ? 1234.56 : Number.NaN);
  const [a, b, c] = [
    '<trkpt lat="47" lon="11"><ele>1234.6</ele></trkpt>',
    '<trkpt lat="47" lon="11.1"></trkpt>',
    '<trkpt lat="47" lon="11.2"></trkpt>',
  ];
  expect(toGpx(tour, heightAt).split('\n')).toEqual([
    ...FIRST,
    '<metadata><name>Ski &amp; Skin</name><time>1970-01-01T00:00:00Z</time></metadata>',
    '<wpt lat="47" lon="11"><ele>1234.6</ele><name>start</name><type>start</type></wpt>',
    '<wpt lat="47.05" lon="11"><ele>1234.6</ele><name>Ice</name><type>note</type></wpt>',
    '<trk><name>Ski &amp; Skin</name><cmt>Skin up / Lift</cmt>',
    `<trkseg>${a}${b}${c}${b}${a}<extensions><velmora:mode>skin</velmora:mode></extensions></trkseg>`,
    `<trkseg>${a}<trkpt lat="47.1" lon="11"><ele>1234.6</ele></trkpt><extensions><velmora:mode>lift</velmora:mode><velmora:ref>&lt;7&gt;</velmora:ref></extensions></trkseg>`,
    '</trk>',
    '</gpx>',
    '',
  ]);
});

test('variants become tracks of their own, and a tour without a title gets one', () => {
  const tour = exampleTour();
  addVariant(tour, { name: 'unused' });
  setTitle(tour);
  const names = Array.from(
    toGpx(tour).matchAll(/<(?:metadata|trk)><name>(.*?)</g),
    ([, name]) => name,
  );
  expect(names).toEqual(['Velmora route', 'Main route', 'Variant B', 'Variant C']);
});

test('a place is marked where another way leaves the tour, and none where it comes back', () => {
  const tour = exampleTour();
  const fork = splitLeg(tour, 'l2', 0, [11.125, 46.9175])!;
  // Segment 1 counts in the rest that the first cut left, which begins with the cut itself:
  // 11.125, 11.13, 11.14. Both cuts leave a node of kind decision, so only the variant's `from`
  // and `to` tell them apart.
  const join = splitLeg(tour, fork.leg, 1, [11.135, 46.9125])!;
  addVariant(tour, { from: fork.node, to: join.node });
  const marked = Array.from(
    toGpx(tour).matchAll(/<wpt .*lon="(.*?)".*>decision</g),
    ([, lon]) => lon,
  );
  expect(marked).toEqual(['11.125']);
});

test('every tour keeps to the schema, whatever is typed or comes from other programs', () => {
  const tour = exampleTour();
  expect(breach(toGpx(tour, () => 2000))).toBeUndefined();
  // Holds half a surrogate pair, NUL and a noncharacter, which XML 1.0 cannot carry even when
  // escaped, next to marks that need escaping. Read back, the title has lost the former and kept
  // the latter.
  const odd = '\ud800 & <b> "\'\u0000\ufffe 🏔 ]]>';
  Object.assign(tour.velmora, { title: odd, description: odd, updated: 'yesterday', author: odd });
  Object.assign(nodes(tour)[0].properties, { kind: odd, name: odd });
  legs(tour)[0].geometry.coordinates[0] = [1e-7, 47.123456789];
  const text = toGpx(tour, () => -0.04);
  expect(breach(text)).toBeUndefined();
  expect(parseGpx(text).name).toBe('& <b> "\' 🏔 ]]>');
});

test('of a tour with variants only the tour itself is read as one line', () => {
  const tour = exampleTour();
  // The tracks of v1 and v2 are passed over; l1, l2 and l3 give one segment each.
  expect(parseGpx(toGpx(tour)).segs).toHaveLength(legs(tour, 'main').length);
});

/**
 * One array for each column, as parseGpx returns them. A missing height becomes NaN, which the
 * matcher takes as equal to NaN.
 */
const seg = (...points: (readonly [lon: number, lat: number, ele?: number])[]) => ({
  lon: points.map(([lon]) => lon),
  lat: points.map(([, lat]) => lat),
  ele: points.map(([, , ele = Number.NaN]) => ele),
});

// A repeated position is dropped and the first height kept, a segment of one point goes, and
// points inside a route point's extensions join the line in order. Latitude 91, a missing or wordy
// longitude and the pair 0, 0 are left out, while longitude 0 at 42.7 stays. Numbers are read as
// far as they go: '900 m' is 900, and '?' is no height. The long name is cut to 80 characters.
test.each([
  [
    'a watch: times, heights, pulse, a stop, and a gap',
    `<?xml version="1.0" encoding="UTF-8"?>
<gpx creator="watch" version="1.1" xmlns="http://www.topografix.com/GPX/1/1" xmlns:w="http://watch.example/1">
  <metadata><time>2027-01-20T07:00:00.000Z</time></metadata>
  <trk>
    <name><![CDATA[ Fluchtkogel & back ]]></name>
    <type>backcountry_skiing</type>
    <trkseg>
      <trkpt lat="46.85" lon="10.79"><ele>1922.4</ele><time>2027-01-20T07:00:00Z</time><extensions><w:hr>120</w:hr></extensions></trkpt>
      <trkpt lat="46.85" lon="10.79"><ele>1922.8</ele><time>2027-01-20T07:00:09Z</time></trkpt>
      <trkpt lat="46.86" lon="10.78"><ele>1990</ele><time>2027-01-20T07:09:00Z</time></trkpt>
    </trkseg>
    <trkseg><trkpt lat="46.9" lon="10.7"/></trkseg>
    <trkseg>
      <trkpt lat="46.87" lon="10.77"><ele>2400</ele></trkpt>
      <trkpt lat="46.88" lon="10.76"><ele>2500</ele></trkpt>
    </trkseg>
  </trk>
</gpx>`,
    'Fluchtkogel & back',
    [
      seg([10.79, 46.85, 1922.4], [10.78, 46.86, 1990]),
      seg([10.77, 46.87, 2400], [10.76, 46.88, 2500]),
    ],
  ],
  [
    'a planner: a route only, the name with the file, no heights',
    `<gpx version='1.1' creator='planner' xmlns='http://www.topografix.com/GPX/1/1'>
<metadata><name>Plan &#x2013; B</name></metadata>
<wpt lat='46.8' lon='10.7'><name>Hut</name></wpt>
<rte><rtept lon='10.7' lat='46.8'/><rtept lon='10.8' lat='46.9'/></rte></gpx>`,
    'Plan – B',
    [seg([10.7, 46.8], [10.8, 46.9])],
  ],
  [
    'a desktop planner: the way to the next point stands inside the last one',
    `<gpx version="1.1" creator="desktop" xmlns="http://www.topografix.com/GPX/1/1" xmlns:d="http://desktop.example/3">
<rte><name>Hut</name>
<rtept lat="46.8" lon="10.7"><ele>1800</ele><extensions><d:RoutePointExtension>
<d:rpt lat="46.8" lon="10.7"/><d:rpt lat="46.82" lon="10.71"><d:Subclass>06</d:Subclass></d:rpt><d:rpt lat="46.84" lon="10.73"/>
</d:RoutePointExtension></extensions></rtept>
<rtept lat="46.9" lon="10.8"/></rte></gpx>`,
    'Hut',
    [seg([10.7, 46.8, 1800], [10.71, 46.82], [10.73, 46.84], [10.8, 46.9])],
  ],
  [
    'an old program: version 1.0, a prefix on all, a document type, a bare &, broken points',
    `\ufeff<?xml version="1.0"?>
<!DOCTYPE gpx>
<!-- by <hand> -->
<g:gpx version="1.0" creator="old" xmlns:g="http://www.topografix.com/GPX/1/0">
<g:trk><g:name>${'Up & down '.repeat(9)}</g:name><g:trkseg>
<g:trkpt lat="91" lon="10"></g:trkpt><g:trkpt lat="46" lon="east"></g:trkpt><g:trkpt lat="46"></g:trkpt><g:trkpt lat="0.0" lon="0"></g:trkpt>
<g:trkpt lat=" 46.1" lon="10.1E"><g:ele>900 m</g:ele></g:trkpt>
<g:trkpt lat="46.2" lon="10.2"><g:ele>?</g:ele></g:trkpt>
<g:trkpt lat="42.7" lon="0"></g:trkpt>
</g:trkseg></g:trk></g:gpx>`,
    'Up & down '.repeat(8),
    [seg([10.1, 46.1, 900], [10.2, 46.2], [0, 42.7])],
  ],
])('the file of %s becomes a tour', (_, text, name, segs) => {
  const line = parseGpx(text);
  expect(line).toMatchObject({ name, segs });
  const tour = fromGpx(line);
  expect(validate(tour)).toEqual([]);
  expect(legs(tour).map(({ geometry }) => geometry.coordinates.length)).toEqual(
    segs.map(({ lon }) => lon.length),
  );
});

test.each([
  ['<metadata><author><name>Ann</name></author></metadata>', ''],
  ['<metadata><author><name>Ann</name></author><name>Ridge</name></metadata>', 'Ridge'],
  ['<name>Old form</name>', 'Old form'],
])('no tour is named after its author or first point: %s', (head, name) => {
  const points = ['46.8', '46.9'].map(
    (lat) => `<rtept lat="${lat}" lon="10"><name>P</name></rtept>`,
  );
  expect(parseGpx(`<gpx>${head}<rte>${points.join('')}</rte></gpx>`).name).toBe(name);
});

test('the named places of other programs are notes, whose names are not the tour’s', () => {
  // Name and description are joined by a line break, or given once where they are equal. A place
  // with neither, or at latitude 99, gives no note.
  const read = parseGpx(`<gpx>
    <wpt lat="46.8" lon="10.7"><name>Bridge</name><desc>icy</desc></wpt>
    <wpt lat="46.9" lon="10.7"><name>Cornice</name><desc>Cornice</desc></wpt>
    <wpt lat="46.9" lon="10.7"/>
    <wpt lat="99" lon="10.7"><name>Nowhere</name></wpt>
    <rte><rtept lon="10.7" lat="46.8"/><rtept lon="10.8" lat="46.9"/></rte></gpx>`);
  expect([read.name, read.notes]).toEqual([
    '',
    [
      { at: [10.7, 46.8], text: 'Bridge\nicy' },
      { at: [10.7, 46.9], text: 'Cornice' },
    ],
  ]);
});

// The root must be gpx, even where a trkseg is found, and tags must be complete and closed in
// order. A well-formed file with nothing but a waypoint gets the other message.
test.each([
  ['', 'that file is not a GPX file'],
  ['Not found', 'that file is not a GPX file'],
  ['<kml><trkseg/></kml>', 'that file is not a GPX file'],
  ['<gpx><trk></gpx>', 'that file is not a GPX file'],
  ['<gpx><trk><trkseg><trkpt lat="46" lon="1', 'that file is not a GPX file'],
  ['<gpx><wpt lat="46" lon="11"/></gpx>', 'no tour in that file'],
])('%j is refused', (text, message) => {
  expect(() => parseGpx(text)).toThrow(message);
});

test('damaged recordings end in a sentence or in a sound tour', () => {
  const whole = toGpx(exampleTour(), () => 2000).replace(/<time>.*?<\/time>/, '');
  let seed = 1;
  // The seeds count up from 1, so the same text is damaged in the same places on each run.
  const below = (count: number) => Math.floor(MathUtils.seededRandom(seed++) * count);
  for (let i = 0; i < 500; i++) {
    const at = below(whole.length);
    // Puts in one of nine characters and takes out none, one or two, so a round inserts, replaces
    // or shortens.
    const text = whole.slice(0, at) + '<>"&#/= 9'[below(9)] + whole.slice(at + below(3));
    let tour: TourDocument;
    let opened: GpxLegs;
    try {
      // Both readers get the same text, and an error from either must be one of the two sentences.
      // Anything else, such as a TypeError from deep inside, fails the test.
      tour = fromGpx(parseGpx(text));
      opened = gpxLegs(text);
    } catch (error) {
      expect((error as Error).message, text).toMatch(
        /^(that file is not a GPX file|no tour in that file)$/,
      );
      continue;
    }
    expect(validate(tour), text).toEqual([]);
    const own = opened.own?.flatMap(({ coords }) => coords.flat());
    // Where `own` is absent the plain lines are looked at instead. Either way some degrees must
    // come out, and each must be finite.
    const degrees = own ?? opened.lines.flatMap(({ lon, lat }) => [...lon, ...lat]);
    expect(degrees.length, text).toBeGreaterThan(0);
    expect(
      degrees.filter((deg) => !Number.isFinite(deg)),
      text,
    ).toEqual([]);
  }
});

test('segments that meet share a node, others begin a part of their own', () => {
  // The single point makes no leg. The third segment starts 0.000015°, about 1 m, past the end of
  // the second and shares n2. The last starts 0.0007°, some 53 m, further on, so it gets a node of
  // its own, n4, and a break.
  const tour = fromGpx({
    name: '',
    segs: [
      seg([11, 47]),
      seg([11, 47], [11.01, 47]),
      seg([11.010015, 47], [11.02, 47]),
      seg([11.0207, 47], [11.03, 47]),
    ],
  });
  expect(
    nodes(tour)
      .map(({ properties }) => properties.kind)
      .join(' '),
  ).toBe('start via via via end');
  expect(legs(tour).map(({ properties }) => [properties.from, properties.break])).toEqual([
    ['n1', undefined],
    ['n2', undefined],
    ['n4', true],
  ]);
});
