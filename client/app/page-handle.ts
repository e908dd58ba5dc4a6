// What a developer finds on the page: its parts under one global, and with `debug=img` in the address a
// box that tells where the pictures come from.
import { h } from '../core/dom.ts';
import { sched } from '../core/net/downloads.ts';
import { net } from '../core/net/net.ts';
import { nq } from '../core/raster/nq.ts';
import { SITE_NAME } from '../core/site.ts';
import { PRIMARY } from '../ground/imagery.ts';
import type { ShellContext } from './shell-context.ts';

const READOUT_MS = 1000;

const TINTS =
  'imagery tint: Bing zoom hue z11 red .. z14 green .. z18 blue-violet; dark grey = EOX fallback; white = winter pyramid';

function handleOf(ctx: ShellContext) {
  const { scene, camera, controls, renderer, canvas, view, flyTo } = ctx.map;
  const { S, QUALITY, overlays } = ctx;
  const { labels } = ctx.env;
  const { mapOv, search } = ctx.neighbours;
  const ofMap = { scene, camera, controls, renderer, canvas, view, flyTo };
  return { ...ofMap, S, QUALITY, net, sched, nq, labels, search, overlays, mapOv };
}

declare global {
  /** By the site's name. For developers and tests; the page itself never reads it. */
  var brelkan: ReturnType<typeof handleOf>;
}

/** `parts` are those that the shared record lacks. */
export function publishHandle(ctx: ShellContext, parts: Readonly<Record<string, unknown>>): void {
  Object.assign(globalThis, { [SITE_NAME.toLowerCase()]: { ...handleOf(ctx), ...parts } });
}

function picturesText({ imagery, merc }: ShellContext['S']): string {
  const nodes = [...(merc?.nodes.values() ?? [])];
  const tiles: Record<string, number> = {};
  for (const { picTail, picZ } of nodes) {
    if (picZ < 0) continue;
    const kind = `${picTail.slice(1) || PRIMARY} z${picZ}`;
    tiles[kind] = (tiles[kind] ?? 0) + 1;
  }
  const { winterSet, uploads } = imagery.stats();
  const counts = [
    `${nodes.length} nodes`,
    `${merc?.stats().pictures ?? 0} pictures`,
    `tiles by provider+zoom ${JSON.stringify(tiles)}`,
  ];
  const { n, ms, maxMs } = uploads;
  return [
    TINTS,
    counts.join(' · '),
    `winter set ${winterSet ?? 'none'} · uploads ${n}, ${ms} ms, longest ${maxMs} ms`,
  ].join('\n');
}

export function installReadout({ q, S, runtime }: ShellContext): void {
  if (q.get('debug') !== 'img') return;
  const box = h('pre');
  box.style.cssText =
    'position:fixed;z-index:9;left:8px;bottom:90px;max-width:60vw;font:11px/1.4 monospace;white-space:pre-wrap;pointer-events:none';
  document.body.append(box);
  (function repaint() {
    box.textContent = picturesText(S);
    runtime.after(READOUT_MS, repaint);
  })();
}
