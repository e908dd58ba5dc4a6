// The masts on the map: a diamond each, coloured by how far the model was off there.
import { farMapFade } from '../geo/farmap.ts';
import type { PointLayer } from '../map/ports/point-layer.ts';
import type { StationMark, StationRecord } from '../map/ports/stations.ts';
import { errorScale, markColour } from './error-colours.ts';
import type { StationsHost } from './stations-host.ts';

/** CSS pixels. */
const ST_SIZE = 11;
/**
 * The size goes back to ST_SIZE when the highlight is cleared or moves to another mast.
 */
const ST_SIZE_SEL = 20;
/**
 * How far from a marker's centre a press may land and still take it: wider for a finger than for a
 * mouse.
 */
const FINGER_PX = 28;
const MOUSE_PX = 12;
/** Metres above the drawn ground, however steep that is drawn. */
const LIFT_M = 14;
/**
 * In drawn metres, so after the exaggeration. A smaller change is not worth sending the positions
 * to the graphics card again.
 */
const LEAST_MOVE_M = 0.5;
/** Of a mast whose height nobody knows, until there is ground under it. */
const USUAL_HEIGHT_M = 2000;
const DIAMOND = 1;

export interface Diamonds {
  /** From the file of the graded day. */
  build(): void;
  refreshStationHeights(): void;
  highlightStation(i: number): void;
  clearStationHighlight(): void;
  pickStation(x: number, y: number, touch: boolean): StationMark | null;
  /** Its place among the markers; -1 for none. */
  indexOf(id: string): number;
  at(i: number): StationMark | undefined;
}

/**
 * Every index handed in or out is a place in the list of the last build. An index kept from before
 * a rebuild may mean another mast, so look it up again by id.
 */
export function createDiamonds(host: StationsHost): Diamonds {
  const { S } = host;
  /** Others take the layer away, with the range or the day. */
  let built: { readonly layer: PointLayer; readonly marks: readonly StationMark[] } | null = null;
  let selectedIdx = -1;
  // What was built counts only while its layer is still the one in S. Once that is replaced or
  // cleared, marks() is empty and highlighting does nothing.
  const current = () => (built?.layer === S.pointsSt ? built : null);
  const marks = () => current()?.marks ?? [];

  function place(stations: readonly StationRecord[], frame: NonNullable<typeof S.frame>): void {
    const layer = host.map.makePointLayer();
    const positions = stations.flatMap(({ lon, lat, z }) => {
      const [x, south] = frame.toWorld(lon, lat);
      // A height of 0 counts as unknown too. With an exaggeration of 2, a mast at 1500 m stands at
      // 3014: the lift is added afterwards and is not stretched.
      return [x, (z || USUAL_HEIGHT_M) * S.exag + LIFT_M, south];
    });
    const all = (value: number, each = 1) => new Float32Array(each * stations.length).fill(value);
    const own = stations.map((s, i): StationMark => ({ kind: 'station', i, s }));
    // Colours start as four zeros for each mast, which is fully transparent, until colourStations
    // fills them in.
    layer.set(positions, all(ST_SIZE), all(0, 4), all(DIAMOND), own, all(0));
    layer.setVisible(S.showStations);
    layer.setFade(farMapFade(host.map.viewDistance()));
    S.pointsSt = layer;
    built = { layer, marks: own };
  }

  function clearStationHighlight(): void {
    const layer = current()?.layer;
    // With nothing selected the index is -1, which the layer ignores.
    layer?.setSize(selectedIdx, ST_SIZE);
    layer?.setRing(selectedIdx, 0);
    selectedIdx = -1;
  }

  function colourStations(): void {
    // The scale is set even when no layer stands, because the list and the card read it from S as
    // well.
    S.errScale = errorScale(marks().map(({ s }) => s));
    const colours = current()?.layer.colors();
    if (!colours) return;
    for (const { i, s } of marks()) {
      colours.setXYZW(i, ...markColour(s.err_converted_cm, S.errScale));
    }
    colours.needsUpdate = true;
  }

  function refreshStationHeights(): void {
    const positions = current()?.layer.positions();
    if (!positions || !S.ts) return;
    let hasMoved = false;
    for (let i = 0; i < positions.count; i++) {
      const groundM = S.ts.finestHeightAt(positions.getX(i), positions.getZ(i));
      const y = groundM * S.exag + LIFT_M;
      // Written as a negation so that a NaN height fails the test and the mast stays where it is.
      if (!(Math.abs(y - positions.getY(i)) > LEAST_MOVE_M)) continue;
      positions.setY(i, y);
      hasMoved = true;
    }
    if (!hasMoved) return;
    positions.needsUpdate = true;
    host.map.invalidate();
  }

  return {
    refreshStationHeights,
    clearStationHighlight,

    build() {
      // This has to come before the old layer goes, so that no index from the old list outlives
      // it.
      clearStationHighlight();
      S.pointsSt?.dispose();
      S.pointsSt = null;
      const { region, frame, stations: file } = S;
      // Without a region or a file the list is empty, and the map is left without a layer.
      const stations = file?.stations.filter(({ lon }) => region?.has(lon)) ?? [];
      if (!stations.length || !frame || !S.ts) return;
      // The order matters: place() sets S.pointsSt and `built`, through which the next two steps
      // find the layer.
      place(stations, frame);
      colourStations();
      refreshStationHeights();
    },

    highlightStation(i) {
      clearStationHighlight();
      // An index without a mast, such as -1, only takes the old highlight away.
      if (!marks()[i]) return;
      selectedIdx = i;
      S.pointsSt?.setSize(i, ST_SIZE_SEL);
      S.pointsSt?.setRing(i, 1);
    },

    pickStation(x, y, touch) {
      if (!S.pointsSt || !S.showStations) return null;
      return host.map.pickPoints(S.pointsSt, x, y, touch ? FINGER_PX : MOUSE_PX);
    },

    indexOf: (id) => marks().findIndex(({ s }) => s.id === id),
    at: (i) => marks()[i],
  };
}
