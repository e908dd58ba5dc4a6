// Runs in the page: a shader function drawn over a row of inputs, one pixel each, and read back.

const VERTEX = `#version 300 es
void main() { gl_Position = vec4(vec2[3](vec2(-1, -1), vec2(3, -1), vec2(-1, 3))[gl_VertexID], 0, 1); }`;

/**
 * `call` makes a vec4 of the input `v` (a vec4); `functions` are the shader functions under test.
 * Rows beyond the one drawn read the same inputs, so that derivatives run along the strip alone.
 * The answer has four bytes a pixel.
 */
export function drawStrip(
  functions: string,
  call: string,
  inputs: readonly (readonly number[])[],
  ramp?: Uint8Array,
): Uint8Array {
  const canvas = new OffscreenCanvas(inputs.length, 1);
  const gl = canvas.getContext('webgl2', { premultipliedAlpha: false, antialias: false });
  if (!gl) throw new Error('no WebGL 2');
  const program = gl.createProgram();
  const fragment = `#version 300 es
precision highp float;
precision highp int;
uniform sampler2D inputs;
uniform sampler2D ramp;
out vec4 colour;
${functions}
void main() { vec4 v = texelFetch(inputs, ivec2(gl_FragCoord.x, 0), 0); colour = ${call}; }`;
  for (const [type, source] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, fragment],
  ] as const) {
    const shader = gl.createShader(type);
    if (!shader) throw new Error('no shader');
    gl.shaderSource(shader, source);
    gl.compileShader(shader);
    const log = gl.getShaderInfoLog(shader);
    if (log) throw new Error(log);
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  gl.useProgram(program);

  const texels = new Float32Array(4 * inputs.length);
  inputs.forEach((input, i) => {
    texels.set(input, 4 * i);
  });
  const bind = (unit: number, name: string, filter: number) => {
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, filter);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, filter);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.uniform1i(gl.getUniformLocation(program, name), unit);
  };
  bind(0, 'inputs', gl.NEAREST);
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA32F, inputs.length, 1, 0, gl.RGBA, gl.FLOAT, texels);
  if (ramp) {
    bind(1, 'ramp', gl.LINEAR);
    gl.texImage2D(
      gl.TEXTURE_2D,
      0,
      gl.RGBA8,
      ramp.length / 4,
      1,
      0,
      gl.RGBA,
      gl.UNSIGNED_BYTE,
      ramp,
    );
  }
  gl.drawArrays(gl.TRIANGLES, 0, 3);
  const pixels = new Uint8Array(4 * inputs.length);
  gl.readPixels(0, 0, inputs.length, 1, gl.RGBA, gl.UNSIGNED_BYTE, pixels);
  return pixels;
}

export interface Differing {
  input: readonly number[];
  drawn: number[];
  expected: number[];
}

/** Pixels that are off by more than `tolerance` in a channel; the colour of a clear pixel is free. */
export function differing(
  pixels: Uint8Array,
  inputs: readonly (readonly number[])[],
  expected: (input: readonly number[]) => readonly number[],
  tolerance = 1,
): Differing[] {
  return inputs.flatMap((input, i) => {
    const drawn = [...pixels.subarray(4 * i, 4 * i + 4)];
    const wanted = expected(input).map((channel) => Math.round(channel * 255));
    const isClear = drawn[3] === 0 && wanted[3] === 0;
    const isOff = drawn.some((channel, c) => Math.abs(channel - wanted[c]) > tolerance);
    return isOff && !isClear ? [{ input, drawn, expected: wanted }] : [];
  });
}
