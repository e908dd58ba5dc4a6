// The sheet with all masts of the range: to browse, search and sort.

import { h } from '../../core/dom.ts';
import { locale, number, t } from '../../core/language/i18n.ts';
import { cm, signedCm } from '../../core/language/units.ts';
import { isOpen } from '../../core/panel-focus.ts';
import type { StationRecord } from '../../map/ports/stations.ts';
import { wordColour } from '../error-colours.ts';
import { stationName } from '../names.ts';
import type { StationsHost } from '../stations-host.ts';
import { type ListView, listView, STEP } from './list-view.ts';
import { type SortKey, STSORTS, type StationSort } from './sorts.ts';
import './station-list.css';

export interface StationList {
  /**
   * Does nothing while the sheet is closed, so it may be called after any change of the data.
   */
  renderStationList(): void;
  openStationsSheet(): void;
}

/** Grey where nothing of the error could be taken as the mast's own. */
function errorCell({ err_converted_cm: error, err_raw_cm: raw }: StationRecord, scale: number) {
  // Three cases: a converted error in its colour, a raw one in grey with a remark, or a dash. Zero
  // is a real error and takes the first.
  if (error != null) {
    const cell = h('b', '', signedCm(error));
    cell.style.color = wordColour(error, scale);
    return cell;
  }
  if (raw != null) return h('span', 'noconv', signedCm(raw), h('small', '', t('raw error')));
  const cell = h('span', 'noconv', '–');
  cell.title = t('not graded');
  return cell;
}

function stationRow(station: StationRecord, scale: number): HTMLButtonElement {
  const { z, network, obs_cm: observed, student_cm: model } = station;
  // A height of 0 m is still shown, as only a missing one gives false. Missing parts leave no
  // stray separator.
  const second = [z != null && `${number(Math.round(z))} m`, network].filter(Boolean).join(' · ');
  return h(
    'button',
    'lrow st-row',
    h('span', 'st-name', stationName(station), h('small', '', second)),
    h('span', '', cm(observed)),
    h('span', '', cm(model)),
    errorCell(station, scale),
  );
}

export function createStationList(
  host: StationsHost,
  chooseStation: (station: StationRecord) => void,
): StationList {
  const { $, S } = host;
  /** The sorts that are turned round. */
  const turned = new Set<SortKey>();
  // Grows with the button for more rows, and falls back to STEP when the search or the order
  // changes or the sheet is opened.
  let stListLimit = STEP;
  // The form field holds the chosen sort. Only own keys of STSORTS pass, so an empty or unknown
  // value, or an inherited name such as "toString", ends as "error".
  const sortKey = () => {
    const { value } = $('stSort');
    return Object.hasOwn(STSORTS, value) ? (value as SortKey) : 'error';
  };

  function distanceOf({ lon, lat }: StationRecord): number {
    // Without a frame all masts are equally far, and the sort then falls back to their names.
    if (!S.frame) return 0;
    const [x, z] = S.frame.toWorld(lon, lat);
    const target = host.map.target();
    return Math.hypot(x - target.x, z - target.z);
  }

  // Read afresh from S and the form fields at each call, so nothing here can go stale between two
  // renderings.
  const view = (): ListView =>
    listView({
      shown: S.rows[S.dateIdx] ?? null,
      graded: S.stationsDay,
      file: S.stations,
      isLoading: S.stationsLoading,
      error: S.stationsError,
      region: S.region,
      search: $('stSearch').value,
      sort: { key: sortKey(), isTurned: turned.has(sortKey()), distanceOf, locale },
      limit: stListLimit,
    });

  function moreButton({ text, limit }: NonNullable<ListView['more']>): HTMLButtonElement {
    const button = h('button', 'btn st-more', text);
    button.addEventListener('click', () => {
      // Counted before rendering: with 200 rows shown, index 200 is the first new one afterwards.
      // The pressed button is replaced by the rendering, so the focus needs a new place.
      const first = $('stList').querySelectorAll('.st-row').length;
      stListLimit = limit;
      renderStationList();
      $('stList').querySelectorAll<HTMLElement>('.st-row')[first]?.focus({ preventScroll: true });
    });
    return button;
  }

  function renderStationList(): void {
    // Building hundreds of rows for a closed sheet would be wasted. Opening it renders them anew.
    if (!isOpen($('sheetStations'))) return;
    $('stShow').checked = S.showStations;
    const { note, message = [], rows, more, foot } = view();
    $('stListNote').textContent = note;
    $('stListFoot').textContent = foot;
    // The first line is bold only when others follow it. A lone line stays plain.
    const [first, ...rest] = message;
    $('stList').replaceChildren(
      ...(first ? [h('p', 'st-message', rest.length ? h('b', '', first) : first)] : []),
      ...rest.map((line) => h('p', 'st-message', line)),
      ...rows.map((station) => {
        // Uses the scale that was set when the diamonds were coloured, so a row and its diamond
        // agree.
        const row = stationRow(station, S.errScale);
        row.addEventListener('click', () => chooseStation(station));
        return row;
      }),
      ...(more ? [moreButton(more)] : []),
    );
  }

  /** From the top again: the search or the order is another. */
  function startOver(): void {
    stListLimit = STEP;
    renderStationList();
  }

  // The buttons are built once and only repainted later. Index 0 is the usual end and index 1 the
  // turned one; a sort with a single top never gets into `turned`.
  const pills = (Object.entries(STSORTS) as [SortKey, StationSort][]).map(
    ([key, { label, tops }]) => {
      const halves = tops.map((top, i) => {
        const half = h('button', '', t(top ?? ''));
        half.ariaLabel = `${t(label)}: ${t(top ?? '')}`;
        half.addEventListener('click', () => {
          // Setting a value from code fires no event, so the pills and the list are brought up to
          // date by hand below.
          $('stSort').value = key;
          if (i === 1) turned.add(key);
          else turned.delete(key);
          paintPills();
          startOver();
        });
        return half;
      });
      return {
        key,
        halves,
        pill: h('div', 'st-sort', h('small', '', t(label)), h('div', 'seg st-seg', ...halves)),
      };
    },
  );

  function paintPills(): void {
    for (const { key, halves } of pills) {
      halves.forEach((half, i) => {
        // The chosen sort has one half lit: with `turned` holding the key it is the second,
        // otherwise the first. The halves of the other sorts are all off.
        const isOn = key === sortKey() && turned.has(key) === (i === 1);
        half.classList.toggle('on', isOn);
        half.ariaPressed = String(isOn);
      });
    }
  }

  $('stPills').replaceChildren(...pills.map(({ pill }) => pill));
  // Browsers leave a button whose edge shows where it is. A pointer's press must not move it.
  $('stPills').addEventListener('keyup', ({ target }) =>
    (target as Element).scrollIntoView({ block: 'nearest', inline: 'nearest' }),
  );
  paintPills();
  $('stSearch').addEventListener('input', startOver);
  $('stShow').addEventListener('change', () =>
    host.neighbours.mapOv.set('stations', $('stShow').checked),
  );

  return {
    renderStationList,
    openStationsSheet() {
      // The sheet has to be open first: hidden elements have no width or offset to scroll by, and
      // renderStationList would return at once.
      host.openSheet('sheetStations');
      // Before the rows come, which a browser would have to lay out at once for it.
      const chosen = pills.find(({ key }) => key === sortKey())?.pill;
      // Brings the left edge of the chosen pill to the middle of the strip: an offset of 500 in a
      // strip 360 wide scrolls to 320. A result below 0 is taken as 0 by the browser.
      $('stPills').scrollLeft = (chosen?.offsetLeft ?? 0) - $('stPills').clientWidth / 2;
      startOver();
    },
  };
}
