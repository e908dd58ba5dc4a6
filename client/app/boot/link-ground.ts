// Hands the ground's programs to the graphics driver before they are needed. Drivers take as long for the first as all
// files of the first picture take to come, and do it beside the page's own work.
import { Mesh } from 'three';
import { srgbFormatOf } from '../../gpuenc/device-formats.ts';
import { gridGeometry } from '../../ground/grid-geometry.ts';
import { definesOf, noFeatures, syncFeatures } from '../../ground/shader/features.ts';
import { LAYER_LANDCOVER, LAYER_SLOPE } from '../../ground/shader/layer-codes.ts';
import { tileMaterial } from '../../ground/shader/overview-material.ts';
import { sharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { layerCode } from '../../map/scene/look.ts';
import { groundMaterial } from '../../merc/scene/ground-mesh.ts';
import type { ShellContext } from '../shell-context.ts';
import { isOverviewWanted } from './overview-landing.ts';

type LinkContext = Pick<ShellContext, 'S' | 'map' | 'mqPhone'>;

/** A ground of a single square. The renderer gives one program to all materials that need the same. */
function sampleOf(layer: number, isFar: boolean): Mesh {
  const shared = sharedUniforms();
  shared.layerMode.value = layer;
  const features = noFeatures();
  syncFeatures(features, shared);
  const material = isFar
    ? Object.assign(tileMaterial(shared, null, 1, [0, 0, 1, 1]), { defines: definesOf(features) })
    : groundMaterial(shared, features);
  const sample = new Mesh(gridGeometry(1), material);
  sample.frustumCulled = false;
  return sample;
}

/** `work` compiles or draws. Under falling snow the ground is drawn by programs of its own. */
function hand<T>({ map }: LinkContext, work: (map: LinkContext['map']) => T): T {
  const { renderer, snow } = map;
  renderer.setRenderTarget(snow.active ? snow.target : null);
  const answer = work(map);
  renderer.setRenderTarget(null);
  // Or the driver would hear of it only when the renderer has more to say.
  renderer.getContext().flush();
  return answer;
}

/** Settles once the driver has linked it. */
const link = (ctx: LinkContext, sample: Mesh): Promise<unknown> =>
  hand(ctx, ({ renderer, scene, camera }) => renderer.compileAsync(sample, camera, scene));

/**
 * Most drivers finish a program only for its first draw, which would take up half of the time of the first picture. So
 * it is drawn once behind the loading screen, as soon as it is linked.
 */
export async function linkGround(ctx: LinkContext): Promise<void> {
  const { S, map } = ctx;
  const { renderer, camera } = map;
  const sample = sampleOf(layerCode(S), isOverviewWanted(ctx));
  // Whoever asks the device later would wait for that draw, and the page with it.
  srgbFormatOf(renderer.getContext() as WebGL2RenderingContext);
  renderer.capabilities.getMaxAnisotropy();
  await link(ctx, sample);
  if (S.isCovered) hand(ctx, () => renderer.render(sample, camera));
}

/** Slope, aspect and land cover would else keep who first chooses them waiting. */
export function linkCovers(ctx: LinkContext): void {
  for (const layer of [LAYER_SLOPE, LAYER_LANDCOVER]) {
    void link(ctx, sampleOf(layer, ctx.map.ovShowing()));
  }
}
