// A copy of the map as it is on the screen: it is blurred for the panels, and put back when only they move.
import { FramebufferTexture, LinearFilter, type Texture, Vector2, type WebGLRenderer } from 'three';
import { passMaterial, type ScreenPass } from './screen-pass.ts';

const COPY_FRAG = `
precision highp float;
uniform sampler2D src;
in vec2 at;
out vec4 drawn;
void main() {
  drawn = vec4(texture(src, at).rgb, 1.0);
}`;

export class CapturedMap {
  readonly #renderer: WebGLRenderer;
  readonly #pass: ScreenPass;
  readonly copy = passMaterial(COPY_FRAG, { uniforms: { src: { value: null } } });
  readonly #size = new Vector2();
  #texture: FramebufferTexture | null = null;

  constructor(renderer: WebGLRenderer, pass: ScreenPass) {
    this.#renderer = renderer;
    this.#pass = pass;
  }

  /** Null before the first copy. */
  get texture(): Texture | null {
    return this.#texture;
  }

  take(): Texture {
    const { x, y } = this.#renderer.getDrawingBufferSize(this.#size);
    const { width, height } = this.#texture?.image ?? {};
    if (!this.#texture || width !== x || height !== y) {
      this.drop();
      this.#texture = new FramebufferTexture(x, y);
      this.#texture.minFilter = LinearFilter;
      this.#texture.magFilter = LinearFilter;
    }
    this.#renderer.copyFramebufferToTexture(this.#texture);
    return this.#texture;
  }

  putBack(): void {
    this.copy.uniforms.src.value = this.#texture;
    this.#pass.draw(this.copy, null);
  }

  drop(): void {
    this.#texture?.dispose();
    this.#texture = null;
  }
}
