// What the panel says of the selected variant. Pure.
import { number, t } from '../../core/language/i18n.ts';
import { brushOf, legs, nodeById, strokes } from '../../route/document/read.ts';
import type { Brush, TourDocument, TourVariant } from '../../route/document/types.ts';

/** What a person has settled; the rest is guessed from the paint. */
export const isByHand = ({ kindBy, split, returns }: TourVariant): boolean =>
  kindBy === 'hand' || split !== undefined || returns !== undefined;

type HeightAt = (lon: number, lat: number) => number;

function placeOf(doc: TourDocument, id: string, heightAt: HeightAt): string {
  const node = nodeById(doc, id);
  if (!node) return '';
  const { name } = node.properties;
  if (name) return t('at {place}', { place: name });
  const height = heightAt(...node.geometry.coordinates);
  if (!Number.isFinite(height)) return t('there');
  return t('at {place}', { place: `${number(10 * Math.round(height / 10))} m` });
}

export function variantWords(
  doc: TourDocument,
  letter: Brush,
  variant: TourVariant | undefined,
  {
    heightAt,
    isReading,
    hasKey = false,
  }: {
    readonly heightAt: HeightAt;
    readonly isReading: boolean;
    /** One paints with it while its key is held. */
    readonly hasKey?: boolean;
  },
): string {
  const isPainted = strokes(doc).some((stroke) => brushOf(stroke) === letter);
  if (!variant || !isPainted) {
    return t(
      hasKey
        ? 'Nothing painted with {letter} yet. Hold {letter} and paint where it differs from route A: the part of its paint that lies on A is A.'
        : 'Nothing painted with {letter} yet. Paint where it differs from route A: the part of its paint that lies on A is A.',
      { letter },
    );
  }
  if (!legs(doc, variant.id).length) {
    const guess = variant.rebuilt?.guess;
    const isOnMain = guess && 'why' in guess && guess.why === 'on-main';
    if (isOnMain) {
      return t("{letter}'s paint lies on route A all the way: paint where it should differ.", {
        letter,
      });
    }
    return isReading ? t('Finding the way…') : t('{letter} has no route yet.', { letter });
  }
  const { kind, from, to } = variant;
  const leaves = from
    ? t('leaves A {place}', { place: placeOf(doc, from, heightAt) })
    : t('starts on its own');
  const ends = to
    ? t('back on A {place}', { place: placeOf(doc, to, heightAt) })
    : t('ends on its own');
  const what = t(
    kind === 'approach'
      ? '{letter} is an alternative ascent'
      : '{letter} is an alternative descent',
    { letter },
  );
  const by = t(isByHand(variant) ? 'Set by you.' : 'Guessed from the paint.');
  return `${what} · ${leaves}, ${ends}. ${by}`;
}
