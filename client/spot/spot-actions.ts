// What the buttons of the spot's card and sheet do.
import { copyText } from '../core/clipboard.ts';
import { t } from '../core/language/i18n.ts';
import type { GroundHit } from '../ground/ground-questions.ts';
import type { PositionFix } from '../map/follow/position-fix.ts';
import type { SpotHost } from './host.ts';
import { NEAR_FIX_M } from './own-place.ts';
import type { OpenSpot } from './spot.ts';
import type { SpotFacts } from './spot-facts.ts';

/** A coarser fix may be kilometres off. */
const WORST_FIX_M = 200;
const GPS_ACCURACY_M = 8;

export interface SpotActionParts {
  /** Peak and station that the card names. */
  readonly near: SpotFacts['last'];
  presentFix(): PositionFix | null;
}

export function installSpotActions(
  { $, S, env, neighbours }: SpotHost,
  spot: OpenSpot,
  { near, presentFix }: SpotActionParts,
): void {
  async function copyCoords(text: string): Promise<void> {
    const isCopied = await copyText(text);
    env.toast(isCopied ? t('copied {text}', { text }) : t('Copy failed'));
  }

  /** At the device's own place where that is the spot's, as well as the device can tell. */
  function reportAt({ x, z }: GroundHit): void {
    const { frame } = S;
    spot.closeReadout();
    if (!frame) return;
    const fix = presentFix();
    if (fix && !(fix.acc > WORST_FIX_M)) {
      const [fixX, fixZ] = frame.toWorld(fix.lon, fix.lat);
      if (Math.hypot(fixX - x, fixZ - z) <= Math.max(fix.acc || 0, NEAR_FIX_M)) {
        const own = { ...fix, acc: fix.acc || GPS_ACCURACY_M, source: 'gps' } as const;
        openReport(own, { x: fixX, z: fixZ });
        return;
      }
    }
    const [lon, lat] = frame.toGeo(x, z);
    const unknown = { acc: null, alt: null, altAcc: null, heading: null, speed: null, fixAt: null };
    openReport({ lon, lat, ...unknown, source: 'map' }, { x, z });
  }

  function openReport(...report: Parameters<typeof neighbours.reportsCtl.open>): void {
    if (!neighbours.reportsCtl.open(...report)) env.toast(t('the map has no square here yet'));
  }

  function drawTour({ x, z }: GroundHit): void {
    if (neighbours.tourView.editTour() || !S.frame) return;
    void neighbours.tourEd.startTourAt(...S.frame.toGeo(x, z));
  }

  function openNear(which: string): void {
    const { peak, station } = near;
    if (which === 'peak' && peak) {
      neighbours.placeNav.push(peak);
      void neighbours.places.showPlace(peak);
    } else if (which === 'station' && station) {
      neighbours.stations.openStation({ s: station, i: -1 });
    }
  }

  function act(event: MouseEvent): void {
    const button = (event.target as Element).closest('button');
    const { pinned, pinnedResort } = spot;
    if (!button || !pinned) return;
    const { spot: name, near: which } = button.dataset;
    if (button.matches('.coords')) void copyCoords((button.textContent ?? '').trim());
    else if (which) openNear(which);
    else if (name === 'close') spot.closeReadout();
    else if (name === 'open') spot.presentSpot('panel');
    else if (name === 'measure' || button.id === 'spotMeasure') neighbours.measure.start(pinned);
    else if (button.id === 'spotReport') reportAt(pinned);
    else if (button.id === 'spotTour') drawTour(pinned);
    else if (button.id === 'spotResort' && pinnedResort) {
      neighbours.skiAreas.openSkiAreaSummary(pinnedResort.slug);
    } else return;
    event.stopPropagation();
  }

  $('readout').addEventListener('click', act);
  $('sheetSpot').addEventListener('click', act);
}
