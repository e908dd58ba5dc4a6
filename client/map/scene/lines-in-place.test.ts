import { Scene, type WebGLRenderer } from 'three';
import { afterEach, expect, test, vi } from 'vitest';
import { Frame } from '../../geo/frame.ts';
import type { MapEnv } from '../env.ts';
import { createLinesInPlace } from './lines-in-place.ts';

/** Heard by who remembers the window's size. */
const page = vi.hoisted(() => {
  const events = new EventTarget();
  vi.stubGlobal('addEventListener', events.addEventListener.bind(events));
  return events;
});

afterEach(() => vi.unstubAllGlobals());

test('a line fits the turned window, the new ground and another range, with nobody telling it', () => {
  const alps = new Frame({ lon0: 11, lat0: 47, latRef: 47 });
  const ground = { heightM: 1000, finestHeightAt: () => ground.heightM };
  const S = { ts: ground, frame: alps, exag: 1 };
  const lines = createLinesInPlace({
    env: { S: S as unknown as MapEnv['S'] },
    scene: new Scene(),
    renderer: { getPixelRatio: () => 2 } as WebGLRenderer,
  });
  const line = lines.makeDraped();
  line.setData([{ lon: [11, 11.01], lat: [47, 47] }]);
  line.place(alps, ground.finestHeightAt);

  vi.stubGlobal('innerWidth', 844);
  vi.stubGlobal('innerHeight', 390);
  page.dispatchEvent(new Event('resize'));
  S.exag = 1.5;
  lines.fitLines();
  const { res, exag, pr } = line.shared;
  expect([res.value.toArray(), exag.value, pr.value]).toEqual([[844, 390], 1.5, 2]);

  ground.heightM = 1200;
  lines.redrapeLines();
  expect(line.heightsOf(0)?.[0]).toBe(1200);

  S.frame = new Frame({ lon0: 1, lat0: 42, latRef: 42 });
  lines.redrapeLines();
  expect(line.frameRef).toBe(S.frame);
});
