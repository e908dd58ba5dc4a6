import type { MapEnv } from '../../map/env.ts';
import type { ShellContext } from '../shell-context.ts';

/** Shows a day by its date, for those who know no calendar rows. */
export const dateCommand =
  (ctx: Pick<ShellContext, 'S' | 'setDate' | 'setSince'>): MapEnv['setDate'] =>
  async (iso, { since } = {}) => {
    const index = ctx.S.rows.findIndex(({ date, any }) => any && date === iso);
    if (index < 0) return;
    if (since !== undefined) ctx.setSince(since);
    await ctx.setDate(index);
  };
