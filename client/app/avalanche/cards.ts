// The avalanche card of a place, for the pointer, the spot and the phone alike: what the bulletin says of it, and how
// steep it is where that has been computed.
import type { ShownBulletin } from '../../avalanche/day/shown-bulletin.ts';
import type { NamedRegion } from '../../avalanche/layer.ts';
import type { AvyPlace } from '../../avalanche/readout.ts';
import { inHalf } from '../../avalanche/risk-words.ts';
import {
  type CardLayout,
  type CardParts,
  cardHTML,
  cardParts,
} from '../../bulletins/card/card-html.ts';
import type { AvalancheCardFold, AvalancheCardModel } from '../../bulletins/card-model.ts';
import { halvesDiffer } from '../../bulletins/danger/halves-differ.ts';
import { regionName, regionsNear } from '../../bulletins/danger/region-index.ts';
import { joined } from '../../core/joined.ts';
import { labelled, language, t } from '../../core/language/i18n.ts';
import { isSpecificSourceUrl } from '../../core/source-links.ts';
import type { GroundHit, GroundQuestions } from '../../ground/ground-questions.ts';
import { measuredHeightAt } from '../../ground/readouts/measured-height.ts';
import { slopeAspectAt } from '../../ground/readouts/slope-readout.ts';
import type { SpotGround } from '../../map/ports/avalanche.ts';
import { type CardMode, heightText } from './bulletin-card.ts';
import {
  cliffWords,
  drawnCliff,
  type GroundPlace,
  slopeWords,
  type ToldGround,
} from './ground-words.ts';
import { placeCardModel } from './place-card.ts';

export interface CardPlace extends GroundPlace {
  readonly bulletin: Pick<ShownBulletin, 'issue' | 'standing'>;
}

const NO_FOLD: AvalancheCardFold = { quotes: [], region: null, source: null, extra: [] };

/** Until a spot's own ground has been `read`, and while the pointer moves, the drawn ground answers. */
export function avalancheCardModel(
  place: CardPlace,
  hit: GroundHit,
  mode: CardMode,
  read: SpotGround | null = null,
): AvalancheCardModel {
  const { S, layer, bulletin } = place;
  const reading = S.ts?.avalancheAt(hit.x, hit.z, read?.terrain) as AvyPlace | null | undefined;
  // A hole in the heights is none in the bulletin.
  const ground = reading && !Number.isNaN(reading.msa) ? reading : null;
  const spot = toldGround(S.ts, hit, read);
  const standing = bulletin.standing();
  const cliff = read?.cliff === undefined ? ground && drawnCliff(place, hit) : read.cliff;
  const at = {
    ...spot,
    around: ground?.around,
    loadingRegions: standing === 'reading',
    lacksRegions: standing === 'unread' && layer.days.daily !== null,
  };
  const model = {
    ...placeCardModel(layer, regionsHere(place, hit, ground), mode, at),
    cliff: cliff && cliffWords(cliff),
  };
  if (!ground) return model;

  const { daily, otherHalf, state } = layer.days;
  const { period } = state;
  const isHalfTold = halvesDiffer({ period, daily }, otherHalf, [ground.region]);
  const { row, detail } = slopeWords(ground, spot, isHalfTold ? inHalf(period) : '');
  const { extra, ...fold } = model.more ?? NO_FOLD;
  const isHover = mode === 'hover';
  return {
    ...model,
    vuror: isHover ? { ...row, text: joined(row.text, detail, heightText(spot.z)) } : row,
    coverage: ground.cov.nodata ? '' : labelled(t('Mobile signal'), t(ground.cov.text)),
    more: isHover ? null : { ...fold, extra: [detail, ...extra].filter(Boolean) },
    bar: 'cls' in ground && ground.cls > 0 ? ground.cls - 0.5 : Number.NaN,
  };
}

/**
 * Height and aspect of coarse ground would lower the spot's level, or rule out a warning of that very slope. Where
 * nothing is measured, the card tells the region's highest level and all its warnings.
 */
function toldGround(
  ts: GroundQuestions | null,
  { x, z }: GroundHit,
  read: SpotGround | null,
): ToldGround {
  const heightM = read?.terrain?.heightM ?? measuredHeightAt(ts, x, z);
  const drawn = ts && !Number.isNaN(heightM) ? slopeAspectAt(ts, x, z) : null;
  return { z: heightM, slopeAspect: read?.slope ?? drawn };
}

/** All that may hold the point: the one whose danger colours the ground comes first. */
function regionsHere(
  { S, bulletin }: CardPlace,
  { x, z }: GroundHit,
  ground: AvyPlace | null,
): readonly NamedRegion[] {
  const regions = bulletin.issue()?.regions;
  if (!regions || !S.ts) return [];
  const coloured = ground && regions.byId.get(ground.region);
  const near = regionsNear(regions, ...S.ts.frame.toGeo(x, z));
  const records = new Set([...(coloured ? [coloured] : []), ...near]);
  return [...records].map((record) => ({ id: record.id, name: regionName(record, language) }));
}

const layout = (mode: CardMode): CardLayout => ({ mode, isSpecificSourceUrl });

export const avalancheCard = (model: AvalancheCardModel, mode: CardMode): string =>
  cardHTML(model, layout(mode));

export const avalancheParts = (model: AvalancheCardModel): CardParts =>
  cardParts(model, layout('card'));
