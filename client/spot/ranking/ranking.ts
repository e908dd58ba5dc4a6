// Where the most snow fell and where it lies deepest, among the loaded cells: the ranking and its sheet.
import { isOpen } from '../../core/panel-focus.ts';
import './ranking.css';
import { addDays, fmtDate, weekday } from '../../core/days/dates.ts';
import { button, h } from '../../core/dom.ts';
import { joined } from '../../core/joined.ts';
import { number, t } from '../../core/language/i18n.ts';
import { onChange as onUnits } from '../../core/language/units.ts';
import { isChange } from '../../core/map-layers.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import { bySentence, gapSentence, hasForecast } from '../../forecast/calendar.ts';
import { type DayRow, FINE, type ProductIndex } from '../../forecast/records.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { CellTile } from '../../ground/cells/cell-tile.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import {
  EMPTY_RANKING,
  type FreshCell,
  type RankedCell,
  type SnowRanking,
} from '../../map/ports/snow-ranking.ts';
import { extraPlaces, fallbackPlaces } from '../../places/fallback-places.ts';
import type { SpotHost } from '../host.ts';
import type { OpenSpot } from '../spot.ts';
import { type CellDetail, cellDetail } from './cell-detail.ts';
import { type Anchor, nameOf } from './cell-names.ts';
import { type FreshStats, freshOf } from './fresh-snow.ts';
import { howFound, keyNumber, type Metric, splitLine, statsLine } from './row-words.ts';
import { weakMemo } from './weak-memo.ts';

const SETTLE_MS = 300;
const ROWS = 15;
/** Metres from which a chosen cell's deepest snow is looked at. */
const LOOK_FROM_M = 12_000;

const NO_BASE = {};
const NO_HEIGHTS = {};

export function createRanking(
  host: SpotHost,
  spot: Pick<OpenSpot, 'closeReadout' | 'openReadout'>,
): SnowRanking & { openDumps(): void } {
  const { $, S, env, map, runtime } = host;
  const freshMemo = weakMemo<FreshStats>();
  const detailMemo = weakMemo<CellDetail | null>();
  let cancel: (() => void) | undefined;
  let dumpPlaceCache: { region: string; src: unknown; list: readonly Anchor[] } | undefined;

  const metricButtons = () => $('dumpsMetric').querySelectorAll<HTMLElement>('[data-metric]');

  // Ranking.

  function freshStats({ change }: CellTile): FreshStats | null {
    return change && freshMemo([change.fieldA], change.fieldB, () => freshOf(change));
  }

  function scheduleDumps(tile?: CellTile): void {
    if (tile) freshStats(tile);
    cancel?.();
    cancel = runtime.after(SETTLE_MS, aggregateDumps);
  }

  function aggregateDumps(): void {
    if (!S.ts) return;
    const loaded = [...S.ts.tiles.values()].filter(({ fieldA }) => fieldA);
    const fresh: FreshCell[] = [];
    const depth: RankedCell[] = [];
    for (const tile of loaded) {
      const stats = tile.fieldA?.stats;
      if (stats && stats.n > 0 && Number.isFinite(stats.p90)) depth.push({ tile, ...stats });
      const gains = freshStats(tile);
      if (gains?.n) fresh.push({ tile, ...gains });
    }
    fresh.sort((a, b) => b.mean - a.mean || b.max - a.max);
    depth.sort((a, b) => b.p90 - a.p90);
    S.dumps = {
      N: loaded.length,
      F: loaded.filter(({ fieldB }) => fieldB).length,
      M: fresh.length,
      fresh: fresh.slice(0, ROWS),
      depth: depth.slice(0, ROWS),
    };
    renderDumps();
  }

  function detailOf(tile: CellTile, by: Metric): CellDetail | null {
    const { fieldA, heights } = tile;
    const days = by === 'fresh' ? tile.change : fieldA && { fieldA, fieldB: null };
    return (
      days &&
      detailMemo([days.fieldA, days.fieldB ?? NO_BASE], heights ?? NO_HEIGHTS, () =>
        cellDetail(days, heights),
      )
    );
  }

  // Names.

  function anchors(): readonly Anchor[] {
    const { frame, region } = S;
    if (!frame || !region) return [];
    const src = S.places;
    if (dumpPlaceCache?.region !== region.id || dumpPlaceCache.src !== src) {
      const rows: readonly PlaceRow[] = src ? [...src, ...extraPlaces] : fallbackPlaces();
      const list = rows
        .filter(({ lon }) => regionOfLon(lon) === region.id)
        .map(({ name, kind, lon, lat }) => {
          const [x, z] = frame.toWorld(lon, lat);
          return { name, kind, x, z };
        });
      dumpPlaceCache = { region: region.id, src, list };
    }
    return dumpPlaceCache.list;
  }

  function placeFor({ cell, rect: [x, z, width, depth] }: CellTile): string {
    return nameOf(anchors(), x + width / 2, z + depth / 2) ?? cell;
  }

  // The sheet.

  /** The layer is chosen by its name here, since its button lies under the sheet. */
  function askForChange(): HTMLElement {
    const name = t('Zuvere');
    const [before, after] = t('Select Zuvere or rank by Depth.').split(name);
    const choose = button(name, 'link', () => {
      metricButtons()[0]?.focus(); // the name goes
      env.setLayer('powder');
    });
    return h('span', '', before, choose, after);
  }

  function whyEmpty(row: DayRow, base: DayRow | null): string | HTMLElement {
    if (!hasForecast(row, S)) return gapSentence(row);
    if (map.ovShowing()) return t('Zoom in to see where the most snow lies.');
    if (S.dumpsMetric === 'depth') return t('No snow loaded here yet. Wait or zoom out.');
    if (!isChange(S.layer)) return askForChange();
    if (!hasForecast(base, S)) {
      const date = fmtDate(addDays(row.date, -S.since));
      return t('No forecast for {date}. Use Depth or pick another day.', { date });
    }
    if (!S.dumps.F) {
      return t('Still loading {date}. Wait or zoom out.', { date: fmtDate(base.date) });
    }
    return t('No powder around here');
  }

  function heightSpan({ heights }: CellTile): string {
    if (!heights || !(heights.zmax > 0)) return `${t('elevation')} –`;
    return `${number(Math.round(heights.zmin))}–${number(Math.round(heights.zmax))} m`;
  }

  /** Side of the squares that count, and its class. */
  function gridOf({ cell, fieldA, change }: CellTile, by: Metric) {
    const isFresh = by === 'fresh';
    if ((isFresh ? change?.fieldA : fieldA)?.product === FINE) return ['30 m', 'fine'];
    const has = (index: ProductIndex | null | undefined) => env.hasField(index, cell);
    const isFiner = has(S.ix?.fine) && (!isFresh || has(S.ix?.pfine));
    return [isFiner ? t('120 m · zoomed out') : '120 m', 'coarse'];
  }

  function figures(cell: RankedCell | FreshCell, by: Metric): HTMLElement[] {
    const split = splitLine(detailOf(cell.tile, by), by);
    return [
      h('small', '', statsLine(cell, by)),
      h('small', '', ...split.map((part) => h('span', '', part))),
    ];
  }

  /** With all its figures for those who asked `how` the rows are found. */
  function dumpsRow(cell: RankedCell | FreshCell, by: Metric, how?: string): HTMLElement {
    const { tile } = cell;
    const [grid, cls] = gridOf(tile, by);
    const row = h(
      'button',
      'lrow drow dump',
      h('b', 'lead', keyNumber(cell, by)),
      h(
        'span',
        'what',
        h('b', '', placeFor(tile)),
        how && h('span', `tag ${cls}`, grid),
        h('small', '', heightSpan(tile)),
        ...(how ? figures(cell, by) : []),
      ),
    );
    row.title = how ?? '';
    row.addEventListener('click', () => flyToCell(cell, by));
    return row;
  }

  function renderDumps(): void {
    const row = env.row();
    if (!isOpen($('sheetDumps')) || !row) return;
    const by = S.dumpsMetric;
    for (const button of metricButtons()) {
      const isOn = button.dataset.metric === by;
      button.classList.toggle('on', isOn);
      button.ariaPressed = String(isOn);
    }
    const base = env.prevRowOf();
    const how = $('dumpsFoot').hidden
      ? undefined
      : howFound(by, bySentence(row), base ? bySentence(base) : '–');
    // One picture stands for the range there, and cells wait as the last view near by has left them.
    const cells = map.ovShowing() ? [] : S.dumps[by];
    const rows = cells.map((cell) => dumpsRow(cell, by, how));
    // A far map is drawn without them.
    for (const { tile } of cells) {
      if (!tile.heights) void tile.setTier('coarse').then((isThere) => isThere && scheduleDumps());
    }
    const since = by === 'fresh' && base && weekday(base.date, true);
    const about = joined(
      since && t('Zuvere since {day} night', { day: since }),
      t('only the loaded part of the map'),
    );
    $('dumpsList').replaceChildren(
      ...(rows.length ? [h('p', 'hint', about), ...rows] : [h('p', 'stale', whyEmpty(row, base))]),
    );
    $('dumpsFoot').textContent = t(
      by === 'fresh'
        ? 'Rows rank the loaded cells by mean positive change in snow depth. Select a row to see the cell on the map.'
        : 'Rows rank the loaded cells by the 90th percentile of snow depth. Select a row to see the cell on the map.',
    );
  }

  function showFoot(on: boolean): void {
    $('dumpsFoot').hidden = !on;
    $('dumpsInfo').ariaExpanded = String(on);
    renderDumps();
  }

  function openDumps(): void {
    S.dumpsMetric = isChange(S.layer) ? 'fresh' : 'depth';
    host.openSheet('sheetDumps');
    showFoot(false);
  }

  async function flyToCell({ tile }: RankedCell, by: Metric): Promise<void> {
    const { region, frame, ts } = S;
    if (!region || !frame || !ts) return;
    const [x0, z0, width, depth] = tile.rect;
    const fresh = by === 'fresh' ? freshStats(tile)?.best : null;
    const { u, v } = fresh ?? detailOf(tile, by)?.best ?? { u: 0.5, v: 0.5 };
    const [x, z] = [x0 + u * width, z0 + v * depth];
    map.homeCamera(region, ...frame.toGeo(x, z), LOOK_FROM_M);
    map.wake();
    const inMiddle = { clientX: innerWidth / 2, clientY: innerHeight / 2 };
    // The map sets out before the card is made. Between closing and opening, the history would step back.
    await yieldTick();
    if (S.ts !== ts) return;
    host.makeWay();
    spot.closeReadout();
    spot.openReadout(inMiddle, { x, z, h: ts.finestHeightAt(x, z) });
  }

  for (const button of metricButtons()) {
    button.addEventListener('click', () => {
      S.dumpsMetric = button.dataset.metric as Metric;
      renderDumps();
    });
  }
  $('dumpsInfo').addEventListener('click', () => showFoot(Boolean($('dumpsFoot').hidden)));
  $('mDumps').addEventListener('click', openDumps);
  onUnits(renderDumps);
  // The list may ask for a nearer look.
  $('scrim').addEventListener('wheel', (event) => {
    if (!isOpen($('sheetDumps'))) return;
    event.preventDefault();
    map.canvas.dispatchEvent(new WheelEvent('wheel', event));
  });

  return {
    openDumps,

    scheduleDumps,

    resetDumps() {
      S.dumps = EMPTY_RANKING;
      renderDumps();
    },
  };
}
