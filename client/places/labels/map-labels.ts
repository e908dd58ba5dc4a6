// The map's names on its own ground, and the painter of those that follow a crest.
import type { HeightFunction } from '../../ground/ground-questions.ts';
import type { AppState } from '../../map/app-state.ts';
import type { MapHandle } from '../../map/map-handle.ts';
import type { LabelEngine } from '../../map/ports/labels.ts';
import type { RangePainter } from '../../map/ports/name-layers.ts';
import type { Quality } from '../../map/quality.ts';
import type { MapSheet } from '../map-sheets.ts';
import { createRangePainter } from './range-painter.ts';

const PX_PER_HUT = 160_000;
const FEW_PEAKS = 12;
/** Metres to the look point from which few peaks are named. */
const FEW_PEAKS_D = 40_000;

export interface MapLabelsHost {
  readonly S: Pick<AppState, 'ts' | 'merc' | 'ov'>;
  readonly QUALITY: Readonly<Pick<Quality, 'pixelRatio'>>;
  readonly map: Pick<MapHandle, 'makeLabels' | 'pokeLabels' | 'mapGlass'>;
  $(id: 'labels'): HTMLElement;
  $(id: 'rangeCanvas' | 'ovCanvas' | 'hutCanvas'): HTMLCanvasElement;
}

export function createMapLabels({ S, QUALITY, map, $ }: MapLabelsHost): {
  labels: LabelEngine;
  rangePaint: RangePainter;
  /** Over the names. */
  webcamSheet: MapSheet;
  signSheet: MapSheet;
} {
  const reliefAt: HeightFunction = (x, z) => S.ov?.terrain.heightAt(x, z) ?? Number.NaN;
  /** The far view's relief stands in where the ground near by is not loaded, or not drawn. */
  const orRelief =
    (heightAt: HeightFunction): HeightFunction =>
    (x, z) => {
      const height = labels.overview ? Number.NaN : heightAt(x, z);
      return Number.isFinite(height) ? height : reliefAt(x, z);
    };

  const labels = map.makeLabels(
    $('labels'),
    orRelief((x, z) => S.ts?.finestHeightAt(x, z) ?? Number.NaN),
    () =>
      [Number(labels.overview), S.merc?.surfaceRevision ?? 0, S.ov?.terrain.nodes.size ?? 0].join(
        '/',
      ),
  );
  labels.sightHeightAt = orRelief((x, z) => S.merc?.sightHeightAt?.(x, z) ?? Number.NaN);
  labels.poke = map.pokeLabels;
  labels.kindCap = {
    hut: (w, h) => Math.max(2, Math.round((w * h) / PX_PER_HUT)),
    peak: () => (labels.viewD >= FEW_PEAKS_D ? FEW_PEAKS : Infinity),
  };
  labels.avoidGlass = () => map.mapGlass?.rects() ?? null;

  const rangePaint = createRangePainter({
    canvas: $('rangeCanvas'),
    over: [$('ovCanvas'), $('hutCanvas')],
    // A still picture's finer one would have all names painted anew.
    pixelRatio: () => QUALITY.pixelRatio,
  });
  labels.measure = rangePaint.advances;
  const [webcamSheet, signSheet] = rangePaint.over;
  return { labels, rangePaint, webcamSheet, signSheet };
}
