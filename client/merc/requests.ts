// What the scene wants to read. Each record becomes the tag of its download, by which downloads are
// put in order.
import type { JobTag } from '../core/net/job-tag.ts';

type Common = 'z' | 'x' | 'y' | 'box' | 'px' | 'dist' | 'inView';

interface TileRequest extends Required<Pick<JobTag, Common>> {
  /** For where the camera is going to be. */
  readonly pre?: true;
}

export interface HeightsRequest extends TileRequest {
  /** Nothing is drawn over this ground. */
  readonly hole: boolean;
  /** A neighbour that only the avalanche layer reads. */
  readonly spec?: boolean;
}

export interface PictureRequest extends TileRequest {
  /** `nodeKey` and `tail`. */
  readonly key: string;
  readonly nodeKey: string;
  readonly tail: string;
  /** The node shows none yet. */
  readonly firstPic: boolean;
}
