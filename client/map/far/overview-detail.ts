// Asks for sharper pictures of the day's snow over the whole range, where they would show.
import { Box3 } from 'three';
import { nodeKeyOf } from '../../geo/overview-geo.ts';
import type { WorldRect } from '../../geo/rectangles.ts';
import type { MeshUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { boxOf, frustumOf, pxPerM } from '../../merc/cut/screen-size.ts';
import type { MapContext } from '../map-context.ts';

/** Pixels of the drawing buffer that a texel may cover before it is too coarse. */
const L1_PX = 1.25;
const TEXEL_M = 250;

/** Of the overview, or of the ground near by. */
interface DrawnNode {
  readonly rect: WorldRect;
  readonly mat: { readonly uniforms: MeshUniforms };
  readonly mesh: { readonly visible: boolean };
}

export function createOverviewDetail(ctx: MapContext): Pick<MapContext, 'ovL1Pass'> {
  const { camera, controls, canvas, env } = ctx;
  const { S } = env;

  function drawnNodes(): DrawnNode[] {
    const shown = S.ov && ctx.ovShowing() ? S.ov.terrain : S.merc;
    const nodes = Array.from<DrawnNode>(shown?.nodes.values() ?? []);
    return nodes.filter(({ mesh }) => mesh.visible);
  }

  return {
    ovL1Pass() {
      // Until then the link belongs to the first picture, and to the code that answers taps.
      if (S.firstPass) return;
      const { ov, ts, frame, exag } = S;
      const pictures = ov?.image.l1;
      if (!ov || !pictures || !ts || !frame || S.layer !== 'snow') return;
      const texelPx =
        ((ov.image.texelM || TEXEL_M) * pxPerM(camera, canvas.height)) / ctx.viewDistance();
      if (texelPx <= L1_PX) return;

      const frustum = frustumOf(camera);
      const box = new Box3();
      const { target } = controls;
      const inView = drawnNodes()
        .filter(({ rect }) => frustum.intersectsBox(boxOf(rect, null, exag, box)))
        .map(({ rect: [x, z, w, h], mat: { uniforms } }) => {
          const [cx, cz] = [x + w / 2, z + h / 2];
          const distM = Math.hypot(cx - target.x, cz - target.z);
          return { uniforms, key: nodeKeyOf(frame, cx, cz), distM };
        })
        .filter(({ key }) => Object.hasOwn(pictures.nodes, key))
        .sort((a, b) => a.distM - b.distM);
      // More than are kept would push each other out for ever.
      const nearest = new Set([...new Set(inView.map(({ key }) => key))].slice(0, ov.image.l1Cap));
      for (const { uniforms, key, distM } of inView) {
        if (nearest.has(key)) ov.image.l1Use(uniforms, key, distM);
      }
      ov.image.l1Pump();
    },
  };
}
