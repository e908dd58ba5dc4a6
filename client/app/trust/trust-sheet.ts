// The pill that tells how fresh the forecast is, and the sheet behind it: days, models and credits.
import { number, t } from '../../core/language/i18n.ts';
import { modelId } from '../../look/format.ts';
import { NO_AVALANCHE_COVER } from '../../map/ports/avalanche.ts';
import type { ShellContext } from '../shell-context.ts';
import { freshness, type StaleLine, staleness } from './freshness.ts';

/** Degrees from which ground holds no slab, while no avalanche layer says so. */
const WALL_DEG = 60;
const WINTER_CREDIT = 'Winter imagery © RealityMaps';

const FIXTURE = 'FIXTURE: the archival 2025-26 render re-dated, not a forecast';

const AVALANCHE_MEANING = [
  'Avalanche risk (experimental): ',
  "the published statistical model VUROR (2024), built on Swiss accidents with dry slab avalanches triggered by skiers, on the day's bulletin. Hatched regions have no bulletin and use the Velmora estimate from the forecast's 3-day new snow. It is drawn on 30 m terrain and finer (zoom in); on 30 m terrain steepness and risk are understated. Ridge crests and rounded humps take their own slope. The class comes from one 3 by 3 step of the model's grid of about 13 m (about 25 m across at every zoom level); the 0.8 m Stubai tiles are averaged onto that grid, never measured at their own 1.6 m. Ground steeper than {wall}° is left out of the colours because it does not hold a slab; a steeper line between 55° and 60° is drawn, the edge just below a crest and the ground under a wall are not. Inside the 25 m square the fine tiles keep their own heights, so a rock rib or crag steeper than {wall}° over its own couple of metres is left out too and reads as rock, while the snow face around it keeps its square's class; the readout quotes that finer slope beside the 40 m one. Thin dark-red stripes slanting like a backslash over orange and red ground mark where no operator claims mobile coverage (the operators' own outdoor forecasts of Austria, Germany, Switzerland, France and Italy). Slovenia, Liechtenstein, Spain and Andorra publish no such forecast and are not striped, because Velmora's line-of-sight model there is too rough (the tour drawer shows it, worded as a model); nothing is striped where no source speaks. It does not replace the avalanche bulletin or your own judgement on the slope.",
] as const;

/** What the layers mean; in English whatever the page's language is. */
const MEANINGS: readonly (readonly [head: string, text: string])[] = [
  [
    'Alps and Pyrenees, 30 m: ',
    'the forecast at 30 m is the production student model of 14 M parameters on the GLO-30 arc-second grid, in every forecast cell. The terrain is DGM Tirol 5 m with the Land Tirol orthophotos where those were prepared, GLO-30 elsewhere.',
  ],
  [
    '120 m: ',
    'the 120 m field is only the zoomed-out picture: the same 30 m forecast averaged over blocks of 4 by 4 arc seconds (123 m north-south by 84 m east-west), no separate model. Archived days before 2 December 2026 used a distilled 120 m pilot model outside West Tirol.',
  ],
  [
    'Day semantics: ',
    "a day's depth is the snowpack at the end of that day. Zuvere = that depth minus the depth the chosen number of days earlier (1 to 5, the days ladder).",
  ],
  AVALANCHE_MEANING,
  [
    'Stations ',
    'are diamonds coloured by the converted error on the day (red = model too shallow, blue = too deep, grey = not graded yet); tap one for its season.',
  ],
];

function line(tag: string, { name, strong, rest }: StaleLine): HTMLElement {
  const element = document.createElement(tag);
  const bold = document.createElement('b');
  bold.textContent = strong ?? '';
  element.append(name, ...(strong ? [bold] : []), rest ?? '');
  return element;
}

function list(items: readonly HTMLElement[]): HTMLElement {
  const element = document.createElement('ul');
  element.append(...items);
  return element;
}

export function createTrustSheet(ctx: ShellContext) {
  const { $, S, runtime } = ctx;
  let shownModels = '';

  const models = () => ({
    fine: S.fixture ? '' : modelId(S.ix?.fine?.model),
    coarse: S.fixture ? '' : modelId(S.ix?.coarse?.model),
  });

  function renderAbout(): void {
    const { fine, coarse } = models();
    const wall = Math.round(S.avy?.wallDeg ?? WALL_DEG);
    const isCorrected = S.rows.some((row) => row.fine?.root);
    const key = [S.fixture, fine, coarse, wall, isCorrected].join('|');
    if (key === shownModels) return;
    shownModels = key;
    if (S.accuracy) renderAccuracy();
    const named: StaleLine[] = S.fixture
      ? [
          {
            name: "Model: FIXTURE — the archival 2025-26 render re-dated, not this season's model.",
          },
        ]
      : [
          {
            name: 'Model, 30 m (Alps and Pyrenees): ',
            rest: fine || '– (no 30 m render for this day)',
          },
          { name: '120 m zoomed-out view: ', rest: coarse || '– (none for this day)' },
        ];
    const isLayer = ctx.neighbours.avalanche !== NO_AVALANCHE_COVER;
    const told = MEANINGS.filter((meaning) => isLayer || meaning !== AVALANCHE_MEANING);
    const meanings = told.map(([strong, rest]) => ({
      name: '',
      strong,
      rest: rest.replaceAll('{wall}', number(wall)),
    }));
    $('aboutBox').replaceChildren(list([...named, ...meanings].map((each) => line('li', each))));
  }

  function renderAccuracy(): void {
    const { stations } = ctx.neighbours;
    for (const [id, variant] of [
      ['accChip', 'chip'],
      ['accCard', 'card'],
    ] as const) {
      stations.renderAccuracy($(id), S.accuracy, { variant });
    }
  }

  function renderAttribution(): void {
    const credits = S.imagery.credits();
    if (S.imagery.winter && S.imagery.winterRow) credits.push(WINTER_CREDIT);
    if (S.lcIx) credits.push(S.lcIx.attribution);
    $('attrib').textContent = [...new Set(credits)].filter(Boolean).join(' · ');
  }

  return {
    renderAbout,
    renderAttribution,

    /** The warning that ends the legend's note. */
    modelNote(): string {
      if (S.fixture) return ` · ${t(FIXTURE)}`;
      const index = S.ix?.fine ?? S.ix?.coarse;
      if (!index || modelId(index.model)) return '';
      return ` · ${t('archived day: 120 m pilot model where no 30 m render exists')}`;
    },

    updateFreshness(): void {
      const { current, rows, fixture, offline } = S;
      if (!current) return;
      const facts = { current, rows, fixture, offline, nowMs: runtime.nowMs() };
      const { dot, isOffline, strong, rest } = freshness(facts);
      const mark = document.createElement('i');
      mark.className = `dot ${dot}`.trim();
      const name = isOffline ? `${t('offline')} · ` : '';
      const words = line('span', { name, strong, rest });
      $('fresh').replaceChildren(mark, words);
      $('fresh').ariaLabel = `${t('freshness and trust')}: ${words.textContent}`;
      const { run, days } = staleness(facts);
      $('staleBox').replaceChildren(line('p', run), list(days.map((each) => line('li', each))));
      renderAbout();
      renderAttribution();
    },

    /** How right the forecast was. The file is optional, and its absence is told where it would show. */
    async loadAccuracy(): Promise<void> {
      const { dataRoot, current } = S;
      const path = current?.accuracy ?? 'accuracy.json';
      const accuracy: unknown = await fetch(`${dataRoot}/${path}`, { cache: 'no-cache' })
        .then((answer) => (answer.ok ? answer.json() : null))
        .catch(() => null);
      if (S.dataRoot !== dataRoot || S.current !== current) return;
      S.accuracy = accuracy;
      renderAccuracy();
    },
  };
}
