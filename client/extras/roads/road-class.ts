// The classes of roads and paths: two characters in the files, a kind and a grade.

export interface RoadClass {
  readonly group: 'track' | 'road' | 'service' | 'path';
  /** Of a track: 1, solid, to 5, soft; 0 where nobody mapped it. */
  readonly grade: number;
  /** Of a path: the hiking scale's 1 to 6, or 9 for one outside it; else 0. */
  readonly sac: number;
  /** A message key. */
  readonly label: string;
}

const TRACKS = [
  'Forest road',
  'Forest road, paved or hard-packed',
  'Forest road, firm gravel',
  'Forest road, gravel and earth',
  'Forest road, mostly earth or grass',
  'Forest road, grass and ruts',
];

const HIKING = 'Marked path, hiking';
const PATHS: Readonly<Record<number, string>> = {
  1: HIKING,
  2: 'Marked path, mountain hiking',
  3: 'Marked path, demanding mountain hiking',
  4: 'Marked path, alpine hiking',
  5: 'Marked path, demanding alpine hiking',
  6: 'Marked path, difficult alpine hiking',
  9: 'Marked path',
};

export function roadClassInfo(code: string): RoadClass {
  const digit = Number(/^.(\d)/.exec(code)?.[1] ?? 0);
  const plain = { grade: 0, sac: 0 };
  switch (code[0]) {
    case 't':
      return { group: 'track', grade: digit, sac: 0, label: TRACKS[digit] ?? 'Forest road' };
    case 'p':
      return { group: 'path', grade: 0, sac: digit, label: PATHS[digit] ?? HIKING };
    case 'r':
      return { group: 'road', ...plain, label: 'Minor road' };
    case 's':
      return { group: 'road', ...plain, label: 'Through road' };
    case 'f':
      return { group: 'service', ...plain, label: 'Forestry service road' };
    default:
      return { group: 'track', ...plain, label: 'Road' };
  }
}
