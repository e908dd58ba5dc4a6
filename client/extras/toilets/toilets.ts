// Public toilets, for views of a valley and nearer.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { roadCellBox } from '../../geo/overlay-tiles.ts';
import type { MapSheet } from '../../places/map-sheets.ts';
import { signCard } from '../cards/sign-card.ts';
import type { Note } from '../extra.ts';
import { createSignLayer } from '../signs/create-sign-layer.ts';
import { letterFace } from '../signs/letter-face.ts';
import type { SignHost, SignKind } from '../signs/sign-layer.ts';
import { createSignTiles } from '../signs/sign-tiles.ts';
import { toiletCard, toiletWords } from './toilet-card.ts';
import { decodeWcTile, type Toilet } from './toilet-tile.ts';

/** Metres by tier, the most important first: of the view, and of ground from the camera to the sign. */
const GATES_M = [12_000, 7000, 3500];
/**
 * Tiers count from 1, so both lists are read at `tier - 1` and need an entry for each tier.
 */
const REACHES_M = [15_000, 9000, 4500];

const WC_FACE = letterFace('WC', '#c4a4fb');

export const note: Note = {
  samples: [['public toilets', WC_FACE]],
  short: 'Often closed in winter: check before you go.',
  more: ['From OpenStreetMap, shown when zoomed in.'],
};

/**
 * The source loads and decodes the tiles, and the layer draws from that same source. `words` and
 * `card` work on single toilets that it decoded.
 */
export function createSigns(host: SignHost, sheet: MapSheet): SignKind<Toilet> {
  const source = createSignTiles<Toilet>({
    host,
    kind: 'wc',
    label: 'toilets',
    extra: 'wc',
    missing: t('toilets are unavailable right now'),
    boxOf: roadCellBox,
    emptyBytes: 30,
    farthestM: GATES_M[0],
    // Grows with `d` between two bounds: 4000 gives 9000 instead of 6800, 10,000 gives 17,000, and
    // 20,000 stops at 26,000.
    reach: (d) => Math.min(26_000, Math.max(9000, 1.7 * d)),
    decode: decodeWcTile,
  });
  return {
    layer: createSignLayer<Toilet>({
      host,
      sheet,
      source,
      areaPx2: 90_000,
      gates: { farthestM: GATES_M[0], of: ({ t: tier }) => GATES_M[tier - 1] },
      // The tier is renamed because `t` is the translating function in this module.
      reachOf: ({ t: tier }) => REACHES_M[tier - 1],
      radiusOf: ({ t: tier }) => (tier === 1 ? 9 : 8),
      faceOf: () => WC_FACE,
    }),
    // `toiletWords` puts the name first, or "Public toilets" for want of one, so the bold part
    // always has a text.
    words(toilet) {
      const [name, ...what] = toiletWords(toilet);
      return [h('b', '', name), ...what.map((words) => ` · ${words}`)];
    },
    card(toilet) {
      // Asked when the card is made. Without terrain or a height there it becomes `NaN`, which the
      // card takes for unknown.
      const groundM = host.ts()?.finestHeightAt(toilet.x, toilet.z) ?? Number.NaN;
      return signCard(toiletCard(toilet, WC_FACE, groundM));
    },
  };
}
