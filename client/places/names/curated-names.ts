// What the map still names from far out: towns, peaks and valleys chosen by hand, and farther still the
// large groups of ranges.
import { escHtml } from '../../core/markup.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { addressOf } from '../../core/published.ts';
import type { RegionId } from '../../geo/regions.ts';
import type { ReadFile } from '../files/range-files.ts';
import type { PlacesHost } from '../places-host.ts';
import { type CuratedPlace, findCurated, isCuratedKind, readCurated } from './curated-list.ts';
import { kindPrio } from './label-score.ts';
import { axisOf, middleOf, setAxis } from './name-axis.ts';
import { isPlaceLabel, type PlaceLabel, type PlaceNames } from './place-names.ts';

/** Metres to the look point beyond which only the first tier is named. */
const SECOND_TIER_D = 260_000;
const VALLEY_PRIO = 350 + kindPrio('valley');
/** Above every place: a group of ranges wins any room. */
const OV_RANGE_PRIO = 100_000;
const GROUP_LIFT_M = 25;
const GROUP_PX = [17, 15];

type RangeGroup = readonly [name: string, lon: number, lat: number, tier: number];

export interface CuratedNames {
  /** Once. Until the list has been read, the far map keeps its ordinary names. */
  loadCurated(): Promise<void>;
  /** All labels have been cleared. */
  forget(): void;
  /** The range's own names all stand: adds what the list has and they lack. */
  rangeNamed(): void;
  markCurated(label: PlaceLabel): void;
  release(label: PlaceLabel): void;
}

export function createCuratedNames(
  { S, env, map, runtime }: Pick<PlacesHost, 'S' | 'env' | 'map' | 'runtime'>,
  names: Pick<PlaceNames, 'addPlaceLabel' | 'remove' | 'isOff'>,
  read: ReadFile,
): CuratedNames {
  let curated: readonly CuratedPlace[] = [];
  let ovRanges: Partial<Record<RegionId, readonly RangeGroup[]>> = {};
  /** The labels of each chosen place. One that was added here goes as soon as another has come. */
  const labelsOf = new Map<CuratedPlace, Set<PlaceLabel>>();
  const added = new Map<CuratedPlace, PlaceLabel>();
  let isRangeNamed = false;

  function markCurated(label: PlaceLabel): void {
    if (!curated.length || !isCuratedKind(label.kind)) return;
    const entry = findCurated(curated, label.place);
    label.cur = entry?.tier ?? 0;
    if (!entry) return;
    if (label.kind === 'valley') {
      label.prio = Math.max(label.prio ?? 0, VALLEY_PRIO);
      label.prio3 = Math.max(label.prio3 ?? 0, label.prio);
    }
    const labels = labelsOf.get(entry) ?? new Set();
    labelsOf.set(entry, labels.add(label));
    const own = added.get(entry);
    if (own && own !== label) names.remove(own);
  }

  function addIfMissing(entry: CuratedPlace): void {
    if (!S.region?.has(entry.lon) || labelsOf.get(entry)?.size) return;
    const { name, kind, lat, lon, ele, tier } = entry;
    const label = names.addPlaceLabel({ name, kind, lat, lon, ele, tier });
    label.curOnly = kind !== 'valley';
    added.set(entry, label);
  }

  function addRangeGroup([name, ownLon, ownLat, tier]: RangeGroup): void {
    if (!S.frame) return;
    const axis = axisOf(name);
    const [lon, lat] = axis ? middleOf(axis) : [ownLon, ownLat];
    const [x, z] = S.frame.toWorld(lon, lat);
    const classes = 'lbl k-range k-ovrange';
    // Of two groups the longer name wins.
    const prio = OV_RANGE_PRIO + name.length;
    const cur = tier === 1 ? 1 : 2;
    const label = env.labels.add(x, z, escHtml(name), classes, Infinity, GROUP_LIFT_M, prio);
    const kind = 'ovrange';
    Object.assign(label, { kind, kindOff: names.isOff(kind), ovr: true, cur, hoverable: false });
    setAxis(label, name, GROUP_PX[cur - 1], S.frame);
  }

  function addMissing(): void {
    const { region } = S;
    if (!curated.length || !region || !isRangeNamed) return;
    for (const entry of curated) addIfMissing(entry);
    for (const group of ovRanges[region.id] ?? []) addRangeGroup(group);
    env.labels.curated = true;
    map.poke();
  }

  const readPatiently = (url: string) =>
    untilAnswered(() => read(url, 'places'), { clock: runtime });

  return {
    async loadCurated() {
      if (curated.length) return;
      const [list, groups] = await Promise.all([
        readPatiently(`./${addressOf('chosenNames')}`),
        readPatiently(`./${addressOf('rangeGroups')}`),
      ]);
      curated = readCurated(list);
      if (!curated.length) return;
      env.labels.curT2 = SECOND_TIER_D;
      ovRanges = (groups as { regions?: typeof ovRanges } | null)?.regions ?? {};
      for (const label of env.labels.items) if (isPlaceLabel(label)) markCurated(label);
      addMissing();
    },

    forget() {
      isRangeNamed = false;
      labelsOf.clear();
      added.clear();
    },

    rangeNamed() {
      isRangeNamed = true;
      addMissing();
    },

    markCurated,

    release(label) {
      const entry = label.cur ? findCurated(curated, label.place) : undefined;
      if (!entry || !labelsOf.get(entry)?.delete(label)) return;
      if (added.get(entry) === label) added.delete(entry);
      else addIfMissing(entry);
    },
  };
}
