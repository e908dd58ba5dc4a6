import { expect, test } from 'vitest';
import { key } from '../../geo/mercator.ts';
import { openEdges } from './open-edges.ts';

test('ground ends where neither a tile of the level nor a coarser node goes on', () => {
  const nodes = [
    { z: 9, x: 10, y: 10 },
    { z: 10, x: 22, y: 21 },
  ];
  const drawn = new Map(nodes.map((node) => [key(node.z, node.x, node.y), node] as const));
  // East of the finer node its level goes on; west of it lies the coarser one.
  const cov = { exists: (z: number, x: number, y: number) => z === 10 && x === 23 && y === 21 };
  expect(openEdges(nodes[1], cov, drawn, 5)).toEqual([1, 0, 1, 0]);
});
