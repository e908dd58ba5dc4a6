// Ends a stretch that was read anew at a node that stays.
import type { LonLat } from '../../geo/lon-lat.ts';
import { nodesInUse } from '../../route/document/edit.ts';
import { legs, nodeById } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import { metresApart } from '../../route/line/polyline.ts';
import type { LegDesk } from '../legs/leg-desk.ts';
import { endPoint } from '../legs/leg-writer.ts';
import type { LegRoom } from '../legs/legs.ts';

/** The end and the node are one place. */
const JOINED_M = 15;

export function pointOfNode(doc: TourDocument, id: string): LonLat {
  const node = nodeById(doc, id);
  if (!node) throw new Error(`no node ${id}`);
  return node.geometry.coordinates;
}

/** `radius`: the brush's, in metres. */
export async function arriveAt(
  desk: LegDesk,
  node: string,
  radius: number,
  { addTerrain }: Pick<LegRoom, 'addTerrain'>,
): Promise<void> {
  const { doc, vid } = desk;
  const at = pointOfNode(doc, node);
  const end = endPoint(desk)?.at;
  if (end && metresApart(end, at) > JOINED_M) {
    await addTerrain(desk, at, { brush: { pts: [end, at], radius } });
    desk.alive();
  }
  const last = legs(doc, vid).at(-1);
  if (!last || last.properties.back) return;
  const { to: left } = last.properties;
  last.geometry.coordinates[last.geometry.coordinates.length - 1] = at;
  last.properties.to = node;
  // Nothing leads to where it had ended any more, even if that was a summit.
  if (!nodesInUse(doc).has(left)) doc.features = doc.features.filter(({ id }) => id !== left);
}
