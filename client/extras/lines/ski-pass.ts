// What a chosen ski pass says of lifts and pistes.
import type { PassVerdict } from '../../map/ports/labels.ts';
import type { LineFeature } from './line-feature.ts';

export interface Pass {
  /** It lists single lifts, and no ski areas. */
  readonly perLift: boolean;
  /** Whether the list names this lift. */
  liftEntry(feature: LineFeature): object | null;
  /** Null where it cannot tell, as for lifts of no ski area. */
  featureStatus(feature: LineFeature): PassVerdict | null;
  /** A line's colour under a verdict, and what to multiply its width by. */
  draw(color: number, access: string): { readonly color: number; readonly wmul: number };
}
