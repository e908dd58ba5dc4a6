// Runs in the page: the queue with a real renderer, compressed pictures and errors of the GPU.
import {
  CompressedTexture,
  DataTexture,
  LinearFilter,
  LinearMipmapLinearFilter,
  Mesh,
  MeshBasicMaterial,
  OrthographicCamera,
  PlaneGeometry,
  RGB_S3TC_DXT1_Format,
  Scene,
  type Texture,
  WebGLRenderer,
} from 'three';
import { browserRuntime } from '../../client/core/runtime.ts';
import { outliveContexts } from '../../client/ground/lost-context.ts';
import { createUploads } from '../../client/ground/uploads.ts';

const SIDE = 8;
/** In 5, 6 and 5 bits. */
const RED = 0xf800;

/** One colour in BC1, with all its levels: a block holds two colours and 16 indices. */
function redPicture(): CompressedTexture {
  const mips = [8, 4, 2, 1].map((side) => {
    const blocks = new Uint16Array(4 * Math.ceil(side / 4) ** 2);
    for (let at = 0; at < blocks.length; at += 4) blocks[at] = RED;
    return { data: new Uint8Array(blocks.buffer), width: side, height: side };
  });
  const texture = new CompressedTexture(mips as never, SIDE, SIDE, RGB_S3TC_DXT1_Format);
  texture.minFilter = LinearMipmapLinearFilter;
  texture.magFilter = LinearFilter;
  texture.needsUpdate = true;
  return texture;
}

function setup() {
  const renderer = new WebGLRenderer();
  const gl = renderer.getContext() as WebGL2RenderingContext;
  const warnings: string[] = [];
  const uploads = createUploads(browserRuntime, (message) => warnings.push(message));
  uploads.renderer = renderer;
  const camera = new OrthographicCamera(-1, 1, 1, -1, -1, 1);
  renderer.setSize(SIDE, SIDE, false);
  const colourOf = (map: Texture) => {
    const scene = new Scene();
    scene.add(new Mesh(new PlaneGeometry(2, 2), new MeshBasicMaterial({ map })));
    renderer.render(scene, camera);
    const pixel = new Uint8Array(4);
    gl.readPixels(SIDE / 2, SIDE / 2, 1, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixel);
    return [...pixel.slice(0, 3)];
  };
  return { renderer, gl, warnings, uploads, colourOf };
}

/**
 * Three pictures: a sound one, one whose data the GPU refused at first, and one that it refuses for good.
 */
export async function refusedByGpu() {
  const { renderer, gl, warnings, uploads, colourOf } = setup();
  const [sound, late, broken] = [redPicture(), redPicture(), redPicture()];
  const whole = late.mipmaps![0].data;
  for (const texture of [late, broken]) texture.mipmaps![0].data = new Uint8Array(3);
  const given: string[] = [];
  const pictures = { sound, late, broken };
  const answers = Object.entries(pictures).map(([name, texture]) =>
    uploads.add(texture, () => given.push(name)),
  );
  while (uploads.q.length) uploads.pump();
  const uploaded = await Promise.all(answers);
  late.mipmaps![0].data = whole;
  const lost = uploads.check();
  const colours = [colourOf(sound), colourOf(late)];
  const levels = Object.values(pictures).map(({ mipmaps }) => mipmaps!.length);
  const glError = gl.getError();
  renderer.dispose();
  return { uploaded, lost, given, warnings, colours, levels, glError };
}

/** Pumps while the context is lost, and again once it is back, when a picture from before is let go of. */
export async function lostContext() {
  const { renderer, gl, uploads, colourOf } = setup();
  outliveContexts(renderer);
  const older = new DataTexture(Uint8Array.of(255, 0, 0, 255), 1, 1);
  older.needsUpdate = true;
  colourOf(older);
  const texture = new DataTexture(Uint8Array.of(0, 255, 0, 255), 1, 1);
  texture.needsUpdate = true;
  const answer = uploads.add(texture);
  const canvas = renderer.domElement;
  /** A step later: only then is the event handled, and the context can be restored. */
  const told = (event: string) =>
    new Promise((done) => {
      canvas.addEventListener(event, () => setTimeout(done), { once: true });
    });
  const extension = gl.getExtension('WEBGL_lose_context')!;
  const lost = told('webglcontextlost');
  extension.loseContext();
  await lost;
  const whileLost = [uploads.pump(), uploads.q.length];
  const restored = told('webglcontextrestored');
  extension.restoreContext();
  await restored;
  const after = [uploads.pump(), uploads.q.length];
  const [isUploaded, colour] = [await answer, colourOf(texture)];
  older.dispose();
  const glError = gl.getError();
  renderer.dispose();
  return { whileLost, after, isUploaded, colour, glError };
}
