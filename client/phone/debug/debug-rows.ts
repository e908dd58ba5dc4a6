// What the debug panel says of the phone, row by row. English only, for developers.
import { joined } from '../../core/joined.ts';
import type { HeadingReading } from '../../map/follow/heading.ts';
import type { SavedFix } from '../../map/ports/phone.ts';
import type { DeviceInfo, StorageInfo } from '../bridge/plugin-types.ts';
import type { OfflineSummary } from '../index/offline-index.ts';
import type { GpuInfo } from '../sensors/device-profile.ts';
import type { StoreStats } from '../store/store-env.ts';
import { type SelfTestReport, speeds } from './storage-self-test.ts';

/**
 * All that the rows depend on, the clock included: the functions below read no globals, so the
 * same facts give the same rows.
 */
export interface DebugFacts {
  /**
   * On the same scale as the `t` of the heading and of the fix, which are subtracted from it to
   * give their ages.
   */
  readonly nowMs: number;
  readonly platform: string;
  readonly page: string;
  readonly gpu: GpuInfo;
  readonly info: DeviceInfo;
  /**
   * Missing where the browser doesn't tell; the memory row then says "n/a".
   */
  readonly deviceMemoryGB?: number;
  readonly cores?: number;
  readonly heat: string | null;
  /**
   * Null where no governor runs; the row then says "native only".
   */
  readonly governor: { readonly tier: number; readonly level?: string } | null;
  readonly screen: {
    readonly width: number;
    readonly height: number;
    readonly ratio: number;
    readonly rotation: number;
    /** Pixels: top, right, bottom, left. */
    readonly safeArea: readonly number[];
  };
  /** "off" until the probe runs. */
  readonly heading: HeadingReading | 'off' | 'waiting…';
  readonly fix: SavedFix | null;
  readonly isCapturing: boolean;
  readonly storage: StorageInfo | null;
  /**
   * Text stands for a test without a report: not run, running or failed. A report is shown as its
   * size and speeds.
   */
  readonly selfTest: SelfTestReport | string;
  readonly serviceWorker: string;
  readonly isOnline: boolean;
  /**
   * Null without an offline store, as in a browser.
   */
  readonly offline: {
    readonly forced: boolean;
    readonly summary: OfflineSummary;
    readonly stats: StoreStats;
  } | null;
}

/**
 * Takes anything, as the figures come from the phone's plugins and may be absent. 3221225472 bytes
 * give "3.00 GiB", and 0 is a valid "0.00 GiB".
 */
function fmtGiB(bytes: unknown): string {
  // Written as `!(bytes >= 0)` because NaN fails every comparison: `bytes < 0` would let it
  // through.
  if (typeof bytes !== 'number' || !(bytes >= 0) || bytes === Infinity) return '?';
  return `${(bytes / 2 ** 30).toFixed(2)} GiB`;
}

/**
 * Sets the browser's coarse figure beside the phone's own, which is in bytes. The free part hangs
 * on the total: without a total, neither is shown.
 */
function memory({ info, deviceMemoryGB, cores }: DebugFacts): string {
  // The total comes under one of two names; the second counts only when the first is missing.
  const total = info.totalMem ?? info.physicalMemory;
  const free = info.availMem === undefined ? '' : ` (${fmtGiB(info.availMem)} free)`;
  return joined(
    `deviceMemory ${deviceMemoryGB ?? 'n/a'} GB`,
    `cores ${cores ?? '?'}`,
    total !== undefined && `native ${fmtGiB(total)}${free}`,
    info.lowMemory && 'LOW',
  );
}

/**
 * The parameter's `heading` hides the function's name inside, so no call to itself is possible
 * here. The two texts "off" and "waiting…" pass through as they are.
 */
function heading({ heading, nowMs }: DebugFacts): string {
  if (typeof heading === 'string') return heading;
  const { accuracy, reference, source, t } = heading;
  // Both directions get one decimal, so 87.26 reads "87.3".
  const [own, onScreen] = [heading.heading, heading.screenHeading].map((deg) => deg.toFixed(1));
  const exact = accuracy === null ? '?' : `${accuracy.toFixed(1)}°`;
  // A reading taken 2340 ms before `nowMs` gives "2.3 s ago".
  const age = `${((nowMs - t) / 1000).toFixed(1)} s ago`;
  return joined(`${own}° (screen ${onScreen}°) ±${exact}`, reference, source, age);
}

/**
 * Five decimals of latitude are about a metre, finer than most fixes. The altitude is left out
 * when it is null or not finite, while an altitude of 0 m is shown.
 */
function place({ fix, nowMs }: DebugFacts): string {
  if (!fix) return 'no fix yet';
  const { lat, lon, acc, alt, t } = fix;
  return joined(
    `${lat.toFixed(5)}, ${lon.toFixed(5)} ±${Math.round(acc)} m`,
    alt !== null && Number.isFinite(alt) && `${Math.round(alt)} m`,
    `${Math.round((nowMs - t) / 1000)} s ago`,
  );
}

/**
 * The phone's own word on `volumeKeys` comes first. Until the device info has arrived it is
 * undefined, so the answer goes by the platform: iOS gets its hint, others "n/a".
 */
function volumeKeys({ info, platform, isCapturing }: DebugFacts): string {
  if (info.volumeKeys) {
    return `capture ${isCapturing ? 'ON' : 'off'} (on only in the tour editor's paint mode)`;
  }
  return platform === 'ios' ? 'not captured on iOS (use the brush button)' : 'n/a';
}

function offlineInfo({ offline }: Pick<DebugFacts, 'offline'>): string {
  if (!offline) return 'native only';
  const { forced, summary, stats } = offline;
  // Counts in steps of 2^20 bytes: 52428800 gives "50.0".
  const mib = (bytes: number) => (bytes / 2 ** 20).toFixed(1);
  const { tours, loose, bytes, keptBytes, autoBytes } = summary;
  const sizes = `${mib(bytes)} MB (kept ${mib(keptBytes)}, auto ${mib(autoBytes)})`;
  return joined(
    forced && 'TEST MODE (no network)',
    `${tours} tour(s), ${loose} loose, ${sizes}`,
    `served ${stats.store} phone, ${stats.net} net, ${stats.failed} refused`,
  );
}

/**
 * The order here is the order on the panel. Each value is finished text, with a placeholder for
 * what isn't known, so the panel only has to put it into cells.
 */
export function debugRows(facts: DebugFacts): (readonly [label: string, value: string])[] {
  const { platform, info, gpu, governor, screen, storage, selfTest } = facts;
  // Must follow the order in which `safeArea` lists the sides.
  const [top, right, bottom, left] = screen.safeArea;
  return [
    ['platform', joined(platform, info.model, info.osVersion, info.simulator && 'SIMULATOR')],
    ['page', facts.page],
    ['WebGL', `${gpu.webgl} · max texture ${gpu.maxTexture ?? '?'}`],
    ['renderer', `${gpu.renderer ?? '?'} (${gpu.vendor ?? '?'})`],
    ['memory', memory(facts)],
    ['thermal', facts.heat ?? 'native only / not yet known'],
    [
      'governor',
      governor
        ? joined(`tier ${governor.tier}`, governor.level && `level ${governor.level}`)
        : 'native only',
    ],
    [
      'screen',
      joined(
        `${screen.width}×${screen.height} css px @${screen.ratio}`,
        `rotation ${screen.rotation}°`,
        `safe area ${top} / ${right} / ${bottom} / ${left}`,
      ),
    ],
    ['heading', heading(facts)],
    ['location', place(facts)],
    ['volume keys', volumeKeys(facts)],
    ['storage', storage ? `free ${fmtGiB(storage.free)} of ${fmtGiB(storage.total)}` : '?'],
    [
      'self-test',
      typeof selfTest === 'string' ? selfTest : joined(`${selfTest.mb} MB`, ...speeds(selfTest)),
    ],
    ['service worker', facts.serviceWorker],
    ['network', facts.isOnline ? 'online' : 'OFFLINE'],
    ['offline', offlineInfo(facts)],
  ];
}
