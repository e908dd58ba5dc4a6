// The sample's ski areas, beside their lifts. Extents are rounded, ids our own.

export interface SampleSkiArea {
  /** Twelve hexadecimal digits: runs, lifts, passes and status name the area by it. */
  readonly sid: string;
  readonly name: string;
  /** Search words, where the name alone will not do. */
  readonly terms?: string;
  readonly lon: number;
  readonly lat: number;
  readonly ele: number;
  readonly tier: number;
  /** Kilometres of slopes, and lifts; small areas may tell neither. */
  readonly km?: number;
  readonly nl?: number;
}

export const SKI_AREAS: readonly SampleSkiArea[] = [
  {
    sid: 'a10000000001',
    name: 'Stubaier Gletscher',
    lon: 11.117,
    lat: 46.992,
    ele: 2950,
    tier: 1,
    km: 32,
    nl: 12,
  },
  {
    sid: 'a10000000002',
    name: 'Sölden',
    lon: 10.972,
    lat: 46.957,
    ele: 2500,
    tier: 1,
    km: 53,
    nl: 12,
  },
  {
    sid: 'a10000000003',
    name: 'Obergurgl',
    terms: 'obergurgl|obergurgl/hochgurgl',
    lon: 11.036,
    lat: 46.858,
    ele: 2350,
    tier: 2,
    km: 23,
    nl: 7,
  },
  { sid: 'a10000000004', name: 'Rosskopf', lon: 11.413, lat: 46.908, ele: 1700, tier: 3, nl: 5 },
  { sid: 'a10000000005', name: 'Vent', lon: 10.905, lat: 46.866, ele: 2200, tier: 4 },
  {
    sid: 'a10000000006',
    name: 'Baqueira',
    lon: 0.84,
    lat: 42.69,
    ele: 2100,
    tier: 1,
    km: 8,
    nl: 3,
  },
  {
    sid: 'a10000000007',
    name: 'Superbagnères',
    lon: 0.577,
    lat: 42.767,
    ele: 1800,
    tier: 2,
    nl: 4,
  },
  {
    sid: 'a10000000008',
    name: 'Pitztaler Gletscher',
    lon: 10.886,
    lat: 46.918,
    ele: 2850,
    tier: 2,
    nl: 4,
  },
];
