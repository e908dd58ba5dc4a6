// What is said of pistes, lifts and mapped ski tours. Pure.
import { labelled, t } from '../../core/language/i18n.ts';
import { fmtDist, fmtH, toldRise } from '../../core/language/measures.ts';
import type { LineFacts } from '../lines/line-facts.ts';
import type { DrawnLine, LineFeature, TourFeature } from '../lines/line-feature.ts';
import { difficultyStyle, UNGRADED } from '../lines/line-style.ts';
import type { PisteLayer } from '../lines/piste-layer.ts';
import type { TourLayer } from '../lines/tour-layer.ts';
import { statusCard, statusHover } from '../status/ski-status-text.ts';
import { credits } from '../tour-sources.ts';
import type { CardView } from './card-view.ts';
import type { Teller } from './teller.ts';

/**
 * These two are message keys and not yet translated; `t` is called on them when a view is made, as
 * with the height words below.
 */
const ON_GROUND = 'Heights are read from the terrain model under the line.';
const IN_TUNNEL =
  'Runs in a tunnel: drawn as a straight dashed line between its two ends, seen through the ground. Heights are those of the stations, read from the terrain model.';

/** Message keys for the highest and the lowest point, and for what lies between. */
type HeightWords = readonly [top: string, bottom: string, drop: string];
const OF_LIFT: HeightWords = ['top station', 'bottom station', 'rise'];
const OF_RUN: HeightWords = ['top', 'bottom', 'vertical drop'];

/**
 * The drop goes through `toldRise` and is not a plain difference, so that it fits the rounded
 * heights beside it: 2000.4 and 1399.6 give 600, not 601. An unknown height shows as a dash, and
 * so does the drop that depends on it.
 */
function heightNumbers(
  facts: LineFacts<DrawnLine>,
  [top, bottom, drop]: HeightWords,
): CardView['numbers'] {
  return [
    [t(top), fmtH(facts.top)],
    [t(bottom), fmtH(facts.bottom)],
    [t(drop), fmtH(toldRise(facts.bottom, facts.top))],
    [t('length'), fmtDist(facts.length)],
  ];
}

/**
 * Builds a message key from the style's label, so each graded label needs its "… run" message. The
 * label of a ski route is whole already: "Ski route", not "Ski route run".
 */
function runWords(difficulty: string): string {
  const { label } = difficultyStyle(difficulty);
  // An unknown difficulty gets the ungraded style, so comparing labels catches unmapped and
  // unexpected values alike.
  if (label === UNGRADED.label) return t('Run, difficulty not mapped');
  return t(difficulty === 'skiroute' ? label : `${label} run`);
}

/** A pass cannot place what lies in no ski area. */
function verdictOf(line: LineFeature, layer: Pick<PisteLayer, 'pass' | 'passStatus'>) {
  const { pass } = layer;
  // Null means that no pass is chosen, and the card has no verdict at all. That differs from the
  // unknown verdict below, which is for a chosen pass that cannot tell.
  if (!pass) return null;
  const note =
    line.type === 'lift'
      ? t('OpenStreetMap lists this lift under no ski area.')
      : t('OpenStreetMap lists this run under no ski area.');
  const text = t('{pass}: ski area unknown', { pass: pass.short });
  // The layer's own answer comes first; the words made above are for lines on which it has none.
  return layer.passStatus(line) ?? { access: 'unknown', text, note };
}

/**
 * The clock and the day are functions because one teller serves many views: each view asks for
 * them afresh.
 */
export function pisteTeller(
  layer: Pick<PisteLayer, 'labelOf' | 'styleOf' | 'statusOf' | 'pass' | 'passStatus'>,
  nowMs: () => number,
  /** The day on the map: what a resort tells is today's. */
  date: () => string | null,
): Teller<LineFeature> {
  // Shared by hover and card, so both call a line the same.
  const what = (line: LineFeature) =>
    line.type === 'lift' ? layer.labelOf(line) : runWords(line.difficulty);
  return {
    heading: ({ type }) => t(type === 'lift' ? 'Lift' : 'Run'),

    words(line) {
      // The empty object stands in for no answer and leaves `text` and `note` undefined, which
      // ends as an empty verdict two lines on.
      const { text, note } = layer.passStatus(line) ?? {};
      const covered = note ? `${text} (${note})` : text;
      // With its area, the pass reads like "Sölden: Ötztal Card: 3 days per season (on weekdays)";
      // without one, the area and its colon are left out.
      const verdict = covered && line.area ? labelled(line.area, covered) : (covered ?? '');
      // What is not known stays in the list as an empty text, so each word keeps its place.
      return [line.name, what(line), statusHover(layer.statusOf(line)), verdict];
    },

    view(line, facts) {
      const isLift = line.type === 'lift';
      const live = layer.statusOf(line);
      // Row and credit come from the same news, so a status is not shown without its source.
      // Without a live status both are missing.
      const news = live && statusCard(live, nowMs(), date());
      return {
        title: line.name || (isLift ? what(line) : t('Unnamed run')),
        subtitle: what(line),
        style: layer.styleOf(line),
        numbers: heightNumbers(facts, isLift ? OF_LIFT : OF_RUN),
        rows: [
          ...(news ? [news.row] : []),
          ...(line.area ? [[t('ski area'), line.area] as const] : []),
        ],
        pass: verdictOf(line, layer),
        warning: [],
        note: t(line.tunnel ? IN_TUNNEL : ON_GROUND),
        credits: [...credits({}), ...(news ? [news.credit] : [])],
      };
    },
  };
}

/** Tours open whole, and have no card. */
export const tourTeller = (
  layer: Pick<TourLayer, 'labelOf'>,
): Pick<Teller<TourFeature>, 'words'> => ({
  words: ({ name }) => [name, layer.labelOf()],
});
