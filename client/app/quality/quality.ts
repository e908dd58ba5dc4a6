// What this device can bear, decided once as the page starts.
import type { TextStore } from '../../core/runtime.ts';
import { cappedRatio, type Screen } from '../../map/loop/drawing-buffer.ts';
import type { PhoneBridge } from '../../map/ports/phone.ts';
import { QUALITY_CAPS, type Quality } from '../../map/quality.ts';
import { startsSlow } from '../menu/slow-net.ts';
import { startsLowPerf } from './low-perf.ts';

const WEAK_BELOW_GB = 3;
/** CSS pixels of the screen's shorter side: Android too calls it a tablet from there on. */
const TABLET_PX = 600;

export interface DeviceFacts extends Omit<Screen, 'tier'> {
  /** A finger points. */
  readonly coarse: boolean;
  /** CSS pixels of the whole screen's shorter side. */
  readonly screenPx: number;
  readonly memoryGB: number | undefined;
  readonly slowNet: boolean;
}

/** Cores and the processor's name say little: a map that struggles is noticed as it runs. */
export function decideQuality(facts: DeviceFacts): Quality {
  const { coarse, ios, iosTablet, lowPerf, memoryGB = Infinity, screenPx, slowNet } = facts;
  const tier = memoryGB < WEAK_BELOW_GB ? 'low' : coarse ? 'coarse' : 'fine';
  const caps = QUALITY_CAPS[tier];
  return {
    ...caps,
    tier,
    coarse,
    phone: coarse && screenPx < TABLET_PX,
    ios,
    iosTablet,
    slowNet,
    antialias: caps.antialias && !lowPerf,
    pixelRatio: cappedRatio({ ...facts, tier }),
  };
}

/** The phone app knows it exactly; a browser tells a coarse figure, or none. */
export function deviceMemoryGB(phone: Pick<PhoneBridge, 'cachedDeviceProfile'>) {
  const bytes = phone.cachedDeviceProfile()?.memory.total;
  return bytes && bytes > 0
    ? bytes / 2 ** 30
    : (navigator as { deviceMemory?: number }).deviceMemory;
}

/** A tablet calls itself a Mac, but no Mac has a touch screen. */
export function appleTouch({
  userAgent,
  maxTouchPoints,
}: Pick<Navigator, 'userAgent' | 'maxTouchPoints'>): Pick<Quality, 'ios' | 'iosTablet'> {
  const iosTablet = /iPad/.test(userAgent) || (/Macintosh/.test(userAgent) && maxTouchPoints > 1);
  return { ios: iosTablet || /iPhone|iPod/.test(userAgent), iosTablet };
}

/** Null for a browser that cannot draw the map. */
export function readQuality(
  { local, tab }: { readonly local: TextStore; readonly tab: TextStore },
  phone: Pick<PhoneBridge, 'cachedDeviceProfile' | 'deviceProfile'>,
): Quality | null {
  if (!globalThis.WebGL2RenderingContext) return null;
  // For the next start: this one cannot wait for it.
  if (!phone.cachedDeviceProfile()) void phone.deviceProfile();
  const { connection } = navigator as { connection?: Parameters<typeof startsSlow>[1] };
  return decideQuality({
    ...appleTouch(navigator),
    width: innerWidth,
    height: innerHeight,
    devicePixelRatio,
    coarse: matchMedia('(pointer: coarse)').matches,
    screenPx: Math.min(screen.width, screen.height),
    memoryGB: deviceMemoryGB(phone),
    lowPerf: startsLowPerf(local),
    slowNet: startsSlow(tab, connection),
  });
}
