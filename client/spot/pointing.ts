// Everything that comes of pointing at the map: the spot with its weather, taps and hovers, the ranking of
// fresh snow, and the hour that a weather chart shows on the map.
import type { GroundHit } from '../ground/ground-questions.ts';
import type { PositionFix } from '../map/follow/position-fix.ts';
import type { WxPreview } from '../neighbours/weather-preview.ts';
import type { SpotHost } from './host.ts';
import { createLineCursor } from './line-cursor.ts';
import { createLineReader } from './line-source.ts';
import type { PagePoint } from './pointer/double-tap.ts';
import { installHover } from './pointer/hover.ts';
import { installPresses } from './pointer/presses.ts';
import { createRanking } from './ranking/ranking.ts';
import { createSpot } from './spot.ts';
import { createSpotWeather } from './spot-weather.ts';
import { createWxPreview } from './wx-preview.ts';

export interface PointingParts {
  /** Where the device is; null when it has not told of late. */
  presentFix(): PositionFix | null;
  /** The place of the user's dot, in frame metres, where a point of the window lies on it. */
  dotAt(x: number, y: number): { readonly x: number; readonly z: number } | null;
  /** Keeps the depth colours as they are while a value is told. */
  holdDepthScale(on: boolean): void;
}

/** After the map, its days and the sheets. */
export function createPointing(host: SpotHost, parts: PointingParts) {
  const { S, map, mqPhone, runtime } = host;
  const weather = createSpotWeather(host);
  const lines = { ...createLineReader(host), ...createLineCursor(host) };
  const { presentFix } = parts;
  const spot = createSpot(host, {
    ...weather,
    presentFix,
    forgetPointed() {
      lines.forget();
      hover.forget();
    },
    lookAgain: () => hover.lookAgain(),
  });
  const ranking = createRanking(host, spot);
  const wxPreview: WxPreview = createWxPreview({
    clock: runtime,
    shadows: map.castShadows,
    enabled: () => !mqPhone.matches,
    dayIndex: (iso) => S.rows.findIndex(({ date, any }) => date === iso && any),
    shown: () => S.dateIdx,
    showDay: (index) => void host.setDate(index, { preview: true }),
    snowShown: () => S.layer !== 'off',
    reduced: () => host.REDUCED,
  });
  /** The dot is drawn through the mountain that hides its place: who points at it means that place. */
  function groundOfDot({ clientX, clientY }: PagePoint): GroundHit | null {
    const dot = parts.dotAt(clientX, clientY);
    return dot && { x: dot.x, z: dot.z, h: map.view.heightAt(dot.x, dot.z) ?? Number.NaN };
  }
  const { holdDepthScale } = parts;
  const hover = installHover(host, spot, { holdDepthScale, groundOfDot });
  const { tellTour } = hover;
  const { taps, hearPress } = installPresses(host, spot, { tellTour, groundOfDot });
  const pointing = { ...taps, reportingMap: spot.reportingMap };
  return { spot, ranking, weather, lines, wxPreview, pointing, hearPress };
}
