// The paint of one stroke: a fine grid on the ground that knows how near the brush has come to each of its points.
// Only squares that the last steps touched are built anew.
import { BufferAttribute, BufferGeometry, Mesh, type Scene, type ShaderMaterial } from 'three';
import type { GroundPoint } from '../map/drawn-ground.ts';

const SQUARE = 16;
const PAINT_ORDER = 8;
/** For grid points west or north of the first one. Maps are slow with keys of more than 30 bits. */
const OFFSET = 2 ** 14;
const ROW = 2 ** 15;

/** Of the square that is being built: its own points, and the first of those beyond. */
const SIDE = SQUARE + 1;
const heights = new Float64Array(SIDE * SIDE);
/** From the paint's edge inwards, in steps of the grid. */
const insides = new Float64Array(SIDE * SIDE);
/** How often the brush came by. */
const layers = new Float64Array(SIDE * SIDE);

interface GridPoint {
  /** Metres to the path. */
  d: number;
  /** NaN until read. */
  h: number;
  /** How often the brush came by. */
  layers: number;
  walked: number;
}

export class PaintMask {
  readonly #scene: Scene;
  #material: ShaderMaterial;
  readonly #heightAt: (x: number, z: number) => number;
  readonly #radius: number;
  /** Metres between grid points. */
  readonly #step: number;
  readonly #points = new Map<number, GridPoint>();
  /** Null for one without ground so far. */
  readonly #squares = new Map<number, Mesh<BufferGeometry, ShaderMaterial> | null>();
  readonly #dirty = new Set<number>();
  #origin: GroundPoint | null = null;

  constructor(
    scene: Scene,
    material: ShaderMaterial,
    radius: number,
    heightAt: (x: number, z: number) => number,
  ) {
    this.#scene = scene;
    this.#material = material;
    this.#radius = radius;
    this.#heightAt = heightAt;
    this.#step = paintStepM(radius);
  }

  stamp(a: GroundPoint, b: GroundPoint, walked = 0): void {
    this.#origin ??= a;
    const [ox, oz] = this.#origin;
    const step = this.#step;
    // All corners of the cells that the paint's edge crosses.
    const reach = this.#radius + 1.5 * step;
    const j0 = Math.ceil((Math.min(a[1], b[1]) - reach - oz) / step);
    const j1 = Math.floor((Math.max(a[1], b[1]) + reach - oz) / step);
    const dx = b[0] - a[0];
    const dz = b[1] - a[1];
    const length2 = dx * dx + dz * dz || 1;
    // Thousands of points for each event of the pointer: nothing here makes an object but for new ones.
    for (let j = j0; j <= j1; j++) {
      const z = oz + j * step - a[1];
      // Only around the part of the way that runs near this row: a long one may lie across it.
      const t0 = share((z - reach) / dz);
      const t1 = share((z + reach) / dz);
      const west = a[0] + Math.min(t0 * dx, t1 * dx) - reach;
      const east = a[0] + Math.max(t0 * dx, t1 * dx) + reach;
      const i0 = Math.ceil((west - ox) / step);
      const i1 = Math.floor((east - ox) / step);
      for (let i = i0; i <= i1; i++) {
        const x = ox + i * step - a[0];
        const t = share((x * dx + z * dz) / length2);
        const d = Math.sqrt((x - t * dx) ** 2 + (z - t * dz) ** 2);
        if (d < reach) this.#touch(keyOf(i, j), d, walked);
      }
      // A grid cell reaches to the points after it.
      for (let cj = square(j - 1); cj <= square(j); cj++) {
        for (let ci = square(i0 - 1); ci <= square(i1); ci++) this.#dirty.add(keyOf(ci, cj));
      }
    }
  }

  #touch(key: number, d: number, walked: number): void {
    let point = this.#points.get(key);
    if (!point) {
      point = { d, h: Number.NaN, layers: 0, walked: 0 };
      this.#points.set(key, point);
    } else if (d < point.d) point.d = d;
    if (d >= this.#radius) return;
    if (!point.layers || walked - point.walked > 2.5 * this.#radius) point.layers++;
    point.walked = walked;
  }

  path(points: readonly GroundPoint[]): void {
    if (points.length === 1) this.stamp(points[0], points[0]);
    let walked = 0;
    for (let i = 1; i < points.length; i++) {
      const [a, b] = [points[i - 1], points[i]];
      walked += Math.hypot(b[0] - a[0], b[1] - a[1]);
      this.stamp(a, b, walked);
    }
  }

  /** Once a frame. False while squares that are drawn already wait, since it is late. */
  build(isLate: () => boolean = () => false): boolean {
    for (const key of this.#dirty) {
      if (this.#squares.get(key) && isLate()) continue;
      this.#buildSquare(key);
      this.#dirty.delete(key);
    }
    return !this.#dirty.size;
  }

  /** Goes on in another paint. */
  dry(material: ShaderMaterial): void {
    this.#material = material;
    for (const mesh of this.#squares.values()) if (mesh) mesh.material = material;
  }

  /** The ground is another: all heights are read again at the next `build`. */
  redrape(): void {
    for (const point of this.#points.values()) point.h = Number.NaN;
    for (const key of this.#squares.keys()) this.#dirty.add(key);
  }

  dispose(): void {
    for (const mesh of this.#squares.values()) {
      if (!mesh) continue;
      this.#scene.remove(mesh);
      mesh.geometry.dispose();
    }
    this.#squares.clear();
  }

  /** Several in each frame of a stroke. */
  #buildSquare(key: number): void {
    const [ci, cj] = [Math.floor(key / ROW) - OFFSET, (key % ROW) - OFFSET];
    const [ox, oz] = this.#origin!;
    for (let j = 0, at = 0; j < SIDE; j++) {
      for (let i = 0; i < SIDE; i++, at++) {
        const [gi, gj] = [ci * SQUARE + i, cj * SQUARE + j];
        const point = this.#points.get(keyOf(gi, gj));
        heights[at] = Number.NaN;
        if (!point) continue;
        if (Number.isNaN(point.h)) {
          point.h = this.#heightAt(ox + gi * this.#step, oz + gj * this.#step);
        }
        heights[at] = point.h;
        insides[at] = (this.#radius - point.d) / this.#step;
        layers[at] = Math.max(1, point.layers);
      }
    }
    const positions: number[] = [];
    const depths: number[] = [];
    const coats: number[] = [];
    for (let j = 0; j < SQUARE; j++) {
      for (let i = 0; i < SQUARE; i++) {
        const nw = j * SIDE + i;
        const [ne, sw, se] = [nw + 1, nw + SIDE, nw + SIDE + 1];
        if (!Number.isFinite(heights[nw] + heights[ne] + heights[sw] + heights[se])) continue;
        if (Math.max(insides[nw], insides[ne], insides[sw], insides[se]) <= -0.5) continue;
        for (const corner of [nw, sw, ne, ne, sw, se]) {
          const column = ci * SQUARE + (corner % SIDE);
          const row = cj * SQUARE + Math.floor(corner / SIDE);
          positions.push(ox + column * this.#step, heights[corner], oz + row * this.#step);
          depths.push(insides[corner]);
          coats.push(layers[corner]);
        }
      }
    }
    this.#write(key, positions, depths, coats);
  }

  #write(
    key: number,
    positions: readonly number[],
    depths: readonly number[],
    coats: readonly number[],
  ): void {
    let mesh = this.#squares.get(key);
    if (!mesh) {
      this.#squares.set(key, null);
      if (!positions.length) return;
      mesh = new Mesh(new BufferGeometry(), this.#material);
      mesh.frustumCulled = false;
      mesh.renderOrder = PAINT_ORDER;
      this.#squares.set(key, mesh);
      this.#scene.add(mesh);
    }
    writeAttribute(mesh.geometry, 'position', positions, 3);
    writeAttribute(mesh.geometry, 'inside', depths, 1);
    writeAttribute(mesh.geometry, 'layers', coats, 1);
    mesh.geometry.setDrawRange(0, depths.length);
    mesh.visible = depths.length > 0;
  }
}

/** Metres between the points of its grid, for a brush of that radius. */
export const paintStepM = (radius: number): number => Math.min(30, Math.max(3, radius / 6));

const square = (point: number) => Math.floor(point / SQUARE);

const share = (part: number) => Math.min(1, Math.max(0, part));

const keyOf = (i: number, j: number) => (i + OFFSET) * ROW + (j + OFFSET);

/** In place where it fits: buffers only grow. */
export function writeAttribute(
  geometry: BufferGeometry,
  name: string,
  values: readonly number[],
  size: number,
): void {
  const held = geometry.getAttribute(name) as BufferAttribute | undefined;
  if (held && held.array.length >= values.length) {
    held.array.set(values);
    held.needsUpdate = true;
  } else geometry.setAttribute(name, new BufferAttribute(Float32Array.from(values), size));
}
