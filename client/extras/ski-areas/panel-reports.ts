// What others say of a ski area: its resort, of what is open, and the ski passes, of what they cover.
import { h, outsideLink } from '../../core/dom.ts';
import { locale, number, sense, t } from '../../core/language/i18n.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import type { Clock } from '../../core/runtime.ts';
import { isWebAddress } from '../../core/source-links.ts';
import type { PassVerdict } from '../../map/ports/labels.ts';
import { numberGrid, said } from '../cards/card-parts.ts';
import { ACCESS, type Pass } from '../passes/pass.ts';
import type { SkiPasses } from '../passes/ski-passes.ts';
import type { ResortSummary, SkiStatus } from '../status/live-status.ts';
import { updatedText } from '../status/ski-status-text.ts';
import type { OpenCount } from '../status/status-document.ts';
import type { SkiArea } from './ski-area.ts';

export interface ReportsApi {
  readonly clock: Pick<Clock, 'after' | 'nowMs'>;
  readonly status: Pick<SkiStatus, 'want' | 'info'>;
  readonly passes: SkiPasses;
  /** The day on the map, YYYY-MM-DD: what resorts tell is today's. */
  shownDay(): string | null;
}

/** Of what the resort tells the state of. Its counts come unchecked. */
export function openWords(
  words: `{n} / {total} open (${'lifts' | 'pistes'})`,
  count: Partial<OpenCount> | undefined,
): string {
  // A missing count, or a missing field of one, is taken as 0. With 5 open of 12 and 2 unknown the
  // words say 5 / 10; with 3 of 3 unknown nothing is left to tell, and the text is empty.
  const { open = 0, total = 0, unknown = 0 } = count ?? {};
  const told = total - unknown;
  return told > 0 ? sense(words, { n: number(open), total: number(told) }) : '';
}

function resortBlock(
  { name, url, updated, stale, counts }: ResortSummary,
  hasMore: boolean,
  nowMs: number,
  shownDay: string | null,
): HTMLElement {
  const when = updatedText(updated, nowMs, shownDay);
  const about = [
    when ? t('updated {when}', { when }) : t('of unknown age'),
    ...(hasMore ? [t('the resort feed may cover more than this area')] : []),
  ];
  const isOpen = said([
    [t('Lifts'), openWords('{n} / {total} open (lifts)', counts?.lifts)],
    [t('Pistes'), openWords('{n} / {total} open (pistes)', counts?.pistes)],
  ]);
  // The name becomes a link only if its address passes the check. Stale reports keep their name
  // and age, but a notice takes the place of their numbers.
  return h(
    'div',
    'sa-resort',
    h('p', 'hint', isWebAddress(url) ? outsideLink(url, name) : name, `, ${about.join(', ')}.`),
    ...(stale ? [h('p', '', t('Feed out of date: not shown on the map.'))] : numberGrid(isOpen)),
  );
}

export interface LiveSection {
  readonly element: HTMLElement;
  /** The resort has told something new. */
  refresh(): Promise<void>;
}

/** Hidden where no resort tells of the area. `actions` gets a link to the first that has a site. */
export function liveSection(
  { clock, status, shownDay }: ReportsApi,
  { sid, name }: SkiArea,
  actions: HTMLElement,
  life: AbortSignal,
): LiveSection {
  const element = h('section');
  element.hidden = true;

  // Runs once at the start and again whenever the owner calls it. An empty answer changes nothing:
  // the section stays hidden, or keeps what it last showed.
  async function refresh(): Promise<void> {
    const resorts = await status.info(sid);
    if (life.aborted || !resorts.length) return;
    const blocks = resorts.map((resort) => {
      // The feed surely matches the area only when a single resort answers for the id and bears
      // the area's name.
      const hasMore = resorts.length > 1 || resort.name !== name;
      return resortBlock(resort, hasMore, clock.nowMs(), shownDay());
    });
    const closed = t('Closed lifts and runs are grey on the map while {row} is on.', {
      row: t('Ski areas & pistes'),
    });
    // A detached carrier: its children move into `element`, which stays the same node in the
    // panel.
    const news = h(
      'section',
      '',
      h('h3', '', t('Live status')),
      ...blocks,
      ...(resorts.some(({ isOnMap }) => isOnMap)
        ? [h('p', 'hint', `${closed} ${t('Those of unknown state keep their colours.')}`)]
        : []),
    );
    // Every resort in view calls here: a reader's place stays while this one says nothing new.
    if (news.innerHTML !== element.innerHTML) element.replaceChildren(...news.childNodes);
    element.hidden = false;
    const site = resorts.find(({ url }) => isWebAddress(url));
    // Refreshing must not add a second link, so one that already stands in `actions` is enough.
    if (!site || actions.querySelector('a')) return;
    actions.prepend(outsideLink(site.url, t('Resort website'), 'ovc-btn btn'));
  }

  status.want(sid);
  void refresh();
  return { element, refresh };
}

interface Cover {
  readonly pass: Pass;
  readonly verdict: PassVerdict;
}

/** The passes that cover at least a part of an area, the best first. */
export function covering(passes: readonly Pass[], { sid, name }: SkiArea): Cover[] {
  const order: readonly string[] = ACCESS;
  // `indexOf` gives -1 for an access that the list lacks; adding 1 makes it 0, and `||` then ranks
  // it after all the listed ones. The first listed has rank 1.
  const rank = ({ verdict }: Cover) => order.indexOf(verdict.access) + 1 || order.length + 1;
  const byName = new Intl.Collator(locale);
  return passes
    .flatMap((pass): Cover[] => {
      // A pass without a verdict is dropped like one that doesn't include the area.
      const verdict = pass.status(sid, name);
      return verdict && verdict.access !== 'not_included' ? [{ pass, verdict }] : [];
    })
    .sort((a, b) => rank(a) - rank(b) || byName.compare(a.pass.name, b.pass.name));
}

function coverRow({ pass, verdict: { access, text, note, caution } }: Cover): HTMLElement {
  // The pass's name stands above, so its short form is cut from the front with the colon after it:
  // for a pass with the short form "Abc", "Abc: 2 days" becomes "2 days".
  const rest = text.startsWith(pass.short) ? text.slice(pass.short.length) : text;
  const own = access === 'included' ? t('Included') : rest.replace(/^\s*:\s*/, '');
  // Its price is not everybody's.
  const words = access === 'discount' ? t('{offer} with this pass', { offer: own }) : own;
  const more = [note, caution].filter(Boolean).join(' · ');
  return h(
    'div',
    `sa-pass ${access}`,
    h('i', access === 'included' ? 'dot' : 'dot warn'),
    h('div', '', h('b', '', pass.name), h('small', '', words), more && h('small', '', more)),
  );
}

export function passesSection(
  { clock, passes }: Pick<ReportsApi, 'clock' | 'passes'>,
  area: SkiArea,
  life: AbortSignal,
): HTMLElement {
  const rows = h('div', '', h('p', 'hint', t('Loading…')));

  // Filled in the order in which answers come; `covering` sorts at each drawing, so that order
  // doesn't show.
  const known: Pass[] = [];
  let hasFailed = false;

  // The order of the checks matters: that no pass covers the area may be said only once all are
  // loaded, since one that is absent might cover it.
  function noteOf(isWhole: boolean, isCovered: boolean): string {
    if (!known.length) return t('The pass list is unavailable.');
    if (!isWhole) return t('Some ski passes could not be loaded.');
    if (isCovered) return '';
    return t(
      'None of the {n} passes in the app’s list covers it (Tirol, Allgäu, South Tyrol, Dolomites, Salzburg).',
      { n: known.length },
    );
  }

  // Draws everything anew from `known`, so it can be called at any time and as often as needed.
  function show(isWhole: boolean): void {
    const found = covering(known, area);
    const note = noteOf(isWhole, found.length > 0);
    rows.replaceChildren(...found.map(coverRow), ...(note ? [h('p', 'hint', note)] : []));
  }

  // Shared by the reading of the list and of each pass. The first failure replaces the loading
  // hint with what is known so far.
  const patience = {
    clock,
    isWanted: () => !life.aborted,
    failed() {
      hasFailed = true;
      show(false);
    },
  };

  async function read(id: string): Promise<void> {
    const pass = await untilAnswered(() => passes.loadPass(id), patience);
    if (pass) known.push(pass);
    // Once a failure has been shown, each pass that arrives late is drawn at once; without one,
    // the rows wait for the whole list.
    if (hasFailed) show(false);
  }

  async function fill(): Promise<void> {
    const listed = (await untilAnswered(passes.listPasses, patience)) ?? [];
    await Promise.all(listed.map(({ id }) => read(id)));
    // A pass that came back empty was not added to `known`, so the counts differ and the note says
    // that some are absent.
    show(known.length === listed.length);
  }

  // Errors after the panel has closed are dropped; earlier ones are thrown on and surface as
  // unhandled rejections.
  fill().catch((error: unknown) => {
    if (!life.aborted) throw error;
  });
  return h('section', '', h('h3', '', t('Ski passes')), rows);
}
