// How right the forecast was, with every number beside the count that it rests on.
import { h } from '../../core/dom.ts';
import {
  dayOf,
  dayText,
  type Fields,
  fieldsOf,
  fixed,
  type GradePeriod,
  instantText,
  listOf,
  MINUS,
  modelName,
  numberOf,
  signed,
  textOf,
} from './summary.ts';

type Part = Node | string;

/** The winter that was held out when the model learned. */
const HELD_OUT = '2025-26';

const NO_STATION =
  "Typical snow maps interpolate between station readings, so a mast near one of them is partly graded against itself. This model's depths come from weather forecasts and terrain alone, so every mast here is an independent check. The corrected number subtracts the mast's own point conversion, learned from that mast's other winters (it also reads how long ago the mast last saw new snow); the uncorrected number uses nothing from the station.";
const BARE_GROUND =
  ', and a bare mast that the forecast also calls bare scores a perfect 0 cm. The pooled average therefore says little about the forecast yet; read the bands, and the highest one first.';
const TERMS: readonly (readonly [term: string, meaning: string])[] = [
  ['cm off, typically', ' is the mean absolute error of the forecast snow depth against the masts'],
  ['ran deep / shallow', ' its mean bias'],
  [
    'uncorrected',
    " the same error before the mast's own point conversion is removed, over the same masts",
  ],
  [
    'every live mast',
    ' the uncorrected error over all masts, including those without a conversion',
  ],
];

const b = (text: string) => h('b', '', text);
const item = (...parts: readonly (Part | null)[]) => h('span', '', ...parts);

function bias(value: unknown): HTMLElement {
  const text = signed(value);
  const [word, side] = text.startsWith('+')
    ? ['ran deep', ' pos']
    : text.startsWith(MINUS)
      ? ['ran shallow', ' neg']
      : ['bias', ''];
  return item(`${word} `, h('b', `qd-bias${side}`, `${text} cm`));
}

const big = (mae: unknown, ...tags: readonly (Part | null)[]) =>
  h('div', 'qd-big', b(fixed(mae, 1)), h('small', '', 'cm off, typically'), ...tags);

/** Of every live mast; older files have it beside the detail. */
const rawOf = (block: Fields): Fields | null => {
  const raw = fieldsOf(block.detail).raw_all ?? block.raw_all;
  return raw ? fieldsOf(raw) : null;
};

export interface Cell {
  readonly title: string;
  readonly when: string;
  readonly block: Fields;
  /** The block's field that holds its count, and what it counts. */
  readonly count: 'n_stations' | 'n_station_days';
  readonly noun: string;
  readonly tag: HTMLElement | null;
}

export function cell({ title, when, block, count, noun, tag }: Cell): HTMLElement {
  const raw = rawOf(block);
  const detail = fieldsOf(block.detail);
  const n = numberOf(block[count]);
  const converted = numberOf(detail.n_stations_with_conversion ?? block.n_stations);
  const masts = numberOf(detail.n_stations);
  const hasOthers = raw && converted !== null && converted !== n;
  return h(
    'div',
    'qd-cell',
    h('div', 'qd-lab', b(title), h('span', '', when)),
    big(block.mae_cm, tag),
    h(
      'div',
      'qd-sub',
      bias(block.bias_cm),
      item('uncorrected ', b(`${fixed(block.mae_raw_cm, 1)} cm`)),
      item(
        'n ',
        b(fixed(n)),
        ` ${noun}`,
        hasOthers ? ` (${converted} masts with a conversion)` : '',
      ),
    ),
    raw &&
      h(
        'div',
        'qd-sub qd-raw',
        item('every live mast, uncorrected ', b(`${fixed(raw.mae_cm, 1)} cm`)),
        item('bias ', b(`${signed(raw.bias_cm)} cm`)),
        item(
          'n ',
          b(fixed(raw.n)),
          ` ${noun}`,
          masts !== null && masts !== numberOf(raw.n) ? ` (${masts} masts)` : '',
        ),
      ),
  );
}

function snowCell(today: Fields, title: string): HTMLElement | null {
  const note = h('p', 'qd-note', b('No station goes into this snow model.'), ` ${NO_STATION}`);
  const head = (least: string) =>
    h('div', 'qd-lab', b(`${title}, masts with snow`), h('span', '', `mast read ≥ ${least} cm`));
  if (!today.snow) {
    const line = 'not in this accuracy.json yet (graded from the next morning run on)';
    return dayOf(today.date)
      ? h('div', 'qd-cell qd-snow', head('1'), h('div', 'qd-sub', line), note)
      : null;
  }
  const snow = fieldsOf(today.snow);
  const raw = fieldsOf(snow.detail).raw_all;
  const { mae_cm: rawMae, n: rawN } = fieldsOf(raw);
  return h(
    'div',
    'qd-cell qd-snow',
    head(fixed(snow.min_obs_cm)),
    big(snow.mae_cm),
    h(
      'div',
      'qd-sub',
      bias(snow.bias_cm),
      item('uncorrected ', b(`${fixed(snow.mae_raw_cm, 1)} cm`)),
      item('n ', b(fixed(snow.n_stations)), ' stations'),
      raw
        ? item('every snowy mast, uncorrected ', b(`${fixed(rawMae, 1)} cm`), ` (n ${fixed(rawN)})`)
        : null,
    ),
    note,
  );
}

function bandsOf(bands: readonly Fields[]): HTMLElement | null {
  if (!bands.length) return null;
  const rows = bands.map(({ band, mae_cm: mae, bias_cm: mean, n }) =>
    h(
      'div',
      'qd-band',
      h('span', '', `${textOf(band)} m`),
      h('div', '', b(fixed(mae, 1)), h('small', '', ' cm')),
      h('small', '', `bias ${signed(mean)} · n ${fixed(n)}`),
    ),
  );
  return h('div', 'qd-bands', ...rows);
}

function earlyNote(bands: readonly Fields[]): HTMLElement {
  const counts = bands.map(({ n }) => numberOf(n) ?? 0);
  const all = counts.reduce((sum, n) => sum + n, 0);
  const share = all
    ? `${Math.round((100 * counts[0]) / all)} % of the graded station-days are below 1,500 m, where almost every mast still reads zero`
    : 'Most masts still read zero';
  const head = b('Early-season numbers are dominated by bare ground.');
  return h('p', 'qd-early', head, ` ${share}${BARE_GROUND}`);
}

function definitions(file: Fields, isHoldout: boolean): HTMLElement {
  const terms = TERMS.map(([term, meaning]) => `"${term}"${meaning}`).join('; ');
  const definition = textOf(file.definition);
  const model = modelName(file.model);
  return h(
    'p',
    'qd-foot',
    `${terms}. `,
    definition && `${definition}. `,
    'Graded the morning after against the live stations in the forecast area; MAE and bias in centimetres of snow depth.',
    model && ` Model: ${model}.`,
    isHoldout &&
      ` The season value is what the ${HELD_OUT} holdout predicts for this model until enough of this season is graded.`,
  );
}

function expectation(expected: Fields): HTMLElement | null {
  if (numberOf(expected.mae_cm) === null) return null;
  const caveats = listOf(expected.caveats).map((each) => ` ${textOf(each)}`);
  return h(
    'p',
    'qd-foot',
    `${textOf(expected.label) || 'Expected from held-out winters'}: `,
    b(`${fixed(expected.mae_cm, 1)} cm`),
    ' converted, ',
    b(`${fixed(expected.mae_raw_cm, 1)} cm`),
    ` uncorrected, bias ${signed(expected.bias_cm)} cm, over a whole winter. `,
    textOf(expected.model),
    ...caveats,
  );
}

export function card(
  file: Fields | null,
  period: GradePeriod | null,
  locale: string,
): readonly Node[] {
  if (!file) {
    return [
      h('div', 'qd-head', h('span', 'qd-title', 'Forecast accuracy')),
      h(
        'p',
        'qd-err',
        'accuracy.json is not published yet: nothing has been graded against a station.',
      ),
    ];
  }
  const [today, season] = [fieldsOf(file.today), fieldsOf(file.season)];
  const bands = listOf(file.by_band).map(fieldsOf);
  const isEarly = ['10', '11'].includes(dayOf(today.date)?.slice(5, 7) ?? '');
  const isHoldout =
    season.expected_from_holdout === true ||
    /holdout/i.test(textOf(season.source) || textOf(season.label));
  const title = period?.title ?? 'Yesterday';
  const date = period ? dayText(today.date, locale) : '';
  const tag = (text: string, kind = '') => h('span', `qd-tag${kind}`, text);
  const grid = h(
    'div',
    'qd-grid',
    cell({
      title,
      when: date === title ? '' : date,
      block: today,
      count: 'n_stations',
      noun: 'stations',
      tag: isEarly ? tag('early season') : null,
    }),
    cell({
      title: 'This season',
      when: `since ${dayText(season.from, locale)}`,
      block: season,
      count: 'n_station_days',
      noun: 'station-days',
      tag: isHoldout
        ? tag(`expected from the ${HELD_OUT} holdout`, ' hold')
        : isEarly
          ? tag('mostly bare ground')
          : null,
    }),
    snowCell(today, title),
  );
  return [
    h(
      'div',
      'qd-head',
      h('span', 'qd-title', 'Forecast vs. stations'),
      file.fixture === true && tag('fixture', ' fx'),
      h('span', 'qd-asof', `as of ${instantText(file.as_of, locale)}`.trim()),
    ),
    grid,
    bandsOf(bands),
    isEarly ? earlyNote(bands) : null,
    definitions(file, isHoldout),
    expectation(fieldsOf(file.expected)),
  ].filter((part) => part !== null);
}
