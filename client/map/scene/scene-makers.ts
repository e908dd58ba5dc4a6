// What later folders draw in the map's scene. The map says when and with what; how comes from the page.
import { type CastShadows, type CastShadowsOptions, noCastShadows } from '../ports/cast-shadows.ts';
import { type MakeLabels, noLabels } from '../ports/labels.ts';
import type { OverviewMakers } from '../ports/overview.ts';
import { type MakePointLayer, NO_POINT_LAYER } from '../ports/point-layer.ts';
import {
  NO_SKY_MARKS,
  plainSky,
  type SkyBg,
  type SkyMarks,
  type SkyMarksOptions,
  type SkyOptions,
} from '../ports/sky.ts';
import { type MakeSnowfall, NO_SNOWFALL } from '../ports/snowfall.ts';

export interface SceneMakers {
  skyBg(options: SkyOptions): SkyBg;
  skyMarks(options: SkyMarksOptions): SkyMarks;
  castShadows(options: CastShadowsOptions): CastShadows;
  snowfall: MakeSnowfall;
  labels: MakeLabels;
  pointLayer: MakePointLayer;
  /** Null: there is no overview. */
  readonly overview: OverviewMakers | null;
}

/** The ground under a plain sky. */
export const NO_SCENE_MAKERS: SceneMakers = {
  skyBg: plainSky,
  skyMarks: () => NO_SKY_MARKS,
  castShadows: noCastShadows,
  snowfall: () => NO_SNOWFALL,
  labels: (_container, _camera, heightAt) => noLabels(heightAt),
  pointLayer: () => NO_POINT_LAYER,
  overview: null,
};
