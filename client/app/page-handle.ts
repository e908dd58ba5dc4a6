// What a developer finds on the page: its parts, under one global.
import { sched } from '../core/net/downloads.ts';
import { net } from '../core/net/net.ts';
import { nq } from '../core/raster/nq.ts';
import type { ShellContext } from './shell-context.ts';

function handleOf(ctx: ShellContext) {
  const { scene, camera, controls, renderer, canvas, view, flyTo, shotMode, snow, castShadows } =
    ctx.map;
  const { S, QUALITY, overlays } = ctx;
  const { labels, regionPlaces } = ctx.env;
  const { mapOv, search } = ctx.neighbours;
  const ofMap = {
    scene,
    camera,
    controls,
    renderer,
    canvas,
    view,
    flyTo,
    shotMode,
    snow,
    castShadows,
  };
  return { ...ofMap, S, QUALITY, net, sched, nq, labels, regionPlaces, search, overlays, mapOv };
}

declare global {
  /** For developers and tests; the page itself never reads it. */
  var brelkan: ReturnType<typeof handleOf>;
}

/** `parts` are those that the shared record lacks. */
export function publishHandle(ctx: ShellContext, parts: Readonly<Record<string, unknown>>): void {
  Object.assign(globalThis, { brelkan: { ...handleOf(ctx), ...parts } });
}
