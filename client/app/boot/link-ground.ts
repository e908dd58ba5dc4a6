// Hands the ground's programs to the graphics driver before they are needed. Drivers take as long for the first as all
// files of the first picture take to come, and do it beside the page's own work.
import { Mesh } from 'three';
import { gridGeometry } from '../../ground/grid-geometry.ts';
import { definesOf, noFeatures, syncFeatures } from '../../ground/shader/features.ts';
import { LAYER_LANDCOVER, LAYER_SLOPE } from '../../ground/shader/layer-codes.ts';
import { tileMaterial, WHOLE_MESH } from '../../ground/shader/overview-material.ts';
import { sharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { layerCode } from '../../map/scene/look.ts';
import { groundMaterial } from '../../merc/scene/ground-mesh.ts';
import type { ShellContext } from '../shell-context.ts';
import { isOverviewWanted } from './overview-landing.ts';

type LinkContext = Pick<ShellContext, 'S' | 'map' | 'mqPhone'>;

/** The renderer gives one program to all materials that need the same. */
function link({ map }: LinkContext, layer: number, isFar: boolean): void {
  const { renderer, scene, camera, snow } = map;
  const shared = sharedUniforms();
  shared.layerMode.value = layer;
  const features = noFeatures();
  syncFeatures(features, shared);
  const material = isFar
    ? Object.assign(tileMaterial(shared, null, 1, WHOLE_MESH), { defines: definesOf(features) })
    : groundMaterial(shared, features);
  // Under falling snow the ground is drawn by programs of its own.
  renderer.setRenderTarget(snow.active ? snow.target : null);
  renderer.compile(new Mesh(gridGeometry(1), material), camera, scene);
  renderer.setRenderTarget(null);
  // Or the driver would hear of it only when the renderer has more to say.
  renderer.getContext().flush();
}

export const linkGround = (ctx: LinkContext): void =>
  link(ctx, layerCode(ctx.S), isOverviewWanted(ctx));

/** Slope, aspect and land cover would else keep who first chooses them waiting. */
export function linkCovers(ctx: LinkContext): void {
  for (const layer of [LAYER_SLOPE, LAYER_LANDCOVER]) link(ctx, layer, ctx.map.ovShowing());
}
