/*
 * Runs the tour title against a fake editor whose clock moves only when a test advances it. Each
 * test puts a leg into the editor's document, starts `renew` and advances the clock past its
 * timers, then reads the title from the document or the rating from `generated`. Covered are
 * places that come late, a tour replaced while its name is pending, a changed danger rating, and a
 * day whose halves differ.
 */
import { expect, test } from 'vitest';
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import { indexRegions } from '../../bulletins/danger/region-index.ts';
import { addLeg } from '../../route/document/edit.ts';
import { legs } from '../../route/document/read.ts';
import { setTitle } from '../../route/document/title.ts';
import { legStats } from '../../route/stats/leg-stats.ts';
import type { NamedPlace } from '../../tour/name/labels.ts';
import { beside, cone, fakeEditor, SUMMIT } from '../fake-editor.ts';
import { replaceTour } from '../state.ts';
import { createTourTitle } from './tour-title.ts';

const [lon, lat] = beside(-2500);
const hut: NamedPlace = { kind: 'hut', name: 'Karhütte', lon, lat, ele: 1900 };

test('a tour is named at once, and again when slow places have come, but never over a name of its own', async () => {
  let bring: (huts: readonly NamedPlace[]) => void = () => {};
  const editor = fakeEditor({
    host: {
      places: () => [
        { name: 'Karspitze', kind: 'peak', lon: SUMMIT[0], lat: SUMMIT[1], ele: 3000 },
      ],
      // Stays pending until `bring` is called, so the first name has to be made without huts.
      huts: () => new Promise((done) => void (bring = done)),
    },
  });
  const { doc } = editor.state;
  editor.state.active = true;
  const title = createTourTitle(editor);
  addLeg(doc, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
  const named = title.renew();
  // Past the 900 ms that `renew` waits for places, so it names the tour from `host.places()`
  // alone.
  await editor.runtime.advance(1000);
  expect(doc.velmora.title).toContain('Karspitze');
  expect(doc.velmora.title).not.toContain('Karhütte');
  bring([hut]);
  bring([hut]);
  await editor.runtime.advance(10);
  setTitle(doc, 'Sunday', false);
  // Can be awaited without advancing the clock: a name that isn't automatic makes `renew` return
  // before its first timer.
  await title.renew();
  expect(doc.velmora.title).toBe('Sunday');
  void named;
});

test('who goes on to another tour before a name is made has that one left alone', async () => {
  const editor = fakeEditor();
  const { runtime, state } = editor;
  const title = createTourTitle(editor);
  state.active = true;
  addLeg(state.doc, { coords: [beside(-2500), SUMMIT], mode: 'skin' });
  const other = structuredClone(state.doc);
  other.velmora.id = 'other';
  // Marked as automatic, so the title itself would not stop `renew`; only the changed tour id
  // does.
  setTitle(other, 'As it was', true);
  void title.renew();
  // `renew` has noted the old id and is waiting on its zero timer, so the swap falls between the
  // two.
  replaceTour(state, { doc: other });
  await runtime.advance(1000);
  expect(other.velmora.title).toBe('As it was');
});

test('a tour is named again once its danger is known, and one that is looked at is rated beside its name', async () => {
  const editor = fakeEditor({ heightAt: (...at) => cone(...at) / 2 });
  const { rooms, runtime, state, terrain } = editor;
  const title = createTourTitle(editor);
  const line = [beside(-1700), beside(-300)];
  addLeg(state.doc, { coords: line, mode: 'skin' });
  await terrain.ensure(line);
  state.active = true;
  const renew = async () => {
    // Not awaited before the clock moves, since `renew` waits for a timer that only `advance` lets
    // fire.
    void title.renew();
    await runtime.advance(10);
  };
  await renew();
  expect(state.doc.velmora.title).toMatch(/ · easy$/);
  const [leg] = legs(state.doc).map((each) => rooms.legs.sample(each));
  // Needs a new stats object: facts are cached by that object's identity, so changing the old one
  // in place would leave the route key as it was and `renew` would skip the naming.
  leg.stats = legStats({ ...leg, avyUnder: leg.s.map(() => 1) });
  await renew();
  expect([state.doc.velmora.title, title.generated]).toEqual([
    expect.stringMatching(/ · moderate$/),
    null,
  ]);
  // Now only looked at: `renew` goes on despite the given name, but puts its result into
  // `generated` and leaves the document's title alone.
  Object.assign(state, { active: false, viewing: true });
  setTitle(state.doc, 'Sunday', false);
  await renew();
  expect([state.doc.velmora.title, title.generated?.level?.word]).toEqual(['Sunday', 'moderate']);
});

test('a calm morning calls no tour easy whose afternoon may be another', async () => {
  const [west, south] = beside(-9000, -9000);
  const [east, north] = beside(9000, 9000);
  const ring = [
    [west, south],
    [east, south],
    [east, north],
    [west, north],
    [west, south],
  ];
  const regions = indexRegions({
    features: [{ id: 'R', geometry: { type: 'Polygon', coordinates: [ring] } }],
  });
  const titleOn = async (later: number) => {
    // With `later` 1 both halves agree and the slopes count as searched; with 4 they differ, so
    // the morning's search can't vouch for the whole day.
    const danger = { earlier: [{ lvl: 1 }], later: [{ lvl: later }] };
    const bulletins = [{ src: 'A', danger }];
    const coverage = { A: { status: 'ok' } };
    const daily = { day: '2027-01-20', regions: { R: 0 }, bulletins, coverage };
    const other = { period: 'afternoon', daily } as const;
    const issue = { daily, regions, period: 'morning', other } as unknown as IssueInForce;
    const editor = fakeEditor({ heightAt: (...at) => cone(...at) / 2 });
    Object.assign(editor.host.danger, { issue: () => issue });
    const line = [beside(-1700), beside(-300)];
    addLeg(editor.state.doc, { coords: line, mode: 'skin' });
    await editor.terrain.ensure(line);
    editor.state.active = true;
    void createTourTitle(editor).renew();
    await editor.runtime.advance(10);
    return editor.state.doc.velmora.title;
  };
  expect(await titleOn(1)).toMatch(/ · easy$/);
  // The lookahead rejects "easy" anywhere after the opening words.
  expect(await titleOn(4)).toMatch(/^Ski tour(?!.*easy)/);
});
