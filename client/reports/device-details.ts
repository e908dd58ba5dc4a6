// What the page can tell of the device without asking anybody: it explains odd fixes and slopes later on.

interface Hints {
  /**
   * Not every browser has these fields, so all of them are optional and each reader has to allow
   * for undefined.
   */
  readonly userAgentData?: {
    readonly brands?: readonly unknown[];
    readonly mobile?: boolean;
    readonly platform?: string;
  };
  readonly deviceMemory?: number;
  readonly connection?: {
    readonly effectiveType?: string;
    readonly downlink?: number;
    readonly rtt?: number;
    readonly saveData?: boolean;
  };
}

/**
 * The state at the moment of the call; later changes are not followed. A query the browser does
 * not know also gives false.
 */
const prefers = (query: string) => matchMedia(query).matches;

/** Null for what the browser does not tell. */
export function collectDevice(): Readonly<Record<string, unknown>> {
  const nav = navigator as Navigator & Hints;
  const { userAgentData: agent, connection: link } = nav;
  // Looks only at whether the event class and its permission call exist. It asks for nothing and
  // hears no motion, so `motion_sensor` does not prove that readings arrive.
  const motion = globalThis.DeviceMotionEvent as { requestPermission?: unknown } | undefined;
  // Missing values become null because JSON would drop an undefined field altogether.
  // getTimezoneOffset counts minutes behind UTC, so the sign is turned: an hour ahead gives -60
  // there and 60 here. Subtracting from 0 also avoids a negative zero at UTC. The path comes
  // without query or hash.
  return {
    user_agent: nav.userAgent,
    ua_brands: agent?.brands ?? null,
    ua_mobile: agent?.mobile ?? null,
    platform: agent?.platform ?? nav.platform ?? null,
    language: nav.language,
    languages: [...nav.languages],
    screen: {
      w: screen.width,
      h: screen.height,
      avail_w: screen.availWidth,
      avail_h: screen.availHeight,
      dpr: devicePixelRatio,
      orientation: screen.orientation?.type ?? null,
    },
    viewport: { w: innerWidth, h: innerHeight },
    touch_points: nav.maxTouchPoints,
    hardware_concurrency: nav.hardwareConcurrency ?? null,
    device_memory_gb: nav.deviceMemory ?? null,
    tz: Intl.DateTimeFormat().resolvedOptions().timeZone ?? null,
    tz_offset_min: 0 - new Date().getTimezoneOffset(),
    online: nav.onLine,
    connection: link
      ? {
          type: link.effectiveType ?? null,
          downlink_mbps: link.downlink ?? null,
          rtt_ms: link.rtt ?? null,
          save_data: link.saveData ?? null,
        }
      : null,
    standalone: prefers('(display-mode: standalone)'),
    dark_scheme: prefers('(prefers-color-scheme: dark)'),
    reduced_motion: prefers('(prefers-reduced-motion: reduce)'),
    motion_sensor: motion !== undefined,
    motion_needs_permission: typeof motion?.requestPermission === 'function',
    cookies: nav.cookieEnabled,
    page_url_path: location.pathname,
  };
}
