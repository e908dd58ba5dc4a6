// What a still picture may cost: its pixels, its nodes and their textures, by what the device can bear. Pure.
import type { MercShotOptions } from '../../merc/budgets.ts';
import { FIELD_BYTES } from '../../merc/node-fields.ts';

export interface ShotProfile {
  readonly coarse: boolean;
  readonly lowPerf: boolean;
  readonly ios: boolean;
  readonly memoryGB?: number;
}

export interface ShotLimits extends ShotProfile {
  /** CSS pixels of the window. */
  readonly width: number;
  readonly height: number;
  readonly devicePixelRatio: number;
  /** That of a moving map. */
  readonly normalPixelRatio: number;
  // Of the graphics processor.
  readonly maxRenderbufferSize?: number;
  readonly maxTextureSize?: number;
  readonly maxViewportDims?: readonly number[];
}

const MIB = 2 ** 20;
const GL_SIDE = 8192;
const PHONE_GB = 4;
const MOST_PIXELS = { ios: 6e6, phone: 8.5e6, desktop: 20e6 } as const;
const MOST_RATIO = 4;
const RATIO_STEP = 0.25;

/**
 * Estimated bytes on the GPU. Heights really take twice as much: the ceiling on live bytes, at which a
 * load ends, bounds them all.
 */
const SHOT_TEXTURE_BYTES = { height: 33_282, field: FIELD_BYTES, picture: 349_525 } as const;

const isPhone = ({ coarse, lowPerf, memoryGB = 8 }: ShotProfile) =>
  coarse || lowPerf || memoryGB <= PHONE_GB;

export interface ShotBuffer {
  readonly pixelRatio: number;
  readonly bufW: number;
  readonly bufH: number;
  /** What bounded it: pixels a side, and in all. */
  readonly maxDim: number;
  readonly maxPixels: number;
}

export function computeShotPixelRatio(limits: ShotLimits): ShotBuffer {
  const [w, h] = [limits.width, limits.height].map((side) => Math.max(1, Math.trunc(side)));
  const normal = Math.max(1, limits.normalPixelRatio);
  const desired = Math.min(MOST_RATIO, Math.max(normal, 2 * Math.max(1, limits.devicePixelRatio)));
  const { maxRenderbufferSize = GL_SIDE, maxTextureSize = GL_SIDE } = limits;
  const [viewW = GL_SIDE, viewH = GL_SIDE] = limits.maxViewportDims ?? [];
  const maxDim = Math.max(1, Math.min(maxRenderbufferSize, maxTextureSize, viewW, viewH));
  const byDim = Math.min(maxDim / w, maxDim / h);
  const device = isPhone(limits) ? 'phone' : 'desktop';
  const maxPixels = MOST_PIXELS[limits.ios ? 'ios' : device];
  const raw = Math.min(desired, byDim, Math.sqrt(maxPixels / (w * h)));
  const wanted = Math.max(raw, Math.min(normal, byDim));
  const rounded = Math.floor(wanted / RATIO_STEP) * RATIO_STEP;
  const pixelRatio = Math.max(1, Math.min(rounded, byDim));
  const [bufW, bufH] = [w, h].map((side) => Math.max(1, Math.floor(side * pixelRatio)));
  return { pixelRatio, bufW, bufH, maxDim, maxPixels };
}

/** Bytes of live textures at which a load ends. */
const computeShotTextureBudget = (profile: ShotProfile): number =>
  (profile.ios || isPhone(profile) ? 200 : 512) * MIB;

export type ShotBudget = Required<
  Pick<
    MercShotOptions,
    'maxNodes' | 'heightsCap' | 'picturesCap' | 'fieldsCap' | 'textureBudgetBytes'
  >
>;

export function computeShotNodeBudget(
  profile: ShotProfile & { readonly textureBudgetBytes?: number },
): ShotBudget {
  const { ios, textureBudgetBytes = computeShotTextureBudget(profile) } = profile;
  const isSmall = ios || isPhone(profile);
  const entries = (share: number, kind: keyof typeof SHOT_TEXTURE_BYTES) =>
    Math.floor((share * textureBudgetBytes) / SHOT_TEXTURE_BYTES[kind]);
  const phoneNodes = ios ? 480 : 800;
  return {
    maxNodes: isSmall ? phoneNodes : 1200,
    heightsCap: Math.min(isSmall ? 1200 : 1800, entries(0.2, 'height')),
    picturesCap: Math.max(64, entries(0.5, 'picture')),
    fieldsCap: Math.min(isSmall ? 1000 : 1400, entries(0.15, 'field')),
    textureBudgetBytes,
  };
}

const tenths = (value: number) => Math.round(10 * value) / 10;

export interface ShotMemory {
  readonly texturesMB: number;
  readonly framebufferMB: number;
  readonly totalMB: number;
}

export function estimateGpuMemoryMB(info: {
  readonly bufW: number;
  readonly bufH: number;
  readonly antialias: boolean;
  readonly glassOn: boolean;
  readonly snowActive: boolean;
  readonly mercStats: { readonly textureMB: number } | null;
}): ShotMemory {
  const drawn = info.antialias ? 24 : 12;
  const pixelBytes = drawn + (info.glassOn ? 7 : 0) + (info.snowActive ? drawn : 0);
  const framebufferMB = tenths((info.bufW * info.bufH * pixelBytes) / MIB);
  const texturesMB = info.mercStats?.textureMB ?? 0;
  return { texturesMB, framebufferMB, totalMB: tenths(texturesMB + framebufferMB) };
}
