// Ground at rest: nothing on it fades, is marked, ends or is bent onto the globe, and the forecast goes on around it, as
// with most nodes of most frames. Its program has constants in place of what tells so, and drivers leave out whatever
// other values would need. That runs for each pixel of a device that draws in software, and takes registers from others.
import type { WorldRect } from '../../geo/rectangles.ts';
import { FARTHEST_M, isFarInside } from '../cells/forecast-border.ts';
import { featureOf } from './features.ts';
import type { NodeUniforms, SharedUniforms } from './terrain-uniforms.ts';

interface BorderImage {
  readonly data: Uint16Array<ArrayBuffer>;
  readonly width: number;
  readonly height: number;
}

/** Pixels by which the rim of one's position may reach out of its disc. */
const RIM_PX = 3;

/** It is linked anew for another layer, and for the map in place of pictures. */
export interface RestDefines {
  /** The code of the layer that is shown. */
  readonly AT_REST: number;
  readonly PICTURES: 0 | 1;
}

export const restDefines = ({ layerMode, topoMix }: SharedUniforms): RestDefines => ({
  AT_REST: layerMode.value,
  PICTURES: topoMix.value === 0 ? 1 : 0,
});

/** Whether a program's defines are still the right ones. */
export const isMadeFor = (
  made: Readonly<Record<string, unknown>>,
  { layerMode, topoMix }: SharedUniforms,
): boolean => made.AT_REST === layerMode.value && (made.PICTURES === 1) === (topoMix.value === 0);

/** What the program has in place of uniforms and varyings. `isAtRest` has to look at each of them. */
export const REST_VALUES = {
  layerMode: 'AT_REST',
  prevMix: '0.0',
  morph: '1.0',
  omix: '1.0',
  fmix: '1.0',
  edgeOpen: 'vec4(0.0)',
  dbgTint: 'vec4(0.0)',
  hlOn: '0.0',
  mePos: 'vec3(0.0)',
  curvA: 'vec4(0.0)',
  vCurved: 'vWorld',
  vInside: FARTHEST_M.toFixed(1),
  ovTerr: '0.0',
  slopeSkiReach: '0.0',
};

/** GLSL, after all declarations. */
export const AT_REST_GLSL = `#ifdef AT_REST
${Object.entries(REST_VALUES)
  .map(([name, value]) => `#undef ${name}\n#define ${name} ${value}`)
  .join('\n')}
#if PICTURES
#undef topoMix
#define topoMix 0.0
#endif
#endif`;

function isMarked([west, north, width, depth]: WorldRect, shared: SharedUniforms): boolean {
  const { x, y: z, z: reachM } = shared.mePos.value;
  const awayM = Math.max(west - x, x - west - width, north - z, z - north - depth);
  const isNear = reachM > 0 && awayM <= reachM + RIM_PX * shared.topoMpp.value;
  return isNear || shared.hlOn.value > 0;
}

/** Deep inside the border, or without one. */
export function isInForecast(rect: WorldRect, { borderOn, borderTex, borderRect }: SharedUniforms) {
  if (borderOn.value === 0) return true;
  const { data, width, height } = borderTex.value.image as BorderImage;
  const { x, y, z, w } = borderRect.value;
  return isFarInside({ halves: data, w: width, h: height, rect: [x, y, z, w] }, rect);
}

/** Slopes on close-up lidar ground: nothing else asks for the second reach. */
const isMeasuredTwice = (node: NodeUniforms, { layerMode }: SharedUniforms) =>
  node.slopeSkiReach.value > 0 && featureOf(layerMode.value) === 'SLOPES';

/** Whether a node has the constants' values, as far as they are read. */
export function isAtRest(node: NodeUniforms, rect: WorldRect, shared: SharedUniforms): boolean {
  const { x, y, z, w } = node.edgeOpen.value;
  const isWhole = x + y + z + w === 0 && shared.curvA.value.w === 0;
  const isFading =
    shared.prevMix.value > 0 || node.morph.value < 1 || node.omix.value < 1 || node.fmix.value < 1;
  const isPlain = node.dbgTint.value.w === 0 && !isMeasuredTwice(node, shared);
  return isWhole && isPlain && !isFading && !isMarked(rect, shared) && isInForecast(rect, shared);
}
