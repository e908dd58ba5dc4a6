// The pill that tells how fresh the forecast is, and the sheet behind it: days, models and credits.

import { h } from '../../core/dom.ts';
import { fill } from '../../core/fill.ts';
import { number, t } from '../../core/language/i18n.ts';
import { onChange as onUnits } from '../../core/language/units.ts';
import { statusError } from '../../core/net/fetches.ts';
import { failWords } from '../../core/net/netcache.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { isOpen } from '../../core/panel-focus.ts';
import type { DayRow, ProductEntry } from '../../forecast/records.ts';
import { modelId } from '../../look/format.ts';
import type { ShellContext } from '../shell-context.ts';
import { freshness, type StaleLine, staleness } from './freshness.ts';
import { MEANINGS } from './meanings.ts';

/** Degrees from which ground holds no slab, while no avalanche layer says so. */
const WALL_DEG = 60;
const WINTER_CREDIT = 'Winter imagery © RealityMaps';

const FIXTURE = 'FIXTURE: the archival 2025-26 render re-dated, not a forecast';

const line = (tag: 'li' | 'p' | 'span', { name, strong, rest }: StaleLine): HTMLElement =>
  h(tag, '', name, strong && h('b', '', strong), rest);

export function createTrustSheet(ctx: ShellContext) {
  const { $, S, runtime } = ctx;
  const [newest, calendar] = $('staleBox').querySelectorAll('div, ul');
  let shownModels = '';
  /** Why it is not known how right the forecast was. */
  let reason = '';

  /** By the shown day's indexes. What nobody knows is undefined, and what the day lacks "". */
  let models: { readonly row: DayRow | null; readonly fine?: string; readonly coarse?: string } = {
    row: null,
  };

  /** The map itself reads no index of the day while one picture shows the whole range. */
  async function readModels(): Promise<void> {
    const row = ctx.env.row();
    const modelOf = (entry: ProductEntry | undefined) =>
      ctx.env.loadIndex(entry).then(
        (index) => (index ? modelId(index.model) || undefined : ''),
        () => undefined,
      );
    const [fine, coarse] = await Promise.all([modelOf(row?.fine), modelOf(row?.coarse)]);
    if (row !== ctx.env.row()) return;
    models = { row, fine, coarse };
    renderAbout();
  }

  function renderAbout(): void {
    const isRead = models.row === ctx.env.row();
    if (!isRead && isOpen($('sheetTrust'))) void readModels();
    const { fine, coarse } = isRead ? models : {};
    const wall = Math.round(S.avy?.wallDeg ?? WALL_DEG);
    const isCorrected = S.rows.some((row) => row.fine?.root);
    // What was graded yesterday was graded two days ago after midnight.
    const facts = [S.fixture, fine, coarse, wall, isCorrected, S.rows[0]?.today];
    const key = JSON.stringify(facts); // a model that is not known yet is no missing one
    if (key === shownModels) return;
    shownModels = key;
    if (S.accuracy) renderAccuracy();
    const named: StaleLine[] = S.fixture
      ? [
          {
            name: t(
              "Model: FIXTURE — the archival 2025-26 render re-dated, not this season's model.",
            ),
          },
        ]
      : [
          {
            name: `${t('Model, 30 m (Alps and Pyrenees):')} `,
            rest: fine === '' ? t('– (no 30 m render for this day)') : fine,
          },
          {
            name: `${t('120 m zoomed-out view:')} `,
            rest: coarse === '' ? t('– (none for this day)') : coarse,
          },
        ].filter(({ rest }) => rest !== undefined);
    const meanings = MEANINGS.map(([head, text]) =>
      h('details', '', h('summary', '', t(head)), h('p', '', t(text, { wall: number(wall) }))),
    );
    fill($('aboutBox'), h('ul', '', ...named.map((each) => line('li', each))), ...meanings);
  }

  function renderAccuracy(): void {
    const { stations } = ctx.neighbours;
    for (const [id, variant] of [
      ['accChip', 'chip'],
      ['accCard', 'card'],
    ] as const) {
      stations.renderAccuracy($(id), S.accuracy, { variant, reason });
    }
  }

  /** How right the forecast was. The file is optional, and its absence is told where it would show. */
  async function loadAccuracy(): Promise<void> {
    const { dataRoot, current } = S;
    const url = `${dataRoot}/${current?.accuracy ?? 'accuracy.json'}`;
    const isWanted = () => S.dataRoot === dataRoot && S.current === current;
    const show = (accuracy: unknown, failure: string) => {
      if (!isWanted()) return;
      S.accuracy = accuracy;
      reason = failure;
      renderAccuracy();
    };
    const read = async (): Promise<unknown> => {
      const answer = await fetch(url, { cache: 'no-cache' });
      if (!answer.ok) throw statusError(answer.status, url);
      return answer.json();
    };
    const failed = (error: unknown) => show(null, t(failWords(error)));
    const reading = untilAnswered(read, { clock: runtime, isWanted, failed });
    await reading.then(
      (accuracy) => show(accuracy, ''),
      () => {}, // another forecast is in force
    );
  }

  ctx.onSheetOpening('sheetTrust', () => void readModels());
  onUnits(() => {
    if (S.accuracy) renderAccuracy();
  });

  function renderAttribution(): void {
    const credits = S.imagery.credits();
    if (S.imagery.winter && S.imagery.winterRow) credits.push(WINTER_CREDIT);
    if (S.globe) credits.push(S.globe.attribution);
    if (S.lcIx) credits.push(S.lcIx.attribution);
    const shown = [...new Set(credits)].filter(Boolean).map((credit) => t(credit));
    $('attrib').textContent = shown.join(' · ');
  }

  /** Whose forecast the shown day is, or else whose ground, where that is not the site's; else "". */
  function dataHost(): string {
    const { FOREIGN, MERC_ROOT, TERRAIN } = ctx.roots;
    const roots = [S.dataRoot, ctx.env.row()?.fine?.root, MERC_ROOT, TERRAIN];
    return roots.map((root) => FOREIGN[root ?? '']).find(Boolean) ?? '';
  }

  return {
    renderAbout,
    dataHost,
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
      const facts = {
        current,
        rows,
        fixture,
        offline,
        nowMs: runtime.nowMs(),
        foreignHost: dataHost(),
      };
      const { dot, isOffline, strong, rest } = freshness(facts);
      const name = isOffline ? `${t('offline')} · ` : '';
      const words = line('span', { name, strong });
      words.append(h('span', '', rest));
      words.classList.toggle('in-full', isOffline);
      $('fresh').replaceChildren(h('i', `dot ${dot}`.trim()), words);
      $('fresh').ariaLabel = `${t('freshness and trust')}: ${words.textContent}`;
      const { head, days } = staleness(facts);
      newest.replaceChildren(...head.map((each) => line('p', each)));
      calendar.replaceChildren(...days.map((each) => line('li', each)));
      renderAbout();
      renderAttribution();
    },

    loadAccuracy,
  };
}
