// What ski passes cover. The passes are made up, like their prices.
import { advanceDay } from '../../client/core/days/vienna-clock.ts';
import { writeJson } from '../files.ts';
import { SKI_AREAS } from '../places/ski-areas.ts';
import type { Stage } from '../stage.ts';

interface SamplePass {
  readonly id: string;
  readonly name: string;
  readonly short?: string;
  readonly region?: string;
  readonly country?: string;
  readonly kind?: 'lifts';
  /** By the area's name: how it is covered. */
  readonly areas?: Readonly<Record<string, object>>;
  readonly lifts?: readonly object[];
}

const OFFICIAL = 'official list';
const INCLUDED = { access: 'included', basis: OFFICIAL };

const PASSES: readonly SamplePass[] = [
  {
    id: 'gletscherkarte',
    name: 'Gletscherkarte Tirol',
    short: 'Gletscherkarte',
    region: 'Tyrol',
    country: 'AT',
    areas: {
      'Stubaier Gletscher': INCLUDED,
      Sölden: { access: 'limited', days: 3, basis: OFFICIAL, note: 'not from 26 Dec to 6 Jan' },
      Obergurgl: { access: 'discount', price_eur: 49.5, basis: OFFICIAL },
      'Pitztaler Gletscher': { access: 'partial', basis: 'press release', note: 'glacier lifts' },
      Vent: { access: 'not_included', basis: OFFICIAL },
    },
  },
  {
    id: 'oetztal_saison',
    name: 'Ötztaler Saisonkarte',
    region: 'Tyrol',
    country: 'AT',
    areas: { Sölden: INCLUDED, Obergurgl: INCLUDED, Vent: INCLUDED },
  },
  {
    id: 'wipptal_eisack',
    name: 'Skicard Wipptal–Eisack',
    region: 'South Tyrol',
    country: 'IT',
    areas: { Rosskopf: INCLUDED, 'Stubaier Gletscher': { access: 'limited', days: 1 } },
  },
  {
    id: 'pirineo_central',
    name: 'Forfait Pirineo Central',
    region: 'Pyrenees',
    country: 'ES',
    areas: { Baqueira: INCLUDED, Superbagnères: { access: 'discount', price_eur: 35 } },
  },
  {
    id: 'no_scanner',
    name: 'Lifts without pass scanners',
    kind: 'lifts',
    lifts: [
      { name: 'Kuhalm', area: 'Rosskopf', reported_by: 'Lena', reported: '2026-02-05' },
      { name: 'Stableinbahn', area: 'Vent', note: 'the lower gate was open' },
    ],
  },
];

/** Winters go by both their years. */
function seasonOf(today: string): string {
  // A winter starts in August here: 2027-01-20 gives 2026/27, and 2027-08-01 gives 2027/28.
  const [year, month] = today.split('-').map(Number);
  const first = month >= 8 ? year : year - 1;
  return `${first}/${String(first + 1).slice(2)}`;
}

export const passFiles: Stage = {
  name: 'ski passes',
  // Nothing is planned, so the files don't depend on what is missing: `finish` writes them all
  // anew, with the season and check date of the world's day.
  plan: () => [],
  run: () => {},
  finish(_, world) {
    const season = seasonOf(world.today);
    const checked = advanceDay(world.today, -20);
    // Taking `areas` and `lifts` out leaves `pass` with the short facts alone, which go into both
    // the pass's file and the index. A pass without areas, like the one for lifts, gets an empty
    // list.
    const listed = PASSES.map(({ areas = {}, lifts, ...pass }) => {
      const file = `${pass.id}.json`;
      // `lifts` is written only where a pass has it. Each area's `entry` is spread last, so a
      // member of the same name in it would win over `label`, `sids` or `osm`.
      writeJson(world, `places/passes/${file}`, {
        ...pass,
        season,
        checked,
        url: `https://passes.example/${pass.id}`,
        ...(lifts && { lifts }),
        areas: Object.entries(areas).map(([label, entry]) => ({
          label,
          sids: SKI_AREAS.filter(({ name }) => name === label).map(({ sid }) => sid),
          osm: [label],
          ...entry,
        })),
      });
      // The index entry names the file, so a reader can list the passes without opening each one.
      return { ...pass, file, season };
    });
    writeJson(world, 'places/passes/index.json', { passes: listed });
  },
};
