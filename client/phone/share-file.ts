// Hands a file to the phone's other apps. A web view would ignore a download without a word.
import { t } from '../core/language/i18n.ts';
import type { FindPlugin } from './bridge/plugin-types.ts';
import { refusalWords } from './refusal.ts';

/** The phone may empty it at any time. */
const FOLDER = 'cache';

export interface SharedFile {
  readonly name: string;
  /** What kind of file it is, for the person. */
  readonly kind: string;
  readonly data: string;
  /** Goes along with it, as in a message. */
  readonly text: string;
}

export type ShareEnd = 'shared' | 'written' | 'cancelled' | 'failed';

export interface ShareParts {
  readonly plugin: FindPlugin;
  toast(text: string, ms?: number): void;
}

export async function shareFile(
  { name, kind, data, text }: SharedFile,
  { plugin, toast }: ShareParts,
): Promise<ShareEnd> {
  const path = `${FOLDER}/${name}`;
  try {
    const files = plugin('FileSystem');
    if (!files?.write || !files.address) throw new Error('files need the native app');
    await files.write({ path, data, encoding: 'text' });
    const { address } = await files.address({ path });
    const sheet = plugin('Share');
    if (!sheet?.share) {
      const written = t(
        "No share sheet in this build: the {kind} was written to the app's cache ({name})",
        { kind: t(kind), name },
      );
      toast(written, 6000);
      return 'written';
    }
    await sheet.share({
      title: name,
      text,
      files: [address],
      dialogTitle: t('Share {kind}', { kind: t(kind) }),
    });
    return 'shared';
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    if (/cancel/i.test(message)) return 'cancelled';
    console.warn(`${name} was not shared`, error);
    const reason = refusalWords(error);
    toast(t('Could not share the {kind}: {reason}', { kind: t(kind), reason }), 5000);
    return 'failed';
  }
}
