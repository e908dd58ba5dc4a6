// What the shell does for the ski areas and their panel.
import { slugFromPath } from '../../core/address/place-slug.ts';
import { BASE, commitUrl, compactHref, stateUrl } from '../../core/address/urlstate.ts';
import { afterQuiet } from '../../core/after-quiet.ts';
import { copyText } from '../../core/clipboard.ts';
import { onChange as onUnits } from '../../core/language/units.ts';
import type { Overlays } from '../../extras/overlays.ts';
import { createAreaPanel } from '../../extras/ski-areas/panel.ts';
import type { SkiArea } from '../../extras/ski-areas/ski-area.ts';
import { createSkiAreas, type SkiAreaController } from '../../extras/ski-areas/ski-areas.ts';
import { snowDate } from '../../forecast/calendar.ts';
import { fmtSnow } from '../../spot/snow-text.ts';
import { stationName } from '../../stations/names.ts';
import type { LateParts } from '../late-parts.ts';
import type { ShellContext } from '../shell-context.ts';
import { mapForExtras } from './map-for-extras.ts';

export interface SkiAreaParts extends Pick<LateParts, 'weather' | 'skiPasses' | 'skiStatus'> {
  readonly extras: Pick<Overlays, 'runs' | 'webcams' | 'openWebcam'>;
}

/** The address names the area by its path from now on. */
function dropAreaKey(): void {
  const address = stateUrl();
  // An address without the key is not committed again, so opening an area by a tap leaves the
  // address as it is at this step.
  if (!address.searchParams.has('area')) return;
  address.searchParams.delete('area');
  commitUrl(address);
}

/** Ground and snow come in many pieces. */
const CALM_MS = 700;

export function createSkiAreaHost(
  ctx: ShellContext,
  { weather, skiPasses, skiStatus, extras }: SkiAreaParts,
): SkiAreaController {
  const { $, S, map, mqPhone, neighbours, news, panelRoom, runtime } = ctx;
  const sheet = $('sheetSkiArea');
  const onMap = mapForExtras(ctx);

  // The controller and the panel need each other. openPanel is hoisted and can be passed here
  // already, but it reads panel, which is created below: createSkiAreas must not call it while it
  // is still being set up.
  const areas = createSkiAreas({
    ...onMap,
    exag: () => S.exag,
    wanted: () => neighbours.mapOv.isOn('pistes'),
    flyTo: (lon, lat, dist) => map.flyTo(lon, lat, { dist }),
    openPanel,
    closePanel: () => ctx.closeSheet('sheetSkiArea'),
  });

  const panel = createAreaPanel({
    sheet,
    body: $('skiAreaBody'),
    clock: runtime,

    heightAt(lon, lat) {
      const at = S.frame?.toWorld(lon, lat);
      // NaN stands for an unknown height: no frame, no ground store, or no answer for this spot. A
      // height of 0 stays 0, since ?? replaces just null and undefined.
      return (at && S.ts?.sightHeightAt(...at)) ?? Number.NaN;
    },
    spacingAt(lon, lat) {
      const at = S.frame?.toWorld(lon, lat);
      return (at && S.ts?.finestResAt(...at)) ?? Number.NaN;
    },
    snowAt: weather.snowAt,
    // Without a link the map may wait for hours.
    isSnowComing: (lon, lat) => !S.offline && weather.isSnowComing(lon, lat),
    since: () => S.since,
    shownDay: () => ctx.env.row()?.date ?? null,
    dayName() {
      const row = ctx.env.row();
      return row ? snowDate(row) : '–';
    },
    fmtSnow,
    runs: extras.runs,
    depthsKey: weather.depthsKey,
    depthSeries: weather.depthSeries,
    weatherPanel: (box, title) => weather.createPanel(box, { title }),

    status: skiStatus,
    passes: skiPasses,

    webcams: extras.webcams,
    openWebcam(slug) {
      // On phones its card would open under the panel. Elsewhere it stands beside it, and the next is a click away.
      if (mqPhone.matches) ctx.closeSheet('sheetSkiArea');
      extras.openWebcam(slug);
    },
    // A link opens the panel before they are there.
    async stations() {
      // Without a day nothing is asked for, and a load that fails turns into null. Either way the
      // panel gets an empty list and not a rejected promise.
      const file = S.stationsDay && (await ctx.loadStations(S.stationsDay).catch(() => null));
      return file?.stations ?? [];
    },
    stationName,
    openStation: (s) => neighbours.stations.openStation({ s, i: -1 }),

    fly(area) {
      // There the panel lies over most of the map.
      if (mqPhone.matches) ctx.closeSheet('sheetSkiArea');
      else panelRoom.open(sheet);
      areas.flyToArea(area);
    },
    pistesOn: () => neighbours.mapOv.isOn('pistes'),
    showPistes() {
      map.focusLayer('pistes');
      neighbours.mapOv.set('pistes', true);
    },
    linkTo,
    copy: copyText,
  });

  /** By the path where the search knows the area too. */
  function linkTo(area: SkiArea): string {
    const address = stateUrl();
    const slug = slugFromPath(address.pathname, BASE);
    const { place } = neighbours.places.resolvePlace(neighbours.search.items, slug ?? '');
    // The path stays if its slug leads to a place that belongs to this very area. Otherwise the
    // link starts from the base path and carries the slug as a key: an area with the slug hochtal
    // gets area=hochtal, which createSkiAreaDoor reads on the next start. The address is built for
    // the link alone and not committed.
    if (!place || areas.areaOf(place) !== area) {
      address.pathname = BASE;
      address.searchParams.set('area', area.slug);
    }
    return neighbours.phone.site + compactHref(address);
  }

  function openPanel(area: SkiArea): void {
    const { name, c } = area;
    const [lon, lat] = c;
    dropAreaKey();
    panel.open(area);
    ctx.openSheet('sheetSkiArea');
    neighbours.placeNav.opened({ name, kind: 'ski', lon, lat });
    // The area's own point goes along when map.fly is empty. In fly() above none is passed either,
    // as areas.flyToArea is about to move the view.
    if (map.fly) panelRoom.open(sheet);
    else panelRoom.open(sheet, c);
  }

  // closePanel, and on phones openWebcam and fly, close just the sheet. This handler then ends the
  // rest: the panel, the room kept for it, and the controller's open area. Another way to close
  // the sheet needs no cleaning up of its own.
  ctx.onSheetClosed('sheetSkiArea', () => {
    panel.close();
    panelRoom.close(sheet);
    areas.closed();
  });

  // News of the day and of the ground share this one delayed refresh, with 700 ms of quiet. A
  // change of units goes to panel.refresh directly.
  const refresh = afterQuiet(runtime, CALM_MS, panel.refresh);
  news.day.on('skiArea', () => void refresh());
  // Outlines are draped anew when the ground has moved. The panel is refreshed in either case,
  // because heightAt and spacingAt read the ground that is loaded now.
  news.ground.on('skiArea', ({ hasMoved }) => {
    if (hasMoved) areas.redrape();
    refresh();
  });
  news.range.on('skiArea', areas.relocate);
  onUnits(panel.refresh);
  skiStatus.onChange(panel.refreshStatus);
  // The function is evaluated whenever it is called, so it gives the area selected at that time,
  // or an empty list when none is.
  skiStatus.follow(() => (areas.selected ? [areas.selected.sid] : []));
  return areas;
}
