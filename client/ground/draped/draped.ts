// Lines and dots that lie on the ground. Heights go to the graphics card as read: exaggeration, lift and
// bend are the shaders', so that only new ground needs a new drape.
import {
  BufferAttribute,
  BufferGeometry,
  type IUniform,
  Mesh,
  Points,
  type Scene,
  type ShaderMaterial,
  Sphere,
  Vector2,
  Vector3,
  Vector4,
} from 'three';
import { windowSize } from '../../core/window-size.ts';
import type { Frame } from '../../geo/frame.ts';
import type { DrapedMark, DrapedPoly, DrapedPolyState } from '../draped-line.ts';
import type { HeightFunction } from '../ground-questions.ts';
import { DOT_FRAG, DOT_VERT, LINE_FRAG, LINE_VERT, RAY_BIAS } from './draped-shaders.ts';
import { drawnHeights, hasMoved } from './drawn-heights.ts';
import { Ribbon } from './ribbon.ts';
import { addHidden, displayed, stripMaterial } from './strips.ts';
import {
  type CutCache,
  type CutLine,
  type CutProvider,
  LineCutter,
  placePoints,
  placeSource,
} from './surface-cut.ts';

/** What lines take over from the ground that they fade and bend with. */
interface HazySurface {
  readonly shared: {
    readonly fogNear?: IUniform<number>;
    readonly fogFar?: IUniform<number>;
    readonly curvA?: IUniform<Vector4>;
    readonly curvB?: IUniform<Vector2>;
  };
}

/** Colours are 0xRRGGBB as displayed, sizes CSS pixels. */
export interface DrapedOptions {
  color?: number;
  width?: number;
  dots?: readonly [number, number];
  dotSize?: number;
  /** Show the lines and dots that have ground while others wait for theirs. */
  partial?: boolean;
  /**
   * Thousands of lines at once would hold up a frame. Those that come into view are shown a part at a time, by
   * `showMore`, and those that are written in view ask here for a frame with each part.
   */
  askFrame?: () => void;
  /** How much wider than the line its rim is, both sides together. */
  outlinePad?: number;
  outlineColor?: number;
  outlineAlpha?: number;
  /** Metres from which lines grow thinner, and where they have this share of their width. */
  thinOut?: readonly [from: number, to: number, share: number];
  /** Fades and bends the lines with this ground; `near` and `far` are times its own haze. */
  fog?: { ts(): HazySurface | null | undefined; near: number; far: number };
}

/** What `swap` is to draw, and those among them that are not drawn yet. */
export interface PreparedLines {
  readonly lines: CutLine[];
  readonly added: readonly CutLine[];
}

type PlacedMark = DrapedMark & { x: number; z: number; h: number };

const GLOW_RIM_ALPHA = 0.55;
const GLOW_ALPHA = 0.95;
const HIDDEN_ALPHA = 0.01;
/**
 * Shares of a slice of the surface cut after which no more lines are cut, and none written. The rest is for
 * the collector and the system, which may stop a slice wherever memory is new.
 */
const CUT_SHARE = 0.45;
const WRITE_SHARE = 0.7;
/** Metres; a haze that ends beyond is switched off. */
const FOG_OFF_M = 1e7;

export class Draped {
  polys: CutLine[] = [];
  marks: PlacedMark[] = [];
  /** Whether the lines had the ground they need when last built. */
  ready = false;
  alpha = 1;
  /** The line that glows, or several that are one; -1 for none. */
  hl: number | readonly number[] = -1;
  frameRef: Frame | null = null;
  /** The line that the next slice of the surface cut starts at. */
  _cutI = 0;
  readonly cut: CutCache = new WeakMap();

  /** One set for all materials. */
  readonly shared = {
    exag: { value: 1 },
    liftBase: { value: 3 },
    liftDist: { value: 0.0025 },
    /** Known from the start: lines may come between a frame and its drawing, and would cover the window. */
    res: { value: new Vector2(...windowSize()) },
    pr: { value: 1 },
    rayBias: { value: new Vector2(...RAY_BIAS) },
    curvA: { value: new Vector4(0, 0, 0, 0) },
    curvB: { value: new Vector2(1, 1) },
    thinOut: { value: new Vector3(1e12, 2e12, 1) },
    fadeNear: { value: 1e12 },
    fadeFar: { value: 2e12 },
  };
  readonly coreMat: ShaderMaterial;
  readonly dotMat: ShaderMaterial;
  readonly outline: Mesh;
  readonly core: Mesh;
  readonly glowOut: Mesh;
  readonly glow: Mesh;
  readonly tunOutline: Mesh;
  readonly tunCore: Mesh;
  readonly tunGlowOut: Mesh;
  readonly tunGlow: Mesh;
  readonly dots: Points;

  #cutter = new LineCutter();
  readonly #scene: Scene;
  readonly #isPartial: boolean;
  readonly #fog: DrapedOptions['fog'];
  /** Each with its opacity at full fade. */
  readonly #lineMaterials: readonly (readonly [ShaderMaterial, number])[];
  readonly #surface: Ribbon;
  readonly #tunnel: Ribbon;
  readonly #glowSurface: Ribbon;
  readonly #glowTunnel: Ribbon;
  #isBuilt = false;
  #hasDots = false;

  constructor(scene: Scene, options: DrapedOptions = {}) {
    const { color = 0xfde047, width = 3.6, dots = [0xfde047, 0xfde047], dotSize = 13 } = options;
    const { askFrame } = options;
    const { outlinePad = 4.5, outlineColor = 0x0b1220, outlineAlpha = 0.6 } = options;
    this.#scene = scene;
    this.#isPartial = options.partial ?? false;
    this.#fog = options.fog;
    if (options.thinOut) this.shared.thinOut.value.set(...options.thinOut);

    const line = (hex: number, widthPx: number, alpha: number, isCore = false) =>
      this.#material(LINE_VERT, LINE_FRAG, {
        color: { value: displayed(hex) },
        width: { value: widthPx },
        alpha: { value: alpha },
        usePcol: { value: isCore ? 1 : 0 },
        baseW: { value: width },
        tickPad: { value: isCore ? 0 : 1.2 },
        haloColor: { value: displayed(0xe5e7eb) },
      });
    const outlineMat = line(outlineColor, width + outlinePad, outlineAlpha);
    const glowOutMat = line(0x0b1220, width + 12, GLOW_RIM_ALPHA);
    const glowMat = line(0xfde68a, width + 7, GLOW_ALPHA);
    this.coreMat = line(color, width, 1, true);
    this.#lineMaterials = [
      [outlineMat, outlineAlpha],
      [glowOutMat, GLOW_RIM_ALPHA],
      [glowMat, GLOW_ALPHA],
      [this.coreMat, 1],
    ];
    this.dotMat = this.#material(DOT_VERT, DOT_FRAG, {
      size: { value: dotSize },
      pxRatio: { value: 1 },
      alpha: { value: 1 },
      colorA: { value: displayed(dots[0]) },
      colorB: { value: displayed(dots[1]) },
    });

    this.outline = addHidden(scene, new Mesh(undefined, outlineMat), 6);
    this.glowOut = addHidden(scene, new Mesh(undefined, glowOutMat), 6.2);
    this.glow = addHidden(scene, new Mesh(undefined, glowMat), 6.4);
    this.core = addHidden(scene, new Mesh(undefined, this.coreMat), 7);
    this.tunOutline = addHidden(scene, new Mesh(undefined, seenThroughGround(outlineMat)), 7.1);
    this.tunGlowOut = addHidden(scene, new Mesh(undefined, seenThroughGround(glowOutMat)), 7.2);
    this.tunGlow = addHidden(scene, new Mesh(undefined, seenThroughGround(glowMat)), 7.3);
    this.tunCore = addHidden(scene, new Mesh(undefined, seenThroughGround(this.coreMat)), 7.4);
    this.dots = addHidden(scene, new Points(new BufferGeometry(), this.dotMat), 8);

    this.#surface = new Ribbon([this.outline, this.core], color, askFrame);
    this.#tunnel = new Ribbon([this.tunOutline, this.tunCore], color, askFrame);
    this.#glowSurface = new Ribbon([this.glowOut, this.glow], null);
    this.#glowTunnel = new Ribbon([this.tunGlowOut, this.tunGlow], null);
  }

  get has(): boolean {
    return this.polys.length > 0 || this.marks.length > 0;
  }

  get hlOn(): boolean {
    return typeof this.hl === 'number' ? this.hl >= 0 : this.hl.length > 0;
  }

  /** Shown from the next `place` on. */
  setData(polys: readonly DrapedPoly[], marks: readonly DrapedMark[] = []): void {
    this.clear();
    this.polys = polys.map(lineOf);
    this.marks = marks.map((mark) => ({ ...mark, x: Number.NaN, z: Number.NaN, h: Number.NaN }));
  }

  clear(): void {
    this.polys = [];
    this.marks = [];
    this.ready = false;
    this.hl = -1;
    this._cutI = 0;
    this.#cutter = new LineCutter();
    this.#isBuilt = false;
    this.#hasDots = false;
    for (const ribbon of this.#ribbons()) ribbon.clear();
    this.#show();
  }

  /** For new data, and whenever the range's frame is another. */
  place(frame: Frame, heightAt: HeightFunction): void {
    this.frameRef = frame;
    for (const line of this.polys) {
      // Elevations from a file belong to the source's points alone.
      if (line.ele) placeSource(line, frame);
      else placePoints(line, frame);
      line._bbox = levelBox(line);
    }
    for (const mark of this.marks) {
      [mark.x, mark.z] = frame.toWorld(mark.lon, mark.lat);
      mark.h = Number.NaN;
    }
    this.redrape(heightAt, true);
  }

  /** Reads the ground under the present points. True when anything is drawn differently. */
  redrape(heightAt: HeightFunction, force = false): boolean {
    if (!this.has) return false;
    const moved = this.polys.filter((line) => readGround(line, heightAt));
    const marksMoved = this.#redrapeMarks(heightAt, force || !this.#isBuilt);
    if (!force && !moved.length && !marksMoved) return false;
    const isAnew = force || !this.#isBuilt;
    if (isAnew) {
      for (const ribbon of this.#ribbons()) ribbon.clear();
      this.#isBuilt = false;
      this.#build(this.polys);
      return true;
    }
    if (!moved.every(isDrawn)) {
      this.#build(moved);
      return true;
    }
    this.#patch(moved);
    return true;
  }

  /**
   * The same in slices that end when `isLate`, with lines only where a glance finds other ground: the surface cut
   * looks closely. Like the other slow steps it has to run to its end before the next begins, or until
   * `clear`.
   */
  *redrapeSlowly(
    heightAt: HeightFunction,
    isLate: () => boolean,
    mayHaveMoved: (x: number, z: number) => boolean = () => true,
  ): Generator<void, boolean> {
    let isChanged = this.#redrapeMarks(heightAt);
    let moved: CutLine[] = [];
    for (const [i, line] of this.polys.entries()) {
      if (hasNewGround(line, heightAt, mayHaveMoved) && readGround(line, heightAt))
        moved.push(line);
      const isLast = i === this.polys.length - 1;
      if (!isLate() && !isLast) continue;
      isChanged ||= moved.length > 0;
      if (moved.every(isDrawn)) this.#patch(moved);
      else yield* this.#buildSlowly(moved, isLate);
      moved = [];
      if (!isLast) yield;
    }
    return isChanged;
  }

  /** Lays lines out that `swap` will draw, in slices. Those that are drawn already keep their ground and cuts. */
  *prepare(
    polys: readonly DrapedPoly[],
    frame: Frame,
    heightAt: HeightFunction,
    isLate: () => boolean,
  ): Generator<void, PreparedLines> {
    const drawn = new Map<ArrayLike<number>, CutLine>();
    for (const line of this.frameRef === frame ? this.polys : []) {
      drawn.set(line.src, line);
      if (isLate()) yield;
    }
    const lines: CutLine[] = [];
    const added: CutLine[] = [];
    for (const poly of polys) {
      const held = drawn.get(poly.lon);
      const look = lookOf(poly);
      if (held && isSameLook(held, look)) {
        lines.push(held);
        continue;
      }
      const line = held ? { ...held, ...look, hd: null } : lineOf(poly);
      if (!held) {
        placePoints(line, frame);
        line._bbox = levelBox(line);
        readGround(line, heightAt);
      }
      setDrawnHeights(line);
      lines.push(line);
      added.push(line);
      if (isLate()) yield;
    }
    return { lines, added };
  }

  /** Draws what was prepared, in slices. The old lines stay in the picture until the new ones are written. */
  *swap(
    { lines, added }: PreparedLines,
    frame: Frame,
    isLate: () => boolean,
  ): Generator<void, void> {
    this.frameRef = frame;
    this.polys = lines;
    this.setHighlight(-1);
    this._cutI = 0;
    this.#cutter = new LineCutter();
    this.#isBuilt = false;
    yield* this.#writeSlowly(added, isLate);
  }

  /**
   * Puts points in where the drawn ground would hide a line, for `budgetMs` at a time. Only while the
   * camera rests, and again until it is done.
   */
  cutStep(
    ground: CutProvider | null | undefined,
    heightAt?: HeightFunction | null,
    budgetMs = 5,
  ): { done: boolean; changed: boolean } {
    const frame = this.frameRef;
    if (!ground?.heightAt || !this.polys.length || !frame) return { done: true, changed: false };
    const startMs = performance.now();
    const changed: CutLine[] = [];
    const isPast = (share: number) => () => performance.now() - startMs >= share * budgetMs;
    const isCutLate = isPast(CUT_SHARE);
    const isWriteLate = isPast(WRITE_SHARE);
    if (this.#surface.isWriting || this.#tunnel.isWriting) {
      this.#surface.write(isWriteLate);
      this.#tunnel.write(isWriteLate);
      return { done: this.#endCut(isWriteLate), changed: true };
    }
    const readHeight = heightAt ?? ground.heightAt;
    while (this._cutI < this.polys.length) {
      const line = this.polys[this._cutI] as CutLine;
      const isNew = line.x
        ? this.#cutter.refine(line, ground, readHeight, frame, this.cut, isCutLate)
        : false;
      if (isNew === null) break;
      this._cutI++;
      if (isNew) changed.push(line);
      if (isCutLate()) break;
    }
    if (changed.length) this.#build(changed, isWriteLate);
    return { done: this.#endCut(isWriteLate), changed: changed.length > 0 };
  }

  /** False while lines are left to cut or to write. */
  #endCut(isLate: () => boolean): boolean {
    if (this._cutI < this.polys.length) return false;
    const ribbons = [this.#surface, this.#tunnel];
    if (ribbons.some((ribbon) => ribbon.isWriting)) return false;
    for (const ribbon of ribbons) if (ribbon.gather(isLate) && ribbon.isWriting) return false;
    this._cutI = 0;
    return true;
  }

  /** Metres as the ground gave them, NaN where it gave none. */
  heightsOf(index: number): Float32Array | null {
    return this.polys[index]?.h ?? null;
  }

  /** A list is known by its identity. True when it changed. */
  setHighlight(hl: number | readonly number[]): boolean {
    if (hl === this.hl) return false;
    this.hl = hl;
    this.#buildGlow();
    this.#show();
    return true;
  }

  /** Fades the lines, not the dots. True when it can be seen. */
  setAlpha(value: number): boolean {
    const alpha = Math.min(1, Math.max(0, value));
    const isSameSide = alpha > HIDDEN_ALPHA === this.alpha > HIDDEN_ALPHA;
    if (Math.abs(alpha - this.alpha) < 0.005 && isSameSide) return false;
    this.alpha = alpha;
    for (const [{ uniforms }, full] of this.#lineMaterials) {
      (uniforms.alpha as IUniform<number>).value = full * alpha;
    }
    this.#show();
    return true;
  }

  /** Before every drawn frame; the size in CSS pixels. */
  frame(widthPx: number, heightPx: number, pixelRatio: number, exaggeration: number): void {
    const { res, exag, pr, curvA, curvB, fadeNear, fadeFar } = this.shared;
    res.value.set(widthPx, heightPx);
    exag.value = exaggeration;
    pr.value = pixelRatio;
    (this.dotMat.uniforms.pxRatio as IUniform<number>).value = pixelRatio;
    const ground = this.#fog?.ts()?.shared;
    if (!this.#fog || !ground?.fogNear || !ground.fogFar) return;
    const hazeEndM = ground.fogFar.value;
    fadeNear.value = ground.fogNear.value * this.#fog.near;
    fadeFar.value = hazeEndM * this.#fog.far;
    // Gone just before the ground under them is.
    if (hazeEndM < FOG_OFF_M) fadeFar.value = Math.min(fadeFar.value, 0.98 * hazeEndM);
    if (ground.curvA && ground.curvB) {
      curvA.value.copy(ground.curvA.value);
      curvB.value.copy(ground.curvB.value);
    } else {
      curvA.value.w = 0;
    }
  }

  /** Answers whether more may follow, in another frame. */
  showMore(): boolean {
    return this.#surface.showMore() || this.#tunnel.showMore();
  }

  dispose(): void {
    for (const object of this.#objects()) {
      this.#scene.remove(object);
      (object.material as ShaderMaterial).dispose();
    }
    for (const ribbon of this.#ribbons()) ribbon.dispose();
    this.dots.geometry.dispose();
  }

  #material(vertexShader: string, fragmentShader: string, own: Record<string, IUniform>) {
    return stripMaterial(vertexShader, fragmentShader, { ...this.shared, ...own });
  }

  #ribbons(): Ribbon[] {
    return [this.#surface, this.#tunnel, this.#glowSurface, this.#glowTunnel];
  }

  #objects(): (Mesh | Points)[] {
    const { outline, core, glowOut, glow, tunOutline, tunCore, tunGlowOut, tunGlow, dots } = this;
    return [outline, core, glowOut, glow, tunOutline, tunCore, tunGlowOut, tunGlow, dots];
  }

  /** `isLate` is the ribbons'. */
  #build(changed: readonly CutLine[], isLate?: () => boolean): void {
    for (const line of changed) setDrawnHeights(line);
    // Without a pause these are one step.
    this.#arrange(changed, never).next();
    this.#write(sorted(changed, never).next().value as SortedLines, isLate);
    this.#rebuildGlow(changed);
    this.#show();
  }

  *#buildSlowly(changed: readonly CutLine[], isLate: () => boolean) {
    for (const line of changed) setDrawnHeights(line);
    yield* this.#writeSlowly(changed, isLate);
  }

  *#writeSlowly(changed: readonly CutLine[], isLate: () => boolean) {
    yield* this.#arrange(changed, isLate);
    this.#write(yield* sorted(changed, isLate), isLate);
    while (this.#surface.isWriting || this.#tunnel.isWriting) {
      yield;
      this.#surface.write(isLate);
      this.#tunnel.write(isLate);
    }
    this.#rebuildGlow(changed);
    this.#show();
  }

  #patch(moved: readonly CutLine[]): void {
    for (const line of moved) setDrawnHeights(line);
    for (const ribbon of this.#ribbons()) ribbon.patch(moved);
    this.#show();
  }

  /** Tells the ribbons which lines are theirs, if any of these is new to them. */
  *#arrange(changed: readonly CutLine[], isLate: () => boolean): Generator<void, void> {
    const isWritten = (line: CutLine) => this.#surface.has(line) || this.#tunnel.has(line);
    if (this.#isBuilt && changed.every((line) => isWritten(line) || !line._inGeo)) return;
    const { surface, tunnel } = yield* sorted(this.polys, isLate);
    const drawn = surface.length + tunnel.length;
    this.ready = this.#isPartial ? drawn > 0 : drawn === this.polys.length;
    yield* this.#surface.set(surface, isLate);
    yield* this.#tunnel.set(tunnel, isLate);
    this.#isBuilt = true;
  }

  #write({ surface, tunnel }: SortedLines, isLate?: () => boolean): void {
    this.#surface.change(surface, isLate);
    this.#tunnel.change(tunnel, isLate);
  }

  #rebuildGlow(changed: readonly CutLine[]): void {
    if (this.#highlighted().some((line) => changed.includes(line))) this.#buildGlow();
  }

  #highlighted(): CutLine[] {
    const indices = typeof this.hl === 'number' ? [this.hl] : this.hl;
    return indices.flatMap((index) => this.polys[index] ?? []);
  }

  #buildGlow(): void {
    const lines = this.#highlighted().filter(({ hd }) => hd);
    for (const [ribbon, isIn] of [
      [this.#glowSurface, isOnSurface],
      [this.#glowTunnel, isUnderground],
    ] as const) {
      ribbon.set(lines.filter(isIn), never).next();
      ribbon.change(lines.filter(isIn));
    }
  }

  #redrapeMarks(heightAt: HeightFunction, force = false): boolean {
    let isMoved = false;
    for (const mark of this.marks) {
      const height = heightAt(mark.x, mark.z);
      if (!hasMoved(mark.h, height)) continue;
      mark.h = height;
      isMoved = true;
    }
    if (force || isMoved) this.#buildDots();
    if (isMoved) this.#show();
    return isMoved;
  }

  #buildDots(): void {
    // A dot without ground would hang at sea level.
    const grounded = this.marks.filter(({ h }) => Number.isFinite(h));
    const marks = this.#isPartial || grounded.length === this.marks.length ? grounded : [];
    const position = marks.flatMap(({ x, z, h }) => [x, h, z]);
    const kind = marks.map((mark) => (mark.kind ? 1 : 0));
    this.dots.geometry.dispose();
    this.dots.geometry = new BufferGeometry()
      .setAttribute('position', new BufferAttribute(new Float32Array(position), 3))
      .setAttribute('kind', new BufferAttribute(new Float32Array(kind), 1));
    this.dots.geometry.boundingSphere = new Sphere(); // as for the strips
    this.#hasDots = marks.length > 0;
  }

  #show(): void {
    const areLinesOn = this.ready && this.alpha > HIDDEN_ALPHA;
    const isGlowOn = areLinesOn && this.hlOn;
    this.outline.visible = this.core.visible = areLinesOn && !this.#surface.isEmpty;
    this.tunOutline.visible = this.tunCore.visible = areLinesOn && !this.#tunnel.isEmpty;
    this.glowOut.visible = this.glow.visible = isGlowOn && !this.#glowSurface.isEmpty;
    this.tunGlowOut.visible = this.tunGlow.visible = isGlowOn && !this.#glowTunnel.isEmpty;
    this.dots.visible = this.#hasDots;
  }
}

/** Shares the uniforms, so that one write reaches both. */
function seenThroughGround(material: ShaderMaterial): ShaderMaterial {
  const twin = material.clone();
  twin.uniforms = material.uniforms;
  twin.depthTest = false;
  return twin;
}

const never = () => false;
const isDrawn = ({ _inGeo }: DrapedPolyState) => _inGeo;
const isOnSurface = ({ dash, chord }: DrapedPolyState) => dash < 6 && !chord;
const isUnderground = (line: DrapedPolyState) => !isOnSurface(line);

/** Those of them that are drawn. */
interface SortedLines {
  readonly surface: readonly CutLine[];
  readonly tunnel: readonly CutLine[];
}

function* sorted(lines: readonly CutLine[], isLate: () => boolean): Generator<void, SortedLines> {
  const surface: CutLine[] = [];
  const tunnel: CutLine[] = [];
  for (const line of lines) {
    if (isDrawn(line)) (isOnSurface(line) ? surface : tunnel).push(line);
    if (isLate()) yield;
  }
  return { surface, tunnel };
}

type Look = Pick<DrapedPolyState, 'color' | 'wmul' | 'dash' | 'halo' | 'chord'>;

const lookOf = ({ color, wmul, dash, halo, chord }: DrapedPoly): Look => ({
  color: color ?? null,
  wmul: wmul ?? 1,
  dash: dash === true ? 1 : Math.trunc(Number(dash) || 0),
  halo: halo ? 1 : 0,
  chord: chord ?? false,
});

const isSameLook = (a: Look, b: Look) =>
  a.color === b.color &&
  a.wmul === b.wmul &&
  a.dash === b.dash &&
  a.halo === b.halo &&
  a.chord === b.chord;

function lineOf(poly: DrapedPoly): CutLine {
  const { lon, lat, ele, offsets } = poly;
  return {
    ...lookOf(poly),
    src: lon,
    srcLat: lat,
    sourceCount: lon.length,
    lon,
    lat,
    ele: ele ?? null,
    offsets: offsets?.length === lon.length ? offsets : null,
    x: null,
    z: null,
    h: new Float32Array(lon.length).fill(Number.NaN),
    hd: null,
    _bbox: null,
    _inGeo: false,
  };
}

/** So many points after each other mostly lie on ground that changes as one. */
const GLANCE_POINTS = 24;

function hasNewGround(
  { x, z, h }: CutLine,
  heightAt: HeightFunction,
  mayHaveMoved: (x: number, z: number) => boolean,
): boolean {
  if (!x || !z) return false;
  const last = h.length - 1;
  for (let i = 0; ; i = Math.min(last, i + GLANCE_POINTS)) {
    const px = x[i] as number;
    const pz = z[i] as number;
    if (mayHaveMoved(px, pz) && hasMoved(h[i] as number, heightAt(px, pz))) return true;
    if (i >= last) return false;
  }
}

/** True when a height moved enough to be seen. What cannot be read keeps its last height. */
function readGround({ x, z, h }: CutLine, heightAt: HeightFunction): boolean {
  if (!x || !z) return false;
  let moved = false;
  for (let i = 0; i < h.length; i++) {
    const height = heightAt(x[i] as number, z[i] as number);
    if (!hasMoved(h[i] as number, height)) continue;
    h[i] = height;
    moved = true;
  }
  return moved;
}

function levelBox({ x, z }: CutLine): DrapedPolyState['_bbox'] {
  const [up, down] = [Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY];
  return [...rangeOf(x ?? []), up, down, ...rangeOf(z ?? [])];
}

function setDrawnHeights(line: CutLine): void {
  line.hd = drawnHeights(line);
  line._inGeo = line.hd !== null;
  if (line.hd && line._bbox) [line._bbox[2], line._bbox[3]] = rangeOf(line.hd);
}

function rangeOf(values: ArrayLike<number>): [min: number, max: number] {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (let i = 0; i < values.length; i++) {
    min = Math.min(min, values[i] as number);
    max = Math.max(max, values[i] as number);
  }
  return [min, max];
}
