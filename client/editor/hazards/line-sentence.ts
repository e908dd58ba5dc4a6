// One plain sentence about how much of a tour lies at which danger level.
import { ASPECTS } from '../../bulletins/aspects.ts';
import { levelName } from '../../bulletins/conditions/danger-title.ts';
import { signed } from '../../bulletins/danger/level-here.ts';
import type { LineDanger } from '../../bulletins/danger/line-danger.ts';
import { language, number, t } from '../../core/language/i18n.ts';

const NARROW_RANGE_M = 50;
const LEAST_CORE = 0.005;

/** "of the route", as sentences go on after a share of it. */
const ofLine = (what: 'ascent' | 'route') =>
  what === 'ascent' ? t('of the ascent') : t('of the route');

const percent = (share: number) => `${Math.round(100 * share)} %`;

/** Shares are of all of `what`, the highest level is that of the whole route. Null when nobody rates any of it. */
export function lineSentence(
  {
    dominant,
    byLevel,
    maxLevel,
    subs,
    total,
    core,
  }: Pick<LineDanger, 'dominant' | 'byLevel' | 'maxLevel' | 'subs' | 'total' | 'core'>,
  what: 'ascent' | 'route' = 'route',
): string | null {
  const words = (level: number) => ({
    level: signed({ level, sub: subs[level] }),
    name: levelName(level, language),
  });
  if (!dominant) {
    return maxLevel ? t('The route touches level {level} ({name})', words(maxLevel)) : null;
  }
  const { level, lo, hi } = dominant;
  const share = byLevel[level] / total;
  const most = t('{share} {ofLine} is in level {level} ({name}) terrain{heights}', {
    share: percent(share),
    ofLine: ofLine(what),
    ...words(level),
    heights: heights(lo, hi),
  });
  // However short the way through it is.
  const highest = byLevel.findLastIndex((metres) => metres > 0);
  let rated = most;
  if (maxLevel !== null && maxLevel > highest) {
    rated = t('{rated}; the route touches level {level} ({name})', { rated, ...words(maxLevel) });
  } else if (highest > level) {
    rated = t('{rated}; it touches level {level} ({name})', { rated, ...words(highest) });
  }
  const coreShare = core.m / total;
  if (coreShare < LEAST_CORE) return rated;
  const { aspects } = core;
  const isFacing = aspects.length > 0 && aspects.length < ASPECTS.length;
  const facing = aspects.map((name) => t(name)).join(', ');
  return t("{rated}; {share} is in the bulletin's core zone{facing}", {
    rated,
    share: percent(coreShare),
    facing: isFacing ? ` (${t('{aspects}-facing', { aspects: facing })})` : '',
  });
}

function heights(lo: number | null, hi: number | null): string {
  if (lo === null || hi === null) return '';
  const [low, high] = [lo, hi].map((metres) => number(Math.round(metres)));
  if (hi - lo < NARROW_RANGE_M) return ` (${t('around {metres} m', { metres: low })})`;
  return ` (${low}-${high} m)`;
}
