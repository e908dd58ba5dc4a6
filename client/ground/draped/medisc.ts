// How sure the device is of where its user stands: a pale disc on the ground around the position dot.
import {
  BufferAttribute,
  BufferGeometry,
  Color,
  DoubleSide,
  LinearSRGBColorSpace,
  Mesh,
  type Scene,
  ShaderMaterial,
} from 'three';
import type { HeightFunction } from '../ground-questions.ts';

const SEG = 72;

const VERT = `uniform float exag;
uniform float lift;
varying vec2 vFlat;
void main() {
  vFlat = position.xz;
  gl_Position = projectionMatrix * modelViewMatrix
    * vec4(position.x, position.y * exag + lift, position.z, 1.0);
}`;

const FRAG = `uniform vec3 colour;
uniform float fillA;
uniform float ringA;
uniform float radius;
varying vec2 vFlat;
void main() {
  float r = length(vFlat);
  float pixelM = max(fwidth(r), 1e-4);
  float fill = 1.0 - smoothstep(radius - 1.5 * pixelM, radius, r);
  float ring = 1.0 - smoothstep(0.45 * pixelM, 1.5 * pixelM, abs(r - radius));
  float a = max(fillA * fill, ringA * ring);
  if (a < 0.004) discard;
  gl_FragColor = vec4(colour, a);
}`;

export class MeDisc {
  /** Metres of the range's frame. */
  x = 0;
  z = 0;
  radius = 0;
  heightFn: HeightFunction | null = null;
  visible = false;
  readonly uniforms = {
    exag: { value: 1 },
    lift: { value: 1.6 },
    colour: { value: new Color().setHex(0x4285f4, LinearSRGBColorSpace) },
    fillA: { value: 0.16 },
    ringA: { value: 0.5 },
    radius: { value: 0 },
  };
  readonly mesh: Mesh<BufferGeometry, ShaderMaterial>;
  readonly #scene: Scene;
  /** The centre, then the rim from east to south; each as x and z from the fix, and its raw height. */
  readonly #points = new BufferAttribute(new Float32Array(3 * (SEG + 1)), 3);

  constructor(scene: Scene) {
    this.#scene = scene;
    const fan = Array.from({ length: SEG }, (_, i) => [0, i + 1, ((i + 1) % SEG) + 1]).flat();
    const geometry = new BufferGeometry()
      .setAttribute('position', this.#points)
      .setIndex(new BufferAttribute(new Uint32Array(fan), 1));
    const material = new ShaderMaterial({
      vertexShader: VERT,
      fragmentShader: FRAG,
      uniforms: this.uniforms,
      transparent: true,
      depthWrite: false,
      depthTest: false,
      side: DoubleSide,
    });
    this.mesh = new Mesh(geometry, material);
    this.mesh.renderOrder = 9;
    this.mesh.frustumCulled = false;
    this.mesh.visible = false;
    scene.add(this.mesh);
  }

  place(x: number, z: number, radiusM: number, heightAt: HeightFunction | null): void {
    this.x = x;
    this.z = z;
    this.heightFn = heightAt;
    this.#setRadius(Number.isFinite(radiusM) ? Math.max(0, radiusM) : 0);
    this.mesh.position.set(x, 0, z);
    this.rebuild();
  }

  rebuild(): void {
    const centreM = this.#heightAt(0, 0, 0);
    this.#points.setXYZ(0, 0, centreM, 0);
    for (let i = 0; i < SEG; i++) {
      const angle = (2 * Math.PI * i) / SEG;
      const [dx, dz] = [Math.cos(angle) * this.radius, Math.sin(angle) * this.radius];
      this.#points.setXYZ(i + 1, dx, this.#heightAt(dx, dz, centreM), dz);
    }
    this.#points.needsUpdate = true;
  }

  /** The ground under the disc is another. */
  redrape(): void {
    if (this.radius > 0 && this.heightFn) this.rebuild();
  }

  setVisible(isOn: boolean): void {
    this.visible = isOn && this.radius > 0;
    if (this.mesh.visible !== this.visible) this.mesh.visible = this.visible;
  }

  frame(exaggeration: number): void {
    this.uniforms.exag.value = exaggeration;
  }

  clear(): void {
    this.#setRadius(0);
    this.setVisible(false);
  }

  dispose(): void {
    this.#scene.remove(this.mesh);
    this.mesh.geometry.dispose();
    this.mesh.material.dispose();
  }

  #setRadius(radiusM: number): void {
    this.radius = radiusM;
    this.uniforms.radius.value = radiusM;
  }

  #heightAt(dx: number, dz: number, otherwiseM: number): number {
    const height = this.heightFn?.(this.x + dx, this.z + dz) ?? Number.NaN;
    return Number.isFinite(height) ? height : otherwiseM;
  }
}
