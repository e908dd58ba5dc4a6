// What a tap or a click on the map means: the first that takes it has it.
import type { GroundHit } from '../../ground/ground-questions.ts';
import type { NamedPlace, PlaceRow } from '../../map/ports/places.ts';
import { heightInName } from '../../places/names/place-names.ts';
import type { SpotHost } from '../host.ts';
import type { OpenSpot } from '../spot.ts';
import type { PagePoint } from './double-tap.ts';

export interface TapParts {
  /** Of the one on the map: true where it runs. */
  tellTour(at: PagePoint): boolean;
  /** Null beside the dot of the user's position. */
  groundOfDot(at: PagePoint): GroundHit | null;
}

export function createTapRouter(
  { S, env, map, mqPhone, neighbours }: SpotHost,
  spot: OpenSpot,
  { tellTour, groundOfDot }: TapParts,
) {
  /** A panel that waits for its data is given up when another tap has come. */
  let mapTap = 0;

  const isOver = (tap: number) => mapTap !== tap || spot.reportingMap();

  /** A place without a card is the spot there, under its name. */
  function openName({ place, isLettered, openCard }: NamedPlace, at: PagePoint): void {
    const { placeNav, skiAreas } = neighbours;
    const tap = mapTap;
    if (place.kind === 'ski' && skiAreas.skiAreaLabelTap(place, () => !isOver(tap))) return;
    // From so far out that no single spot's snow is loaded, the map goes there.
    const show = openCard ?? (env.labels.overview ? () => goTo(place) : null);
    if (show) {
      spot.closeReadout();
      show();
      return;
    }
    const hit = isLettered ? map.pickAimed() : groundOf(place);
    if (!hit) return;
    const resort = skiAreas.skiAreaAtHit(hit)?.area;
    spot.openReadout(at, hit, { name: place.name, surveyedM: heightInName(place), resort });
    placeNav.opened(place);
  }

  function goTo(place: PlaceRow): void {
    neighbours.placeNav.push(place);
    void neighbours.places.showPlace(place);
  }

  function groundOf({ lon, lat, ele }: PlaceRow): GroundHit | null {
    if (!S.frame) return null;
    const [x, z] = S.frame.toWorld(lon, lat);
    return { x, z, h: map.view.heightAt(x, z) ?? (ele || Number.NaN) };
  }

  /**
   * Names and signs stand on the map, before all that lies on it. What is touched comes first, then what is
   * close by.
   */
  function markAt(at: PagePoint, touch: boolean): (() => void) | null {
    const { mapOv, places, skiAreas, stations } = neighbours;
    const { clientX: x, clientY: y } = at;
    const name = places.labelPlaceAt(x, y, touch);
    const nameOpens = name && (() => openName(name, at));
    const signOpens = (isNear: boolean) => {
      const mark = stations.pickStation(x, y, isNear);
      const open = mark
        ? () => stations.openStation(mark)
        : (mapOv.signAt(x, y, isNear)?.open ?? null);
      return (
        open &&
        (() => {
          spot.closeReadout();
          open();
        })
      );
    };
    if (env.labels.hitTest(x, y, 0)) return nameOpens;
    const dot = touch ? groundOfDot(at) : null;
    const dotOpens =
      dot &&
      (() => {
        const resort = skiAreas.skiAreaAtHit(dot)?.area;
        spot.openReadout(at, dot, { resort, isOwn: true });
      });
    return signOpens(false) ?? dotOpens ?? nameOpens ?? (touch ? signOpens(true) : null);
  }

  /** The ray is aimed there already. */
  function tapGround(at: PagePoint, touch: boolean): void {
    const { avalanche, mapOv, skiAreas, tourEd } = neighbours;
    const { clientX: x, clientY: y } = at;
    const busy = spot.isCardOpen || (mqPhone.matches && spot.spotOpen());
    const tellsTour = () => {
      if (tellTour(at)) return true;
      const isVariant = tourEd.chooseVariantAt(at, !touch);
      if (isVariant) tellTour(at);
      return isVariant;
    };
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
        beforeLines: tellsTour,
        ...(own && { yieldPistes: (feature: object) => own.standsFor(feature) }),
      };
      if (mapOv.pick(x, y, touch, lines) || mapOv.dismiss()) return;
    } else if (touch && tellsTour()) {
      spot.closeReadout(); // of one's own dot on the tour, say: how far it still is stands in its way
      return;
    }
    if (own) skiAreas.openSkiAreaSummary(own.area.slug);
    else if (touch) {
      if (hit) spot.openReadout(at, hit, { resort: found?.area });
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
      mapTap++;
      const { measure, tourEd } = neighbours;
      if (measure.state === 'picking') {
        measure.consume(map.pickAimed());
        return;
      }
      if (tourEd.active) {
        if (!tourEd.consume(at, !touch)) tellTour(at);
        return;
      }
      if (tourEd.viewTap(at)) return;
      const open = markAt(at, touch);
      if (open) open();
      else tapGround(at, touch);
    },

    spotAt(at: PagePoint): void {
      if (!S.ts || !S.frame || spot.reportingMap()) return;
      mapTap++;
      const dot = groundOfDot(at);
      const hit = dot ?? map.hitAt(at.clientX, at.clientY);
      if (hit) spot.openReadout(at, hit, { isOwn: dot !== null });
      else if (!spot.spotOpen()) spot.closeReadout();
    },
  };
}
