import { expect, test, vi } from 'vitest';
import type { RouteHazards } from '../../avalanche/route/hazards.ts';
import { addLeg } from '../../route/document/edit.ts';
import { legs } from '../../route/document/read.ts';
import type { RouteClient } from '../../route/worker/route-client.ts';
import { beside, fakeEditor } from '../fake-editor.ts';
import { terrainFacts } from '../hazards/terrain-facts.ts';
import { createDangerChecks, type DangerSource } from './danger-checks.ts';
import { dangerChips } from './danger-words.ts';

function openEditor(scan: (samples: number) => number | null = () => 1) {
  let scans = 0;
  let day = '2027-01-20';
  const hazard = vi.fn<RouteClient['hazard']>(({ xs }) => {
    scans++;
    const under = scan(xs.length);
    const all = (value: number) => Float32Array.from(xs, () => value);
    const answer = {
      ...{ on: all(0), under: all(under ?? 0), underDist: all(80), below: all(0) },
      ...{ res: '30 m', cells: 9 },
    };
    const promise =
      under === null
        ? Promise.reject(new Error('too far'))
        : Promise.resolve(answer as unknown as RouteHazards & { res: string; cells: number });
    return { promise, cancel: () => {} };
  });
  const source: DangerSource = {
    inputsAlong: (lon) => ({ rows: new Float32Array(4 * lon.length), estimated: 0 }),
    issueKey: () => day,
    bulletinState: () => 'held',
  };
  const editor = fakeEditor();
  editor.state.active = true;
  const checks = createDangerChecks({ ...editor, router: { ...editor.router, hazard } }, source);
  const sampled = () => legs(editor.state.doc).map((leg) => editor.rooms.legs.sample(leg));
  const run = async () => {
    const points = legs(editor.state.doc).flatMap(({ geometry }) => geometry.coordinates);
    await editor.terrain.ensure(points);
    checks.run(sampled());
    await editor.runtime.advance(700);
    await vi.waitFor(() => expect(scans).toBeGreaterThan(0));
    await new Promise((done) => setTimeout(done, 20));
  };
  const newIssue = () => {
    day = '2027-01-21';
  };
  return { ...editor, checks, hazard, run, sampled, newIssue };
}

test('one leg that cannot be searched leaves the others their danger', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { run, sampled, state } = openEditor((n) => (n > 150 ? null : 1));
  addLeg(state.doc, { coords: [beside(-3000), beside(-500)], mode: 'skin' });
  addLeg(state.doc, { coords: [beside(-500), beside(-1500, 400)], mode: 'ski' });
  await run();
  const [up, down] = sampled();
  expect([up.hazards, down.stats.avyUnder]).toEqual([undefined, 1]);
  expect(dangerChips(up)).toEqual([]);
  expect(terrainFacts([up, down]).at(-1)?.text).toContain('could not be searched');
  expect(dangerChips(down)).toMatchObject([{ isHigh: true, label: 'Under high VUROR (1.1 km)' }]);
});

test('a line bent in its middle is searched anew, an old one is remembered', async () => {
  const { checks, hazard, newIssue, run, sampled, state } = openEditor();
  addLeg(state.doc, { coords: [beside(-2000), beside(-1500), beside(-1000)], mode: 'skin' });
  await run();
  const [leg] = legs(state.doc);
  const [, middle] = leg.geometry.coordinates;
  leg.geometry.coordinates[1] = beside(-1500, 30);
  await run();
  expect(hazard).toHaveBeenCalledTimes(2);
  leg.geometry.coordinates[1] = middle;
  state.samples.clear();
  const [again] = sampled();
  checks.recall(again);
  expect(again.hazards).toBeDefined();
  await run();
  expect(hazard).toHaveBeenCalledTimes(2);
  newIssue();
  await run();
  expect(hazard).toHaveBeenCalledTimes(3);
});
