// Hands a recorded track to other apps, as a file.
import { gpxName, toGpx } from '../../tour/recorded/track-gpx.ts';
import { type ShareEnd, type ShareParts, shareFile } from '../share-file.ts';
import type { TrackFile } from './track-file.ts';

export const shareGpx = (track: TrackFile, parts: ShareParts): Promise<ShareEnd> => {
  const file = { name: gpxName(track), kind: 'GPX', data: toGpx(track) };
  return shareFile({ ...file, text: `${track.name} (GPX)` }, parts);
};
