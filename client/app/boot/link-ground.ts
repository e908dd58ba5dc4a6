// Hands the ground's program to the graphics driver as soon as there is one. Drivers take as long for it as all files
// of the first picture take to come, and do it beside the page's own work.
import { Mesh } from 'three';
import { viewQuery } from '../../core/address/urlstate.ts';
import { wantsOverview } from '../../geo/overview-geo.ts';
import { gridGeometry } from '../../ground/grid-geometry.ts';
import { tileMaterial, WHOLE_MESH } from '../../ground/shader/overview-material.ts';
import { sharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { groundMaterial } from '../../merc/scene/ground-mesh.ts';
import type { ShellContext } from '../shell-context.ts';

/** The renderer gives one program to all materials that need the same. */
export function linkGround({ S, map, mqPhone }: Pick<ShellContext, 'S' | 'map' | 'mqPhone'>): void {
  const { renderer, scene, camera } = map;
  const shared = sharedUniforms();
  const material = wantsOverview(viewQuery(), { phone: mqPhone.matches })
    ? tileMaterial(shared, null, 1, WHOLE_MESH)
    : groundMaterial(shared, { AVY: S.terrain === 'avalanche', CAST_SHADOWS: false });
  renderer.compile(new Mesh(gridGeometry(1), material), camera, scene);
  // Or the driver would hear of it only when the renderer has more to say.
  renderer.getContext().flush();
}
