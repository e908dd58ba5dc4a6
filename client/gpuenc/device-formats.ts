// Which picture format a device can sample.
import { type BlockFormat, FORMATS, type FormatName } from './formats.ts';

export interface TextureCaps {
  readonly astc: boolean;
  readonly etc: boolean;
  readonly s3tc: boolean;
  /** S3TC in sRGB is an extension of its own. */
  readonly s3tcSrgb: boolean;
  readonly bptc: boolean;
  /** Drawn by the processor, where compressed pictures only cost time. */
  readonly softRenderer: boolean;
}

type Device = TextureCaps | WebGL2RenderingContext;

const isCaps = (device: Device): device is TextureCaps => 'astc' in device && 'etc' in device;

const SOFT_RENDERER = /llvmpipe|swiftshader|softpipe|basic render/i;

export function capsFromGL(gl: WebGL2RenderingContext | null | undefined): TextureCaps {
  const has = (name: string) => Boolean(gl?.getExtension?.(name));
  const s3tcSrgb = has('WEBGL_compressed_texture_s3tc_srgb');
  return {
    astc: has('WEBGL_compressed_texture_astc'),
    etc: has('WEBGL_compressed_texture_etc'),
    s3tc: s3tcSrgb || has('WEBGL_compressed_texture_s3tc'),
    s3tcSrgb,
    bptc: has('EXT_texture_compression_bptc'),
    softRenderer: Boolean(gl?.getExtension) && SOFT_RENDERER.test(rendererName(gl!)),
  };
}

function rendererName(gl: WebGL2RenderingContext): string {
  try {
    const info = gl.getExtension('WEBGL_debug_renderer_info');
    const unmasked = info && gl.getParameter(info.UNMASKED_RENDERER_WEBGL);
    return String(unmasked || gl.getParameter(gl.RENDERER) || '');
  } catch {
    return '';
  }
}

function srgbOK(caps: TextureCaps, format: string): boolean {
  if (format === 'bc1') return caps.s3tcSrgb;
  if (format === 'etc2-rgb' || format === 'etc2-rgba') return caps.etc;
  return format === 'astc-4x4' && caps.astc;
}

/** The best format that the encoder can write for a device. */
export function pickFormat(device: Device | null | undefined, hasAlpha = false): FormatName {
  const caps = device && isCaps(device) ? device : capsFromGL(device);
  if (caps.astc) return 'astc-4x4';
  if (caps.etc) return hasAlpha ? 'etc2-rgba' : 'etc2-rgb';
  return caps.s3tc ? 'bc1' : 'raw';
}

/** For sRGB pictures. A real context has to take an upload before its format counts. */
export function pickSRGBFormat(device?: Device | null, hasAlpha = false): FormatName {
  if (!device) return 'raw';
  const gl = isCaps(device) ? null : device;
  const caps = isCaps(device) ? device : capsFromGL(device);
  if (caps.softRenderer) return 'raw';
  const candidates: BlockFormat[] = hasAlpha
    ? ['astc-4x4', 'etc2-rgba']
    : ['bc1', 'etc2-rgb', 'astc-4x4'];
  const fits = (format: BlockFormat) =>
    srgbOK(caps, format) && (!gl?.getExtension || probeSRGBUpload(gl, format));
  return candidates.find(fits) ?? 'raw';
}

const formats = new WeakMap<WebGL2RenderingContext, FormatName>();

/** As above, but asked once: a device answers only when it has done all that it was given before. */
export function srgbFormatOf(gl: WebGL2RenderingContext): FormatName {
  const format = formats.get(gl) ?? pickSRGBFormat(gl);
  formats.set(gl, format);
  return format;
}

/** Errors of earlier calls, to clear before the probe's own. */
const FLAGS_MAX = 16;

/** Whether the driver takes one empty block. Some offer a format and then refuse it. */
export function probeSRGBUpload(gl: WebGL2RenderingContext, format: FormatName): boolean {
  const { glFormatSRGB, bytes } = { glFormatSRGB: undefined, ...FORMATS[format] };
  if (!glFormatSRGB) return false;
  const target = gl.TEXTURE_2D;
  let scratch: WebGLTexture | null = null;
  let bound: WebGLTexture | null = null;
  try {
    scratch = gl.createTexture();
    if (!scratch) return false;
    bound = gl.getParameter(gl.TEXTURE_BINDING_2D);
    for (let i = 0; i < FLAGS_MAX && gl.getError() !== gl.NO_ERROR; i++);
    gl.bindTexture(target, scratch);
    gl.texStorage2D(target, 1, glFormatSRGB, 4, 4);
    gl.compressedTexSubImage2D(target, 0, 0, 0, 4, 4, glFormatSRGB, new Uint8Array(bytes));
    return gl.getError() === gl.NO_ERROR;
  } catch {
    return false;
  } finally {
    if (scratch) {
      gl.bindTexture(target, bound);
      gl.deleteTexture(scratch);
    }
  }
}
