// One plain sentence about how much of a tour lies at which danger level.
import { ASPECTS } from '../../bulletins/aspects.ts';
import { levelName } from '../../bulletins/conditions/danger-title.ts';
import type { LineDanger } from '../../bulletins/danger/line-danger.ts';
import { language, number, t } from '../../core/language/i18n.ts';

const NARROW_RANGE_M = 50;
const LEAST_CORE = 0.005;

/** "of the route", as sentences go on after a share of it. */
const ofLine = (what: 'ascent' | 'route') =>
  what === 'ascent' ? t('of the ascent') : t('of the route');

const percent = (share: number) => `${Math.round(100 * share)} %`;

/** Null when no part of it is rated. */
export function lineSentence(
  { dominant, maxLevel }: Pick<LineDanger, 'dominant' | 'maxLevel'>,
  what: 'ascent' | 'route' = 'route',
): string | null {
  if (!dominant) return null;
  const { level, share, lo, hi, aspects, coreShare } = dominant;
  const words = (of: number) => ({ level: of, name: levelName(of, language) });
  const most = t('{share} {ofLine} is in level {level} ({name}) terrain{heights}', {
    ...{ share: percent(share), ofLine: ofLine(what), ...words(level) },
    heights: heights(lo, hi),
  });
  // However short the way through it is.
  const isHigher = maxLevel !== null && maxLevel > level;
  const rated = isHigher
    ? t('{rated}; it touches level {level} ({name})', { rated: most, ...words(maxLevel) })
    : most;
  const core = coreShare * share;
  if (core < LEAST_CORE) return rated;
  const isFacing = aspects.length > 0 && aspects.length < ASPECTS.length;
  const facing = aspects.map((name) => t(name)).join(', ');
  return t("{rated}; {share} is in the bulletin's core zone{facing}", {
    ...{ rated, share: percent(core) },
    facing: isFacing ? ` (${t('{aspects}-facing', { aspects: facing })})` : '',
  });
}

function heights(lo: number | null, hi: number | null): string {
  if (lo === null || hi === null) return '';
  const [low, high] = [lo, hi].map((metres) => number(Math.round(metres)));
  if (hi - lo < NARROW_RANGE_M) return ` (${t('around {metres} m', { metres: low })})`;
  return ` (${low}-${high} m)`;
}
