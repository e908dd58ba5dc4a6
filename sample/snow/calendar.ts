// Which days the sample forecast has, counted from today, with the odd cases that real ones have.
import { advanceDay as addDays } from '../../client/core/days/vienna-clock.ts';

export interface ProductDay {
  product: 'dezorozer_30m' | 'coarse_120m';
  date: string;
  /** YYYYMMDDHH, UTC. */
  run: string;
  leadDays: number;
  /** Listed in the manifest, but its files are gone. */
  isLost?: boolean;
}

export const pathOf = ({ product, date, run }: ProductDay) => `${product}/${date}/${run}`;

/** `[days from today, 30 m, 120 m]`: "-" not listed, "x" listed without files. */
const DAYS = [
  [2, '+', '+'],
  [1, '+', '+'],
  [0, '+', '+'],
  [-1, '+', '+'],
  [-2, '+', '+'],
  [-3, '+', '+'],
  [-4, '+', '+'],
  [-5, '+', '+'],
  [-6, '+', '+'],
  [-7, '+', 'x'],
  // Nothing eight days ago: a change over that day cannot be drawn.
  [-9, '-', '+'],
  [-10, 'x', 'x'],
] as const;

export function forecastDays(today: string): ProductDay[] {
  return DAYS.flatMap(([rel, fine, coarse]) => {
    const date = addDays(today, rel);
    const leadDays = Math.max(0, rel);
    const run = `${addDays(date, -leadDays).replaceAll('-', '')}00`;
    const products = [
      ['dezorozer_30m', fine],
      ['coarse_120m', coarse],
    ] as const;
    return products.flatMap(([product, state]): ProductDay[] =>
      state === '-'
        ? []
        : [{ product, date, run, leadDays, ...(state === 'x' && { isLost: true }) }],
    );
  });
}

/** Cells with one product alone. */
export const ONLY_COARSE = 'E0108_N0468';
export const ONLY_FINE = 'E0113_N0470';

/** A listed field that is not there, six days ago. */
export const lostField = (today: string) => ({
  product: 'dezorozer_30m',
  date: addDays(today, -6),
  cell: 'E0110_N0468',
});

/** A day's pictures of whole ranges, made anew as the day grows old: each edition is a run of its own. */
export interface PictureDay {
  date: string;
  /** YYYYMMDDHH, UTC. */
  run: string;
  leadDays: number;
  /** With sharper pictures of some squares. */
  isSharp: boolean;
  /** To the centimetre, beside the picture in 255 steps. */
  isExact: boolean;
  /** Cut a little smaller than the others, so that no change can be drawn against it. */
  isNarrow: boolean;
}

const OLDEST_PICTURE = -6;

/** The hour of each edition's run. */
const EDITIONS = { sharp: '00', usual: '06', rough: '12', narrow: '18' };

export function pictureDays(today: string): PictureDay[] {
  const editionOf = (date: string): keyof typeof EDITIONS => {
    if (date === addDays(today, OLDEST_PICTURE)) return 'narrow';
    if (date === addDays(today, OLDEST_PICTURE + 1)) return 'rough';
    return date === today ? 'sharp' : 'usual';
  };
  const days = new Map<string, PictureDay>();
  for (const { date, leadDays, run } of forecastDays(today)) {
    if (date < addDays(today, OLDEST_PICTURE)) continue;
    const edition = editionOf(date);
    days.set(date, {
      date,
      run: run.slice(0, 8) + EDITIONS[edition],
      leadDays,
      isSharp: edition === 'sharp',
      isExact: edition === 'sharp' || edition === 'usual',
      isNarrow: edition === 'narrow',
    });
  }
  return [...days.values()];
}
