// Whose word the danger levels along a tour are, for which day, and whether they still hold. Pure.
import type { IssueInForce } from '../../avalanche/day/shown-bulletin.ts';
import { earlierText, endedText, nextEnd } from '../../avalanche/end-words.ts';
import { levelOf } from '../../bulletins/danger/level-here.ts';
import { ratingBulletin } from '../../bulletins/region-bulletin.ts';
import { regionStanding } from '../../bulletins/region-standing.ts';
import { KIND } from '../../bulletins/selected-state.ts';
import { capital } from '../../bulletins/words/sentence-language.ts';
import { fmtDate } from '../../core/days/dates.ts';
import { foreignNote } from '../../core/foreign-data.ts';
import { t } from '../../core/language/i18n.ts';

/**
 * What stands under the levels that a tour meets, first what nobody may overlook. Where the warning regions that it
 * goes through differ, the worst of them is told. Where no service rates any, there is no bulletin to speak of: then it
 * is empty, unless our own estimate is of another day, or an old copy.
 */
export function aboutIssue(held: IssueInForce, regions: readonly string[]): string {
  const { state, foreignHost } = held;
  const standings = regions.map((id) => regionStanding(held, id));
  const ended = standings.find(({ hasEnded }) => hasEnded);
  const end = ended && endedText(ended.until, held.nowMs());
  const unofficial = foreignNote(foreignHost);
  const isOurs = standings.every(({ by }) => by !== 'service');
  const notes = [
    !ended &&
      state.kind === KIND.PREVIOUS &&
      `, ${earlierText(nextEnd(standings) ?? state.validity?.to)}`,
    standings.some(({ isPreview }) => isPreview) && t(', only a preview so far'),
    state.cached && ` ${t('(the copy saved on this device: no connection)')}`,
  ].filter(Boolean);
  const values = { day: state.day && fmtDate(state.day), note: notes.join('') };
  // A valley tour's low level would pass for the whole region's.
  const isByHeight = regions.some((id) =>
    Object.values(ratingBulletin(held.daily, id)?.danger ?? {}).some((bands) =>
      bands.some((band) => levelOf(band) !== levelOf(bands[0])),
    ),
  );
  const bulletin = isByHeight
    ? 'Bulletin of {day}{note}; the level is for that height in the whole region, not this slope.'
    : 'Bulletin of {day}{note}; the level is for the whole region, not this slope.';
  return [
    unofficial && `${unofficial}.`,
    end && `${capital(end)}.`,
    !isOurs &&
      standings.some(({ by }) => by !== 'service') &&
      t('No bulletin for part of this route.'),
    isOurs ? notes.length > 0 && t('Estimate of {day}{note}.', values) : t(bulletin, values),
  ]
    .filter(Boolean)
    .join(' ');
}
