// Hands a recorded track to other apps, as a file.
import { gpxName, toGpx } from '../../tour/recorded/track-gpx.ts';
import type { FindPlugin } from '../bridge/plugin-types.ts';
import type { TrackFile } from './track-file.ts';

/** The phone may empty it at any time. */
const FOLDER = 'cache';

export type ShareEnd = 'shared' | 'written' | 'cancelled' | 'failed';

export async function shareGpx(
  track: TrackFile,
  { plugin, toast }: { plugin: FindPlugin; toast(text: string, ms?: number): void },
): Promise<ShareEnd> {
  const title = gpxName(track);
  const path = `${FOLDER}/${title}`;
  try {
    const files = plugin('FileSystem');
    if (!files?.write || !files.address) throw new Error('files need the native app');
    await files.write({ path, data: toGpx(track), encoding: 'text' });
    const { address } = await files.address({ path });
    const sheet = plugin('Share');
    if (!sheet?.share) {
      const place = `the GPX was written to the app's cache (${title})`;
      toast(`No share sheet in this build: ${place}`, 6000);
      return 'written';
    }
    const text = `${track.name} (GPX)`;
    await sheet.share({ title, text, files: [address], dialogTitle: 'Share GPX' });
    return 'shared';
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    if (/cancel/i.test(message)) return 'cancelled';
    toast(`Could not share the GPX: ${message}`, 5000);
    return 'failed';
  }
}
