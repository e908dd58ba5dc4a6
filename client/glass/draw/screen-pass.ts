// Draws a shader over a whole picture or the whole screen.
import {
  BufferGeometry,
  Camera,
  Float32BufferAttribute,
  GLSL3,
  LinearFilter,
  type Material,
  Mesh,
  RawShaderMaterial,
  type ShaderMaterialParameters,
  type WebGLRenderer,
  WebGLRenderTarget,
} from 'three';

const VERTEX = `
in vec3 position;
out vec2 at;
void main() {
  at = 0.5 * position.xy + 0.5;
  gl_Position = vec4(position, 1.0);
}`;

/** Reads and writes colours as they are shown: no picture of the glass knows linear light. */
export const picture = (): WebGLRenderTarget =>
  new WebGLRenderTarget(1, 1, {
    minFilter: LinearFilter,
    magFilter: LinearFilter,
    depthBuffer: false,
  });

export const flatMaterial = (parameters: ShaderMaterialParameters): RawShaderMaterial =>
  new RawShaderMaterial({
    glslVersion: GLSL3,
    depthTest: false,
    depthWrite: false,
    ...parameters,
  });

/** `at` runs over the picture from its lower left corner. */
export const passMaterial = (fragment: string, parameters: ShaderMaterialParameters) =>
  flatMaterial({ vertexShader: VERTEX, fragmentShader: fragment, ...parameters });

export class ScreenPass {
  readonly #renderer: WebGLRenderer;
  readonly #camera = new Camera();
  /** One triangle, of which the screen is the middle. */
  readonly #mesh: Mesh<BufferGeometry, Material> = new Mesh(
    new BufferGeometry().setAttribute(
      'position',
      new Float32BufferAttribute([-1, -1, 0, 3, -1, 0, -1, 3, 0], 3),
    ),
  );

  constructor(renderer: WebGLRenderer) {
    this.#renderer = renderer;
    this.#mesh.frustumCulled = false;
  }

  /** What `draw` draws with the material. */
  sample(material: RawShaderMaterial): Mesh {
    return new Mesh(this.#mesh.geometry, material);
  }

  /** Without a target, onto the screen. */
  draw(material: RawShaderMaterial, target: WebGLRenderTarget | null): void {
    this.#mesh.material = material;
    this.over(this.#mesh, target);
  }

  /** What is there already stays under it. */
  over(mesh: Mesh, target: WebGLRenderTarget | null): void {
    const renderer = this.#renderer;
    const { autoClear } = renderer;
    renderer.autoClear = false;
    renderer.setRenderTarget(target);
    renderer.render(mesh, this.#camera);
    renderer.setRenderTarget(null); // whoever draws next means the screen
    renderer.autoClear = autoClear;
  }
}
