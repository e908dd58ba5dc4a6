// The card of one mast: how far the model was off there on the shown day and over the season.
import { fmtDate } from '../../core/days/dates.ts';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { cm, signedCm } from '../../core/language/units.ts';
import { browserRuntime, type Clock } from '../../core/runtime.ts';
import { namePanel } from '../../look/panel-name.ts';
import type { StationRecord } from '../../map/ports/stations.ts';
import { createHistory } from './history.ts';
import { COL } from './season-chart.ts';
import {
  biasWords,
  convDepth,
  conversionNote,
  errorWords,
  leadErr,
  type MeanStat,
  measured,
  type StationDay,
  seasonNumbers,
} from './season-day.ts';
import './station-card.css';

export interface StationCardOptions {
  /** Holds the element that the card fills. */
  readonly sheet: HTMLElement;
  /** The colour of words about an error in centimetres. */
  errColor(error: number): string;
  /** A day to show on the map; the host tells the card when it is shown. */
  onPick(date: string): void;
  onFly(): void;
  onShare(button: HTMLButtonElement): void;
}

export interface OpenedStation {
  /** The name of a mast whose record has none. */
  readonly label: string;
  /** The day whose errors the diamonds show, and the one on the map. */
  readonly shown: string;
  readonly mapDate: string | null;
  readonly loadNote: string;
}

export interface Season {
  readonly days: readonly StationDay[];
  readonly note: string;
}

/** What is left out stays as it was. */
export interface ShownStation extends Pick<OpenedStation, 'shown' | 'mapDate'>, Partial<Season> {
  /** The mast's record in the file of the shown day. */
  readonly s?: StationRecord;
}

export interface StationCardControl {
  open(s: StationRecord, opened: OpenedStation): void;
  /** `isGrowing`: more of the season follows. The reader's place in it is kept. */
  setSeries(season: Season, isGrowing: boolean): void;
  /** The reader's place in the season is kept. */
  setShown(news: ShownStation): void;
  /** Whether the map shows a depth there that stations have corrected. */
  setCorrected(isCorrected: boolean): void;
  refresh(): void;
  id(): string | null;
  close(): void;
}

interface Opened extends Omit<OpenedStation, 'loadNote'> {
  readonly s: StationRecord;
  readonly days: readonly StationDay[] | null;
  readonly isGrowing: boolean;
  readonly isCorrected: boolean;
  readonly note: string;
}

const PRODUCTS: Readonly<Record<string, string>> = {
  dezorozer_30m: '30\u00a0m',
  coarse_120m: '120\u00a0m coarse',
};

function metaOf({ network, z, lat, lon, product }: StationRecord): HTMLElement {
  const height = Number.isFinite(z) ? number(Math.round(Number(z))) : '–';
  const place = [lat, lon].map((deg) => Number(deg).toFixed(4)).join(', ');
  const grid = Object.hasOwn(PRODUCTS, product) ? ` · ${PRODUCTS[product]}` : '';
  const about = [t('Station'), network, `${height}\u00a0m`, `${place}${grid}`].filter(Boolean);
  return h('small', '', about.join(' · '));
}

/** The big line, and what it means. */
function verdict(day: StationDay | undefined, isGrowing: boolean): { head: string; why: string } {
  if (day?.isUnread) {
    return {
      head: t(isGrowing ? 'loading the season…' : 'the station file did not load'),
      why: '',
    };
  }
  if (!day?.file) {
    return {
      head: t('no station file for this day'),
      why: t('Stations are graded the morning after, so this day has no masts published yet.'),
    };
  }
  const error = leadErr(day);
  if (error !== null) {
    return {
      head: errorWords(error),
      why: t(
        day.ec === null
          ? 'Raw: this mast has no point conversion, so nothing is removed from the model’s value.'
          : 'With this mast’s point conversion removed, against the reading of the day.',
      ),
    };
  }
  const { rel = 0 } = day;
  if (rel > 0) {
    return {
      head: t('Forecast day'),
      why: t('There is no reading yet; the mast is graded the morning after.'),
    };
  }
  return rel <= -2
    ? { head: t('Not graded'), why: t('This mast sent no reading for this day.') }
    : {
        head: t('Not graded yet'),
        why: t('The mast’s reading arrives the morning after the day.'),
      };
}

function tile(colour: string, name: string, value: string): HTMLElement {
  const bar = h('i');
  bar.style.background = colour;
  return h('div', '', bar, h('small', '', t(name)), h('b', '', value));
}

function why(s: StationRecord, isOpen: boolean): HTMLElement {
  const item = (term: string, rest: string) => h('li', '', h('b', '', t(term)), `: ${rest}`);
  const details = h(
    'details',
    'sc-why',
    h('summary', '', t('Why?')),
    h(
      'ul',
      '',
      item(
        'Point conversion',
        `${t('the part of the gap between the mast and the 30 m cell around it that belongs to the mast (a drift, a scoured knoll, a hut), learned from this mast’s other winters.')} ${conversionNote(s)}`,
      ),
      item(
        'Too deep / too shallow',
        t('positive means the model’s snow is deeper than the mast’s.'),
      ),
      item(
        'Diamonds',
        t('the map shows this same converted error: red = too shallow, blue = too deep.'),
      ),
    ),
  );
  details.open = isOpen;
  return details;
}

function statTile(name: string, { n, bias, mae }: MeanStat): HTMLElement {
  const head = h('small', '', t(name));
  if (bias === null)
    return h('div', '', head, h('b', '', '–'), h('small', '', t('no graded days (n 0)')));
  return h(
    'div',
    '',
    head,
    h('b', '', signedCm(bias)),
    h('small', '', `${t('bias')} · ${biasWords(bias)}`),
    h('b', '', cm(mae)),
    h('small', '', t('MAE · typical miss')),
    h('small', 'sc-n', t(n === 1 ? '{n} day graded' : '{n} days graded', { n: number(n) })),
  );
}

function numbersOf(days: readonly StationDay[]): { when: string; parts: HTMLElement[] } {
  const { graded, key, season, last, raw } = seasonNumbers(days);
  const date = (day: StationDay) => fmtDate(day.date, { day: 'numeric', month: 'short' });
  const rawLine =
    key === 'ec'
      ? h(
          'p',
          'hint',
          t('Raw, without the point conversion: bias'),
          ' ',
          h('b', '', signedCm(raw.bias)),
          ', MAE ',
          h('b', '', cm(raw.mae)),
          ' ',
          h('span', 'sc-whole', `(n ${number(raw.n)}).`),
        )
      : h('p', 'hint', t('This mast has no point conversion: these numbers are raw.'));
  return {
    when: graded.length
      ? `${date(graded[0])} – ${date(graded[graded.length - 1])}`
      : t('nothing graded'),
    parts: [
      h('div', 'sc-stats', statTile('Season', season), statTile('Last 7 days', last)),
      ...(graded.length ? [rawLine] : []),
      h(
        'p',
        'hint',
        t(
          'Bias is the average signed miss (+ model too deep); MAE is the average size of the miss.',
        ),
      ),
    ],
  };
}

export function createStationCard(
  { sheet, errColor, onPick, onFly, onShare }: StationCardOptions,
  clock: Clock = browserRuntime,
): StationCardControl {
  const host = sheet.querySelector<HTMLElement>('#stCard') ?? sheet;
  let opened: Opened | null = null;

  const actions = h('div', 'actions sc-actions');
  const error = h('section', 'sc-error');
  error.ariaLabel = t('error on the day shown on the map');
  const numbers = h('section', 'sc-numbers');
  numbers.ariaLabel = t('Season numbers');
  const foot = h('p', 'hint sc-foot');
  const history = createHistory({
    clock,
    errColor,
    onPick,
    facts: () => ({
      days: opened?.days ?? null,
      isGrowing: opened?.isGrowing ?? false,
      shown: opened?.shown ?? '',
      mapDate: opened?.mapDate ?? null,
    }),
  });

  function renderHead({ s, label }: Opened): void {
    namePanel(sheet, h('div', 'ovc-head', h('h2', '', s.name || label), metaOf(s)));
    const fly = h('button', 'btn', t('Fly to'));
    const share = h('button', 'btn', t('Share'));
    fly.addEventListener('click', () => onFly());
    share.addEventListener('click', () => onShare(share));
    actions.replaceChildren(fly, share);
  }

  function shownDay({ s, shown, days }: Opened): StationDay | undefined {
    if (days) return days.find(({ date }) => date === shown);
    return { date: shown, any: true, forecast: false, ...measured(s) };
  }

  function renderError(now: Opened): void {
    const day = shownDay(now);
    const lead = day ? leadErr(day) : null;
    const { head: words, why: meaning } = verdict(day, now.isGrowing);
    const big = h('p', 'sc-big', words);
    if (day?.file && lead !== null) big.style.color = errColor(lead);
    const date = fmtDate(now.shown, { weekday: 'long', day: 'numeric', month: 'long' });
    const isWhyOpen = error.querySelector('details')?.open === true;
    error.replaceChildren(
      h('div', 'sc-head', h('h3', '', t('Error')), h('span', '', date)),
      big,
      h('p', 'hint', meaning),
      ...(now.isCorrected
        ? [
            h(
              'p',
              'hint',
              t(
                'The map shows the station-corrected forecast here. This card grades the plain one.',
              ),
            ),
          ]
        : []),
      ...(day?.file ? valuesOf(day) : []),
      h('p', 'hint', `${t('error')} = `, h('code', '', t('(model − point conversion) − observed'))),
      why(now.s, isWhyOpen),
    );
  }

  function valuesOf(day: StationDay): HTMLElement[] {
    const { cv, ec, er } = day;
    const hasBoth = ec !== null && er !== null;
    return [
      h(
        'div',
        'sc-tiles',
        tile(COL.obs, 'Observed', cm(day.obs)),
        tile(COL.mod, 'Model at the mast', cm(day.mod)),
        tile(COL.conv, 'Model, converted', cm(convDepth(day))),
      ),
      h(
        'p',
        'hint',
        t('Point conversion of this mast:'),
        ' ',
        cv === null ? t('none') : h('b', '', signedCm(cv)),
        hasBoth && ` · ${t('raw error')} `,
        hasBoth && h('b', '', signedCm(er)),
      ),
    ];
  }

  function renderNumbers({ days, isGrowing }: Opened): void {
    const title = h('h3', '', t('Season numbers'));
    if (!days || isGrowing) {
      numbers.replaceChildren(h('div', 'sc-head', title), h('p', 'hint', t('loading the season…')));
      return;
    }
    const { when, parts } = numbersOf(days);
    numbers.replaceChildren(h('div', 'sc-head', title, h('span', '', when)), ...parts);
  }

  function render(): void {
    if (!opened) return;
    renderError(opened);
    history.render();
    renderNumbers(opened);
    foot.textContent = opened.note;
    foot.hidden = !opened.note;
  }

  return {
    open(s, { loadNote, ...more }) {
      history.rest();
      opened = { s, ...more, days: null, isGrowing: false, isCorrected: false, note: loadNote };
      renderHead(opened);
      error.replaceChildren();
      host.replaceChildren(actions, error, history.element, numbers, foot);
      host.scrollTop = 0;
      history.goHome();
      render();
    },

    setSeries(season, isGrowing) {
      if (!opened) return;
      const isMore = opened.days !== null;
      opened = { ...opened, ...season, isGrowing };
      if (!isMore) history.goHome();
      render();
    },

    setShown(news) {
      if (!opened) return;
      opened = { ...opened, ...news };
      if (opened.days) history.reveal();
      render();
    },

    setCorrected(isCorrected) {
      if (!opened || opened.isCorrected === isCorrected) return;
      opened = { ...opened, isCorrected };
      renderError(opened);
    },

    refresh: render,
    id: () => opened?.s.id ?? null,
    close: history.rest,
  };
}
