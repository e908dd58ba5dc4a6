// Shows a place: its range, its glow, the flight there and its panel.
import { isNumber } from '../../core/foreign-json.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import { flyDist, INTO_VALLEYS_RAD } from '../../map/camera/fly-dist.ts';
import type { Places } from '../../map/ports/places.ts';
import type { PlaceParts, PlacesHost } from '../places-host.ts';
import { isTown } from '../search/tour-rows.ts';
import type { Glow } from './glow.ts';

const rad = (degrees: number) => (degrees * Math.PI) / 180;

/** The newest place wins: an older one that still waits for its ground opens nothing. */
export function createShowPlace(
  ctx: PlacesHost,
  glow: Pick<Glow, 'highlightPlace'>,
  parts: Pick<PlaceParts, 'openCard'>,
  flyThere: Places['flyThere'],
): Places['showPlace'] {
  const { map, neighbours, overlays } = ctx;
  let newest = 0;

  const show: Places['showPlace'] = async (
    place,
    { fly = true, pose = {}, fromHistory = false, isClosed = false } = {},
  ) => {
    const id = ++newest;
    const isNewest = () => id === newest;
    if (fromHistory) overlays.quiet++;
    try {
      const { lon, lat } = place;
      const dist = isNumber(pose.d) ? pose.d : flyDist(place.kind);
      const flight =
        fly &&
        flyThere(lon, lat, {
          dist,
          ...(place.kind === 'peak' ? place.ele && { y: place.ele } : { phi: INTO_VALLEYS_RAD }),
          ...(isNumber(pose.tilt) && { phi: rad(pose.tilt) }),
        });
      map.setLoadFocus(place);
      glow.highlightPlace(place);
      await flight;
      if (isClosed) return;
      // The map sets out before the panel is made. Steps through the history may follow each other sooner than that.
      if (!fromHistory) await yieldTick();
      if (!isNewest()) return;
      if (place.sid) {
        neighbours.skiAreas.skiAreaLabelTap(place, isNewest);
        return;
      }
      const isHut = place.kind === 'hut';
      const sign = isHut ? await neighbours.mapOv.namedHut(place) : null;
      if (!isNewest()) return;
      if (sign) sign.open(fly);
      else if (isHut || place.wd || isTown(place)) parts.openCard(place);
    } finally {
      if (fromHistory) overlays.quiet--;
    }
  };
  return (place, options) => neighbours.placeNav.quiet(() => show(place, options));
}
