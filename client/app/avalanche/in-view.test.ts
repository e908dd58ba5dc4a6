import { expect, test, vi } from 'vitest';
import type { ShellContext } from '../shell-context.ts';
import { createInView, groundUnder, scalesInView } from './in-view.ts';

vi.stubGlobal('innerWidth', 800);
vi.stubGlobal('innerHeight', 600);

test('a scale comes and goes with what the ground wears, but with no small move of the camera', () => {
  let shown = scalesInView(0, ['regions']);
  const seen = [0.1, 0.13, 0.1, 0.5, 0.9, 0.95, 0.97, 0.9, 0.05, 0.03].map((slopeShare) => {
    shown = scalesInView(slopeShare, shown);
    return shown.join(' ');
  });
  expect(seen).toEqual([
    'regions',
    ...Array(5).fill('slopes regions'),
    'slopes',
    'slopes',
    'slopes regions',
    'regions',
  ]);
});

test('near ground counts as slopes only once they are computed, and as mixed until then', () => {
  let computedTo = 0;
  const uniforms = (x: number) => ({ hasAvy: { value: Number(x < computedTo) } });
  const ctx = {
    S: {
      exag: 1,
      ts: { shared: { avyFarK: { value: { y: 500, z: 700 } } } },
      merc: { nodeAt: (x: number) => ({ mat: { uniforms: uniforms(x) } }) },
    },
    map: {
      camMoving: () => false,
      cameraPose: () => ({}),
      distanceTo: (x: number) => x,
      hitAt: (x: number, y: number) => ({ x, z: y, h: 0 }),
    },
  } as unknown as ShellContext;
  const far = { isRead: true, regionNumberAt: () => 1 };
  const inView = createInView(ctx, { regionOf: () => null }, far);
  const seen = [0, 200, 400, 600].map((x) => {
    computedTo = x;
    inView.look();
    return [...inView.scales, inView.areMixed].join(' ');
  });
  expect(seen).toEqual([
    'regions true',
    'slopes regions true',
    'slopes regions true',
    'slopes regions false',
  ]);
});

test.each([
  [1, ['inside']],
  [0.98, ['inside']],
  [0.5, ['inside', '']],
  [0, ['']],
])('with %d of the ground in a region, what lies outside counts as one more', (share, regions) => {
  const ctx = {
    S: { ts: { shared: { avyFarK: { value: { y: 500, z: 700 } } } }, merc: null },
    map: {
      camMoving: () => false,
      cameraPose: () => ({}),
      distanceTo: () => 1000,
      hitAt: (x: number, y: number) => ({ x, z: y, h: 0 }),
    },
  } as unknown as ShellContext;
  const far = { isRead: true, regionNumberAt: (x: number) => Number(x <= 800 * share) };
  const regionOf = (number: number) => (number ? { id: 'inside', name: '' } : null);
  const inView = createInView(ctx, { regionOf }, far);
  inView.look();
  expect([...inView.regions]).toEqual(regions);
});

test('ground between the rays is looked at too, but none across the sky or from one side to the other', () => {
  const rays = [0, 1, 2, 3, 4, 5].map((i) => ({ x: i % 3, z: Math.floor(i / 3) }));
  const small = ({ x, z }: { x: number; z: number }) => Math.hypot(x - 1.5, z - 0.5) < 0.1;
  expect(groundUnder(rays, 3).some(small)).toBe(true);
  const open = rays.with(2, null as never);
  expect(groundUnder(open, 3).some(small)).toBe(false);
  expect(groundUnder(open, 3)).toHaveLength(5 + 8 * 8);
});
