// The text of a file that may be XML, which names the encoding it is written in.

/** The worker reads it itself: its text would take the page as long to hand over as to read. */
export interface TextFile {
  text(): Promise<string>;
}

/** How a file of two bytes a letter begins: with its mark, or with "<". */
const WIDE = [
  { label: 'utf-16le', starts: ['\xff\xfe', '<\0'] },
  { label: 'utf-16be', starts: ['\xfe\xff', '\0<'] },
];
const DECLARED = /^(?:\xef\xbb\xbf)?\s*<\?xml[^>]*?\sencoding\s*=\s*["']([\w.:-]+)["']/;
/** Longer than any declaration. */
const HEAD_BYTES = 200;

function encodingOf(bytes: Uint8Array): string {
  const head = String.fromCharCode(...bytes.subarray(0, HEAD_BYTES));
  const wide = WIDE.find(({ starts }) => starts.some((start) => head.startsWith(start)));
  if (wide) return wide.label;
  const declared = DECLARED.exec(head)?.[1] ?? 'utf-8';
  // Programs whose own texts have two bytes a letter often tell that of a file that they write in UTF-8.
  return /^(?:utf-?16|ucs-?2|unicode)/i.test(declared) ? 'utf-8' : declared;
}

function decoderFor(encoding: string): TextDecoder {
  try {
    return new TextDecoder(encoding);
  } catch {
    return new TextDecoder(); // a name that no browser knows
  }
}

/** Some programs write what they call UTF-8 as Windows does in the west, and others don't tell that they do. */
function decodeUtf8(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('windows-1252').decode(bytes);
  }
}

export async function fileText(file: TextFile): Promise<string> {
  if (!(file instanceof Blob)) return file.text();
  const bytes = new Uint8Array(await file.arrayBuffer());
  const decoder = decoderFor(encodingOf(bytes));
  return decoder.encoding === 'utf-8' ? decodeUtf8(bytes) : decoder.decode(bytes);
}
