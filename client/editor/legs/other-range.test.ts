import { expect, test } from 'vitest';
import type { RouteHazards } from '../../avalanche/route/hazards.ts';
import { Frame } from '../../geo/frame.ts';
import { REGIONS } from '../../geo/regions.ts';
import { addLeg } from '../../route/document/edit.ts';
import { toGpx } from '../../route/document/gpx.ts';
import type { RouteClient } from '../../route/worker/route-client.ts';
import { slopeRisk } from '../../tour/view/slope-risk.ts';
import { createDangerChecks } from '../checks/danger-checks.ts';
import { beside, fakeEditor, SUMMIT } from '../fake-editor.ts';
import { createTourFiles } from '../files/tour-files.ts';
import type { HazardSource } from '../hazards/hazard-source.ts';
import type { EditorRooms } from '../rooms.ts';
import { createLegs } from './legs.ts';

/** A tour in the Alps on show. */
async function showTour() {
  const frames = {
    alps: new Frame(REGIONS.alps.frame),
    pyrenees: new Frame(REGIONS.pyrenees.frame),
  };
  const world = { range: 'alps' as keyof typeof frames, day: 'calm' };
  const listeners: (() => void)[] = [];
  const rooms: Partial<EditorRooms> = {};
  const plain = fakeEditor({
    rooms,
    host: {
      frame: () => frames[world.range],
      danger: {
        inputsAlong: () => ({ box: [11, 46, 12, 47] }),
        issueKey: () => world.day,
        bulletinState: () => 'held',
        levelsAlong: () => ({}),
        known: { told: {} },
        onLanded: (heard: () => void) => void listeners.push(heard),
      } as unknown as HazardSource,
    },
  });
  /** Searches end when the test lets them. */
  const searches: (() => void)[] = [];
  const hazard: RouteClient['hazard'] = ({ xs }) => {
    const all = (value: number) => Float32Array.from(xs, () => value);
    const found = { on: all(0), under: all(0), underDist: all(80), below: all(0), msa: [] };
    let cancel: (reason: unknown) => void = () => {};
    const promise = new Promise<RouteHazards & { res: string; cells: number }>((answer, refuse) => {
      searches.push(() => answer({ ...found, res: '30 m', cells: 9 } as never));
      cancel = refuse;
    });
    return { promise, cancel };
  };
  const editor = { ...plain, router: { ...plain.router, hazard } };
  const files = createTourFiles(editor);
  let told = '';
  const panel = {
    render() {
      const view = files.summary();
      told = slopeRisk(view.sum!, view).inFull;
    },
  };
  Object.assign(rooms, { panel, legs: createLegs(editor), checks: createDangerChecks(editor) });
  const line = [beside(-1500), beside(-800), SUMMIT];
  addLeg(editor.state.doc, { coords: line, mode: 'skin' });
  editor.state.viewing = true;
  await editor.terrain.ensure(line);

  async function pass(): Promise<void> {
    for (let i = 0; i < 5; i++) {
      await editor.runtime.advance(200);
      for (let turn = 0; turn < 50; turn++) await new Promise((done) => setImmediate(done));
    }
  }
  return {
    told: () => told,
    heights: () =>
      toGpx(editor.state.doc, editor.terrain.heightAt).match(/<trkpt[^>]*><ele>/g)?.length ?? 0,
    async beginSearch() {
      editor.rooms.checks.follow();
      await pass();
    },
    async endSearch() {
      searches.shift()?.();
      await pass();
    },
    show(range: keyof typeof frames) {
      world.range = range;
      editor.rooms.legs.relocate();
    },
    async change(day: string) {
      world.day = day;
      for (const heard of listeners) heard();
      await pass();
    },
  };
}

test('a tour in the range that the map has left tells no other day’s danger, and keeps its heights', async () => {
  const { beginSearch, change, endSearch, heights, show, told } = await showTour();
  await beginSearch();
  await endSearch();
  const calm = 'very low · none directly above';
  expect([told(), heights()]).toEqual([calm, 3]);
  show('pyrenees');
  await change('calm');
  expect(told()).toBe(calm);
  await change('stormy');
  expect([told(), heights()]).toEqual(['not searched', 3]);
  await change('calm');
  expect(told()).toBe(calm);
});

test('a search for danger that a change of range has cut short tells nothing', async () => {
  const { beginSearch, endSearch, show, told } = await showTour();
  await beginSearch();
  show('pyrenees');
  show('alps');
  await beginSearch();
  await endSearch();
  expect(told()).toBe('reading …');
  await endSearch();
  expect(told()).toBe('very low · none directly above');
});
