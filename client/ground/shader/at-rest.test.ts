/*
 * Starts from uniforms at rest, then spoils one value at a time and expects `isAtRest` to notice.
 * A name added to `REST_VALUES` needs an entry in `OTHERS` or in `NO_UNIFORMS`.
 */
import { Vector3, Vector4 } from 'three';
import { expect, test } from 'vitest';
import type { WorldRect } from '../../geo/rectangles.ts';
import { isAtRest, REST_VALUES } from './at-rest.ts';
import { LAYER_SLOPE } from './layer-codes.ts';
import { nodeUniforms, sharedUniforms } from './terrain-uniforms.ts';

/**
 * Its east edge is at x = 1000, so the `mePos` below lies 50 beyond it and must still end the
 * rest.
 */
const RECT: WorldRect = [0, 0, 1000, 1000];
/** Values that the program at rest would draw wrongly. */
const OTHERS: Readonly<Record<string, unknown>> = {
  prevMix: 0.5,
  morph: 0.5,
  omix: 0.5,
  fmix: 0.5,
  edgeOpen: new Vector4(0, 1, 0, 0),
  dbgTint: new Vector4(1, 0, 0, 0.3),
  hlOn: 0.5,
  mePos: new Vector3(1050, 500, 60),
  curvA: new Vector4(0, 0, 0, 0.1),
  slopeSkiReach: 20,
};
/** The program is made for one layer; the others follow from `curvA`, the border and what is drawn. */
const NO_UNIFORMS = ['layerMode', 'vCurved', 'vInside', 'ovTerr'];

test('ground is at rest only with the values that its program has', () => {
  const ground = () => {
    const [node, shared] = [nodeUniforms(), sharedUniforms()];
    Object.assign(shared.layerMode, { value: LAYER_SLOPE });
    for (const name of ['morph', 'omix', 'fmix'] as const) node[name].value = 1;
    // The spread copies references, so a value set through `all` reaches `node` or `shared` as
    // well.
    return { node, shared, all: { ...node, ...shared } as Record<string, { value: unknown }> };
  };
  const { node, shared } = ground();
  expect(isAtRest(node, RECT, shared)).toBe(true);
  for (const name in REST_VALUES) {
    if (NO_UNIFORMS.includes(name)) continue;
    // Made afresh for each name, or the values spoiled earlier would make the later checks pass by
    // themselves.
    const other = ground();
    other.all[name].value = OTHERS[name];
    expect([name, isAtRest(other.node, RECT, other.shared)]).toEqual([name, false]);
  }
});
