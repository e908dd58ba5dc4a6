// What the spot's card says, in every form.

import { weekday } from '../core/days/dates.ts';
import { h } from '../core/dom.ts';
import { number, t } from '../core/language/i18n.ts';
import { cm, signedCm } from '../core/language/units.ts';
import type { SnowId, SnowLayer } from '../core/map-layers.ts';
import { bySentence } from '../forecast/calendar.ts';
import type { DayRow } from '../forecast/records.ts';
import { slopeAspectText } from '../ground/readouts/slope-readout.ts';
import type { SpotChange } from './spot-change.ts';
import type { ToldGround } from './spot-ground.ts';
import type { SpotReading } from './spot-reading.ts';
import type { Waiting } from './spot-reads.ts';

export interface SpotFactsShown extends Omit<ToldGround, 'read'> {
  readonly row: DayRow | null;
  readonly base: DayRow | null;
  readonly layer: SnowLayer;
  readonly reading: SpotReading | null;
  /** For the day's snow there. */
  readonly waiting: Waiting | null;
  readonly change: SpotChange;
  /** Of the place whose name was tapped. */
  readonly surveyedM?: number;
}

export interface SpotLine {
  readonly label: string;
  /** What sort of value it is, where that matters. */
  readonly detail?: string;
  /** The same beside a large number. */
  readonly brief?: string;
  readonly value: string;
  /** The map shows this in colours. */
  readonly isShown: boolean;
}

function changeText(change: SpotChange): string {
  if (change === 'loading') return t('loading…');
  if (typeof change === 'string') return t(change);
  return Number.isFinite(change.metres) ? signedCm(100 * change.metres) : t('no data here');
}

/** A change over larger squares than people expect says so. */
const isOverWide = (change: SpotChange) =>
  typeof change === 'object' && change.res === '120 m' && Number.isFinite(change.metres);

const metresText = (metres: number) =>
  Number.isNaN(metres) ? '–' : `${number(Math.round(metres))} m`;

/** In the order of the card. */
const SNOW_LINES: Readonly<Record<SnowId, (facts: SpotFactsShown) => Omit<SpotLine, 'isShown'>>> = {
  snow(facts) {
    const { row, reading, waiting } = facts;
    const depth = reading && Number.isFinite(reading.depth) ? cm(100 * reading.depth) : '';
    return {
      label: t('depth {until}', { until: row ? bySentence(row) : '' }).trim(),
      ...(reading?.field.isCorrected && {
        detail: t('station-corrected'),
        brief: t('corrected'),
      }),
      value: depth || (waiting ? changeText(waiting) : t('no data here')),
    };
  },
  powder(facts) {
    const { base, waiting, change } = facts;
    return {
      label: t('Zuvere since {day} night', { day: base ? weekday(base.date, true) : '–' }),
      detail: isOverWide(change) ? t('120 m grid') : '',
      value: changeText(waiting ?? change),
    };
  },
};

export function spotLines(facts: SpotFactsShown): SpotLine[] {
  const { layer, surveyedM, heightM, slope, isCoarse } = facts;
  const coarse = isCoarse && { detail: t('coarse terrain'), brief: t('coarse') };
  return [
    ...Object.entries(SNOW_LINES).map(([id, line]) => ({ ...line(facts), isShown: id === layer })),
    {
      label: t('elevation'),
      ...(!surveyedM && coarse),
      value: metresText(surveyedM || heightM),
      isShown: false,
    },
    { label: t('slope · aspect'), ...coarse, value: slopeAspectText(slope), isShown: false },
  ];
}

const numberOf = ({ value, isShown }: SpotLine) => h('b', isShown ? 'hi' : '', value);
const detailOf = (words = '') => words && h('span', 'sp-detail', words);

/** Of the floating card. */
export const lineRow = (line: SpotLine): HTMLElement =>
  h(
    'div',
    'kv',
    h('span', '', line.label, line.detail && ' · ', detailOf(line.detail)),
    numberOf(line),
  );

/** Of the sheet. */
export const lineCell = (line: SpotLine): HTMLElement =>
  h(
    'div',
    'c',
    h('small', '', line.label),
    h('div', 'sp-value', numberOf(line), detailOf(line.brief ?? line.detail)),
  );

/** Somebody may stand anywhere within so many metres of the card's place, on slopes of so many degrees, too. */
export function ownPlace(offM: number, steepestDeg: number): string {
  const deg = number(Math.round(steepestDeg));
  return t('Your position, ± {m} m: {deg}° in places', { m: number(offM), deg });
}

/** Where it is; under the place's name, if it has one. */
export function spotTitle(name: string, lon: number, lat: number): HTMLElement {
  const coords = h('button', 'coords', `${lat.toFixed(4)}, ${lon.toFixed(4)}`);
  coords.title = t('copy');
  return name ? h('span', 'sp-title', h('b', '', name), coords) : coords;
}

function action(name: 'open' | 'measure', text: string, icon: string, cls: string) {
  const button = h('button', cls, h('i', `i ${icon}`), t(text));
  button.dataset.spot = name;
  return button;
}

/** Of the card and the phone's low sheet. */
export const spotActions = (): HTMLElement[] => [
  action('open', 'Open Morvane', 'i-weather', 'btn main'),
  action('measure', 'Measure from here', 'i-ruler', 'btn'),
];
