// The webcams' pictures, also those of earlier times.
import { viennaInstant } from '../../client/core/days/vienna-clock.ts';
import type { WebcamPicture } from '../pictures/webcam.ts';
import { CAMERAS } from '../webcams/cameras.ts';
import { missing, picture } from './pictures.ts';
import type { StandIn } from './stand-ins.ts';

/** Painted as PNG bytes. */
export type WebcamPainter = (picture: WebcamPicture) => Promise<Uint8Array>;

/**
 * Two shapes of address share one pattern. The `webcam` shape gives `slug` and a width of 400 or
 * 1200; the `cameras` shape gives `alone` and no width, so `answer` falls back to `ALONE_WIDTH`.
 */
const LIVE =
  /^\/(?:webcam\/(?<slug>[\w.-]+)\/current\/(?<width>400|1200)|cameras\/(?<alone>[\w-]+))\.jpg$/;
const KEPT =
  /^\/webcam\/(?<slug>[\w.-]+)\/(?<day>\d{4}\/\d\d\/\d\d)\/(?<hour>\d\d)(?<minute>\d\d)_l(?<size>[am])\.jpg$/;

const KEPT_WIDTH = { a: 816, m: 1200 } as const;
const ALONE_WIDTH = 800;
const HALF_HOUR = 30;
const MINUTE_MS = 60_000;

export function webcamPictures(paint: WebcamPainter, nowMs: () => number): StandIn {
  const cameraOf = (slug: string) => CAMERAS.find((each) => each.slug === slug);

  async function show(slug: string, width: number, atMs: number): Promise<Response> {
    const camera = cameraOf(slug);
    if (!camera) return missing();
    const { lon, lat, azDeg = 0 } = camera;
    // The height follows from the width at 16 to 9: 400 gives 225, 816 gives 459.
    const size = { width, height: Math.round((width * 9) / 16) };
    const response = picture(await paint({ lon, lat, azDeg, ...size, atMs }));
    response.headers.set('cache-control', 'max-age=60');
    return response;
  }

  async function answer({ pathname }: URL): Promise<Response> {
    // Without a match the groups are empty, so a missing `slug` means the address is not a kept
    // picture and is read as a live one.
    const { slug, day, hour, minute, size } = KEPT.exec(pathname)?.groups ?? {};
    if (!slug) {
      const live = LIVE.exec(pathname)?.groups ?? {};
      return show(live.slug ?? live.alone, Number(live.width ?? ALONE_WIDTH), nowMs());
    }
    const minutes = 60 * Number(hour) + Number(minute);
    const atMs = viennaInstant(day.replaceAll('/', '-'), minutes);
    const every = cameraOf(slug)?.isHourly ? 2 * HALF_HOUR : HALF_HOUR;
    // A kept picture must fall on the camera's rhythm and be at least two minutes old. 1430 gives
    // 870 minutes: 870 % 30 is 0, so a half-hourly camera has it, but 870 % 60 is 30, so an hourly
    // one answers `missing()`.
    const isKept = minutes % every === 0 && atMs <= nowMs() - 2 * MINUTE_MS;
    return isKept ? show(slug, KEPT_WIDTH[size as 'a' | 'm'], atMs) : missing();
  }

  return {
    name: 'webcams',
    isAsked: ({ pathname }) => LIVE.test(pathname) || KEPT.test(pathname),
    answer,
    /** It keeps nothing for a while. */
    special: async (url) => (KEPT.test(url.pathname) ? missing() : answer(url)),
  };
}
