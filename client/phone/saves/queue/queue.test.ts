/*
 * Checks the rules by which downloads may use a connection, from the plain verdict up to the queue
 * and the phone's own answer. The tables feed fixed connections and stored values straight to the
 * rule functions. The queue test walks a single queue through its states, so each expectation
 * rests on the calls before it. The last test passes in fake plugins and reads the metered flag
 * from the module's cache right after a refresh, before the next refresh overwrites it.
 */
import { expect, test } from 'vitest';
import type { DownloadJob } from '../../records.ts';
import { connectionMeteredCached, refreshConnectionType } from './connection.ts';
import { approveNow, assess, createQueue, dequeue, enqueue, markAsked } from './download-queue.ts';
import { type ConnectionType, readWifiOnly, type Verdict, wifiDecision } from './wifi-rule.ts';

const job = (id: string, manual: boolean): DownloadJob => ({
  id,
  kind: 'tour',
  pin: manual,
  name: id,
  text: '',
  lines: [],
  linesKey: null,
  link: null,
  center: null,
  radius: null,
  manual,
});

test.each<[ConnectionType, boolean, Verdict, Verdict]>([
  ['wifi', false, 'download', 'download'],
  ['wifi', true, 'ask', 'wait'],
  ['cellular', false, 'ask', 'wait'],
  ['none', false, 'wait', 'wait'],
  ['unknown', false, 'ask', 'download'],
])('on %s, metered %s: %s what a person started, %s the rest', (type, metered, own, automatic) => {
  const verdicts = [true, false].map((isOwn) => wifiDecision(true, type, isOwn, metered));
  expect(verdicts).toEqual([own, automatic]);
  // With the switch off even 'none' gives 'download', since the switch is checked before the type.
  expect(wifiDecision(false, type, false, metered)).toBe('download');
});

test.each([
  [null, true],
  ['maybe', true],
  ['1', true],
  ['0', false],
  ['false', false],
])('stored %s: only on Wi-Fi %s', (stored, isOn) => {
  expect(readWifiOnly(() => stored)).toBe(isOn);
});

test('asks once about a download behind one that waits, and runs it first when allowed', () => {
  const queue = createQueue();
  const [automatic, own] = [job('opened', false), job('saved', true)];
  enqueue(enqueue(queue, automatic), own);
  const look = () => assess(queue, 'cellular', true);
  expect(look()).toEqual({ front: 'wait', ask: own, runnableIndex: -1 });
  markAsked(queue, 'saved');
  expect(look().ask).toBeNull();
  enqueue(queue, own);
  // Asking by hand again clears the mark, and the job keeps its place at index 1 instead of being
  // added twice.
  expect(look().ask).toBe(own);
  approveNow(queue);
  expect(look().runnableIndex).toBe(1);
  expect(automatic.wifiOverride).toBeUndefined();
  dequeue(queue, 'saved');
  expect(look()).toEqual({ front: 'wait', ask: null, runnableIndex: -1 });
  dequeue(queue, 'opened');
  // An empty queue has no first verdict, so the front falls back to 'download'.
  expect(look().front).toBe('download');
});

test('asks the phone app first, and the web view when nothing else answers', async () => {
  const nav = { connection: { type: 'wifi' } };
  const plugins = (own: unknown, network: unknown) => (name: string) =>
    ({ VelmoraNative: own, Network: network })[name];
  const fails = () => Promise.reject(new Error('gone'));
  const own = { networkStatus: async () => ({ type: 'wifi', metered: true }) };
  const network = { getStatus: async () => ({ connectionType: 'LTE' }) };
  expect(await refreshConnectionType({ plugin: plugins(own, network), nav })).toBe('wifi');
  expect(connectionMeteredCached()).toBe(true);
  // The rejection counts as no answer, so the second plugin decides: 'LTE' is lowercased to 'lte',
  // which maps to 'cellular'.
  const silent = plugins({ networkStatus: fails }, network);
  expect(await refreshConnectionType({ plugin: silent, nav })).toBe('cellular');
  expect(await refreshConnectionType({ nav })).toBe('wifi');
  expect(await refreshConnectionType({ nav: {} })).toBe('unknown');
});
