// How steep a place is, what that means on the shown day, and what lies below it.
import type { AvyLayer } from '../../avalanche/layer.ts';
import type { AvyPlace } from '../../avalanche/readout.ts';
import { withSlab } from '../../avalanche/risk-words.ts';
import type { CliffFacts } from '../../avalanche/route/fall-line.ts';
import type { AvalancheCardModel } from '../../bulletins/card-model.ts';
import { capital } from '../../bulletins/words/sentence-language.ts';
import { joined } from '../../core/joined.ts';
import { number, t } from '../../core/language/i18n.ts';
import type { GroundHit, SlopeAspect } from '../../ground/ground-questions.ts';
import type { AppState } from '../../map/app-state.ts';

export interface GroundPlace {
  readonly S: Pick<AppState, 'ts' | 'merc'>;
  readonly layer: AvyLayer;
}

/** What the card tells of the very spot elsewhere. */
export interface ToldGround {
  readonly z: number;
  readonly slopeAspect: SlopeAspect | null;
}

export interface SlopeWords {
  readonly row: NonNullable<AvalancheCardModel['vuror']>;
  /** What the row rests on. */
  readonly detail: string;
}

/** `half` names the half of the day that the risk is for; empty where both are alike. */
export function slopeWords(place: AvyPlace, spot: ToldGround, half: string): SlopeWords {
  const fine = place.fine && !Number.isNaN(place.fine.slope) ? place.fine.slope : null;
  const ground = fine === null ? '' : t('{n}° on the finest terrain', { n: Math.round(fine) });
  const spotDeg = Math.round(spot.slopeAspect?.slope_deg ?? Number.NaN);
  if (place.wall) {
    const deg = 'wallDeg' in place ? place.wallDeg : 60;
    // The card's own slope is measured over a wider stretch, and may be far flatter.
    const text =
      spotDeg < deg
        ? t('not coloured: steeper than {deg}° right beside this spot', { deg })
        : t('not coloured: its own slope here is steeper than {deg}°', { deg });
    return { row: { label: t('Rock wall'), text, wall: true }, detail: ground };
  }
  const steepness = capital(steepnessWords(Math.round(place.msa), spotDeg));
  if (!place.inputs) {
    const text = joined(steepness, t('not a danger level'));
    return { row: { label: t('Terrain'), text }, detail: ground };
  }
  const { rr, cls, label, estimated, coarse } = place;
  const risk = t(label) + (estimated ? '*' : '');
  const factor = number(rr < 10 ? Math.round(10 * rr) / 10 : Math.round(rr));
  return {
    row: {
      label: joined(t('Slope risk'), half),
      text: joined(steepness, withSlab(risk, cls, spotDeg)),
    },
    detail: joined(Number.isFinite(rr) && `VUROR ${factor}×`, coarse && t('30 m terrain'), ground),
  };
}

/** The risk looks at the ground around, and the card tells the steepness of the very spot as well. */
function steepnessWords(aroundDeg: number, spotDeg: number): string {
  if (aroundDeg === spotDeg) return `${aroundDeg}°`;
  return aroundDeg < spotDeg
    ? t('{n}° averaged around here', { n: aroundDeg })
    : t('steepest nearby {n}°', { n: aroundDeg });
}

export function drawnCliff({ S, layer }: GroundPlace, { x, z }: GroundHit): CliffFacts | null {
  const { ts, merc } = S;
  const spacing = ts?.drawnSpacingAt(x, z);
  if (!ts || !spacing) return null;
  const ground = `${ts.frame.lon0} ${merc?.surfaceRevision ?? 0}`;
  return layer.cliffBelow(x, z, (atX, atZ) => ts.heightAt(atX, atZ), ...spacing, ground);
}

export function cliffWords(facts: CliffFacts): AvalancheCardModel['cliff'] {
  const { deg, drop } = facts;
  const [at, run, out] = [facts.at, facts.run, facts.flatAt].map(distance);
  return {
    label: t('Cliff below'),
    text: t('Steeper than {deg}° about {at} down, a drop of about {drop} m — check your runout.', {
      deg,
      at,
      drop,
    }),
    detail: [
      t(
        'The fall line from here meets ground steeper than {deg}° about {at} down and drops about {drop} m over {run} of it.',
        { deg, at, drop, run },
      ),
      ...(facts.flatAt > 0 ? [t('It reaches flatter ground about {out} out.', { out })] : []),
      t('Fall line and terrain only: not a runout model.'),
    ],
  };
}

const distance = (metres: number) =>
  metres >= 1000
    ? `${number(Math.round(metres / 100) / 10)} km`
    : `${10 * Math.round(metres / 10)} m`;
