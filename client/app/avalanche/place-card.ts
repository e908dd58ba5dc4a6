// What the bulletins say of a place on the avalanche card: beside a border, nobody can tell in which region it lies.
import type { AvyLayer, NamedRegion } from '../../avalanche/layer.ts';
import type {
  AvalancheCardLevel,
  AvalancheCardModel,
  AvalancheCardRow,
} from '../../bulletins/card-model.ts';
import { joined } from '../../core/joined.ts';
import { type CardMode, type RegionPoint, regionCardModel, rowsFor } from './bulletin-card.ts';

type Told = Pick<AvalancheCardModel['bulletin'], 'levels' | 'rows'>;

/**
 * The higher levels and the warnings beyond a border, by their region's name, as far as the own region has none like
 * them. `estimated` is our own level, which stands where no service gives one.
 */
function toldBeyond(beyond: Told, name: string, own: Told, estimated: number): Told {
  const [first, second] = own.levels;
  // What is not told of the own region may be lower than what holds beyond. A "1" would reassure even then.
  const lowest =
    first && !second && first.isOfHalf
      ? 1
      : Math.min(first?.level ?? estimated, second?.level ?? Infinity);
  const isHigher = ({ level, words }: AvalancheCardLevel) =>
    level > lowest && !own.levels.some((each) => each.words === words && each.level >= level);
  const wordsOf = ({ label, text }: AvalancheCardRow) => joined(label, text);
  const told = new Set(own.rows.map(wordsOf));
  const isSplit = beyond.levels.length > 1;
  return {
    levels: beyond.levels
      .filter(isHigher)
      .map((each) => ({ ...each, words: joined(name, isSplit && each.words) })),
    rows: beyond.rows
      .filter((row) => (row.check || row.kind !== 'info') && !told.has(wordsOf(row)))
      .map((row) => ({ ...row, label: joined(row.label, name) })),
  };
}

/** `regions` are all that may hold the place, first its own. */
export function placeCardModel(
  layer: AvyLayer,
  regions: readonly NamedRegion[],
  mode: CardMode,
  at: RegionPoint,
): AvalancheCardModel {
  const [own = null, ...beside] = regions;
  const card = regionCardModel(layer, own, mode, at);
  const { bulletin } = card;
  // Beside a danger that is unknown, a "1" would reassure.
  const { dl = 1 } = layer.days.daily?.estimates?.[own?.id ?? ''] ?? {};
  const beyond = beside.map((region) => {
    const there = regionCardModel(layer, region, mode, at).bulletin;
    return toldBeyond(there, region.name, bulletin, dl);
  });
  const levels = beyond.flatMap((each) => each.levels);
  const rows = beyond.flatMap((each) => each.rows);
  if (!levels.length && !rows.length) return card;
  // Without rows, the region's own word is the headline, or that this is an estimate.
  const ownRows = bulletin.rows.length
    ? bulletin.rows
    : [{ text: bulletin.fallback, kind: 'info' }];
  return {
    ...card,
    bulletin: {
      ...bulletin,
      levels: [...bulletin.levels, ...levels],
      rows: rowsFor(mode, [...ownRows, ...rows]),
    },
    isQuiet: card.isQuiet && !levels.length && rows.every(({ kind }) => kind === 'info'),
  };
}
