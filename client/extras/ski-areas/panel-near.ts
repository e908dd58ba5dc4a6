// Webcams and weather stations in and around a ski area.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { WebcamOnMap } from '../../map/ports/extras.ts';
import type { StationRecord } from '../../map/ports/stations.ts';
import { nearest, type SkiArea } from './ski-area.ts';

export interface NearApi {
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

/** Hidden until something is found. */
function section(title: string, rows: readonly HTMLElement[]): HTMLElement {
  const element = h('section', '', h('h3', '', title), ...rows);
  element.hidden = !rows.length;
  return element;
}

/** Filled when its rows have come, unless the panel tells of another area by then. */
function nearSection(
  title: string,
  life: AbortSignal,
  read: () => Promise<readonly HTMLElement[]>,
): HTMLElement {
  const element = section(title, []);

  async function fill(): Promise<void> {
    const rows = await read();
    if (!life.aborted) element.replaceWith(section(title, rows));
  }

  void fill();
  return element;
}

export const stationsSection = (api: NearApi, area: SkiArea, life: AbortSignal): HTMLElement =>
  nearSection(t('Weather stations nearby'), life, async () =>
    nearest(area, await api.stations(), MOST, STATIONS_KM).map(({ item, km }) =>
      row(api.stationName(item), item.z, km, () => api.openStation(item)),
    ),
  );

export const webcamsSection = (api: NearApi, area: SkiArea, life: AbortSignal): HTMLElement =>
  nearSection(t('Webcams nearby'), life, async () =>
    nearest(area, await api.webcams(), MOST, WEBCAMS_KM).map(({ item, km }) =>
      row(item.title, item.elevation, km, () => api.openWebcam(item.slug)),
    ),
  );
