// Runs in the page: the GPU's own reading of compressed blocks.
import { type BlockFormat, FORMATS } from '../../client/gpuenc/formats.ts';
import { decodeForTest, encodeForDevice } from '../../client/gpuenc/gpuenc.ts';

/**
 * The encoder, the texture and the canvas share this side, so one pixel drawn stands for one
 * texel.
 */
const SIDE = 64;

/** Smooth, striped, noisy and flat quarters, under alpha that fades, breaks off or is constant. */
function patchwork(): Uint8Array {
  const rgba = new Uint8Array(SIDE * SIDE * 4);
  let seed = 1;
  for (let at = 0; at < SIDE * SIDE; at++) {
    const [x, y] = [at % SIDE, Math.floor(at / SIDE)];
    // The product stays far below 2^53, so the sequence is exact and the noise is the same in
    // every run.
    seed = (seed * 48271) % 2147483647;
    const colours = [
      [4 * x, 255 - 3 * y, 3 * (x + y)],
      x % 5 < 2 ? [250, 240, 90] : [20, 40, 130],
      [seed & 255, (seed >> 8) & 255, (seed >> 16) & 255],
      [237, 241, 248],
    ];
    const alphas = [4 * x, 255, x > y ? 255 : 0, 140];
    const quarter = (x < 32 ? 0 : 1) + (y < 32 ? 0 : 2);
    // The alpha changes every 8 pixels across, so each quarter, 32 wide, meets all four kinds. At
    // x = 40, y = 10 the colour is striped and the alpha is 4 * 40 = 160, unless the column's own
    // index picks another: here (40 >> 3) & 3 = 1, which gives 255.
    rgba.set([...colours[quarter], alphas[(x >> 3) & 3]], at * 4);
  }
  return rgba;
}

/**
 * The vertices 0, 1 and 2 land at (-1, -1), (3, -1) and (-1, 3): one triangle that covers the
 * whole canvas without any buffer.
 */
const VERTEX = `#version 300 es
void main() { gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0, 0.0, 1.0); }`;
/**
 * `texelFetch` reads one texel without filtering. Texel row 0 lands in the bottom row, where
 * `readPixels` also starts, so the bytes come back in the order of the decoded picture.
 */
const FRAGMENT = `#version 300 es
precision highp float;
uniform highp sampler2D picture;
out vec4 colour;
void main() { colour = texelFetch(picture, ivec2(gl_FragCoord.xy), 0); }`;

function readOnGpu(glFormat: number, blocks: Uint8Array): Uint8Array {
  const canvas = Object.assign(document.createElement('canvas'), { width: SIDE, height: SIDE });
  const gl = canvas.getContext('webgl2', { premultipliedAlpha: false, antialias: false })!;
  // A compressed format can be uploaded only after its extension has been asked for; one that the
  // GPU lacks just gives null.
  for (const name of ['s3tc', 'etc', 'astc']) gl.getExtension(`WEBGL_compressed_texture_${name}`);
  const program = gl.createProgram();
  for (const [kind, text] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, FRAGMENT],
  ] as const) {
    const shader = gl.createShader(kind)!;
    gl.shaderSource(shader, text);
    gl.compileShader(shader);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  gl.useProgram(program);
  gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
  // The default filter wants mipmaps, and with level 0 alone the texture would be incomplete and
  // read as black.
  gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.NEAREST);
  gl.compressedTexImage2D(gl.TEXTURE_2D, 0, glFormat, SIDE, SIDE, 0, blocks);
  gl.drawArrays(gl.TRIANGLES, 0, 3);
  const pixels = new Uint8Array(SIDE * SIDE * 4);
  gl.readPixels(0, 0, SIDE, SIDE, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  return pixels;
}

/** The largest difference between what the GPU reads and what the encoder meant. */
export async function misreadBy(format: BlockFormat): Promise<number> {
  const { levels } = await encodeForDevice(patchwork(), SIDE, SIDE, format, { mips: false });
  const meant = await decodeForTest(format, levels[0].data, SIDE, SIDE);
  const read = readOnGpu(FORMATS[format].glFormat, levels[0].data);
  return read.reduce((most, value, at) => Math.max(most, Math.abs(value - meant[at])), 0);
}
