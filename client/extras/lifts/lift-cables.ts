// Lifts as they are: ropes that hang between pylons, with a sign at each station.
import {
  BufferGeometry,
  type IUniform,
  Mesh,
  type PerspectiveCamera,
  Points,
  type Scene,
  type ShaderMaterial,
} from 'three';
import { smoothstep } from '../../geo/smoothstep.ts';
import type { Draped } from '../../ground/draped/draped.ts';
import { addHidden, displayed, stripMaterial } from '../../ground/draped/strips.ts';
import type { HeightFunction } from '../../ground/ground-questions.ts';
import {
  type DrawnLift,
  isSameSign,
  liftGeometry,
  patchLifts,
  type StationSign,
  stationGeometry,
} from './lift-geometry.ts';
import { linesOfLift, POINT_SIZE } from './lift-lines.ts';
import { ROPE_FRAG, ROPE_VERT, SCREEN_LIFT, STATION_FRAG, STATION_VERT } from './lift-shaders.ts';
import { hasNewGround, type Rope, ropeOf, topOf } from './rope.ts';

export interface LiftItem {
  /** The lift's own, which stays when others are drawn. */
  readonly id: string;
  readonly kind: string;
  /** The course over the ground in world metres; its list of longitudes is what the lift is remembered by. */
  readonly x: ArrayLike<number>;
  readonly z: ArrayLike<number>;
  /**
   * Its identity is the key, not its numbers: an equal but new array makes the rope be worked out
   * again.
   */
  readonly src: ArrayLike<number>;
  readonly color: number;
  readonly wmul: number;
}

interface BuiltLift extends DrawnLift {
  readonly rope: Rope;
}

const WIDTH_PX = 1.3;
const DARK = 0x0b1220;
/**
 * At or below this share of the full opacity nothing is drawn at all.
 */
const HIDDEN_ALPHA = 0.01;

/**
 * Draws all ropes with two pairs of meshes and the stations as points. Once built, outline and
 * core share one geometry, and the two glow meshes share another, so a pair must be replaced and
 * disposed of together. `build` fills the first pair and the stations, `#buildGlow` the second
 * pair, and `#show` has to follow whatever changes the lifts, signs, highlight or opacity.
 */
export class LiftCables {
  readonly #scene: Scene;
  readonly #shared: Draped['shared'];
  readonly #outline: Mesh;
  readonly #core: Mesh;
  readonly #glowOut: Mesh;
  readonly #glow: Mesh;
  readonly #stations: Points;
  /** Each with its opacity at full fade. */
  readonly #materials: (readonly [ShaderMaterial, number])[] = [];
  /**
   * Outlives `clear`, so a lift that comes back with the same list needs no new rope. The keys are
   * weak: an entry can go once nobody else holds the list.
   */
  readonly #known = new WeakMap<ArrayLike<number>, { rope: Rope; lines: DrawnLift['lines'] }>();
  #lifts = new Map<string, BuiltLift>();
  /** As drawn. */
  #signs: readonly StationSign[] = [];
  /** The lift that glows; empty for none. */
  #highlight = '';
  #alpha = 1;

  /** `shared` are those of the lines on the ground: ropes fade, bend and scale with them. */
  constructor(scene: Scene, shared: Draped['shared']) {
    this.#scene = scene;
    this.#shared = shared;
    // The rising orders stack the parts: glow at the bottom, then the dark outline, the coloured
    // core and the signs.
    const line = (color: number, width: number, alpha: number, order: number, isCore = false) => {
      const material = this.#material(ROPE_VERT, ROPE_FRAG, alpha, {
        color: { value: displayed(color) },
        width: { value: width },
        usePcol: { value: Number(isCore) },
      });
      return addHidden(scene, new Mesh(undefined, material), order);
    };
    this.#glowOut = line(DARK, WIDTH_PX + 9, 0.5, 8);
    this.#glow = line(0xfde68a, WIDTH_PX + 5, 0.95, 8.1);
    this.#outline = line(DARK, WIDTH_PX + 2.2, 0.38, 8.2);
    // The colour given here is a mere filler: the core has `usePcol` on, and each lift's own
    // colour is in the geometry.
    this.#core = line(0, WIDTH_PX, 0.95, 8.4, true);
    const signs = this.#material(STATION_VERT, STATION_FRAG, 1);
    this.#stations = addHidden(scene, new Points(new BufferGeometry(), signs), 8.6);
  }

  #material(
    vertexShader: string,
    fragmentShader: string,
    alpha: number,
    own: Record<string, IUniform> = {},
  ): ShaderMaterial {
    // The spread copies references, so the shared uniforms stay the same objects. `alpha` comes
    // last and is a new object for each material, because their full opacities differ.
    const uniforms = { ...this.#shared, ...own, alpha: { value: alpha } };
    const material = stripMaterial(vertexShader, fragmentShader, uniforms);
    this.#materials.push([material, alpha]);
    return material;
  }

  has(id: string): boolean {
    return this.#lifts.has(id);
  }

  /**
   * Other lifts in place of the present ones, or the same on new ground, in slices; those drawn stay until all is
   * ready. `stations` are of lifts that have no rope.
   */
  *build(
    items: readonly LiftItem[],
    stations: readonly StationSign[],
    heightAt: HeightFunction,
    isLate: () => boolean,
  ): Generator<void, void> {
    // Filled aside: `#lifts` must go on describing what is drawn while this generator pauses.
    const lifts = new Map<string, BuiltLift>();
    let isSame = true;
    for (const { id, kind, color, wmul, x, z, src } of items) {
      let known = this.#known.get(src);
      // The same list may come again after finer ground has loaded, so a known rope is kept only
      // while its heights still hold.
      if (!known || hasNewGround(known.rope, heightAt)) {
        const rope = ropeOf(kind, { x, z }, heightAt);
        known = rope ? { rope, lines: linesOfLift(rope) } : undefined;
        if (known) this.#known.set(src, known);
      }
      if (known) lifts.set(id, { ...known, color, wmul });
      const drawn = this.#lifts.get(id);
      // `lines` are compared by identity, which works because an unchanged rope comes back from
      // `#known` with the very same array.
      const isDrawnSo = drawn?.lines === known?.lines && drawn?.color === color;
      // An item without a rope counts as unchanged only if nothing was drawn for it before.
      isSame &&= known ? isDrawnSo && drawn?.wmul === wmul : !drawn;
      if (isLate()) yield;
    }
    // The loop can't notice a lift that is gone, so the sizes are compared too. If only the order
    // differs, `#lifts` keeps its old order, which is that of the numbers in the geometry and
    // which `patchLifts` relies on.
    if (!isSame || lifts.size !== this.#lifts.size) {
      const next = [...lifts.values()];
      if (!patchLifts(this.#core.geometry, [...this.#lifts.values()], next)) {
        // May pause many times; the old geometry is disposed of only after the new one is
        // complete, so the ropes don't vanish in between.
        const geometry = yield* liftGeometry(next, isLate);
        this.#core.geometry.dispose();
        this.#outline.geometry = this.#core.geometry = geometry;
      }
      this.#lifts = lifts;
      // The glow holds its own copy of the lift's numbers and would otherwise stay at the old
      // height or colour.
      if (this.#highlight) this.#buildGlow();
    }
    if (isLate()) yield;
    // Compared apart from the ropes, as stations without a rope can change while every rope stays
    // the same.
    const signs = [...stations, ...[...lifts.values()].flatMap(signsOf)];
    if (
      signs.length !== this.#signs.length ||
      !signs.every((sign, i) => isSameSign(sign, this.#signs[i]))
    ) {
      if (isLate()) yield;
      this.#signs = signs;
      this.#stations.geometry.dispose();
      this.#stations.geometry = stationGeometry(signs);
    }
    this.#show();
  }

  /**
   * The geometries stay, only hidden. With the lists empty, the next `build` that has lifts or
   * signs finds the counts different and makes new geometries.
   */
  clear(): void {
    this.#lifts = new Map();
    this.#signs = [];
    this.#highlight = '';
    this.#show();
  }

  /** True when it changed. Without a rope of that id nothing glows. */
  setHighlight(id: string): boolean {
    const highlight = this.has(id) ? id : '';
    if (highlight === this.#highlight) return false;
    this.#highlight = highlight;
    this.#buildGlow();
    this.#show();
    return true;
  }

  setAlpha(alpha: number): void {
    if (alpha === this.#alpha) return;
    this.#alpha = alpha;
    // Scales from the full value each time, so repeated fades don't add up: the outline's 0.38 at
    // half fade is 0.19.
    for (const [{ uniforms }, full] of this.#materials) {
      (uniforms.alpha as IUniform<number>).value = full * alpha;
    }
    this.#show();
  }

  /** A lift's rope in world coordinates as the camera sees it now, in threes; null for a lift without one. */
  drawnRope(id: string, camera: PerspectiveCamera): Float64Array | null {
    // The first line is a rope, as `linesOfLift` puts ropes before pylons; of two ropes it is the
    // one with hand -1.
    const points = this.#lifts.get(id)?.lines[0]?.points;
    if (!points) return null;
    const { liftBaseM, liftDist, liftPx, sagPx, ease } = SCREEN_LIFT;
    const [easeFrom, easeTo, easeShare] = ease;
    const exag = this.#shared.exag.value;
    // Metres that a pixel covers at a distance of one metre. The matrix element is 1 / tan(half
    // the view angle): with 90° and 1000 pixels this is 0.002, so 2 m at a distance of 1 km.
    const pixelAngle =
      2 / ((camera.projectionMatrix.elements[5] as number) * this.#shared.res.value.y);
    const eye = camera.position;
    const rope = new Float64Array((3 * points.length) / POINT_SIZE);
    for (let i = 0, at = 0; at < rope.length; i += POINT_SIZE, at += 3) {
      const x = points[i] as number;
      const y = (points[i + 1] as number) * exag;
      const z = points[i + 2] as number;
      const distM = Math.sqrt((x - eye.x) ** 2 + (y - eye.y) ** 2 + (z - eye.z) ** 2);
      const eased = 1 - (1 - easeShare) * smoothstep(distM, easeFrom, easeTo);
      const pixelM = pixelAngle * distM * eased;
      // Only what is missing to the least height in pixels is added. If that height comes to 30 m
      // here and the rope hangs at 12 m, it is raised by 18 m; at 40 m it stays.
      const raised = Math.max(0, liftPx * pixelM - (points[i + 6] as number));
      // The same for the least sag, downwards.
      const lowered = Math.max(0, sagPx * pixelM - (points[i + 5] as number));
      // Each point takes its share of both: the share of the sag is 0 at a support and 1 in the
      // middle of a span, so the rope stays attached to its pylons.
      const up = (points[i + 3] as number) * raised - (points[i + 4] as number) * lowered;
      rope[at] = x;
      rope[at + 1] = y + up * exag + liftBaseM + liftDist * distM;
      rope[at + 2] = z;
    }
    return rope;
  }

  dispose(): void {
    // Meshes of a pair name the same geometry, so it may be disposed of twice; the second time
    // there is nothing left to free.
    for (const object of [this.#outline, this.#core, this.#glowOut, this.#glow, this.#stations]) {
      this.#scene.remove(object);
      object.geometry.dispose();
    }
    for (const [material] of this.#materials) material.dispose();
  }

  #buildGlow(): void {
    const lift = this.#lifts.get(this.#highlight);
    this.#glow.geometry.dispose();
    // Never late, so the generator doesn't pause and its first `next` already returns the whole
    // geometry. Without a lift the list is empty and so is the geometry.
    const building = liftGeometry(lift ? [lift] : [], () => false);
    this.#glowOut.geometry = this.#glow.geometry = building.next().value as BufferGeometry;
  }

  #show(): void {
    const isOn = this.#alpha > HIDDEN_ALPHA;
    this.#outline.visible = this.#core.visible = isOn && this.#lifts.size > 0;
    this.#glowOut.visible = this.#glow.visible = isOn && this.has(this.#highlight);
    this.#stations.visible = isOn && this.#signs.length > 0;
  }
}

/** The higher end is the mountain station. */
function signsOf({ rope: { supports }, color }: BuiltLift): StationSign[] {
  const [first, last] = [supports[0], supports.at(-1)];
  if (!first || !last) return [];
  // With both ends at the same height this is false, which makes the first the valley station and
  // the last the mountain station.
  const isFirstUp = first.groundM > last.groundM;
  return [first, last].map((support) => ({
    x: support.x,
    y: topOf(support),
    z: support.z,
    kind: (support === first) === isFirstUp ? 'mountain' : 'valley',
    color,
    ropeM: support.heightM,
  }));
}
