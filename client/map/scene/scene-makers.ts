// What later folders draw in the map's scene. The map says when and with what; how comes from the page.
import type { CastShadows, CastShadowsOptions } from '../ports/cast-shadows.ts';
import type { MakeLabels } from '../ports/labels.ts';
import type { OverviewMakers } from '../ports/overview.ts';
import type { MakePointLayer } from '../ports/point-layer.ts';
import type { SkyBg, SkyMarks, SkyMarksOptions, SkyOptions } from '../ports/sky.ts';
import type { MakeSnowfall } from '../ports/snowfall.ts';

export interface SceneMakers {
  skyBg(options: SkyOptions): SkyBg;
  skyMarks(options: SkyMarksOptions): SkyMarks;
  castShadows(options: CastShadowsOptions): CastShadows;
  snowfall: MakeSnowfall;
  labels: MakeLabels;
  pointLayer: MakePointLayer;
  readonly overview: OverviewMakers;
}
