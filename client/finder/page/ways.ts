// A tour's way up and its ways down, as its page tells them. Pure. The page is outside data.

import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { recordWords } from '../../tour/pages/record-words.ts';
import type { TourPage } from '../../tour/pages/tour-page.ts';
import { fmtKm } from '../core/texts.ts';

export interface FinderTourPage extends TourPage {
  /** Reads the steps of the way up, where `up` names mere connections. Rejects when they cannot be had now. */
  steps?(): Promise<readonly unknown[]>;
  /** All of its way up and down that no lift takes, piece by piece. Rejects as `steps` does. */
  ways?(): Promise<readonly (readonly LonLat[])[]>;
}

export interface WayStep {
  readonly from: string;
  readonly about: string;
  readonly isLift: boolean;
}

export interface WayUp {
  readonly steps: readonly WayStep[];
  /** Where the last step ends. */
  readonly end: string;
}

export interface WayDownView {
  readonly title: string;
  readonly about: string;
}

const EVIDENCE: Readonly<Record<string, string>> = {
  recorded: 'recorded by tracks',
  conventional: 'drawn on a one-way route line',
  retrace: 'retraced along the climb',
  none: 'no evidence',
};

/**
 * Whatever is no record drops out here, so the callers can read fields off each entry without a
 * check.
 */
const records = (list: unknown) => listOf(list).filter(isRecord);
const joined = (...parts: readonly string[]) => parts.filter(Boolean).join(' · ');
/**
 * NaN, null and a missing value become 0, and so does anything negative. The callers take 0 as
 * nothing to tell.
 */
const above0 = (value: unknown): number => Math.max(0, Number(value) || 0);

export function wayUp(way: unknown): WayUp {
  const steps = records(way);
  const last = steps.at(-1);
  return {
    steps: steps.map((step) => {
      const isLift = step.kind === 'lift';
      // Rounded before it is tested, so a climb of 0.4 m is left out instead of being told as 0 m.
      const climbM = Math.round(above0(step.asc));
      return {
        from: asText(step.a_n) || asText(step.a),
        about: joined(
          isLift ? t('by lift') : '',
          above0(step.len) ? fmtKm(above0(step.len)) : '',
          climbM ? t('{m} m up', { m: number(climbM) }) : '',
        ),
        isLift,
      };
    }),
    end: last ? asText(last.b_n) || asText(last.b) : '',
  };
}

/**
 * Only a single known word counts as evidence. A list of two, such as `recorded` and `retrace`, is
 * told as `none`, as is a word that `EVIDENCE` lacks.
 */
function evidenceOf({ evidence, records: seen }: Readonly<Record<string, unknown>>): string {
  // `flat` lets a lone word and a list of words be read alike.
  const [named, ...others] = [evidence].flat();
  const word = others.length || !Object.hasOwn(EVIDENCE, asText(named)) ? 'none' : asText(named);
  // The page may give the records themselves or just their number.
  const count = Array.isArray(seen) ? seen.length : above0(seen);
  return joined(t(EVIDENCE[word] as string), count ? recordWords(count) : '');
}

const ending = (way: Readonly<Record<string, unknown>>): string =>
  asText(way.to_n) ? t('down to {name}', { name: asText(way.to_n) }) : '';

/**
 * With `fun_m` 812.4, `to_n` "Vent" and `via_n` ["Hut"], the English title is "812 m of skiing
 * down to Vent via Hut". Parts without a value leave no gap, as they are filtered out before the
 * join.
 */
export const waysDownOf = ({ down }: { readonly down?: unknown }): WayDownView[] =>
  records(down).map((way) => {
    const skiedM = Math.round(above0(way.fun_m));
    const via = listOf(way.via_n).map(asText).filter(Boolean).join(', ');
    return {
      title: [
        skiedM ? t('{m} m of skiing', { m: number(skiedM) }) : t('Descent'),
        ending(way),
        via && t('via {name}', { name: via }),
      ]
        .filter(Boolean)
        .join(' '),
      about: evidenceOf(way),
    };
  });

/**
 * These are told by where they end; without a name for that, the title is the bare word for a
 * descent.
 */
export const otherDescents = (page: { readonly other_descents?: unknown }): WayDownView[] =>
  records(page.other_descents).map((way) => ({
    title: ending(way) || t('Descent'),
    about: evidenceOf(way),
  }));
