/*
 * Runs createPlaceNav against a page held in memory and checks which history entries it writes and
 * what it shows. Each test builds its own page, changes the world, the overlays or the path as a
 * browser or a panel would, and calls the navigation. Writes to the address land in a list of
 * entries, while calls that show, close or announce something land in a log of short texts. Most
 * expectations compare one of these lists as a whole, so an extra write fails as surely as an
 * absent one.
 */
import { expect, test } from 'vitest';
import { slugFromPath } from '../../core/address/place-slug.ts';
import { fakeRuntime } from '../../core/fake-runtime.ts';
import type { PlaceNav } from '../../map/ports/place-navigation.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { createPlaceNav } from './place-nav.ts';
import { resolvePlace } from './slugs.ts';

const place = (name: string, lon = 11): PlaceRow => ({
  name,
  kind: 'peak',
  lat: 47,
  lon,
  terms: name.toLowerCase(),
});
/**
 * Aneto is left out of the default rows, so a test can let it arrive later as a place of another
 * range.
 */
const [HABICHT, SERLES, ANETO] = [place('Habicht'), place('Serles'), place('Aneto', 0.6)];

/** A browser's history of paths, with what the page shows and says. */
function page(path = '/', rows: readonly PlaceRow[] = [HABICHT, SERLES]) {
  // The list has no position: a step through the history moves only the location, and a later push
  // cuts off nothing.
  const entries: [path: string, state: unknown][] = [[path, null]];
  // The parts read these fields at the time of each call, so a test can change them while the
  // navigation is in use.
  const world = { rows, isComplete: true, missing: [] as PlaceRow[], read: () => {} };
  const shown: string[] = [];
  const overlays = {
    open: new Set<string>(),
    entry: false,
    backPending: false,
    name: null as unknown,
  };
  const location = { pathname: path, hash: '' };
  const go = (to: string) => {
    location.pathname = to;
  };
  // Replacing swaps the last entry, whatever path a step has set in the meantime.
  const write = (to: string, state: unknown, replace: boolean) => {
    if (replace) entries.pop();
    entries.push([to, state]);
    go(to);
  };
  const clock = fakeRuntime();
  const nav = createPlaceNav({
    clock,
    items: () => world.rows,
    isComplete: () => world.isComplete,
    // The wait at the start hands control back to the caller before any row arrives, which leaves
    // room for a test to open something else during a lookup.
    async find(slug) {
      await Promise.resolve();
      world.read();
      world.rows = [...world.rows, ...world.missing];
      return resolvePlace(world.rows, slug, world);
    },
    overlays,
    addOverlayEntry() {
      overlays.entry = true;
      entries.push([location.pathname, 'overlay']);
    },
    // With this fixed, only a named overlay or a pending step back can make an entry wait.
    isBesideLine: () => false,
    async show({ name }, { pose } = {}) {
      shown.push(pose?.d ? `${name} from ${pose.d} m` : name);
    },
    closePlace: () => shown.push('-'),
    endGlow: () => shown.push('no glow'),
    banner: (raw, near) => shown.push(`no ${raw}, but ${near.map(({ name }) => name)}`),
    tellMissing: () => shown.push('missing'),
    address: {
      urlState: {
        slug: slugFromPath(path),
        anchor: null,
        get: () => null,
        set: () => {},
        // A bare number serves as the hash: '7000' gives a distance of 7000, and an empty hash a
        // pose without one, which show then leaves out of its text.
        cameraOf: (hash) => (hash ? { d: Number(hash) } : {}),
        setCamera: () => {},
        hasCamera: () => false,
      },
      pushPath: (to, state, { replace = false } = {}) => write(to, state, replace),
      pathFor: (slug) => `/${slug ?? ''}`,
      setNoindex: () => {},
    },
    location,
    base: '/',
  });
  return {
    nav,
    clock,
    world,
    overlays,
    shown,
    go,
    paths: () => entries.map(([to]) => to),
    entries,
  };
}

test('each place that is opened gets an entry, once', () => {
  const { nav, entries } = page();
  nav.push(HABICHT);
  // A slightly moved copy still counts as the same row, so its slug equals the one in the address
  // and nothing is written.
  nav.push({ ...HABICHT, lat: 47.001 });
  // No row matches and it is no hut, so it gets no slug; without a panel's entry there is nothing
  // to overwrite either.
  nav.push(place('Nowhere'));
  nav.push(SERLES);
  expect(entries).toEqual([
    ['/', null],
    ['/habicht', { brelkanPlace: 'habicht' }],
    ['/serles', { brelkanPlace: 'serles' }],
  ]);
});

// Names repeat every 4 and kinds every 5 places, so each of the 20 pairs occurs ten times and only
// the position can tell those ten apart.
test('200 places that share their names lead back to themselves, opened before and after the others are read', () => {
  const kinds = ['peak', 'village', 'pass', 'lake', 'valley'];
  // The cells of a sheared grid, some of them less than a kilometre apart.
  const all = Array.from({ length: 200 }, (_, i) => ({
    ...place(['Kreuzspitze', 'St. Jakob', 'Schwarzsee', 'Hochalm'][i % 4] as string),
    kind: kinds[i % 5] as string,
    lat: 46 + 0.0131 * ((7 * i) % 173),
    lon: (i % 9 ? 7 : 0.1) + 0.0093 * ((31 * i) % 199),
  }));
  const astray = all.filter((opened) => {
    const { nav, world, paths } = page('/', []);
    // Compares by identity: the slug has to lead to this very row, not to one that looks like it.
    const leadsBack = () => resolvePlace(all, paths().at(-1)?.slice(1) ?? '').place === opened;
    world.isComplete = false;
    // With no rows read yet, the place gets its pinned slug; shorten later replaces that by the
    // one worked out among all 200.
    nav.opened(opened);
    const isEarlyRight = leadsBack();
    Object.assign(world, { rows: all, isComplete: true });
    nav.shorten();
    return !isEarlyRight || !leadsBack();
  });
  expect(astray).toEqual([]);
});

test('the address gets shorter once all places are there and nothing lies over its entry', () => {
  const { nav, world, overlays, entries } = page();
  world.isComplete = false;
  nav.opened(HABICHT);
  const [, [long] = []] = entries;
  expect(long).toMatch(/^\/habicht-peak~\w{6}$/);
  overlays.entry = true;
  world.isComplete = true;
  // Does nothing yet, because replacing now would overwrite the panels' entry instead of the
  // place's.
  nav.shorten();
  expect(entries.at(-1)?.[0]).toBe(long);
  overlays.entry = false;
  nav.flushDeferred();
  expect(entries).toEqual([
    ['/', null],
    ['/habicht', { brelkanPlace: 'habicht' }],
  ]);
});

// The rows are complete and lack the hut, yet huts get a pinned slug even then. The step back
// finds it among the visited places, so 'read' stays out of the log.
test('a hut that no list holds has an address, and a step back to it reads no file', async () => {
  const { nav, world, shown, go, paths } = page();
  nav.opened({ ...place('Becherhaus'), kind: 'hut' });
  const [, hut = ''] = paths();
  nav.opened(HABICHT);
  world.read = () => shown.push('read');
  go(hut);
  await nav.onPop('');
  const did = ['no glow', 'no glow', '-', 'Becherhaus'];
  // The last six characters are the pinned code, which the test leaves open.
  expect([hut.slice(0, -6), shown]).toEqual(['/becherhaus-hut~', did]);
});

test('a place that was left gets its address again when it is opened anew', () => {
  const { nav, paths } = page('/habicht');
  nav.leave();
  nav.push(HABICHT);
  expect(paths()).toEqual(['/', '/habicht']);
});

test("a panel's entry becomes the place's, and one that is still open gets another", () => {
  const { nav, overlays, paths } = page();
  overlays.entry = true;
  nav.push(HABICHT);
  expect([paths(), overlays.entry]).toEqual([['/habicht'], false]);
  overlays.entry = true;
  overlays.open.add('sheet');
  // The sheet is still open, so after '/serles' has replaced the shared entry a new one for the
  // panels goes on top, with the same path.
  nav.push(SERLES);
  expect([paths(), overlays.entry]).toEqual([['/serles', '/serles'], true]);
});

test('a card that no address names leaves the place before its entry, and the place comes back without another', () => {
  const { nav, overlays, paths } = page();
  overlays.entry = true;
  overlays.open.add('card');
  nav.opened(HABICHT);
  // Blanks only the panels' entry on top; the place's own stays below, which is why reopening it
  // restores the path without a further entry.
  nav.opened(null);
  expect(paths()).toEqual(['/habicht', '/']);
  nav.opened(HABICHT);
  expect(paths()).toEqual(['/habicht', '/habicht']);
});

test('an entry waits for a step back that is under way', () => {
  const { nav, overlays, paths } = page();
  overlays.backPending = true;
  nav.push(HABICHT);
  // Only one deferred entry is kept, so Serles displaces Habicht. The second flush finds none and
  // merely tries to shorten.
  nav.push(SERLES);
  expect(paths()).toEqual(['/']);
  overlays.backPending = false;
  nav.flushDeferred();
  nav.flushDeferred();
  expect(paths()).toEqual(['/', '/serles']);
});

test('a place that opens beside a tour is named once the tour has closed, if its card is still open', () => {
  const { nav, overlays, paths } = page();
  overlays.name = 'a tour';
  overlays.open.add('tour');
  nav.opened(SERLES);
  overlays.name = null;
  // Nothing is open any more when the tour ends, so the deferred entry for Serles is dropped.
  overlays.open.clear();
  nav.flushDeferred();
  expect(paths()).toEqual(['/']);

  overlays.name = 'a tour';
  overlays.open.add('card');
  nav.push(HABICHT);
  expect(paths()).toEqual(['/']);
  overlays.name = null;
  nav.flushDeferred();
  expect(paths()).toEqual(['/', '/habicht']);
  overlays.open.clear();
  // The next tour leaves it behind.
  nav.passed();
  expect(paths()).toEqual(['/', '/']);
  nav.push(HABICHT);
  expect(paths()).toEqual(['/', '/', '/habicht']);
});

test('cards of a place that is being shown add nothing; another pick does', async () => {
  const { nav, paths } = page();
  await nav.quiet(async () => {
    nav.opened(HABICHT);
    // Only opened is silenced inside quiet; push still writes its entry.
    nav.push(SERLES);
  });
  nav.opened(HABICHT);
  expect(paths()).toEqual(['/', '/serles', '/habicht']);
});

test('a step opens the place of its entry as it was seen', async () => {
  const { nav, shown, go } = page('/serles');
  go('/habicht');
  await nav.onPop('7000');
  // The path already equals the current place, so the repeated event returns before it closes or
  // shows anything.
  await nav.onPop('7000');
  go('/');
  await nav.onPop('');
  expect(shown).toEqual(['-', 'Habicht from 7000 m', '-']);
});

test('a step to a place of another range waits for its rows, unless something else was opened', async () => {
  const stepTo = async (meanwhile: (nav: PlaceNav) => void) => {
    const { nav, world, shown, go } = page();
    world.isComplete = false;
    world.missing = [ANETO];
    world.read = () => {
      world.isComplete = true;
    };
    go('/aneto');
    const step = nav.onPop('');
    // Runs while the step still waits for the rows. A push here changes the current slug, and the
    // step then gives up without showing Aneto.
    meanwhile(nav);
    await step;
    return shown;
  };
  expect(await stepTo(() => {})).toEqual(['-', 'Aneto']);
  expect(await stepTo((nav) => nav.push(HABICHT))).toEqual(['-']);
});

test('the address that opened the page becomes the shortest one', () => {
  const { nav, entries } = page('/Habicht-Peak');
  nav.bootResolved(HABICHT, 'Habicht-Peak');
  expect(entries).toEqual([['/habicht', { brelkanPlace: 'habicht' }]]);
});

test('an address that names nothing is given up, but not while places are missing', async () => {
  const { nav, clock, world, shown, paths } = page('/aneto');
  world.isComplete = false;
  nav.garbage('aneto', { place: null, suggestions: [] });
  // The lookup finds nothing and the places are still incomplete, so the slug stays noted for a
  // later try.
  await nav.retry(); // still offline
  expect([shown, paths()]).toEqual([['missing'], ['/aneto']]);

  world.missing = [ANETO];
  world.isComplete = true;
  await clock.advance(10_000); // the server has come round
  // The advance also sets off the first timed retry. Whichever attempt finishes first clears the
  // noted slug, so Aneto is shown once.
  await nav.retry();
  expect([shown, paths()]).toEqual([['missing', 'Aneto'], ['/aneto']]);

  const other = page('/nothing');
  // Here all places are known, so the address is reset at once and the banner offers the
  // suggestion.
  other.nav.garbage('nothing', { place: null, suggestions: [SERLES] });
  expect([other.shown, other.paths()]).toEqual([['no nothing, but Serles'], ['/']]);
});
