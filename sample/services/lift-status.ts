// The feeds in which resorts tell of their lifts and runs.
import { hhmm, viennaDay, viennaMinutes } from '../../client/core/days/vienna-clock.ts';
import { feedOf, RESORTS } from '../resorts/resorts.ts';
import type { StandIn } from './stand-ins.ts';

const PATH = /^\/lifts\/([a-z]+)\/data$/;
const MINUTE_MS = 60_000;
const AGE_MS = 12 * MINUTE_MS;

/** Its "special" failure is an answer that makes no sense. */
export const liftStatus = (nowMs: () => number): StandIn => ({
  name: 'lifts',
  isAsked: ({ pathname }) => PATH.test(pathname),
  async answer({ pathname }) {
    const resort = RESORTS.find(({ slug }) => slug === PATH.exec(pathname)?.[1]);
    if (!resort || resort.isDown) return new Response('no answer', { status: resort ? 500 : 404 });
    const toldMs = nowMs() - AGE_MS;
    return Response.json(feedOf(resort, `${viennaDay(toldMs)}T${hhmm(viennaMinutes(toldMs))}:00`));
  },
  special: async () => Response.json({}),
});
