// The thin bars under the profile: their colours along the line, and their words.
import { aboveWords, inHalf, isRiskyAbove, withSlab } from '../../avalanche/risk-words.ts';
import { savedText } from '../../core/days/saved-text.ts';
import { labelled, t } from '../../core/language/i18n.ts';
import { compass8 } from '../../geo/compass.ts';
import { AVY_CLASSES } from '../../shading/avy-classes.ts';
import { aspectCss, LANDCOVER } from '../../shading/ramps.ts';
import { stepOf, sunAt } from '../../snowtemp/sun/sun-colour.ts';
import { spansText, sunSpans, sunWord } from '../../snowtemp/sun/sun-words.ts';
import type { PisteTempSnapshot } from '../../snowtemp/view/tracked-line.ts';
import { isUnrated } from '../danger/danger-known.ts';
import type { LineSunlight } from './line-sun.ts';
import { isAllRidden, isOnFoot, type StripLine } from './strip-line.ts';
import type { StripOptions } from './strip-options.ts';

/** A stretch of which nothing is known, in metres along the line, and why. Grey would pass for an answer. */
export interface BarGap {
  /**
   * Both are distances of samples, so a gap of a single sample has `from` equal to `to`.
   */
  readonly from: number;
  readonly to: number;
  readonly text: string;
}

/**
 * Each `i` is the index of a sample, shared by the line's arrays. The functions work out their
 * answer when called.
 */
export interface StripBar {
  readonly id: 'land' | 'aspect' | 'sun' | 'avy';
  readonly label: string;
  /** Undefined leaves the bar grey. */
  colour(i: number): string | undefined;
  /** Of what hangs over the point: a thin edge on top. */
  above?(i: number): string | undefined;
  /** Over the whole bar, empty for none. */
  note(): string;
  /** Of one point, empty for none. */
  read(i: number): string;
  readonly gaps?: readonly BarGap[];
}

/**
 * `some` is borrowed because an `ArrayLike` need not have it. An empty array counts as not known.
 */
const isKnown = (values: ArrayLike<number>) => Array.prototype.some.call(values, Number.isFinite);

/**
 * Colour and words both go through `classAt`, so a stretch not done on foot has neither.
 */
function landBar(line: StripLine, { pending }: StripOptions): StripBar {
  const classAt = (i: number) => (isOnFoot(line, i) ? LANDCOVER[line.LC[i]!] : undefined);
  return {
    id: 'land',
    label: t('Land'),
    colour: (i) => classAt(i)?.hex,
    read: (i) => t(classAt(i)?.name ?? ''),
    note() {
      // A code of 0 or less is no land cover; one positive code anywhere is enough to leave out
      // the note.
      if (line.LC.some((code) => code > 0)) return '';
      return t(pending?.('land') ? 'reading …' : 'no land cover here');
    },
  };
}

function aspectBar(line: StripLine): StripBar {
  return {
    id: 'aspect',
    label: t('Aspect'),
    colour: (i) =>
      isOnFoot(line, i) && Number.isFinite(line.AS[i]) ? aspectCss(line.AS[i]!) : undefined,
    // An aspect that is not finite beside a known slope means flat ground; without the slope
    // nothing can be said. `note` draws the same distinction for the whole line.
    read(i) {
      if (!isOnFoot(line, i)) return '';
      if (Number.isFinite(line.AS[i])) {
        return t('faces {asp}', { asp: t(compass8(line.AS[i]!)) });
      }
      return Number.isFinite(line.SL[i]) ? t('flat') : '';
    },
    note() {
      if (isKnown(line.AS)) return '';
      return t(isKnown(line.SL) ? 'flat: faces nowhere' : 'terrain not loaded');
    },
  };
}

function sunBar(
  line: StripLine,
  { weights, colours }: LineSunlight,
  snapshot: PisteTempSnapshot | null,
): StripBar {
  const sun = snapshot?.sun;
  /** Of the clouds, where nothing newer has come. */
  const age =
    sun?.status === 'ok' && sun.stale
      ? t('last known, saved {when}', { when: savedText(sun.fetchedAt) })
      : '';
  return {
    id: 'sun',
    label: t('Sun'),
    // `||` also turns an empty colour, which stands for nothing known, into undefined.
    colour: (i) => (isOnFoot(line, i) && colours?.[i]) || undefined,
    // The first reason that applies wins: the terrain's state, then missing colours, then the
    // clouds. With clouds at hand only their age is left to tell, and that is empty unless they
    // are stale.
    note() {
      if (!sun || sun.status === 'loading') return t('reading the terrain …');
      if (sun.status !== 'ok') {
        return t('unavailable: {reason}', { reason: sun.text || t('no sun for this time') });
      }
      if (!colours?.some(Boolean)) return t('no reading here');
      if (sun.cloud === 'loading') {
        return t('sun from the terrain · reading the cloud forecast …');
      }
      if (sun.cloud === 'ok') return age;
      return t('sun from the terrain alone · no cloud forecast ({reason})', {
        reason: sun.cloudText || t('not available'),
      });
    },
    read(i) {
      // `colours` is null as long as there is no sun grid, so this check also guards the uses of
      // `sun.grid` below.
      if (!isOnFoot(line, i) || !colours || !weights || sun?.status !== 'ok') return '';
      const [a, b, between] = [weights.a[i]!, weights.b[i]!, weights.t[i]!];
      // A negative index marks a sample that the forecast does not reach.
      if (a < 0) return '';
      const step = stepOf(sun.grid, snapshot!.when.minutes);
      const word = sunWord(sunAt(sun.grid, step, a, b, between), sun.grid.moonF[step]!);
      // Without a word for the sun the "now" part is left out, and the spans of the day stand
      // alone.
      const now = word && `${t('{sun} now', { sun: word })} · `;
      const clouds = sun.cloud === 'ok' ? age && ` (${age})` : ` ${t('(terrain only, no cloud)')}`;
      return now + spansText(sunSpans(sun.grid, a, b, between)) + clouds;
    },
  };
}

/** Why the danger of a point is not known, empty where it is. */
function lackAt(line: StripLine, i: number): string {
  // No danger is looked up where one does not go on foot, so nothing is lacking there. After that
  // the state of the leg comes before the ratings: while it is being read, missing values do not
  // yet mean unrated.
  if (!isOnFoot(line, i)) return '';
  const { avy, danger } = line.legs[line.LEG[i]!]!;
  if (!avy && danger === 'reading') return t('reading …');
  if (!avy && danger === 'unread') return t('not searched');
  if (isUnrated(line.AV[i]!, line.AM[i]!)) return t('not rated here');
  return Number.isNaN(line.H[i]) ? t('ground not known') : '';
}

/**
 * Neighbouring samples with the same reason share one gap. Reasons a, a, none, a at 0, 10, 20 and
 * 30 m give the gaps 0–10 and 30–30, since a known sample resets `before`.
 */
function dangerGaps(line: StripLine): readonly BarGap[] {
  const gaps: { from: number; to: number; text: string }[] = [];
  let before = '';
  for (const [i, s] of line.S.entries()) {
    const text = lackAt(line, i);
    if (text && text === before) gaps.at(-1)!.to = s;
    else if (text) gaps.push({ from: s, to: s, text });
    before = text;
  }
  return gaps;
}

function dangerBar(line: StripLine, { half }: StripOptions): StripBar {
  const searched = half?.();
  const star = line.AEST ? '*' : '';
  const gaps = dangerGaps(line);
  // Three times the value, rounded, is the index of the class: 0.66 gives 1.98 and so class 2.
  const classAt = (i: number) =>
    isOnFoot(line, i) && Number.isFinite(line.AV[i])
      ? AVY_CLASSES[Math.round(3 * line.AV[i]!)]
      : undefined;
  return {
    id: 'avy',
    label: t('Avalanche') + star,
    gaps,
    colour: (i) => classAt(i)?.hex ?? undefined,
    // Grey alone would pass for a way without avalanches.
    above(i) {
      const [own, above] = [line.AV[i]!, line.AU[i]!];
      // Written as a negation so that an unknown `own`, being NaN, still lets the edge show; `own
      // < above` would hide it.
      const isWorse = isRiskyAbove(above) && !(own >= above);
      return isOnFoot(line, i) && isWorse
        ? (AVY_CLASSES[Math.round(3 * above)]?.hex ?? undefined)
        : undefined;
    },
    // What is missing is told stretch by stretch in `gaps` instead.
    note: () => '',
    read(i) {
      if (!isOnFoot(line, i)) return '';
      const lack = lackAt(line, i);
      const words = lack ? [labelled(t('slope risk'), lack)] : [];
      const own = classAt(i);
      const [above, cliff, steepest] = [line.AU[i]!, line.AB[i]!, line.AM[i]!];
      // A negative `steepest` marks a rock wall, which is named in place of a class and its
      // degrees.
      if (steepest < 0) words.push(t('Rock wall'));
      else if (own) {
        const deg = Math.round(steepest);
        // The very spot may be steeper than the ground around, whose steepness is an average.
        const around =
          deg < Math.round(line.SL[i]!)
            ? `(${t('{n}° averaged around here', { n: deg })})`
            : t('({deg}° within 40 m)', { deg });
        const risk = withSlab(t(own.label) + star, AVY_CLASSES.indexOf(own), line.SL[i]!);
        // With NaN for the degrees, only the risk is given, without words about the surroundings.
        words.push(labelled(t('slope risk'), Number.isNaN(deg) ? risk : `${risk} ${around}`));
        const { isRoughlySearched } = line.legs[line.LEG[i]!]!;
        if (isRoughlySearched && own !== AVY_CLASSES.at(-1)) words.push(t('searched roughly'));
      }
      if (isRiskyAbove(above)) words.push(aboveWords(above, line.AD[i]!));
      // A class of its own counts only with a known `steepest` that is not negative, so a rock
      // wall alone does not bring in the words for the half searched.
      const isRated = isRiskyAbove(above) || (own && steepest >= 0);
      if (searched && isRated) words.push(inHalf(searched));
      // To the nearest 5 m: a drop of 13 reads as 15.
      if (cliff > 0) words.push(t('cliff below ({m} m drop)', { m: 5 * Math.round(cliff / 5) }));
      return words.join(' · ');
    },
  };
}

/** From the top down. */
export function stripBars(
  line: StripLine,
  options: StripOptions,
  sunlight: LineSunlight,
  snapshot: PisteTempSnapshot | null,
): StripBar[] {
  const sun = options.temp ? [sunBar(line, sunlight, snapshot)] : [];
  // A leg that is still being read, or was not searched, also brings the bar, so that its gaps can
  // say so.
  const isRated = line.legs.some(({ avy, danger }) => avy || danger);
  const danger = isRated ? [dangerBar(line, options)] : [];
  const bars = [landBar(line, options), aspectBar(line), ...sun, ...danger];
  // Where nothing is done on foot the notes would only explain bars that have to stay empty. The
  // copies work as the bars did, since none of their functions uses `this`.
  return isAllRidden(line) ? bars.map((bar) => ({ ...bar, note: () => '' })) : bars;
}
