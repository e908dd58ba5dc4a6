// Runs in the page: a route over made-up ground, found in the real route worker.
import type { RouteSearchJob } from '../../client/route/job/route-job.ts';
import { ROUTE_FINDER } from '../../client/route/search/finder.ts';
import { keysUnder, planBox } from '../../client/route/terrain/lattice.ts';
import { cellTile } from '../../client/route/terrain/made-up-tiles.ts';
import { createRouteClient } from '../../client/route/worker/route-client.ts';

/** Asks until `engine` answers: the first route doesn't wait long for the compiled search. */
export async function findRoute(engine: string) {
  const box = planBox(30, [[11.05, 46.95]], 1500, 111_320, 111_320)!;
  const { cs } = keysUnder(box);
  const hills = (lon: number, lat: number) => 2000 + 60 * Math.sin(lon * 900) * Math.cos(lat * 700);
  const client = createRouteClient(ROUTE_FINDER);
  const job: RouteSearchJob = {
    box,
    x0: 0,
    z0: 0,
    dx: 30,
    dz: 30,
    qkeys: [],
    cells: cs,
    line: null,
    radii: null,
    a: [60, 60],
    b: [2700, 2400],
    prof: 'skin',
    risk: 1,
    maxExpand: 900_000,
  };
  const src = { q: new Map(), c: new Map(cs.map((id) => [id, cellTile(id, hills)])) };
  const ask = () => client.route(job, src).promise;
  let answer = await ask();
  while (!('engine' in answer) || answer.engine !== engine) answer = await ask();
  const { local } = client.stats();
  client.dispose();
  return { line: [...(answer.pts ?? [])], local };
}
