// Where a visitor is by IP address: always Innsbruck.
import type { StandIn } from './stand-ins.ts';

/** Longer than the page waits. */
const LATE_MS = 2500;

const INNSBRUCK = { latitude: '47.2692', longitude: '11.4041', country_code: 'AT' };

export const position: StandIn = {
  name: 'position',
  isAsked: ({ pathname }) => pathname === '/v1/ip/geo.json',
  answer: async () => Response.json(INNSBRUCK),
  async special() {
    await new Promise((resolve) => setTimeout(resolve, LATE_MS));
    return Response.json(INNSBRUCK);
  },
};
