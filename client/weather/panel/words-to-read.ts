// "How to read" at the foot of the panel, and the line that names the source.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { ChartId } from './layout.ts';
import { fmtM } from './words.ts';

/**
 * A function and not a constant, so that the text is looked up when it is needed and not once when
 * the module loads.
 */
export const aheadCap = () =>
  t(
    "Solid: our neural network's forecast (the days beyond our own forecast continued from IFS's precipitation), coloured by what the snow did (blue new snow, orange settling and melt, grey steady); in each model's colour the same forecast as if that model's precipitation had been ingested instead of IFS's (an estimate, not a separate run). Dotted: each model's own raw snow depth (Open-Meteo), not our forecast.",
  );

/**
 * The content of one list item, text and elements mixed in reading order. The spaces between them
 * are entries of their own, since nothing else separates a bold lead from its sentence.
 */
type Entry = readonly (string | HTMLElement)[];

const b = (text: string) => h('b', '', text);

export interface ReadFacts {
  readonly charts: readonly ChartId[];
  readonly hasRanges: boolean;
  readonly ele: number;
}

/**
 * Puts the list together from what the panel really shows: the second argument of truth is
 * `hasRanges`, which swaps the explanation of whiskers for a notice that only main runs are there,
 * and the depth entry appears only when the chart `h` is among the charts.
 */
function entries({ charts, hasRanges, ele }: ReadFacts): Entry[] {
  const likely: Entry = hasRanges
    ? [
        b(t('Whiskers and pale bands:')),
        ' ',
        t(
          'the likely range. Each model is also run 30 to 50 times with small changes (its ensemble); 8 in 10 of those runs land inside, so a long whisker or a wide band means an unsure forecast.',
        ),
      ]
    : [t('The likely ranges (ensembles) did not load: main runs only.')];
  const depth: Entry = [
    b(t('Snow depth evolution:')),
    ' ',
    t(
      'the thick solid line is our own forecast (our neural network), coloured by what the snow did between two days: blue to pink new snow, yellow to red settling and melt, grey steady of the snow depth (for a ski area, the middle value over the cells its pistes cross); each coloured solid line is that forecast with the model’s precipitation in place of the IFS precipitation our network ingests: only the fresh snow changes, settling and melt stay ours.',
    ),
    ' ',
    b(t('Dotted:')),
    ' ',
    t('each model’s own raw snow depth from Open-Meteo, not our forecast.'),
  ];
  // An unknown height arrives as NaN and is worded as the model's own terrain. A known one is
  // rounded to ten metres by fmtM, so 1834 is told as 1830, while the panel's title gives the
  // exact metre.
  const height = Number.isFinite(ele) ? fmtM(ele) : t("the model's own terrain");
  return [
    [
      b(t('Columns')),
      ' ',
      t(
        'are days: today ringed, the two days before shaded (as they were forecast, not measured). The strip on top: sky in the skiing hours, new snow, hours of sun, high and low, and the strongest wind of the day in km/h from where it blows (green calm, yellow breezy, orange windy, red stormy).',
      ),
    ],
    [
      b(t('Bars and lines:')),
      ' ',
      t(
        "each model's main forecast, one colour per model (the key at the bottom; tap a name to hide it). The snow number in the strip: the middle of the models.",
      ),
    ],
    likely,
    [
      b(t('Blue drop:')),
      ' ',
      t('that model also has rain there that day.'),
      ' ',
      b(t('Wind arrows:')),
      ' ',
      t('where the wind blows to (every 6 or 12 hours).'),
      ' ',
      b(t('0 °C line:')),
      ' ',
      t('above the dotted "here" line it rains or thaws at this height.'),
    ],
    ...(charts.includes('h') ? [depth] : []),
    [
      t(
        "Hover, or touch and slide, for the values with the models' names. All values are corrected to {height}. Models: ECMWF IFS (European centre), ICON (German weather service; ICON-D2 at 2 km for the first two days), GFS (US weather service), Météo-France (AROME where it reaches, else ARPEGE).",
        { height },
      ),
    ],
  ];
}

/**
 * Null facts, as while loading, give a closed or open element with an empty list, so the summary
 * line already has its place. The caller passes `isOpen` because the element is new with each
 * painting and would otherwise fall shut while someone reads.
 */
export function howToRead(facts: ReadFacts | null, isOpen: boolean): HTMLDetailsElement {
  const list = h('ul', '', ...(facts ? entries(facts) : []).map((each) => h('li', '', ...each)));
  const details = h('details', 'wx-how', h('summary', '', t('How to read')), list);
  details.open = isOpen;
  return details;
}

/**
 * Stands under each state of the panel except the empty one, so the credit is there during loading
 * and after an error too. The title attribute names the makers of the models on hover.
 */
export function sourceLine(): HTMLElement {
  const name = h('span', '', 'Open-Meteo');
  name.title = t('models by ECMWF, DWD, NOAA and Météo-France');
  return h('p', 'wx-source', t('Weather:'), ' ', name, ' (CC BY 4.0).');
}
