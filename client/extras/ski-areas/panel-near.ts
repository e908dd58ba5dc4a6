// Webcams and weather stations in and around a ski area.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { WebcamOnMap } from '../../map/ports/extras.ts';
import type { StationRecord } from '../../map/ports/stations.ts';
import { nearest, type SkiArea } from './ski-area.ts';

export interface NearApi {
  webcams(): Promise<readonly WebcamOnMap[]>;
  openWebcam(slug: string): void;
  /** Those of the shown day. */
  stations(): readonly StationRecord[];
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
  button.type = 'button';
  button.addEventListener('click', open);
  return button;
}

/** Hidden until something is found. */
function section(title: string, rows: readonly HTMLElement[]): HTMLElement {
  const element = h('section', '', h('h3', '', title), ...rows);
  element.hidden = !rows.length;
  return element;
}

export function stationsSection(api: NearApi, area: SkiArea): HTMLElement {
  const found = nearest(area, api.stations(), MOST, STATIONS_KM);
  return section(
    t('Weather stations nearby'),
    found.map(({ item, km }) =>
      row(api.stationName(item), item.z, km, () => api.openStation(item)),
    ),
  );
}

export function webcamsSection(api: NearApi, area: SkiArea, life: AbortSignal): HTMLElement {
  const title = t('Webcams nearby');
  const element = section(title, []);

  async function fill(): Promise<void> {
    const found = nearest(area, await api.webcams(), MOST, WEBCAMS_KM);
    if (life.aborted) return;
    const rows = found.map(({ item, km }) =>
      row(item.title, item.elevation, km, () => api.openWebcam(item.slug)),
    );
    element.replaceWith(section(title, rows));
  }

  void fill();
  return element;
}
