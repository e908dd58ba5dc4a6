// The picture hosts of two communities of ski tourers.
import { viewPicture } from '../pictures/drawn-view.ts';
import type { StandIn } from './stand-ins.ts';

const OF_ROUTES = /^\/c2c-media\/(.+)(MI|BI)\.jpg$/;
const OF_TOURS = /^\/img(\d)\/img2\/(\d+)\/(600x300r|1200x600r)\/variant\.jpg$/;

export const routePictures: StandIn = {
  name: 'route-pictures',
  isAsked: ({ pathname }) => OF_ROUTES.test(pathname),
  answer: async ({ pathname }) => viewPicture(OF_ROUTES.exec(pathname)?.[1] ?? ''),
};

/** Four hosts with the same pictures. The first one is down. */
export const tourPictures: StandIn = {
  name: 'tour-pictures',
  isAsked: ({ pathname }) => OF_TOURS.test(pathname),
  async answer({ pathname }) {
    const [, host, id] = OF_TOURS.exec(pathname) ?? [];
    return host === '0' ? new Response('down', { status: 503 }) : viewPicture(id);
  },
};
