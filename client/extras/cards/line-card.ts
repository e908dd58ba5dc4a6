// What is said of pistes, lifts and mapped ski tours. Pure.
import { labelled, t } from '../../core/language/i18n.ts';
import { fmtDeg, fmtDist, fmtH } from '../../route/line/line-format.ts';
import type { LineFeature, TourFeature } from '../lines/line-feature.ts';
import { difficultyStyle, UNGRADED } from '../lines/line-style.ts';
import type { PisteLayer } from '../lines/piste-layer.ts';
import type { RouteSlopes } from '../lines/route-slopes.ts';
import type { TourLayer } from '../lines/tour-layer.ts';
import { statusCard, statusHover } from '../status/ski-status-text.ts';
import { credits, difficultyLabel, orientationLabel } from '../tour-sources.ts';
import type { CardView } from './card-view.ts';
import type { LineReading } from './line-reading.ts';
import type { Teller } from './teller.ts';

const ON_GROUND = 'Heights are read from the terrain model under the line.';
const IN_TUNNEL =
  'Runs in a tunnel: drawn as a straight dashed line between its two ends, seen through the ground. Heights are those of the stations, read from the terrain model.';
const NO_RATING =
  'They say nothing about avalanche danger: read the bulletin and judge the slope on the day. Terrain model: about 30 m, which smooths short steep pitches.';
const NOT_LOADED = 'The terrain along this route is not loaded yet; zoom in and open it again.';

/** Of the route must be known before it is called gentle; half is enough to tell of steep ground. */
const NEARLY_ALL = 0.98;

/** Message keys for the highest and the lowest point, and for what lies between. */
type HeightWords = readonly [top: string, bottom: string, drop: string];
const OF_LIFT: HeightWords = ['top station', 'bottom station', 'rise'];
const OF_RUN: HeightWords = ['top', 'bottom', 'vertical drop'];
const OF_TOUR: HeightWords = ['highest point', 'lowest point', 'height range'];

function heightNumbers(
  { facts }: LineReading,
  [top, bottom, drop]: HeightWords,
): CardView['numbers'] {
  return [
    [t(top), fmtH(facts.top)],
    [t(bottom), fmtH(facts.bottom)],
    [t(drop), fmtH(facts.drop)],
    [t('length'), fmtDist(facts.length)],
  ];
}

function runWords(difficulty: string): string {
  const { label } = difficultyStyle(difficulty);
  if (label === UNGRADED.label) return t('Run, difficulty not mapped');
  return t(difficulty === 'skiroute' ? label : `${label} run`);
}

/** A pass cannot place what lies in no ski area. */
function verdictOf(line: LineFeature, layer: Pick<PisteLayer, 'pass' | 'passStatus'>) {
  const { pass } = layer;
  if (!pass) return null;
  const note =
    line.type === 'lift'
      ? t('OpenStreetMap lists this lift under no ski area.')
      : t('OpenStreetMap lists this run under no ski area.');
  const text = t('{pass}: ski area unknown', { pass: pass.short });
  return layer.passStatus(line) ?? { access: 'unknown', text, note };
}

export function pisteTeller(
  layer: Pick<PisteLayer, 'labelOf' | 'styleOf' | 'statusOf' | 'pass' | 'passStatus'>,
  nowMs: () => number,
): Teller<LineFeature> {
  const what = (line: LineFeature) =>
    line.type === 'lift' ? layer.labelOf(line) : runWords(line.difficulty);
  return {
    heading: ({ type }) => t(type === 'lift' ? 'Lift' : 'Run'),

    words(line) {
      const { text, note } = layer.passStatus(line) ?? {};
      const covered = note ? `${text} (${note})` : text;
      const verdict = covered && line.area ? labelled(line.area, covered) : (covered ?? '');
      return [line.name, what(line), statusHover(layer.statusOf(line)), verdict];
    },

    view(line, reading) {
      const isLift = line.type === 'lift';
      const live = layer.statusOf(line);
      const news = live && statusCard(live, nowMs());
      return {
        title: line.name || (isLift ? what(line) : t('Unnamed run')),
        subtitle: what(line),
        style: layer.styleOf(line),
        numbers: heightNumbers(reading, isLift ? OF_LIFT : OF_RUN),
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

export function tourTeller(layer: Pick<TourLayer, 'labelOf' | 'styleOf'>): Teller<TourFeature> {
  return {
    heading: () => t('Ski tour'),
    words: (line) => [line.name, layer.labelOf()],
    view(line, reading) {
      const { h: ascentM, o: directions } = line;
      const rows: [string, string][] = [];
      if (ascentM > 0) rows.push([t('height gain'), fmtH(ascentM)]);
      if (directions) rows.push([t('aspect'), orientationLabel(directions)]);
      return {
        title: line.name || t('Unnamed ski tour route'),
        subtitle: [t('Mapped ski tour route'), difficultyLabel(line)].filter(Boolean).join(' · '),
        style: layer.styleOf(),
        numbers: heightNumbers(reading, OF_TOUR),
        rows,
        warning: [
          ...(reading.slopes === undefined ? [] : [['', slopeWords(reading.slopes)] as const]),
          [t('Mapped routes, not a hazard rating.'), t(NO_RATING)],
        ],
        note: t(ON_GROUND),
        credits: credits(line),
      };
    },
  };
}

function slopeWords(slopes: RouteSlopes | null): string {
  if (!slopes || !(slopes.coverage >= 0.5)) return t(NOT_LOADED);
  const { coverage, steepShare, nearest, maxSlope } = slopes;
  const s = fmtDeg(maxSlope);
  if (steepShare > 0) {
    return t(
      'The terrain on the mapped route is steeper than 30° along about {p} % of it (steepest {s}).',
      { p: Math.max(1, Math.round(100 * steepShare)), s },
    );
  }
  if (coverage < NEARLY_ALL) return t(NOT_LOADED);
  if (Number.isFinite(nearest)) {
    return t(
      'No slope over 30° on the mapped route itself (steepest {s}); the nearest is about {d} m away.',
      { s, d: nearest },
    );
  }
  return t('No slope over 30° on the mapped route or within 120 m of it (steepest on it {s}).', {
    s,
  });
}
