// What is said of a public toilet. Pure.
import { t } from '../../core/language/i18n.ts';
import { aboutHeight, cutShort, said } from '../cards/card-parts.ts';
import type { SignCardView } from '../cards/sign-card.ts';
import type { SignFace } from '../signs/sign-face.ts';
import { osmCredit } from '../tour-sources.ts';
import { WC, type WcRecord } from './toilet-tile.ts';

const LONGEST_HOURS = 80;
const LONGEST_OPERATOR = 60;

/**
 * `FEE` wins where both bits are set. The caller chooses the words for neither: the card says "not
 * mapped", the short line nothing.
 */
const feeOf = (flags: number, unknown: string) => {
  if (flags & WC.FEE) return t('yes');
  return flags & WC.FREE ? t('free') : unknown;
};

/**
 * The first bit found counts, from the best access down. With none set the text is empty, and the
 * card has no such row.
 */
function wheelchair(flags: number): string {
  if (flags & WC.WC_YES) return t('accessible');
  if (flags & WC.WC_LIM) return t('limited');
  return flags & WC.WC_NO ? t('not accessible') : '';
}

/** Its name, and what a visitor would ask first. */
export function toiletWords({ name, flags, ski }: WcRecord): string[] {
  // The first entry is never empty, so it survives the filter and callers can take it for the
  // name.
  return [
    name || t('Public toilets'),
    flags & WC.FEE ? t('fee') : feeOf(flags, ''),
    flags & WC.WC_YES ? t('wheelchair accessible') : '',
    ski,
  ].filter(Boolean);
}

/**
 * `groundM` may be `NaN` where the height is unknown; the row for the elevation is then left out.
 */
export function toiletCard(toilet: WcRecord, face: SignFace, groundM: number): SignCardView {
  const { name, flags, op, hours, ski } = toilet;
  // Needed only for a toilet without a name: its title already says "Public toilets", so the
  // subtitle tells something else.
  const building = t(flags & WC.BLDG ? 'Toilet building' : 'Toilets');
  return {
    heading: t('Public toilets'),
    title: name || t('Public toilets'),
    subtitle: name ? t('Public toilets') : building,
    face,
    rows: said([
      [t('opening hours'), cutShort(hours, LONGEST_HOURS) || t('not mapped')],
      [t('fee'), feeOf(flags, t('not mapped'))],
      [t('wheelchair'), wheelchair(flags)],
      [t('operator'), cutShort(op, LONGEST_OPERATOR)],
      [t('ski area'), ski || (flags & WC.SKI ? t('yes') : '')],
      [t('elevation'), aboutHeight(groundM)],
    ]),
    warning: [
      [
        t('Often closed in winter: check before you go.'),
        t(
          'Toilets are as mapped by volunteers; mountain and trailhead toilets are commonly shut or drained from late autumn, and opening hours are rarely tagged.',
        ),
      ],
    ],
    credits: [osmCredit()],
  };
}
