// Ground under a tour that could not be read is asked for again while the tour is on show: its numbers lack it.
import { untilAnswered } from '../../core/net/until-answered.ts';
import { legs, pointsAlong } from '../../route/document/read.ts';
import { cutAnew } from '../files/read-tour-file.ts';
import type { EditorContext } from '../rooms.ts';

/** The ground that has come tells climbs from descents in a recorded track, unless a hand has changed that. */
export function cutFile({ host: { drafts }, state: { doc } }: EditorContext): void {
  if (!drafts.isFile(doc)) return;
  cutAnew(doc);
  drafts.noteFile(doc);
}

/** `came` is told of each part before the tour is read anew. */
export async function awaitGround(
  ctx: EditorContext,
  came: (ctx: EditorContext) => void = cutFile,
): Promise<void> {
  const { changed, host, state, terrain } = ctx;
  const { doc } = state;
  const points = pointsAlong(legs(doc));
  const lacking = () =>
    points.filter((at) => !Number.isFinite(terrain.heightAt(...at))).length +
    terrain.standIns(points);
  const isWanted = () => state.doc === doc && (state.active || state.viewing);
  let left = lacking();
  const read = async () => {
    if (!left) return;
    await terrain.ensure(points);
    const now = lacking();
    if (now < left && isWanted()) {
      came(ctx);
      state.samples.clear();
      changed();
    }
    left = now;
    if (left) throw new Error('some ground is missing');
  };
  // Rejects when the tour is no longer on show.
  await untilAnswered(read, { clock: host.runtime, isWanted }).catch(() => {});
}
