// What a tap or a click on the map means: the first that takes it has it.
import type { SpotHost } from '../host.ts';
import type { OpenSpot } from '../spot.ts';
import type { PagePoint } from './double-tap.ts';

/** CSS pixels around a name. */
const REACH = { touch: 9, mouse: 5 };

export function createTapRouter(
  { S, env, map, mqPhone, neighbours }: SpotHost,
  spot: OpenSpot,
  /** Of the one on show: true where it runs. */
  tellTour: (at: PagePoint) => boolean,
) {
  /** A panel that waits for its data is given up when another tap has come. */
  let mapTap = 0;

  /** The ray is aimed there already. */
  function tapGround(at: PagePoint, touch: boolean): void {
    const { avalanche, mapOv, skiAreas } = neighbours;
    const { clientX: x, clientY: y } = at;
    const busy = spot.isCardOpen || (mqPhone.matches && spot.spotOpen());
    if (avalanche.avyOv.visible) {
      const region = avalanche.avyOvAt(x, y);
      if (region || touch) avalanche.avyRegionCard(region);
      if (region) return;
    }
    const hit = map.pickAimed();
    const found = busy && !touch ? null : skiAreas.skiAreaAtHit(hit);
    const own = found?.openPanel ? found : null;
    if (!busy) {
      const lines = {
        beforeLines: () => neighbours.tourView.tv.on && tellTour(at),
        ...(own && { yieldPistes: (feature: object) => own.owns(feature) }),
      };
      if (mapOv.pick(x, y, touch, lines) || mapOv.dismiss()) return;
    }
    if (own) skiAreas.openSkiAreaSummary(own.area.slug);
    else if (touch) {
      if (hit) spot.openReadout(at, hit, found?.area);
      else spot.closeReadout();
    } else if (!busy) skiAreas.dismiss();
    else if (spot.isCardOpen) spot.closeReadout();
  }

  return {
    /** `kind`: the pointer's type. */
    runTap(at: PagePoint, btn: number, kind: string): void {
      const touch = kind !== 'mouse';
      const { clientX: x, clientY: y } = at;
      // The right button opens the spot when it comes up.
      if (btn !== 0 || spot.reportingMap()) return;
      map.aimRay(x, y);
      const tap = ++mapTap;
      const { measure, skiAreas, stations, tourEd, tourView } = neighbours;
      if (measure.state === 'picking') {
        measure.consume(map.pickAimed());
        return;
      }
      if (tourEd.active && tourEd.consume(at, !touch)) return;
      if (tourView.tv.on && tourEd.viewTap(at)) return;
      const mark = stations.pickStation(x, y, touch);
      if (mark) {
        spot.closeReadout();
        stations.openStation(mark);
        return;
      }
      const label = env.labels.hitTest(x, y, touch ? REACH.touch : REACH.mouse);
      const isNewest = () => mapTap === tap && !spot.reportingMap();
      const skiArea = label?.kind === 'ski' ? label.place : undefined;
      if (skiArea && skiAreas.skiAreaLabelTap(skiArea, isNewest)) return;
      tapGround(at, touch);
    },

    spotAt(at: PagePoint): void {
      if (!S.ts || !S.frame || spot.reportingMap()) return;
      mapTap++;
      const hit = map.hitAt(at.clientX, at.clientY);
      if (hit) spot.openReadout(at, hit);
      else if (!spot.spotOpen()) spot.closeReadout();
    },
  };
}
