/*
 * Runs the storage self-test on files held in memory, tries its byte check alone, and compares a
 * phone's debug rows with a browser's. For the self-test the fake files are wrapped so that both
 * ways of reading give the same bytes, and then one way is broken. For the rows a phone's facts
 * are spread over the browser's, so the expected table holds just the rows that differ.
 */
import { expect, test, vi } from 'vitest';
import type { PhoneFiles } from '../bridge/offline-files.ts';
import { createFakeFiles } from '../index/fake-files.ts';
import { noStats } from '../store/store-env.ts';
import { type DebugFacts, debugRows } from './debug-rows.ts';
import { checkRead, selfTest, testChunk } from './storage-self-test.ts';

test('the storage test writes whole chunks, reads them both ways, and leaves nothing', async () => {
  const disk = createFakeFiles();
  const { readBytes } = disk;
  const files = { ...disk, read: readBytes, readFast: readBytes } as unknown as PhoneFiles;
  const note = vi.fn();
  // Asking for 3 MiB gives two chunks of 2 MiB, so the report says 4.
  expect(await selfTest(files, note, 3)).toMatchObject({
    mb: 4,
    chunks: 2,
    readFastCheck: 'ok',
    readBridgeCheck: 'ok',
    ok: true,
  });
  // The self-test removes its file before its promise settles.
  expect(disk.content.size).toBe(0);
  const slow = { ...files, readFast: async () => Promise.reject(new Error('HTTP 404')) };
  const report = await selfTest(slow, note, 1);
  // One failed way leaves `ok` true as long as the other reads back right.
  expect(report).toMatchObject({ readFastCheck: 'failed: HTTP 404', ok: true });
  expect(note.mock.lastCall?.[1]).toMatch(/^self-test 2 MB: write .*, read fast - MB\/s \(failed/);
});

test('a read that lacks bytes, or has others, is noticed', () => {
  const chunk = testChunk();
  // Byte 1 is the multiplier's top byte, 158, XOR 1, which gives 159.
  expect([...chunk.subarray(0, 4)]).toEqual([0, 159, 62, 217]);
  const twice = new Uint8Array(chunk.length * 2);
  twice.set(chunk);
  twice.set(chunk, chunk.length);
  expect(checkRead(twice, chunk, 2)).toBe('ok');
  expect(checkRead(twice.subarray(1), chunk, 2)).toBe('length 4194303 != 4194304');
  // Offset 4093 is the second one sampled in a chunk, so a single flipped bit there is met in the
  // second chunk: 2097152 + 4093 = 2101245.
  twice[chunk.length + 4093] ^= 1;
  expect(checkRead(twice, chunk, 2)).toBe('byte 2101245 differs');
});

const BROWSER: DebugFacts = {
  nowMs: 10_000,
  platform: 'web',
  page: 'https://brelkan.example/',
  gpu: { webgl: 'webgl2', renderer: null, vendor: null, maxTexture: 4096 },
  info: {},
  heat: null,
  governor: null,
  screen: { width: 390, height: 844, ratio: 3, rotation: 0, safeArea: [47, 0, 34, 0] },
  heading: 'off',
  fix: null,
  isCapturing: false,
  storage: null,
  selfTest: 'not run',
  serviceWorker: '?',
  isOnline: true,
  offline: null,
};

test('a browser and a phone are told in rows', () => {
  const phone: DebugFacts = {
    ...BROWSER,
    platform: 'android',
    info: {
      model: 'Fake',
      totalMem: 8 * 2 ** 30,
      availMem: 2 ** 29,
      lowMemory: true,
      volumeKeys: true,
    },
    governor: { tier: 1, level: 'severe' },
    heading: {
      heading: 12.34,
      screenHeading: 102.34,
      accuracy: null,
      reference: 'true',
      source: 'rotation',
      status: 3,
      t: 9500,
    },
    fix: { lat: 47.123456, lon: 11, acc: 7.6, alt: 2100.4, t: 7000 },
    storage: { free: 2 ** 30, total: 2 ** 36 },
    offline: {
      forced: true,
      summary: {
        tours: 2,
        loose: 3,
        bytes: 3 * 2 ** 20,
        keptBytes: 2 ** 20,
        autoBytes: 2 ** 21,
      } as never,
      stats: { ...noStats(), store: 5, net: 4, failed: 1 },
    },
  };
  // A label that the browser has no row for yields undefined here and so counts as changed.
  const changed = debugRows(phone).filter(([label, text]) => {
    return new Map(debugRows(BROWSER)).get(label) !== text;
  });
  // Ages count back from `nowMs`, 10000: the heading taken at 9500 is 0.5 s old, the fix at 7000
  // is 3 s old.
  expect(Object.fromEntries(changed)).toEqual({
    platform: 'android · Fake',
    memory: 'deviceMemory n/a GB · cores ? · native 8.00 GiB (0.50 GiB free) · LOW',
    governor: 'tier 1 · level severe',
    heading: '12.3° (screen 102.3°) ±? · true · rotation · 0.5 s ago',
    location: '47.12346, 11.00000 ±8 m · 2100 m · 3 s ago',
    'volume keys': "capture off (on only in the tour editor's paint mode)",
    storage: 'free 1.00 GiB of 64.00 GiB',
    offline:
      'TEST MODE (no network) · 2 tour(s), 3 loose, 3.0 MB (kept 1.0, auto 2.0) · served 5 phone, 4 net, 1 refused',
  });
});
