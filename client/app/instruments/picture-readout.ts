// A box for developers that tells where the pictures on the ground come from.
import { h } from '../../core/dom.ts';
import { PRIMARY } from '../../ground/pictures/imagery.ts';
import type { ShellContext } from '../shell-context.ts';

const PAINT_MS = 1000;

const TINTS =
  'imagery tint: Bing zoom hue z11 red .. z14 green .. z18 blue-violet; dark grey = EOX fallback; white = winter pyramid';

/**
 * Works without a merc too: the list of nodes is then empty and the box shows 0 nodes and 0
 * pictures.
 */
function picturesText({ imagery, merc }: ShellContext['S']): string {
  const nodes = [...(merc?.nodes.values() ?? [])];
  const tiles: Record<string, number> = {};
  for (const { picTail, picZ } of nodes) {
    // A node with a negative picZ is left out of the tile counts but still counts among the nodes.
    if (picZ < 0) continue;
    // The first character of picTail is cut off, and an empty rest stands for PRIMARY. At zoom 14
    // the key ends in "z14", so each provider is counted zoom by zoom.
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

export function installPictureReadout({ S, runtime }: Pick<ShellContext, 'S' | 'runtime'>): void {
  const box = h('pre');
  box.style.cssText =
    'position:fixed;z-index:9;left:8px;bottom:90px;max-width:60vw;font:11px/1.4 monospace;white-space:pre-wrap;pointer-events:none';
  document.body.append(box);
  // Paints at once and sets the next timer only after a paint, so two paints never wait at the
  // same time.
  (function repaint() {
    box.textContent = picturesText(S);
    runtime.after(PAINT_MS, repaint);
  })();
}
