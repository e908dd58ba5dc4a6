// What the phone is made of. The next start reads it before it decides how much to draw.
import { isRecord, parsed } from '../../core/foreign-json.ts';
import type { TextStore } from '../../core/runtime.ts';
import type { ThermalLevel } from '../../map/ports/phone.ts';
import { type Platform, platform } from '../bridge/phone-shell.ts';
import type { FindPlugin } from '../bridge/plugin-types.ts';
import { ifAvailable } from '../bridge/plugins.ts';
import { levelOf } from './heat.ts';

/**
 * `readDeviceProfile` writes under this key and `cachedDeviceProfile` reads it, so both have to
 * change together.
 */
const PROFILE_KEY = 'velmora.deviceProfile';

export interface GpuInfo {
  readonly webgl: string;
  readonly renderer: string | null;
  readonly vendor: string | null;
  readonly maxTexture: number | null;
}

/**
 * Unknown values are null, not undefined: JSON drops undefined fields, and the profile has to come
 * back from the store with all of them.
 */
export interface PhoneProfile {
  readonly platform: Platform;
  readonly model: string | null;
  readonly osVersion: string | null;
  readonly simulator: boolean;
  /** Bytes; null for unknown. */
  readonly memory: {
    readonly total: number | null;
    readonly avail: number | null;
    readonly low: boolean;
  };
  readonly lowPowerMode: boolean;
  readonly thermal: ThermalLevel | null;
  readonly gpu: GpuInfo;
  readonly hardwareConcurrency: number | null;
  /** Milliseconds since 1970. */
  readonly at: number;
}

/**
 * Failure is an answer too: `webgl` is 'webgl2', 'webgl1', 'none' or the error's message, and the
 * other fields are null in the last two cases.
 */
export function gpuInfo(): GpuInfo {
  const unknown = { renderer: null, vendor: null, maxTexture: null };
  try {
    const canvas = document.createElement('canvas');
    // The newer kind is asked for first, since a canvas that has given out one kind of context
    // refuses the other.
    const second = canvas.getContext('webgl2');
    const gl = second ?? canvas.getContext('webgl');
    if (!gl) return { webgl: 'none', ...unknown };
    // Without this extension `names` is null, and the general names that WebGL gives are read
    // instead.
    const names = gl.getExtension('WEBGL_debug_renderer_info');
    // All values are read before the context is given up below; a lost one would answer null.
    const info = {
      webgl: second ? 'webgl2' : 'webgl1',
      renderer: gl.getParameter(names?.UNMASKED_RENDERER_WEBGL ?? gl.RENDERER),
      vendor: gl.getParameter(names?.UNMASKED_VENDOR_WEBGL ?? gl.VENDOR),
      maxTexture: gl.getParameter(gl.MAX_TEXTURE_SIZE),
    };
    // A phone has few contexts, and the map needs one.
    gl.getExtension('WEBGL_lose_context')?.loseContext();
    return info;
  } catch (error) {
    return { webgl: `error: ${(error as Error).message}`, ...unknown };
  }
}

/**
 * Looks at the graphics first, then waits for the phone's answer, and stores the result for the
 * next start. Without an answer the phone's fields become null or false, and this profile still
 * replaces the stored one.
 */
export async function readDeviceProfile(
  plugin: FindPlugin,
  local: TextStore,
  gpu: () => GpuInfo = gpuInfo,
): Promise<PhoneProfile> {
  const drawing = gpu();
  const info = (await ifAvailable(() => plugin('VelmoraNative')?.info?.())) ?? {};
  const profile: PhoneProfile = {
    platform: platform(),
    model: info.model ?? null,
    osVersion: info.osVersion ?? null,
    simulator: info.simulator === true,
    memory: {
      total: info.totalMem ?? info.physicalMemory ?? null,
      avail: info.availMem ?? null,
      low: info.lowMemory === true,
    },
    lowPowerMode: info.lowPowerMode === true,
    thermal: levelOf(info),
    gpu: drawing,
    hardwareConcurrency: navigator.hardwareConcurrency ?? null,
    at: Date.now(),
  };
  local.write(PROFILE_KEY, JSON.stringify(profile));
  return profile;
}

/**
 * Needs no plugin and no waiting. Only the object and its `memory` are checked, so that
 * `memory.low` can be read at once; anything else stored gives null.
 */
export function cachedDeviceProfile(local: TextStore): PhoneProfile | null {
  const profile = parsed(local.read(PROFILE_KEY) ?? '');
  return isRecord(profile) && isRecord(profile.memory)
    ? (profile as unknown as PhoneProfile)
    : null;
}
