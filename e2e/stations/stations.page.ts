// Runs in the page: stations with their sheets, around a map that only notes where it is sent. One file a
// day since October, each with a few masts.
import '../../client/styles/look.css';
import '../../client/styles/page.css';
import { Scene } from 'three';
import { fakeNeighbours } from '../../client/app/fake-neighbours.ts';
import { elementFinder } from '../../client/app/page-elements.ts';
import { createSheets } from '../../client/app/sheets/sheets.ts';
import type { ShellContext } from '../../client/app/shell-context.ts';
import { addDays } from '../../client/core/days/dates.ts';
import { createPanelFocus } from '../../client/core/panel-focus.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import { WINDOWS } from '../../client/core/windows.ts';
import { buildRows } from '../../client/forecast/calendar.ts';
import type { DayRow } from '../../client/forecast/records.ts';
import { Frame } from '../../client/geo/frame.ts';
import { REGIONS } from '../../client/geo/regions.ts';
import html from '../../client/index.html?raw';
import { startState } from '../../client/map/app-state.ts';
import type { StationFile, StationRecord } from '../../client/map/ports/stations.ts';
import { PointLayer } from '../../client/stations/point-layer.ts';
import { createStations } from '../../client/stations/stations.ts';

const TODAY = '2027-01-20';
/**
 * The order matters: openMast takes an index into this list, and the mast at index 2 is the one
 * without a conversion. The second name holds markup, quotes and an umlaut, to try out how names
 * are shown and searched.
 */
const NAMES = ['Gratkar', '<img src=x onerror="alert(1)"> & "Söhne"', 'Moosalm', 'Rosskogel'];

/** Centimetres that the masts have since been found to have read too little. */
let correctionCm = 0;

/**
 * Values depend only on the date, the index and the correction, so a record built here for
 * openMast agrees with the one in that day's file.
 */
const masts = (date: string): StationRecord[] => {
  const day = Date.parse(date) / 86_400_000;
  return NAMES.map((name, i) => {
    const model = Math.round(90 + 40 * i + 25 * Math.sin(day / 11) + (day % 9) * 4);
    // The error is chosen first and the observation follows from it. On 2027-01-19 the mast at
    // index 1 has a model value of 141 and a raw error of 13, so it observed 128. Its conversion
    // of 8 leaves a converted error of 5.
    const raw = Math.round(12 * i - 6 + 14 * Math.sin(day / 5 + i));
    // Null means that there is no conversion, unlike the 0 of the first mast, which is a real one.
    const conversion = i === 2 ? null : 8 * i;
    return {
      id: `net:${i}`,
      name,
      network: 'Schneenetz',
      z: 2000 + 150 * i,
      lat: 46.9 + i / 50,
      lon: 11 + i / 50,
      product: 'dezorozer_30m',
      point_conversion_cm: conversion,
      obs_cm: model - raw + correctionCm,
      student_cm: model,
      err_converted_cm: conversion === null ? null : raw - conversion,
      err_raw_cm: raw,
    };
  });
};

const manifest = () => {
  // Runs from -111, which is 1 October, to 2, two days after today. The 111 past days get a
  // station file; today and the days ahead have no such key at all.
  const days = Array.from({ length: 114 }, (_, i) => i - 111);
  const run = { run: '2027012000', lead_h: 0, path: '' };
  const entries = days.map((rel) => {
    const date = addDays(TODAY, rel);
    return [date, { dezorozer_30m: run, ...(rel < 0 && { stations: `${date}.json` }) }] as const;
  });
  return { today: TODAY, dates: Object.fromEntries(entries) };
};

let ctx: ShellContext;
let release = () => {};
const daysRead: string[] = [];
const flights: unknown[][] = [];

/** All files but the first `free` ones wait until `letGo`. */
export function start(free = Number.POSITIVE_INFINITY): void {
  const page = new DOMParser().parseFromString(html, 'text/html');
  document.head.append(page.querySelector('meta[name=viewport]')!);
  // The body of the real index.html is moved in, so the client code finds the ids that it looks
  // for. This has to come before elements are looked up.
  document.body.replaceChildren(...page.body.children);
  document.body.style.background = 'linear-gradient(#7aa7d8, #e8eef6 40%, #fff)';
  const $ = elementFinder(document);
  $('splash').remove();
  // The executor runs at once, so letGo works as soon as start has been called. Once released, the
  // promise stays resolved and later files no longer wait.
  const held = new Promise<void>((letGo) => {
    release = letGo;
  });
  const rows = buildRows(manifest(), TODAY);
  const S = {
    ...startState({} as never, 10),
    rows,
    dateIdx: rows.findIndex(({ rel }) => rel === 0),
    region: REGIONS.alps,
    frame: new Frame(REGIONS.alps.frame),
    ts: { finestHeightAt: () => 2400 } as never,
  };
  const scene = new Scene();
  const neighbours = fakeNeighbours();
  // Only what the tests need is spelled out. The proxy below answers other names with a function
  // that does nothing and returns undefined, and flights are noted instead of flown.
  const map = {
    view: { onFrame: () => {} },
    makePointLayer: () => new PointLayer(scene),
    viewDistance: () => 15_000,
    target: () => ({ x: 0, y: 0, z: 0 }),
    flyTo: (...flight: unknown[]) => flights.push(flight),
  };
  const quiet = () => {};
  ctx = {
    $,
    S,
    runtime: browserRuntime,
    neighbours,
    mqPhone: matchMedia(WINDOWS.phone),
    map: new Proxy(map, { get: (own, name: keyof typeof map) => own[name] ?? quiet }),
    env: { updateLegend: quiet },
    overlays: { opened: quiet, closed: quiet },
    panelFocus: createPanelFocus(),
    panelRoom: { open: quiet, close: quiet },
    syncLabelRoom: quiet,
    async loadStations({ date }: DayRow): Promise<StationFile> {
      // Noted before any waiting, so a file that is held back already counts as read. With free at
      // 0 even the first one waits.
      daysRead.push(date);
      if (daysRead.length > free) await held;
      // A short pause keeps loading asynchronous even when nothing is held, so that callers cannot
      // count on an answer at once.
      await new Promise((next) => setTimeout(next, 5));
      return { run: `${date.replaceAll('-', '')}00`, lead_h: 0, stations: masts(date) };
    },
    async setDate(index: number) {
      S.dateIdx = index;
      await showStations();
    },
  } as unknown as ShellContext;
  // The functions of the sheets are put on the context before the stations are created from it.
  // showAccuracy later takes openSheet from there as well.
  Object.assign(ctx, createSheets(ctx));
  neighbours.stations = createStations(ctx);
  neighbours.stations.setShowStations(true);
}

/** As a change of day does. */
export async function showStations(): Promise<void> {
  const { S, neighbours, loadStations } = ctx;
  S.stationsDay = neighbours.stations.gradedStationRow(S.rows, S.dateIdx);
  // True when the row whose stations are shown is not the chosen day's own.
  S.stationsFallback = S.stationsDay !== S.rows[S.dateIdx];
  // Without a graded row nothing is loaded, and the empty value is passed on as it is.
  S.stations = S.stationsDay && (await loadStations(S.stationsDay));
  neighbours.stations.buildStations();
}

/** As a new forecast does on a page that is open over night. */
export async function gradeToday(): Promise<void> {
  const { S } = ctx;
  const grade = (row: DayRow) => (row.rel === 0 ? { ...row, stations: `${row.date}.json` } : row);
  // Raised before anything is read again, so files of earlier days also come back with 1000 cm
  // more. Records handed out before keep their old values.
  correctionCm = 1000;
  // Today's row is replaced by a copy with a station file. The emptied map makes the days be read
  // anew, as values kept in it would lack the correction.
  Object.assign(S, { rows: S.rows.map(grade), stationsByDate: new Map() });
  await showStations();
}

export const openList = () => ctx.neighbours.stations.openStationsSheet();
export const openMast = (i: number) =>
  ctx.neighbours.stations.openStation({ i: -1, s: masts(addDays(TODAY, -1))[i] });
export const letGo = () => release();
/**
 * Counts different dates, so a day that is read twice counts once.
 */
export const seen = () => ({
  daysRead: new Set(daysRead).size,
  flights,
  shownDay: ctx.S.rows[ctx.S.dateIdx].date,
});

/** The summary's card and chip in their places. */
export function showAccuracy(file: unknown): void {
  const { $, neighbours, openSheet } = ctx;
  neighbours.stations.renderAccuracy($('accChip'), file, { variant: 'chip' });
  neighbours.stations.renderAccuracy($('accCard'), file, { variant: 'card' });
  openSheet('sheetTrust');
}
