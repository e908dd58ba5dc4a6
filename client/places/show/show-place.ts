// Shows a place: its range, its glow, the flight there and its panel.
import { regionOfLon } from '../../geo/regions.ts';
import { flyDist } from '../../map/camera/fly-dist.ts';
import type { Places } from '../../map/ports/places.ts';
import type { PlaceParts, PlacesHost } from '../places-host.ts';
import type { Glow } from './glow.ts';

/** Where a place's card opens: beside the middle of the window, where the flight ends. */
const CARD_ASIDE_PX = 70;
const CARD_DOWN = 0.3;

const rad = (degrees: number) => (degrees * Math.PI) / 180;
const isNumber = (value: number | undefined): value is number => Number.isFinite(value);

/** The newest place wins: an older one that still waits for its range goes no further. */
export function createShowPlace(
  ctx: PlacesHost,
  glow: Pick<Glow, 'highlightPlace'>,
  parts: Pick<PlaceParts, 'openCard'>,
): Places['showPlace'] {
  const { S, map, neighbours, overlays } = ctx;
  let newest = 0;

  const show: Places['showPlace'] = async (
    place,
    { fly = true, pose = {}, fromHistory = false } = {},
  ) => {
    const id = ++newest;
    const isNewest = () => id === newest;
    if (fromHistory) overlays.quiet++;
    try {
      if (S.region && !S.region.has(place.lon)) {
        await ctx.switchRegion(regionOfLon(place.lon));
        if (!isNewest()) return;
      }
      map.setLoadFocus(place);
      glow.highlightPlace(place);
      if (fly) {
        map.flyTo(place.lon, place.lat, {
          dist: isNumber(pose.d) ? pose.d : flyDist(place.kind),
          ...(place.kind === 'peak' && place.ele && { y: place.ele }),
          ...(isNumber(pose.tilt) && { phi: rad(pose.tilt) }),
        });
      }
      if (place.sid) neighbours.skiAreas.skiAreaLabelTap(place, isNewest);
      else if (place.wd) {
        parts.openCard(place, innerWidth / 2 + CARD_ASIDE_PX, CARD_DOWN * innerHeight);
      }
    } finally {
      if (fromHistory) overlays.quiet--;
    }
  };
  return (place, options) => neighbours.placeNav.quiet(() => show(place, options));
}
