// What is said of a car park. Pure.
import { number, t } from '../../core/language/i18n.ts';
import { aboutHeight, said } from '../cards/card-parts.ts';
import type { SignCardView } from '../cards/sign-card.ts';
import { type ParkingRecord, PK } from '../roads/road-tile.ts';
import type { SignFace } from '../signs/sign-face.ts';
import { osmCredit } from '../tour-sources.ts';

/**
 * A fee wins where both flags are set. With neither, the result is empty: the card then says "not
 * mapped", and the hover words drop it.
 */
function feeOf(flags: number): string {
  if (flags & PK.FEE) return t('yes');
  return flags & PK.FREE ? t('free') : '';
}

/**
 * A mapped place comes before the flags, and a lift before a trailhead. Empty means that the card
 * has no such row.
 */
function nearOf({ near, flags }: ParkingRecord): string {
  if (near) return near;
  if (flags & PK.LIFT) return t('a lift station');
  return flags & PK.TRAIL ? t('a trailhead') : '';
}

/**
 * Underground wins where both flags are set.
 */
function typeOf(flags: number): string {
  if (flags & PK.UNDER) return t('Underground car park');
  return t(flags & PK.MULTI ? 'Multi-storey car park' : 'Car park');
}

/** Its name, and what a driver would ask first. */
export function carParkWords({ name, flags, cap, near }: ParkingRecord): string[] {
  // Without a name, the type moves up to the front, so the first text is never empty; the hover
  // sets it in bold. A paid car park says "fee" here, since the "yes" of `feeOf` means nothing
  // without its label.
  return [
    name || typeOf(flags),
    name && typeOf(flags),
    flags & PK.PR ? t('park & ride') : '',
    flags & PK.FEE ? t('fee') : feeOf(flags),
    cap ? t('{n} spaces', { n: number(cap) }) : '',
    near && t('near {place}', { place: near }),
  ].filter(Boolean);
}

/**
 * Fee, spaces and access have a row in every case, and unknown fees or spaces are told as "not
 * mapped". The other rows go when their value is empty, as the elevation does when `groundM` is
 * NaN.
 */
export function carParkCard(park: ParkingRecord, face: SignFace, groundM: number): SignCardView {
  const { name, flags, cap } = park;
  // Used when there is no name. The title is then "Car park" already, so a plain one gets "Surface
  // car park" instead of the same words twice.
  const type = flags & (PK.UNDER | PK.MULTI) ? typeOf(flags) : t('Surface car park');
  return {
    heading: t('Car park'),
    title: name || t('Car park'),
    subtitle: name ? typeOf(flags) : type,
    face,
    rows: said([
      [t('fee'), feeOf(flags) || t('not mapped')],
      [t('spaces'), cap > 0 ? t('about {n}', { n: number(cap) }) : t('not mapped')],
      [t('access'), t(flags & PK.LIMITED ? 'limited (permissive or restricted)' : 'public')],
      [t('park & ride'), flags & PK.PR ? t('yes') : ''],
      [t('near'), nearOf(park)],
      [t('elevation'), aboutHeight(groundM)],
    ]),
    warning: [
      [
        t('Check before you go.'),
        t(
          'Car parks are as mapped by volunteers: a lot may be full on a powder morning, unploughed, closed or paid by the day.',
        ),
      ],
    ],
    credits: [osmCredit()],
  };
}
