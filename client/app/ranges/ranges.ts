// Which range the map shows, and how it looks from far out.
import type { Coverage } from '../position/coverage.ts';
import type { RangeCommands, ShellContext } from '../shell-context.ts';
import { createLanding, type Landing } from './landing.ts';
import { createOverviewLoad, type OverviewLoad } from './overview-load.ts';
import { createRangeSwitch, switchAtRest } from './range-switch.ts';

export type Ranges = Pick<RangeCommands, 'switchRegion'> & OverviewLoad & Landing;

export function createRanges(ctx: ShellContext, coverage: Coverage): Ranges {
  switchAtRest(ctx, coverage);
  // A larger window shows more cells.
  window.addEventListener('resize', () => ctx.map.scheduleCameraLOD());
  return { ...createRangeSwitch(ctx), ...createOverviewLoad(ctx), ...createLanding(ctx) };
}
