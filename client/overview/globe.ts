// The Earth around the ranges, from far out: one mesh that follows the map's bend, and wears a picture of land
// and sea once that has come.
import {
  ClampToEdgeWrapping,
  DataTexture,
  LinearFilter,
  LinearMipmapLinearFilter,
  Mesh,
  NoColorSpace,
  type PixelFormat,
  RedFormat,
  RepeatWrapping,
  RGBAFormat,
  type Scene,
  Texture,
  type Vector3,
} from 'three';
import { cellIndex, cellSW, type Frame } from '../geo/frame.ts';
import { type BendParams, setCurveUniforms } from '../geo/globe-bend.ts';
import type { GeoBox } from '../geo/rectangles.ts';
import type { Upload } from '../ground/upload-queue.ts';
import type { Globe } from '../map/ports/overview.ts';
import { globeGeometry } from './globe-mesh.ts';
import { type GlobeUniforms, globeMaterial, globeUniforms } from './globe-shader.ts';

interface PictureFile {
  readonly file: string;
  readonly bytes?: number;
  /** Changes with the file, which is cached for good. */
  readonly v?: string;
}

const WORLD = ['look', 'light', 'shores'] as const;
const NEAR = ['nearLight', 'nearShores'] as const;

/** `globe/index.json` of the terrain release. */
interface GlobeIndex {
  readonly attribution?: string;
  /** What the pictures whose names begin with it cover. */
  readonly near: GeoBox;
  readonly pictures: Readonly<Record<(typeof WORLD | typeof NEAR)[number], PictureFile>>;
}

export interface GlobeOptions {
  /** Of the terrain release. */
  readonly root: string;
  /** Leaves out the sharper pictures. */
  readonly coarse: boolean;
  readonly upload: Upload;
  poke(): void;
  readonly reads: {
    json(url: string): Promise<unknown>;
    bitmap(url: string, bytes: number, label: string): Promise<ImageBitmap>;
  };
}

const RAD = Math.PI / 180;
const ANISOTROPY = 4;

function earthTexture(bitmap: ImageBitmap, format: PixelFormat, isWorld: boolean): Texture {
  const texture = new Texture(bitmap);
  texture.format = format;
  texture.flipY = false;
  texture.colorSpace = NoColorSpace;
  texture.wrapS = isWorld ? RepeatWrapping : ClampToEdgeWrapping;
  texture.minFilter = LinearMipmapLinearFilter;
  texture.anisotropy = ANISOTROPY;
  texture.needsUpdate = true;
  return texture;
}

export class EarthGlobe implements Globe {
  readonly u: GlobeUniforms = globeUniforms();
  attribution = '';
  readonly #mesh = new Mesh(undefined, globeMaterial(this.u));
  readonly #options: GlobeOptions;
  #frame: Frame | null = null;
  #footprint: DataTexture | null = null;
  /** What the last picture was drawn from; empty while nothing of it holds. */
  #drawn: readonly unknown[] = [];

  constructor(scene: Scene, options: GlobeOptions) {
    this.#options = options;
    this.#mesh.visible = false;
    this.#mesh.frustumCulled = false;
    scene.add(this.#mesh);
  }

  async load(): Promise<boolean> {
    const index = await this.#options.reads.json(`${this.#options.root}/globe/index.json`).then(
      (answer) => answer as GlobeIndex,
      () => null,
    );
    if (!index) return false;
    const { u } = this;
    if (!(await this.#wear(index, WORLD))) return false;
    u.hasEarth.value = 1;
    this.attribution = index.attribution ?? '';
    this.#changed();
    if (!this.#options.coarse) void this.#sharpen(index);
    return true;
  }

  async #sharpen(index: GlobeIndex): Promise<void> {
    if (!(await this.#wear(index, NEAR))) return;
    this.u.nearRect.value.set(...partOfEarth(index.near));
    this.u.hasNear.value = 1;
    this.#changed();
  }

  /** False when one of the pictures is missing. */
  async #wear(index: GlobeIndex, names: typeof WORLD | typeof NEAR): Promise<boolean> {
    const pictures = await this.#read(index, names);
    if (!pictures) return false;
    const textures = pictures.map(({ name, bitmap }) => {
      const format = name === 'look' ? RGBAFormat : RedFormat;
      return { name, texture: earthTexture(bitmap, format, names === WORLD) };
    });
    // All in one frame would hold it up. What fails goes with the first drawing.
    await Promise.all(textures.map(({ texture }) => this.#options.upload(texture, () => true)));
    for (const { name, texture } of textures) this.u[name].value = texture;
    return true;
  }

  setFootprint(cells: readonly string[]): void {
    const corners = cells
      .map(cellSW)
      .map(([lon, lat]) => [cellIndex(lon), cellIndex(lat)] as const);
    if (!corners.length) return;
    // A clear rim: what lies outside takes the colour of the texture's edge.
    const columns = corners.map(([column]) => column);
    const rows = corners.map(([, row]) => row);
    const [west, south] = [Math.min(...columns) - 1, Math.min(...rows) - 1];
    const [east, north] = [Math.max(...columns) + 2, Math.max(...rows) + 2];
    const [width, height] = [east - west, north - south];
    const bytes = new Uint8Array(width * height);
    for (const [column, row] of corners) bytes[(north - 1 - row) * width + column - west] = 255;
    const texture = new DataTexture(bytes, width, height, RedFormat);
    texture.magFilter = LinearFilter;
    texture.minFilter = LinearFilter;
    texture.unpackAlignment = 1;
    texture.needsUpdate = true;
    this.#footprint?.dispose();
    this.#footprint = texture;
    this.u.footprint.value = texture;
    this.u.footRect.value.set(...partOfEarth([west / 10, south / 10, east / 10, north / 10]));
    this.#changed();
  }

  setFrame(frame: Frame): void {
    this.#frame = frame;
    this.#changed();
  }

  update(bend: BendParams | null, on: boolean, drop: number, sunDir: Vector3): boolean {
    const frame = this.#frame;
    const isOn = on && frame !== null;
    const { k = 0, xT = 0, zT = 0 } = bend ?? {};
    const drawn = isOn ? [k, xT, zT, drop, sunDir.x, sunDir.y, sunDir.z] : [0];
    if (
      drawn.length === this.#drawn.length &&
      drawn.every((value, i) => value === this.#drawn[i])
    ) {
      return false;
    }
    this.#drawn = drawn;
    const wasOn = this.#mesh.visible;
    this.#mesh.visible = isOn;
    if (!isOn) return wasOn;
    // Many visits never go so far out.
    if (!this.#mesh.geometry.index) this.#mesh.geometry = globeGeometry();
    const [lon, lat] = frame.toGeo(xT, zT);
    const { u } = this;
    u.lookAt.value.set(xT, zT, lon * RAD, lat * RAD);
    u.mPerRad.value.set(frame.kx / RAD, frame.ky / RAD);
    u.drop.value = drop;
    u.sunDir.value.copy(sunDir);
    setCurveUniforms(u, bend);
    return true;
  }

  /** All of them, or null when one is missing. */
  async #read<Name extends keyof GlobeIndex['pictures']>(
    { pictures }: GlobeIndex,
    names: readonly Name[],
  ) {
    const { reads, root } = this.#options;
    const answers = await Promise.allSettled(
      names.map(async (name) => {
        const { file, bytes = 0, v } = pictures[name];
        const url = `${root}/globe/${file}${v ? `?v=${v}` : ''}`;
        return { name, bitmap: await reads.bitmap(url, bytes, 'overview') };
      }),
    );
    const read = answers.flatMap((answer) => (answer.status === 'fulfilled' ? [answer.value] : []));
    if (read.length === names.length) return read;
    for (const { bitmap } of read) bitmap.close();
    return null;
  }

  #changed(): void {
    this.#drawn = [];
    this.#options.poke();
  }
}

/** As parts of the way around the Earth and from its north pole down, from the north-west corner. */
function partOfEarth([w, s, e, n]: GeoBox): [
  left: number,
  top: number,
  width: number,
  height: number,
] {
  return [(w + 180) / 360, (90 - n) / 180, (e - w) / 360, (n - s) / 180];
}
