// How right the forecast was, with every number beside the count that it rests on.
import { isDay } from '../../core/days/vienna-clock.ts';
import { h } from '../../core/dom.ts';
import { listOf } from '../../core/foreign-json.ts';
import { labelled, MINUS, t } from '../../core/language/i18n.ts';
import {
  biasText,
  dayText,
  errorText,
  type Fields,
  fieldsOf,
  fixed,
  type GradePeriod,
  instantText,
  modelName,
  numberOf,
  textOf,
} from './summary.ts';

type Part = Node | string;

/** The winter that was held out when the model learned. */
const HELD_OUT = '2025-26';

/** What the card's words mean, each with its own row of translations. */
const terms = (): readonly (readonly [term: string, meaning: string])[] => [
  [
    t('off, typically'),
    t('is the mean absolute error of the forecast snow depth against the masts'),
  ],
  [t('ran deep / shallow'), t('its mean bias')],
  [
    t('uncorrected'),
    t("the same error before the mast's own point conversion is removed, over the same masts"),
  ],
  [
    t('every live mast'),
    t('the uncorrected error over all masts, including those without a conversion'),
  ],
];

const b = (text: string) => h('b', '', text);
const item = (...parts: readonly (Part | null)[]) => h('span', '', ...parts);

function bias(value: unknown): HTMLElement {
  const text = biasText(value);
  const [word, side] = text.startsWith('+')
    ? [t('ran deep'), ' pos']
    : text.startsWith(MINUS)
      ? [t('ran shallow'), ' neg']
      : [t('bias'), ''];
  return item(`${word} `, h('b', `qd-bias${side}`, text));
}

/** The number stands out from its unit. */
function big(mae: unknown, words = ''): HTMLElement[] {
  const [size, unit = ''] = errorText(mae, 1).split(' ');
  return [b(size), h('small', '', ` ${unit} ${words}`.trimEnd())];
}

/** Of every live mast; older files have it beside the detail. */
const rawOf = (block: Fields): Fields | null => {
  const raw = fieldsOf(block.detail).raw_all ?? block.raw_all;
  return raw ? fieldsOf(raw) : null;
};

/** The one number that most readers look for; the rest of the card does not repeat it. */
function lead({ today, season }: Fields, period: GradePeriod | null, isHoldout: boolean) {
  const ofSeason = isHoldout ? t('this season (expected)') : t('this season');
  const errors = [
    { cm: fieldsOf(today).mae_cm, when: period?.sentence ?? t('yesterday') },
    { cm: fieldsOf(season).mae_cm, when: ofSeason },
  ].filter(({ cm }) => numberOf(cm) !== null);
  const text = errors.reduce(
    (text, { cm, when }) =>
      text
        ? t('{text}, {error} {when}', { text, error: errorText(cm), when })
        : t('Typically {error} off {when}', { error: errorText(cm), when }),
    '',
  );
  const ungraded = () =>
    t('Forecast accuracy: {text}.', { text: t('not graded against the stations yet') });
  return h('p', 'qd-lead', text ? `${text}.` : ungraded());
}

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
    tag,
    h(
      'div',
      'qd-sub',
      bias(block.bias_cm),
      item(t('uncorrected'), ' ', b(errorText(block.mae_raw_cm, 1))),
      item(
        'n ',
        b(fixed(n)),
        ` ${noun}`,
        hasOthers ? ` (${t('{n} masts with a conversion', { n: converted })})` : '',
      ),
    ),
    raw &&
      h(
        'div',
        'qd-sub qd-raw',
        item(t('every live mast, uncorrected'), ' ', b(errorText(raw.mae_cm, 1))),
        item(t('bias'), ' ', b(biasText(raw.bias_cm))),
        item(
          'n ',
          b(fixed(raw.n)),
          ` ${noun}`,
          masts !== null && masts !== numberOf(raw.n) ? ` (${t('{n} masts', { n: masts })})` : '',
        ),
      ),
  );
}

function snowCell(today: Fields, title: string, isCorrected: boolean): HTMLElement | null {
  const note = h(
    'p',
    'qd-note',
    b(
      t(
        isCorrected
          ? 'These numbers grade the plain forecast, into which no station goes, and not the depths marked as station-corrected.'
          : 'No station goes into this snow model.',
      ),
    ),
    ' ',
    t(
      "Typical snow maps interpolate between station readings, so a mast near one of them is partly graded against itself. This model's depths come from weather forecasts and terrain alone, so every mast here is an independent check. The corrected number subtracts the mast's own point conversion, learned from that mast's other winters (it also reads how long ago the mast last saw new snow); the uncorrected number uses nothing from the station.",
    ),
  );
  const head = (least: unknown) =>
    h(
      'div',
      'qd-lab',
      b(t('{title}, masts with snow', { title })),
      h('span', '', t('mast read ≥ {depth}', { depth: errorText(least) })),
    );
  if (!today.snow) {
    const line = t('not in this accuracy.json yet (graded from the next morning run on)');
    return isDay(today.date)
      ? h('div', 'qd-cell qd-snow', head(1), h('div', 'qd-sub', line), note)
      : null;
  }
  const snow = fieldsOf(today.snow);
  // In midwinter every mast has snow, and its numbers are those of the day.
  if (snow.n_stations === today.n_stations && snow.mae_cm === today.mae_cm) {
    return h('div', 'qd-cell qd-snow', note);
  }
  const raw = fieldsOf(snow.detail).raw_all;
  const { mae_cm: rawMae, n: rawN } = fieldsOf(raw);
  return h(
    'div',
    'qd-cell qd-snow',
    head(snow.min_obs_cm),
    h('div', 'qd-big', ...big(snow.mae_cm, t('off, typically'))),
    h(
      'div',
      'qd-sub',
      bias(snow.bias_cm),
      item(t('uncorrected'), ' ', b(errorText(snow.mae_raw_cm, 1))),
      item('n ', b(fixed(snow.n_stations)), ' ', t('stations')),
      raw
        ? item(
            t('every snowy mast, uncorrected'),
            ' ',
            b(errorText(rawMae, 1)),
            ` (n ${fixed(rawN)})`,
          )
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
      h('div', '', ...big(mae)),
      h('small', '', `${t('bias')} ${biasText(mean)} · n ${fixed(n)}`),
    ),
  );
  return h('div', 'qd-bands', ...rows);
}

function earlyNote(bands: readonly Fields[]): HTMLElement {
  const counts = bands.map(({ n }) => numberOf(n) ?? 0);
  const all = counts.reduce((sum, n) => sum + n, 0);
  const share = all
    ? t(
        '{n} % of the graded station-days are below 1,500 m, where almost every mast still reads zero, and a bare mast that the forecast also calls bare scores a perfect 0 cm.',
        { n: Math.round((100 * counts[0]) / all) },
      )
    : t(
        'Most masts still read zero, and a bare mast that the forecast also calls bare scores a perfect 0 cm.',
      );
  return h(
    'p',
    'qd-early',
    b(t('Early-season numbers are dominated by bare ground.')),
    ' ',
    share,
    ' ',
    t(
      'The pooled average therefore says little about the forecast yet; read the bands, and the highest one first.',
    ),
  );
}

function definitions(file: Fields, isHoldout: boolean): HTMLElement {
  const meanings = terms().map(([term, meaning]) => t('"{term}" {meaning}', { term, meaning }));
  const definition = textOf(file.definition);
  const model = modelName(file.model);
  return h(
    'p',
    'qd-foot',
    `${meanings.reduce((text, more) => t('{text}; {more}', { text, more }))}. `,
    definition && `${t(definition)}. `,
    t(
      'Graded the morning after against the live stations in the forecast area; MAE and bias of the snow depth.',
    ),
    model && ` ${t('Model: {model}.', { model })}`,
    isHoldout && ' ',
    isHoldout &&
      t(
        'The season value is what the {winter} holdout predicts for this model until enough of this season is graded.',
        { winter: HELD_OUT },
      ),
  );
}

function expectation(expected: Fields): HTMLElement | null {
  if (numberOf(expected.mae_cm) === null) return null;
  const caveats = listOf(expected.caveats).map((each) => ` ${t(textOf(each))}`);
  return h(
    'p',
    'qd-foot',
    labelled(t(textOf(expected.label) || 'Expected from held-out winters')),
    b(errorText(expected.mae_cm, 1)),
    ` ${t('converted')}, `,
    b(errorText(expected.mae_raw_cm, 1)),
    ' ',
    t('uncorrected, bias {error}, over a whole winter.', { error: biasText(expected.bias_cm) }),
    ' ',
    t(textOf(expected.model)),
    ...caveats,
  );
}

export function card(
  file: Fields | null,
  period: GradePeriod | null,
  isCorrected: boolean,
  reason: string,
): readonly Node[] {
  if (!file) {
    return [
      h('div', 'qd-head', h('span', 'qd-title', t('Forecast accuracy'))),
      h(
        'p',
        'qd-err',
        reason
          ? t('The accuracy of the forecast could not be loaded ({reason}).', { reason })
          : t('accuracy.json is not published yet: nothing has been graded against a station.'),
      ),
    ];
  }
  const [today, season] = [fieldsOf(file.today), fieldsOf(file.season)];
  const bands = listOf(file.by_band).map(fieldsOf);
  const isEarly = isDay(today.date) && ['10', '11'].includes(today.date.slice(5, 7));
  const isHoldout =
    season.expected_from_holdout === true ||
    /holdout/i.test(textOf(season.source) || textOf(season.label));
  const title = period?.title ?? t('Yesterday');
  const date = period ? dayText(today.date) : '';
  const tag = (text: string, kind = '') => h('span', `qd-tag${kind}`, text);
  const grid = h(
    'div',
    'qd-grid',
    cell({
      title,
      when: date === title ? '' : date,
      block: today,
      count: 'n_stations',
      noun: t('stations'),
      tag: isEarly ? tag(t('early season')) : null,
    }),
    cell({
      title: t('This season'),
      when: t('since {date}', { date: dayText(season.from) }),
      block: season,
      count: 'n_station_days',
      noun: t('station-days'),
      tag: isHoldout
        ? tag(t('expected from the {winter} holdout', { winter: HELD_OUT }), ' hold')
        : isEarly
          ? tag(t('mostly bare ground'))
          : null,
    }),
    snowCell(today, title, isCorrected),
  );
  const about = h('span', 'qd-asof', t('as of {date}', { date: instantText(file.as_of) }).trim());
  return [
    lead(file, period, isHoldout),
    file.fixture === true && tag(t('fixture'), ' fx'),
    isEarly && earlyNote(bands),
    h(
      'details',
      '',
      h('summary', 'link', t('More')),
      h('div', 'qd-head', h('span', 'qd-title', t('Forecast vs. stations')), about),
      grid,
      bandsOf(bands),
      definitions(file, isHoldout),
      expectation(fieldsOf(file.expected)),
    ),
  ].filter((part) => part !== false);
}
