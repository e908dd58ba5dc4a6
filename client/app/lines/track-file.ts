// A track from a file on the reader's device. The code that shows it comes with the first file.
import { t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { missingPart } from '../../core/missing-part.ts';
import { isOpen } from '../../core/panel-focus.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { OverlayManager } from '../../map/ports/extras.ts';
import type { TourNewsDetail } from '../../phone/saves/tour-news.ts';
import { TOUR_FILES } from '../../route/document/types.ts';
import type { LineCursor } from '../../spot/line-cursor.ts';
import type { TileReader } from '../../spot/line-source.ts';
import { fmtSnow } from '../../spot/snow-text.ts';
import type { GpxViewer } from '../../tour/gpx/gpx-viewer.ts';
import type { Coverage } from '../position/coverage.ts';
import type { ShellContext } from '../shell-context.ts';
import type { LineTemperature } from './line-temperature.ts';

export interface TrackFileParts {
  readonly coverage: Coverage;
  readonly lineTemperature: Pick<LineTemperature, 'routeAction'>;
}

/** A tour as the editor writes it is JSON, whatever it is called by now. */
async function isDrawn(file: File): Promise<boolean> {
  const head = file.slice(0, 100);
  return /^\s*\{/.test(await head.text().catch(() => ''));
}

/** Of the window's height, what a track takes up across and down the map where nothing lies over it. */
const TAKES = { across: 0.8, down: 0.85 };

export function createTrackFile(
  ctx: ShellContext,
  lines: TileReader & LineCursor,
  { coverage, lineTemperature }: TrackFileParts,
): { frameTrack: OverlayManager['frame'] } {
  const { $, S, env, map, news, mqPhone, panelRoom, runtime } = ctx;
  let viewer: GpxViewer | null = null;
  let profile: HTMLElement | null = null;
  let shown: File | null = null;

  /** The menu with the track's numbers, its profile and the controls leave this much less of the map. */
  function farther(): number {
    const right = $('ctlNorth').getBoundingClientRect().left;
    const wide = right - $('sheetMenu').offsetWidth;
    const high = profile!.offsetTop - $('top').getBoundingClientRect().bottom;
    const share = Math.max(TAKES.across / wide, TAKES.down / high);
    return Math.max(1, innerHeight * share);
  }

  const getViewer = loadOnce(async (): Promise<GpxViewer> => {
    const [{ createGpx }, { profileStrip }] = await Promise.all([
      loadModule(() => import('../../tour/gpx/gpx-viewer.ts')),
      loadModule(() => import('../../tour/strip/profile-strip.ts')),
    ]);
    profile = profileStrip().el;
    return createGpx({
      scene: map.scene,
      clock: runtime,
      ground: () => ({ ts: S.ts, frame: S.frame }),
      poke: map.poke,
      toast: env.toast,
      covered: (lon, lat) => coverage(lon, lat)?.covered ?? false,
      regionFor: regionOfLon,
      region: () => S.region?.id ?? null,
      switchRegion: ctx.switchRegion,
      opens: () => ctx.closeSheet('sheetMeasure'),
      flyTo: (...to) => map.flyTo(...to),
      farther,
      follow: lines.followPoint,
      cursor: lines.lineCursor,
      source: lines.lineSource,
      info: $('gpxInfo'),
      actions: [$('mGpxEdit'), $('mGpxClear')],
      strip: profileStrip,
      fmtSnow,
      since: () => S.since,
      pending: lines.linePending,
      routeTemp: lineTemperature.routeAction,
    });
  });

  async function show(file: File): Promise<void> {
    const { tourEd } = ctx.neighbours;
    if (await isDrawn(file)) return tourEd.openFile(file);
    try {
      viewer ??= await getViewer();
    } catch (error) {
      console.warn('the viewer of tracks', error);
      env.toast(missingPart(S));
      return;
    }
    if (!(await viewer.load(file))) return;
    shown = file;
    // The track's numbers stand in the menu, which the keyboard can do without until then.
    if (!mqPhone.matches && !isOpen($('sheetMenu'))) ctx.openSheet('sheetMenu');
    panelRoom.open(profile!); // the track comes to lie above it
  }

  function clear(): void {
    shown = null;
    viewer?.clear();
    if (profile) panelRoom.close(profile);
  }

  /** Tours take the profile, and find their own place on the map. */
  for (const id of ['sheetMeasure', 'sheetTour'] as const) {
    ctx.onSheetOpening(id, () => profile && panelRoom.close(profile));
  }

  /** On phones the editor opens such files. */
  function paintRows(): void {
    const isPhone = mqPhone.matches;
    $('mGpx').hidden = isPhone;
    const draw = $('mTour').querySelector('span')!.firstChild!;
    draw.textContent = t(isPhone ? 'Draw a tour… / Convert GPX' : 'Draw a tour…');
  }
  paintRows();
  mqPhone.addEventListener('change', paintRows);

  $('gpxFile').accept = TOUR_FILES;
  $('mGpx').addEventListener('click', () => {
    if (mqPhone.matches) env.toast(t('Loading a GPX tour needs the desktop for now'));
    else $('gpxFile').click();
  });
  // Left to itself, the browser would go from the map to the dropped file.
  addEventListener('dragover', (event) => {
    if (event.dataTransfer?.types.includes('Files')) event.preventDefault();
  });
  addEventListener('drop', (event) => {
    const [file] = event.dataTransfer?.files ?? [];
    if (!file) return;
    event.preventDefault();
    const { tourEd } = ctx.neighbours;
    if (mqPhone.matches || tourEd.active) void tourEd.openFile(file);
    else void show(file);
  });
  $('gpxFile').addEventListener('change', () => {
    const input = $('gpxFile');
    const [file] = input.files ?? [];
    input.value = ''; // so that the same file can be chosen again
    if (!file) return;
    if (mqPhone.matches) ctx.closeSheets();
    void show(file);
  });
  $('mGpxClear').addEventListener('click', () => {
    clear();
    env.toast(t('tour cleared'));
  });
  $('mGpxEdit').addEventListener('click', () => {
    if (shown) void ctx.neighbours.tourEd.openFile(shown);
  });
  // From then on it is a tour, and the file's line and numbers would pass for those of what is made of it.
  addEventListener('velmora:tour', (event) => {
    const { reason, file } = (event as CustomEvent<TourNewsDetail>).detail;
    if (reason === 'open' && shown && file === shown.name) clear();
  });

  news.range.on('gpx', () => viewer?.relocate());
  news.ground.on('gpx', ({ hasMoved }) => viewer?.redrape(hasMoved));
  lines.onLineLanded(() => viewer?.redrape(false));

  return {
    frameTrack: (...view) => viewer?.frame(...view),
  };
}
