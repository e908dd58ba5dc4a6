// What lines drawn as strips in the scene have in common, on the ground and in the air. Every point has two vertices,
// one on each edge, and every strip its first and last point twice, so that a point's neighbours are read from the
// same numbers, one point off.
import {
  BufferGeometry,
  Color,
  DoubleSide,
  InterleavedBuffer,
  InterleavedBufferAttribute,
  type IUniform,
  LinearSRGBColorSpace,
  type Object3D,
  type Scene,
  ShaderMaterial,
  Sphere,
  type TypedArray,
} from 'three';

/** Where each attribute starts among the numbers of a vertex, and its size. */
export type StripAttributes = Readonly<Record<string, readonly [offset: number, size: number]>>;

/** Without an index. */
export function stripGeometry(
  numbers: Float32Array,
  stride: number,
  attributes: StripAttributes,
): BufferGeometry {
  const geometry = new BufferGeometry();
  const buffer = new InterleavedBuffer(numbers, stride);
  for (const [name, [offset, size]] of Object.entries(attributes)) {
    geometry.setAttribute(name, new InterleavedBufferAttribute(buffer, size, offset));
  }
  // The renderer only sorts by it, and would go through every vertex to find it.
  geometry.boundingSphere = new Sphere();
  return geometry;
}

/** Six corners for each piece between two points. */
export function writeTriangles(
  index: TypedArray,
  from: number,
  to: number,
  firstVertex: number,
): void {
  for (let at = from, q = firstVertex; at < to; q += 2) {
    index[at++] = q;
    index[at++] = q + 1;
    index[at++] = q + 2;
    index[at++] = q + 1;
    index[at++] = q + 3;
    index[at++] = q + 2;
  }
}

/** 0xRRGGBB as displayed. */
export const displayed = (hex: number) => new Color().setHex(hex, LinearSRGBColorSpace);

export const stripMaterial = (
  vertexShader: string,
  fragmentShader: string,
  uniforms: Record<string, IUniform>,
) =>
  new ShaderMaterial({
    vertexShader,
    fragmentShader,
    uniforms,
    transparent: true,
    depthWrite: false,
    side: DoubleSide,
  });

/** So small a part of an order that no other order lies between. */
const TURN = 1e-6;
const TURNS = 10_000;
let added = 0;

/**
 * Hidden at first. Its vertices move in the shader, where no culling looks. Objects of one order are drawn as they
 * were added, each with its children, however late those come.
 */
export function addHidden<T extends Object3D>(scene: Scene, object: T, order: number): T {
  object.renderOrder = order + TURN * (added++ % TURNS);
  object.frustumCulled = false;
  object.visible = false;
  scene.add(object);
  return object;
}
