// The panel of a ski area. What comes later fills its own section, unless the panel tells of another area by then.
import './panel.css';
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { namePanel } from '../../look/panel-name.ts';
import { factRows } from '../cards/card-parts.ts';
import { swatch } from '../swatch.ts';
import { liftRows, pisteRows } from './area-tables.ts';
import { type NearApi, stationsSection, webcamsSection } from './panel-near.ts';
import { type LiveSection, liveSection, passesSection, type ReportsApi } from './panel-reports.ts';
import { type SnowApi, type SnowSection, snowSection } from './panel-snow.ts';
import type { SkiArea } from './ski-area.ts';

export interface AreaPanelApi extends NearApi, ReportsApi, SnowApi {
  /**
   * Both the reports and the snow declare a clock of their own. The intersection makes one object
   * serve both.
   */
  readonly clock: ReportsApi['clock'] & SnowApi['clock'];
  readonly sheet: HTMLElement;
  readonly body: HTMLElement;
  fly(area: SkiArea): void;
  pistesOn(): boolean;
  showPistes(): void;
  linkTo(area: SkiArea): string;
  /** Answers whether it could. */
  copy(text: string): Promise<boolean>;
}

export interface AreaPanel {
  /** In place of the open one. */
  open(area: SkiArea): void;
  close(): void;
  /** The ground or its snow has changed. */
  refresh(): void;
  /** A resort has told something new. */
  refreshStatus(): void;
}

/**
 * With the same minimum and maximum the number of decimals is fixed, so in a column 4 reads 4.0
 * beside 4.5.
 */
const km = (length: number, digits: number) =>
  `${number(length, { minimumFractionDigits: digits, maximumFractionDigits: digits })} km`;

/**
 * Exactly 1 has a text of its own without a number. Zero takes the plural, as in "0 pistes".
 */
const counted = (n: number, one: string, many: string) =>
  n === 1 ? t(one) : t(many, { n: number(n) });

/** "12 pistes · 45 km · 1 lift". */
export function sizeWords({ runs, lifts }: Pick<SkiArea, 'runs' | 'lifts'>): string {
  const pistes = pisteRows(runs);
  // A total below half a kilometre rounds to 0, and the length is then left out: 0.3 km tells only
  // the number of pistes.
  return [
    t('Ski area'),
    counted(pistes.n, '1 piste', '{n} pistes'),
    ...(Math.round(pistes.km) ? [km(pistes.km, 0)] : []),
    counted(liftRows(lifts).n, '1 lift', '{n} lifts'),
  ].join(' · ');
}

function table(title: string, rows: readonly HTMLElement[], none: string): HTMLElement {
  // Without rows the hint takes their place, so a heading never stands alone.
  return h('section', '', h('h3', '', title), ...(rows.length ? rows : [h('p', 'hint', none)]));
}

const pisteTable = ({ runs }: SkiArea) =>
  table(
    t('Pistes'),
    pisteRows(runs).rows.map(({ label, style, n, km: length }) =>
      h(
        'div',
        'kv sa-run',
        swatch(style),
        h('span', '', label),
        h('b', '', number(n)),
        h('b', '', km(length, 1)),
      ),
    ),
    t('No pistes mapped.'),
  );

const liftTable = ({ lifts }: SkiArea) =>
  table(
    t('Lifts'),
    factRows(liftRows(lifts).rows.map(({ label, n }) => [label, number(n)])),
    t('No lifts mapped.'),
  );

/**
 * The handler gets the button itself, so it can reword or remove what was pressed.
 */
function button(text: string, press: (pressed: HTMLButtonElement) => void): HTMLButtonElement {
  const made = h('button', 'btn', text);
  made.addEventListener('click', () => press(made));
  return made;
}

function actionsFor(api: AreaPanelApi, area: SkiArea): HTMLElement {
  const actions = h(
    'div',
    'actions',
    button(t('Fly to the ski area'), () => api.fly(area)),
  );
  // Asked once, as the panel opens. The button removes itself after its press, since there is
  // nothing left for it to show.
  if (!api.pistesOn()) {
    const show = button(t('Show pistes & lifts on the map'), (pressed) => {
      api.showPistes();
      pressed.remove();
    });
    actions.append(show);
  }
  const copy = button(t('Copy link'), async (pressed) => {
    // The link is made at the press, not when the panel opens.
    const link = api.linkTo(area);
    // A link that stands there can still be written off.
    pressed.textContent = (await api.copy(link)) ? t('Link copied') : link;
  });
  actions.append(copy);
  return actions;
}

/**
 * `life`, `snow` and `live` belong to the area that is open and are replaced together. The
 * sections get the signal of their own `life`, which is how late answers learn that their area is
 * gone.
 */
export function createAreaPanel(api: AreaPanelApi): AreaPanel {
  let life = new AbortController();
  let snow: SnowSection | null = null;
  let live: LiveSection | null = null;

  // Aborts the sections' signal and drops both references, so that a refresh after it does
  // nothing. The elements stay in the body until the next `open` replaces them. Closing twice, or
  // before anything was open, does no harm.
  function close(): void {
    life.abort();
    snow = null;
    live = null;
  }

  return {
    close,
    refresh() {
      snow?.refresh();
      void live?.refresh();
    },
    refreshStatus: () => void live?.refresh(),

    open(area) {
      // Must come before the new controller is made, or it would abort the area now opening. An
      // aborted controller can't be used again, hence a new one each time.
      close();
      life = new AbortController();
      const { signal } = life;
      // Made first because `liveSection` takes this element too, although it stands near the end
      // of the body.
      const actions = actionsFor(api, area);
      snow = snowSection(api, area, signal);
      live = liveSection(api, area, actions, signal);
      const name = h('div', 'ovc-head', h('h2', '', area.name), h('small', '', sizeWords(area)));
      namePanel(api.sheet, name);
      // Swaps the old area's elements for the new ones in a single call.
      api.body.replaceChildren(
        live.element,
        ...snow.elements,
        pisteTable(area),
        liftTable(area),
        passesSection(api, area, signal),
        webcamsSection(api, area, signal),
        stationsSection(api, area, signal),
        actions,
        h(
          'p',
          'ovc-src',
          t(
            'Pistes, lifts and the outline: OpenSkiData and © OpenStreetMap contributors, ODbL (the outline is the resort’s OpenStreetMap ski-area polygon). Forecast: this app’s own snow fields.',
          ),
        ),
      );
      // The body element is the same for each area, so it would otherwise keep the scroll position
      // of the last one.
      api.body.scrollTop = 0;
    },
  };
}
