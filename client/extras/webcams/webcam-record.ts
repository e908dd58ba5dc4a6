// The webcams of a range, as their catalogue lists them. Pure.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import type { Frame } from '../../geo/frame.ts';
import type { Sign } from '../signs/sign-layer.ts';

export interface WebcamRecord extends Sign {
  readonly slug: string;
  readonly title: string;
  /** Metres above the sea; NaN where nobody says. */
  readonly elevation: number;
  /** Where it looks, in degrees clockwise from north; NaN where nobody says. */
  readonly azimuth: number;
  /** Its page. */
  readonly url: string;
  /** Its picture. */
  readonly thumb: string;
}

const numberOf = (value: unknown) => (typeof value === 'number' ? value : Number.NaN);
/** Addresses of other kinds, such as scripts, are no addresses. */
const webAddress = (value: unknown) => (/^https?:\/\//i.test(asText(value)) ? asText(value) : '');

/** Those without a position are left out. */
export function decodeWebcams(file: unknown, frame: Pick<Frame, 'toWorld'>): WebcamRecord[] {
  return listOf(isRecord(file) ? file.webcams : null).flatMap((each) => {
    if (!isRecord(each)) return [];
    const [lon, lat] = [numberOf(each.lon), numberOf(each.lat)];
    if (!Number.isFinite(lon) || !Number.isFinite(lat)) return [];
    const [x, z] = frame.toWorld(lon, lat);
    const slug = asText(each.slug);
    return {
      lon,
      lat,
      x,
      z,
      slug,
      _k: slug,
      sc: 0,
      title: asText(each.title) || slug,
      elevation: numberOf(each.elevation),
      azimuth: numberOf(each.azimuth),
      url: webAddress(each.url),
      thumb: webAddress(each.thumb),
    };
  });
}
