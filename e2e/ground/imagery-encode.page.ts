// Runs in the page: pictures through the real workers, onto the GPU and back.
import {
  CompressedTexture,
  type CompressedTextureMipmap,
  LinearFilter,
  LinearMipmapLinearFilter,
  Mesh,
  MeshBasicMaterial,
  OrthographicCamera,
  PlaneGeometry,
  Scene,
  SRGBColorSpace,
  Texture,
  WebGLRenderer,
} from 'three';
import { capsFromGL, pickSRGBFormat, probeSRGBUpload } from '../../client/gpuenc/device-formats.ts';
import type { BlockFormat } from '../../client/gpuenc/formats.ts';
import { decodeForTest } from '../../client/gpuenc/gpuenc.ts';
import { canUseWorkerEncode, gpuPool, warmUp } from '../../client/ground/pictures/gpu-pool.ts';
import { encodePicture } from '../../client/ground/pictures/imagery-jobs.ts';
import type {
  TileListAnswer,
  TileListRequest,
} from '../../client/ground/pictures/imagery-protocol.ts';

const SIDE = 256;

/** Snow and woods under slanting light, with the sharp edges of shadows. */
async function landscape(): Promise<ImageBitmap> {
  const image = new ImageData(SIDE, SIDE);
  for (let at = 0; at < SIDE * SIDE; at++) {
    const [x, y] = [at % SIDE, Math.floor(at / SIDE)];
    const ridge = Math.sin(x / 23) * Math.cos(y / 31);
    const [r, g, b] = ridge > 0.1 ? [205, 212, 224] : [62, 80, 54];
    const light = 30 * Math.sin((x + 2 * y) / 40);
    // The light adds at most 30 either way, so values stay between 24 and 254 and none is clipped.
    image.data.set([r + light, g + light, b + light, 255], at * 4);
  }
  return createImageBitmap(image);
}

function drawer() {
  const renderer = new WebGLRenderer({ alpha: true });
  const camera = new OrthographicCamera(-1, 1, 1, -1, -1, 1);
  return {
    renderer,
    /** Its pixels at that size, after the colours' way to linear light and back. */
    draw(texture: Texture, sidePx: number): Uint8Array {
      renderer.setSize(sidePx, sidePx, false);
      const scene = new Scene();
      // The plane fills the camera's view exactly, so at SIDE pixels each texel meets one pixel,
      // and at a quarter of that the smaller mip levels are used.
      scene.add(new Mesh(new PlaneGeometry(2, 2), new MeshBasicMaterial({ map: texture })));
      renderer.render(scene, camera);
      const gl = renderer.getContext();
      const pixels = new Uint8Array(sidePx * sidePx * 4);
      // The pixels must be read in the same turn as the drawing: this renderer doesn't preserve
      // its buffer once it has been shown.
      gl.readPixels(0, 0, sidePx, sidePx, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
      return pixels;
    },
  };
}

function compressedTexture(mips: CompressedTextureMipmap[], glFormat: number): Texture {
  const texture = new CompressedTexture(mips, SIDE, SIDE, glFormat as never);
  texture.colorSpace = SRGBColorSpace;
  // This filter needs the full chain of mips down to one pixel; with levels lacking the texture
  // would not be complete.
  texture.minFilter = LinearMipmapLinearFilter;
  texture.magFilter = LinearFilter;
  texture.needsUpdate = true;
  return texture;
}

/**
 * Both arrays must be equally long. Alpha counts among the values, so where both pictures are
 * opaque it lowers the mean.
 */
const rms = (a: Uint8Array, b: Uint8Array) =>
  Math.sqrt(a.reduce((sum, value, at) => sum + (value - b[at]) ** 2, 0) / a.length);

/** How far the drawn picture is from its source, at full size and at a quarter of it. */
export async function drawCompressed(format: BlockFormat) {
  const { renderer, draw } = drawer();
  const source = new Texture(await landscape());
  source.colorSpace = SRGBColorSpace;
  // Compressed blocks can't be flipped while they are uploaded, so the source isn't either, and
  // both stand the same way up.
  source.flipY = false;
  source.needsUpdate = true;
  await warmUp(format);
  // The encoder gets a bitmap of its own, so whatever it does with it leaves the source of the
  // comparison alone.
  const picture = await gpuPool.encode(await landscape(), format, undefined, { nowait: true });
  if (!picture) throw new Error('not encoded');
  const texture = compressedTexture(picture.mips, picture.glFormat);
  const [full, quarter] = [SIDE, SIDE / 4].map((px) => rms(draw(texture, px), draw(source, px)));
  // Read after both drawings and before the renderer goes, so an error from the upload or the
  // drawing shows here.
  const glError = renderer.getContext().getError();
  renderer.dispose();
  return { bytes: picture.bytes, full, quarter, glError };
}

/** One pixel is not quite opaque. */
export async function encodeWithHole(format: BlockFormat) {
  const image = new ImageData(new Uint8ClampedArray(8 * 8 * 4).fill(255), 8, 8);
  // Pixel 37 is column 5 of row 4, and the fourth of its bytes is alpha: 254 in place of 255.
  image.data[4 * 37 + 3] = 254;
  const picture = await gpuPool.encode(await createImageBitmap(image), format);
  return picture?.mips.length ?? null;
}

/** In a browser that answers with white whatever a canvas shows. */
export async function encodeGuarded(): Promise<unknown> {
  // The replacement stays for the life of the page, so later reads of such canvases here give
  // white too. Workers have their own prototypes and aren't touched.
  OffscreenCanvasRenderingContext2D.prototype.getImageData = (_x, _y, w: number, h: number) =>
    new ImageData(new Uint8ClampedArray(w * h * 4).fill(255), w, h);
  return encodePicture({ id: 1, bmp: await landscape(), w: 0, h: 0, format: 'bc1' });
}

export function device() {
  const gl = document.createElement('canvas').getContext('webgl2')!;
  // Bound before the choice and the probes, so that `keptBinding`, evaluated last, tells whether
  // they put the caller's texture back.
  const bound = gl.createTexture();
  gl.bindTexture(gl.TEXTURE_2D, bound);
  const formats: BlockFormat[] = ['bc1', 'etc2-rgb', 'etc2-rgba', 'astc-4x4'];
  return {
    canUseWorkerEncode: canUseWorkerEncode(),
    chosen: pickSRGBFormat(gl),
    isSoft: capsFromGL(gl).softRenderer,
    uploads: formats.map((format) => probeSRGBUpload(gl, format)),
    keptBinding: gl.getParameter(gl.TEXTURE_BINDING_2D) === bound,
  };
}

/** Asks a worker for one picture of tiles; answers the colour in the middle of each tile. */
export async function composeTiles(
  urls: string[],
  format: BlockFormat,
): Promise<{ error?: string; failed?: unknown; colours?: number[][] }> {
  const worker = new Worker(
    new URL('../../client/ground/pictures/imagery-worker.ts', import.meta.url),
    {
      type: 'module',
    },
  );
  // The handler is set before anything is posted, and it passes over every message but the one
  // with the id of the request below.
  const answers = new Promise<TileListAnswer & { error?: string }>((resolve) => {
    worker.onmessage = ({ data }) => data.id === 7 && resolve(data);
  });
  // A message that isn't a request comes first: the worker has to get past it and still answer the
  // next.
  worker.postMessage({ port: 'for somebody else' });
  // The tiles stand side by side, 8 pixels wide: the second covers x from 8 to 15.
  const tiles = urls.map((url, at) => ({ url, dx: at * 8, dy: 0, dw: 8, dh: 8 }));
  const size = { w: 8 * urls.length, h: 8 };
  worker.postMessage({ id: 7, tiles, ...size, format } satisfies TileListRequest);
  const { error, tilesFailed, levels } = await answers;
  // Ended before the error is looked at, so the worker doesn't outlive an answer of either kind.
  worker.terminate();
  if (error) return { error };
  const rgba = await decodeForTest(format, levels[0].data, size.w, size.h);
  const colours = urls.map((_, at) => {
    // Row 4, column 4 within the tile, at four bytes a pixel: with two tiles the picture is 16
    // wide, and the second tile's middle starts at 4 * (64 + 8 + 4) = 304.
    const middle = 4 * (4 * size.w + at * 8 + 4);
    return [...rgba.slice(middle, middle + 4)];
  });
  return { failed: tilesFailed, colours };
}
