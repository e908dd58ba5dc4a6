// Runs in the page: pictures read from services that answer as a test says.
import { PROVIDERS } from '../../client/ground/pictures/imagery.ts';
import { loadPicture } from '../../client/merc/pictures/load-picture.ts';

interface Answer {
  readonly colour?: string;
  /** Part of the picture that is transparent, from the left. */
  readonly clear?: number;
  readonly status?: number;
  readonly headers?: Record<string, string>;
  readonly waitMs?: number;
}

export interface Case {
  readonly tile: [z: number, x: number, y: number];
  /** By the first word of the address: aerial, satellite, country, winter. */
  readonly answers: Readonly<Record<string, Answer>>;
  readonly country?: { maxZoom: number };
  readonly winter?: boolean;
  readonly hasFallback?: boolean;
}

for (const [id, name, template] of [
  ['bing', 'aerial', '{q}'],
  ['eox', 'satellite', '{z}/{x}/{y}'],
]) {
  // Changes the table for the whole page and keeps each entry's other settings. The host of an
  // address is now the key under which a case gives its answer.
  PROVIDERS[id] = { ...PROVIDERS[id], url: `https://${name}/${template}` };
}

const SIDE_PX = 256;

/**
 * Paints from the clear share to the right edge: 0.5 starts at pixel 128, and the canvas cuts off
 * the surplus. JPEG has no transparency, so a picture with a clear part has to be PNG.
 */
async function file({ colour = 'red', clear = 0 }: Answer): Promise<Blob> {
  const canvas = new OffscreenCanvas(SIDE_PX, SIDE_PX);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.fillStyle = colour;
  context.fillRect(clear * SIDE_PX, 0, SIDE_PX, SIDE_PX);
  return canvas.convertToBlob({ type: clear ? 'image/png' : 'image/jpeg' });
}

/**
 * Names the colour of one pixel on the diagonal; a share of 0.25 in 256 pixels reads (64, 64).
 * Each channel counts as on or off, because JPEG shifts colours a little. Red alone gives index 4,
 * "red".
 */
function pixel(bitmap: ImageBitmap, share: number): string {
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  const context = canvas.getContext('2d') as OffscreenCanvasRenderingContext2D;
  context.drawImage(bitmap, 0, 0);
  const at = Math.floor(share * bitmap.width);
  const [r, g, b] = context.getImageData(at, at, 1, 1).data;
  const isOn = (channel: number) => (channel > 128 ? 1 : 0);
  return ['black', 'blue', 'lime', 'cyan', 'red', 'magenta', 'yellow', 'white'][
    4 * isOn(r) + 2 * isOn(g) + isOn(b)
  ];
}

let asked: string[] = [];

function serve(answers: Case['answers']): void {
  asked = [];
  window.fetch = async (address, init) => {
    const url = String(address);
    asked.push(url.replace('https://', ''));
    // A host that the case leaves out fails with 500, but its address is still noted in asked.
    const answer = answers[new URL(url).hostname] ?? { status: 500 };
    // Ends early with the signal's reason, as the browser's own fetch does, so a read that is
    // given up does not sit out its waitMs.
    await new Promise((resolve, reject) => {
      setTimeout(resolve, answer.waitMs ?? 0);
      init?.signal?.addEventListener('abort', () => reject(init.signal?.reason));
    });
    const { status = 200, headers } = answer;
    return new Response(status === 200 ? await file(answer) : null, { status, headers });
  };
}

/**
 * Boils the result down to text that a test can compare: sources, width, and the colours at a
 * quarter and three quarters. An error becomes its message, and null stays null. A wait of 6000 ms
 * in a case is well past the silence of 2500 ms allowed here.
 */
export async function load({ tile, answers, country, winter, hasFallback }: Case) {
  serve(answers);
  const picture = await loadPicture(...tile, {
    baseProv: country && { id: 'country', url: 'https://country/{z}/{x}/{y}', ...country },
    winter: winter
      ? { prov: { id: 'winter', url: 'https://winter/{z}/{x}/{y}' }, cov: null }
      : null,
    hasFallback: () => hasFallback === true,
    silenceMs: 2500,
  }).catch((error: Error) => error.message);
  if (!picture || typeof picture === 'string') return { asked, picture };
  const { _prov, _baseProv, width } = picture;
  const seen = [0.25, 0.75].map((share) => pixel(picture, share));
  // The filter drops a missing base source, so a picture from one source starts with that source's
  // name.
  return { asked, picture: [_baseProv, _prov, width, ...seen].filter(Boolean).join(' ') };
}

/** Two tiles of one satellite file; the first, or both, are given up while it is on its way. */
export async function shared(givenUp: 1 | 2) {
  // The aerial source fails, which sends both tiles to the satellite. Its 100 ms leave room to
  // give up at 50 ms, in mid-transfer.
  serve({ aerial: { status: 500 }, satellite: { waitMs: 100 } });
  // Taken after serve(), which puts its own fetch in place; the wrapper below adds the count of
  // aborts.
  const real = window.fetch;
  let aborted = 0;
  window.fetch = (address, init) => {
    if (String(address).includes('satellite')) {
      init?.signal?.addEventListener('abort', () => aborted++);
    }
    return real(address, init);
  };
  const wanted = [true, true];
  // Columns 4000 and 4001 at zoom 15 both lie in column 1000 at zoom 13, so one file covers the
  // two tiles.
  const reads = wanted.map((_, at) =>
    loadPicture(15, 4000 + at, 4000, { alive: () => wanted[at] ?? false }).then(
      (picture) => picture?.width ?? 0,
      () => 'given up',
    ),
  );
  const { sched } = await import('../../client/core/net/downloads.ts');
  setTimeout(() => {
    // The flags change before resort(), so alive already answers false when the queue is gone
    // through again.
    wanted.fill(false, 0, givenUp);
    sched.resort();
  }, 50);
  const ends = await Promise.all(reads);
  return { ends, aborted, files: asked.filter((url) => url.startsWith('satellite')).length };
}
