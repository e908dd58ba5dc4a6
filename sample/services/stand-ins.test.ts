/*
 * Runs a server around one made-up service, switches that service's failure by POST and compares
 * what it then gives, with one server for all rows, so that the last "off" shows it healed after a
 * refusal.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { type LocalServer, listen } from '../../local/http.ts';
import { createServices, type StandIn } from './stand-ins.ts';

const lifts: StandIn = {
  name: 'lifts',
  isAsked: ({ pathname }) => pathname === '/lifts',
  answer: async () => new Response('open'),
  special: async () => new Response('stale'),
};
let server: LocalServer;

beforeAll(async () => {
  server = await listen(createServices([lifts]), 0);
});
afterAll(() => server.close());

test.each([
  ['off', '200 open'],
  ['429', '429 {"error":true,"reason":"sample failure"}'],
  ['500', '500 {"error":true,"reason":"sample failure"}'],
  ['special', '200 stale'],
  ['refuse', 'no answer'],
  ['off', '200 open'],
])('told "%s", a service gives: %s', async (mode, expected) => {
  await fetch(`${server.origin}/failure?service=lifts&mode=${mode}`, { method: 'POST' });
  // A refused request makes fetch reject rather than answer, which becomes null and then "no
  // answer".
  const answer = await fetch(`${server.origin}/lifts`).catch(() => null);
  expect(answer ? `${answer.status} ${await answer.text()}` : 'no answer').toBe(expected);
  if (answer) expect(answer.headers.get('access-control-allow-origin')).toBe('*');
});
