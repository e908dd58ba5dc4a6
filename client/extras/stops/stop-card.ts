// The card of a stop: what stops there, what leaves next, and whose timetable knows more.
import './stop-card.css';
import { fmtDate, fmtTime, innsbruckToday, weekday } from '../../core/days/dates.ts';
import { isDay, viennaDay } from '../../core/days/vienna-clock.ts';
import { h, outsideLink } from '../../core/dom.ts';
import { fill } from '../../core/fill.ts';
import { MINUS, t } from '../../core/language/i18n.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import type { TimetableSites } from '../../core/services.ts';
import { whileSeen } from '../../core/while-seen.ts';
import { aboutHeight, cutShort, said } from '../cards/card-parts.ts';
import { signCard } from '../cards/sign-card.ts';
import type { SignCard } from '../signs/sign-layer.ts';
import { osmCredit, type SourceCredit } from '../tour-sources.ts';
import { type Departures, type DeparturesHost, followDepartures } from './live-departures.ts';
import { plannerLinks } from './planners.ts';
import { isRail, KINDS } from './stop-kind.ts';
import type { StopRecord } from './stop-record.ts';
import type { DepartureRow } from './timetables.ts';

interface LiftNews {
  readonly row: readonly [label: string, value: string];
  readonly credit: SourceCredit;
}

export interface StopCardHost extends Pick<DeparturesHost, 'clock'> {
  /**
   * Without any, a board that is followed says at once that there are no live departures.
   */
  readonly sites: TimetableSites | undefined;
  /** Height of the ground under the stop; NaN where none is loaded. */
  readonly groundM: number;
  /** Tells of the lift that leaves there what is known by then; null where none does. */
  liftNews(stop: StopRecord): (() => LiftNews | null) | null;
  /** When the stops were read off their map: a date, or an instant. */
  readonly built: string;
}

const LONGEST_LINES = 90;
const LOOK_MS = 60_000;

/**
 * Puts the whole card together at once, but follows no timetable until opened runs. The departures
 * then write into the empty board that the card already holds. Calling ended aborts the one signal
 * that stops the lift's renewal as well as the departures.
 */
export function stopCard(
  stop: StopRecord,
  { clock, sites, groundM, built, liftNews }: StopCardHost,
): SignCard {
  const { n: name, r: lines, o: operator, k: kind } = stop;
  const { label, face } = KINDS[kind];
  // The function that comes back is kept and called anew for each view, as news may come or go
  // while the card is open.
  const tellLift = kind === 'C' ? liftNews(stop) : null;
  /** Most of them run all day while they are open, by no timetable. */
  const isPlainLift = kind === 'C' && !lines;
  // Settled once, when the card is built. A lift without lines that has news gets no departures
  // and no warning; a cable car with lines gets both, beside any lift row.
  const isTold = isPlainLift && Boolean(tellLift?.());
  const board = h('div', 'stop-board');
  board.ariaLive = 'polite';
  const life = new AbortController();
  const links = plannerLinks(stop).map(({ href, text }) =>
    outsideLink(href, t(text), 'ovc-btn btn'),
  );
  const viewNow = () => {
    const lift = tellLift?.();
    return {
      heading: t('Stop'),
      title: name || t(label),
      subtitle: t(name ? label : isRail(kind) ? 'Public transport' : 'Name not mapped'),
      face,
      rows: said([
        ...(lift ? [lift.row] : []),
        [t('lines'), cutShort(lines, LONGEST_LINES)],
        [t('network'), operator],
        [t('elevation'), aboutHeight(groundM)],
      ]),
      warning: isTold ? [] : ([[t('Check the timetable before you go.'), t(MAPPED)]] as const),
      credits: [osmCredit(), ...builtOn(built.slice(0, 10)), ...(lift ? [lift.credit] : [])],
    };
  };
  const card = signCard(viewNow(), [board, h('div', 'ovc-buttons', ...links)]);

  /** Lifts close under whoever looks at their card. */
  function renewLift(): void {
    // A second card is built only to take its rows and sources. The board and the buttons stay in
    // place, so departures already shown are not lost.
    const [[shown], [next]] = [card.more, signCard(viewNow()).more];
    if (!(shown instanceof Element && next instanceof Element)) return;
    for (const part of ['.ovc-rows', '.ovc-src']) {
      const [old, now] = [shown.querySelector(part), next.querySelector(part)];
      // Spreading copies the live list first, since nodes leave it as they move into the shown
      // card.
      if (old && now) fill(old, ...now.childNodes);
    }
  }

  return {
    ...card,
    opened() {
      if (tellLift) whileSeen(LOOK_MS, renewLift, { clock, signal: life.signal });
      if (isTold) return;
      const end = followDepartures(stop, {
        clock,
        sites,
        read: fetchJSON,
        page: document,
        show(departures) {
          // A lift without a timetable says nothing rather than that nothing leaves. The states
          // loading, uncovered and failed are strings of some length, so they still show.
          const isSilent = isPlainLift && departures.length === 0;
          const next = h('div', '', ...(isSilent ? [] : boardOf(departures, clock.nowMs())));
          // Screen readers read out whatever is put there.
          if (next.innerHTML !== board.innerHTML) board.replaceChildren(...next.childNodes);
        },
      });
      life.signal.addEventListener('abort', end);
    },
    ended: () => life.abort(),
  };
}

const MAPPED =
  'Stops are as mapped by volunteers; which lines serve a stop, and how often, changes twice a year, and many valley buses run only a few times a day or not at weekends.';

/**
 * The first ten characters of an instant such as 2027-01-20T10:05:00Z are its day. Whatever is no
 * day adds no credit instead of a wrong date.
 */
function builtOn(date: string) {
  if (!isDay(date)) return [];
  const day = fmtDate(date, { day: 'numeric', month: 'short', year: 'numeric' });
  return [{ text: t('Stops built {date}.', { date: day }) }];
}

const NOTES = {
  loading: 'Loading departures…',
  uncovered: 'No live departures here: the timetable knows more.',
  failed: 'The departures could not be loaded right now.',
  none: 'Nothing leaves here for now.',
} as const;

/** The board keeps about its size when it comes. */
const LOADING_ROWS = 5;

function boardOf(departures: Departures, nowMs: number): readonly Node[] {
  if (departures === 'loading') {
    const rows = Array.from({ length: LOADING_ROWS }, () => h('li', '', h('i', 'wait')));
    return [h('p', 'ovc-n', t(NOTES.loading)), h('ol', '', ...rows)];
  }
  // Strings are dealt with first, because an empty list is told by its length and a string has one
  // too.
  if (typeof departures === 'string') return [h('p', 'ovc-n', t(NOTES[departures]))];
  if (departures.length === 0) return [h('p', 'ovc-n', t(NOTES.none))];
  const rows = departures.map((each) => departure(each, nowMs));
  return [h('h3', '', t('Next departures')), h('ol', '', ...rows)];
}

function departure(row: DepartureRow, nowMs: number): HTMLElement {
  const { time, line, direction, platform } = row;
  // The day is that of Vienna, wherever the device is. Seen at 23:50, a bus at 00:10 gets its
  // weekday in front, while one at 23:55 does not.
  const day = viennaDay(Date.parse(time));
  const punctual = status(row);
  const where = platform && t('Platform {platform}', { platform });
  // Rounded as in status, so that the class and the words agree: 0.4 is on time and not late, 0.5
  // is +1 min and late.
  const isLate = punctual !== '' && Math.round(row.delay ?? 0) > 0;
  return h(
    'li',
    '',
    h('b', '', day !== innsbruckToday(nowMs) && h('small', '', weekday(day)), fmtTime(time)),
    h('span', 'tag', line || t('Service')),
    h(
      'span',
      '',
      direction,
      (punctual || where) &&
        h(
          'small',
          '',
          h('span', isLate ? 'late' : '', punctual),
          punctual && where && ' · ',
          where,
        ),
    ),
  );
}

/**
 * A delay of null, where nobody follows the vehicle, gives no words at all, unlike 0. Halves round
 * up: 2.5 becomes 3 with a plus, and -2.5 becomes 2 with a minus.
 */
function status({ delay }: DepartureRow): string {
  if (delay === null) return '';
  const minutes = Math.round(delay);
  if (minutes === 0) return t('on time');
  return t('{delay} min', { delay: minutes > 0 ? `+${minutes}` : `${MINUS}${-minutes}` });
}
