// Puts a place's name on the map: how far it reaches, how it looks and what it says.
import { escHtml } from '../../core/markup.ts';
import type { LabelGroup } from '../../map/ports/extras.ts';
import type { LabelItem } from '../../map/ports/labels.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { VALLEY_AXES } from '../labels/range-axes.ts';
import type { PlacesHost } from '../places-host.ts';
import { labelGroupOf } from './label-groups.ts';
import { placeScore } from './label-score.ts';
import { setAxis } from './name-axis.ts';

/** Metres at which names hide, by tier. */
const LABEL_REACH: Readonly<Record<string, readonly number[]>> = {
  peak: [90_000, 24_000, 12_000, 5500],
  ski: [80_000, 45_000, 20_000, 10_000],
  town: [80_000, 35_000, 14_000, 8000],
  village: [40_000, 22_000, 10_000, 6000],
  valley: [60_000, 40_000, 16_000, 8000],
  glacier: [30_000, 22_000, 11_000, 6000],
  hut: [20_000, 14_000, 9000, 4500],
  pass: [20_000, 14_000, 9000, 5000],
  lake: [16_000, 12_000, 7000, 4000],
};

/** The tours' network calls a peak a summit. */
const NAMED_WITH_HEIGHT = ['peak', 'summit', 'hut', 'pass'];
/** Metres above the ground. */
const LIFT_M = 25;
const VALLEY_LIFT_M = 120;
const VALLEY_PX = 12;

export interface PlaceLabel extends LabelItem {
  readonly place: PlaceRow;
  /** Its classes without what a ski pass adds. */
  baseCls: string;
}

export interface PlaceNames {
  /** `force` shows it whatever has the room. */
  addPlaceLabel(place: PlaceRow, force?: boolean): PlaceLabel;
  remove(label: PlaceLabel): void;
  /** Writes the classes, with what the chosen ski pass says of a ski area. */
  restyle(label: PlaceLabel): void;
  setLabelGroupOff(group: LabelGroup, off: boolean): void;
  /** Whether the switch that owns such names is off. */
  isOff(kind: string): boolean;
  /** The ski pass has changed. */
  applyPassToLabels(): void;
}

export const isPlaceLabel = (label: LabelItem): label is PlaceLabel => label.place !== undefined;

/** Metres, as they stand beside a place's name. Its card tells the same: loaded heights round summits and passes off. */
export const heightInName = ({ kind, ele }: Pick<PlaceRow, 'kind' | 'ele'>): number | undefined =>
  NAMED_WITH_HEIGHT.includes(kind) && ele ? ele : undefined;

function labelHTML(place: PlaceRow): string {
  const heightM = heightInName(place);
  const height = heightM ? `<span class="e">${Math.round(heightM)}</span>` : '';
  return `<i></i>${escHtml(place.name)}${height}`;
}

/** `added` and `removed` hear of every place's label. */
export function createPlaceNames(
  { S, env, map, neighbours }: Pick<PlacesHost, 'S' | 'env' | 'map' | 'neighbours'>,
  heard: { added(label: PlaceLabel): void; removed(label: PlaceLabel): void },
): PlaceNames {
  const labelGroupOff = new Set<LabelGroup>();
  const isOff = (kind: string) => {
    const group = labelGroupOf(kind);
    return group !== undefined && labelGroupOff.has(group);
  };

  function restyle(label: PlaceLabel): void {
    if (label.kind === 'ski') {
      const { sid = '', name } = label.place;
      label.pass = neighbours.mapOv.skiStatus(sid, name);
    }
    const pass = label.pass ? ` pa-${label.pass.access}` : '';
    env.labels.restyle(label, label.baseCls + pass);
  }

  return {
    addPlaceLabel(place, force = false) {
      const { frame } = S;
      if (!frame) throw new Error('a name needs a range to stand in');
      const { kind, name } = place;
      const score = placeScore(place);
      const reach = (LABEL_REACH[kind] ?? LABEL_REACH.village)[score.reachTier - 1];
      const baseCls = `lbl k-${kind} t${score.tier}${force ? ' hl' : ''}`;
      const [x, z] = frame.toWorld(place.lon, place.lat);
      const lift = kind === 'valley' ? VALLEY_LIFT_M : LIFT_M;
      const item = env.labels.add(x, z, labelHTML(place), baseCls, reach, lift, score.prio);
      const label: PlaceLabel = Object.assign(item, {
        prio3: score.prio3,
        size0: score.size,
        force,
        // The huts among the extras draw them.
        off: kind === 'hut',
        kind,
        place,
        baseCls,
        hoverable: true,
        kindOff: isOff(kind),
      });
      if (kind === 'ski') restyle(label);
      if (kind === 'valley' && Object.hasOwn(VALLEY_AXES, name)) {
        setAxis(label, name, VALLEY_PX, frame);
      }
      heard.added(label);
      return label;
    },

    remove(label) {
      env.labels.remove(label);
      heard.removed(label);
    },

    restyle,
    isOff,

    setLabelGroupOff(group, off) {
      if (off) labelGroupOff.add(group);
      else labelGroupOff.delete(group);
      for (const label of env.labels.items) {
        if (labelGroupOf(label.kind) === group) label.kindOff = off;
      }
      map.poke();
    },

    applyPassToLabels() {
      for (const label of env.labels.items) {
        if (label.kind === 'ski' && isPlaceLabel(label)) restyle(label);
      }
      map.poke();
    },
  };
}
