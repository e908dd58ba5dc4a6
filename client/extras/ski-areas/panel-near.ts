// Webcams and weather stations in and around a ski area.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { pause } from '../../core/net/until-answered.ts';
import type { Clock } from '../../core/runtime.ts';
import type { WebcamOnMap } from '../../map/ports/extras.ts';
import type { StationRecord } from '../../map/ports/stations.ts';
import { nearest, type SkiArea } from './ski-area.ts';

export interface NearApi {
  readonly clock: Pick<Clock, 'after'>;
  webcams(): Promise<readonly WebcamOnMap[]>;
  openWebcam(slug: string): void;
  /** Those of the shown day; none where they can't be had. */
  stations(): Promise<readonly StationRecord[]>;
  stationName(station: StationRecord): string;
  openStation(station: StationRecord): void;
}

const MOST = 4;
const STATIONS_KM = 15;
const WEBCAMS_KM = 12;
const INSIDE_KM = 0.05;
const AGAIN_MS = 30_000;

function row(name: string, ele: number | undefined, km: number, open: () => void): HTMLElement {
  const far =
    km < INSIDE_KM
      ? t('inside')
      : `${number(km, { minimumFractionDigits: 1, maximumFractionDigits: 1 })} km`;
  const height = Number.isFinite(ele) ? `${number(Math.round(ele as number))} m · ` : '';
  const button = h(
    'button',
    'lrow sa-near',
    h('span', '', name),
    h('small', '', `${height}${far}`),
  );
  button.addEventListener('click', open);
  return button;
}

/** Hidden until something is found, as long as its area is in the panel. */
function nearSection(
  title: string,
  clock: NearApi['clock'],
  life: AbortSignal,
  read: () => Promise<readonly HTMLElement[]>,
): HTMLElement {
  const element = h('section', '', h('h3', '', title));
  element.hidden = true;

  async function fill(): Promise<void> {
    const rows = await read();
    if (life.aborted) return;
    element.append(...rows);
    element.hidden = !rows.length;
    // A lost list looks like an empty one. To look again costs nothing where there is no more to come.
    if (!rows.length) void pause(clock, AGAIN_MS).then(fill);
  }

  void fill();
  return element;
}

export const stationsSection = (api: NearApi, area: SkiArea, life: AbortSignal): HTMLElement =>
  nearSection(t('Weather stations nearby'), api.clock, life, async () =>
    nearest(area, await api.stations(), MOST, STATIONS_KM).map(({ item, km }) =>
      row(api.stationName(item), item.z, km, () => api.openStation(item)),
    ),
  );

export const webcamsSection = (api: NearApi, area: SkiArea, life: AbortSignal): HTMLElement =>
  nearSection(t('Webcams nearby'), api.clock, life, async () =>
    nearest(area, await api.webcams(), MOST, WEBCAMS_KM).map(({ item, km }) =>
      row(item.title, item.elevation, km, () => api.openWebcam(item.slug)),
    ),
  );
