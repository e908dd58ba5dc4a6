// Hands the person a file that the page has made.
import type { PhoneBridge } from '../../map/ports/phone.ts';

const LINK_MS = 5000;

export interface MadeFile {
  readonly name: string;
  readonly text: string;
  /** Media type. */
  readonly type: string;
}

/** Within the press that asked for it, or browsers refuse the file. */
export function handOver(
  { name, text, type }: MadeFile,
  phone: Pick<PhoneBridge, 'shareFile'>,
  toast: (text: string, ms?: number) => void,
): void {
  if (phone.shareFile(name, text, toast)) return;
  const url = URL.createObjectURL(new Blob([text], { type }));
  const link = document.createElement('a');
  link.href = url;
  link.download = name;
  document.body.append(link);
  link.click();
  link.remove();
  setTimeout(() => URL.revokeObjectURL(url), LINK_MS);
}
