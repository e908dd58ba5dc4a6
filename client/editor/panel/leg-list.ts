// The tour as a list: its legs in the order of travel, with the places between them, and two ways side by side where
// a variant forks.
import { h } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { nodeById } from '../../route/document/read.ts';
import type {
  Brush,
  Mode,
  TourDocument,
  TourLeg,
  TourVariant,
} from '../../route/document/types.ts';
import type { LegNoteMatch } from '../../route/profile/notes-along.ts';
import { legTimes } from '../../route/stats/tour-time.ts';
import { buildForkLayout, type ForkLayoutItem } from '../../route/variants/fork-layout.ts';
import { dangerChips } from '../checks/danger-words.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { legWords } from './leg-words.ts';
import { type Place, placeOfNode } from './places.ts';
import { skinChanges } from './skin-changes.ts';

export interface ListedTour {
  readonly doc: TourDocument;
  readonly vid: string;
  /** In order of travel on the selected variant. */
  readonly way: readonly TourLeg[];
  /** The picked leg. */
  readonly sel: string | null;
  readonly notes: LegNoteMatch;
  sample(leg: TourLeg): SampledRoute;
  /** CSS. */
  colourOf(leg: TourLeg): string;
  brushColour(brush: Brush): string;
  /** What its resort tells of the lift or run that the leg follows. */
  resortLine(leg: TourLeg): HTMLElement | null;
}

const ICONS: Readonly<Record<Mode, string>> = {
  skin: 'skin',
  ski: 'ski',
  piste: 'piste',
  lift: 'lift',
  boot: 'boot',
  walk: 'walk',
  transit: 'bus',
  unknown: 'draw',
};
const icon = (name: string) => h('i', `i i-${name}`);

function placeRow(place: Place | null, cls = ''): HTMLElement | null {
  return place && h('div', `pg-stop ${cls}`.trim(), icon(place.kind), h('span', '', place.name));
}

/** Kilometres with a "k", to fit beside another way. */
const shortLength = (metres: number) =>
  metres < 1000
    ? `${number(Math.round(metres))}m`
    : `${number(metres / 1000, { minimumFractionDigits: 1, maximumFractionDigits: 1 })}k`;

export function legList(tour: ListedTour): readonly HTMLElement[] {
  const { doc, vid, way } = tour;
  const changes = skinChanges(way);
  const timesOf = (legs: readonly TourLeg[]) => legTimes(legs.map((leg) => tour.sample(leg).stats));
  const times = timesOf(way);
  const placeAt = (id: string) => placeOfNode(nodeById(doc, id));

  function hazards(leg: TourLeg, sampled: SampledRoute): HTMLElement | null {
    const chips = dangerChips(sampled).map(({ isHigh, label, tip }) => {
      const chip = h('span', isHigh ? 'pg-haz high' : 'pg-haz', label);
      chip.title = tip;
      return chip;
    });
    const notes = (tour.notes.get(leg.id) ?? []).map(({ id, text }) => {
      const note = h('button', 'pg-haz note', icon('alert'), text.trim() || t('Hazard note'));
      note.dataset.note = id;
      note.title = t('Focus this hazard note on the map');
      return note;
    });
    const all = [...chips, ...notes];
    return all.length ? h('div', 'pg-hazs', ...all) : null;
  }

  function legRow(leg: TourLeg): (HTMLElement | null)[] {
    const sampled = tour.sample(leg);
    const at = way.indexOf(leg);
    const { label, name, detail, climb, length } = legWords(leg, sampled, times[at]);
    const { mode, variant, to } = leg.properties;
    const change = changes.get(at);
    const row = h(
      'button',
      'pg-leg',
      icon(ICONS[mode]),
      h(
        'span',
        'pg-what',
        h('b', '', label),
        name && ` · ${name}`,
        detail && h('small', '', detail),
      ),
      h('span', 'pg-much', h('b', '', climb), h('small', '', length)),
    );
    row.dataset.leg = leg.id;
    row.classList.toggle('sel', leg.id === tour.sel);
    row.classList.toggle('main', vid !== 'main' && variant === 'main');
    row.ariaPressed = String(leg.id === tour.sel);
    row.style.setProperty('--c', tour.colourOf(leg));
    row.title = [label, name, detail].filter(Boolean).join(' · ');
    return [
      change ? h('div', 'pg-tr', change) : null,
      row,
      tour.resortLine(leg),
      hazards(leg, sampled),
      placeRow(placeAt(to)),
    ];
  }
  const rows = (legs: readonly TourLeg[]) => legs.flatMap(legRow).filter((row) => row !== null);

  /** The way that is not being edited. */
  function otherWay(legs: readonly TourLeg[], brush: Brush): HTMLElement {
    const ownTimes = timesOf(legs);
    const cards = legs.map((leg, i) => {
      const { label, name, length } = legWords(leg, tour.sample(leg), ownTimes[i]);
      const card = h('span', '', icon(ICONS[leg.properties.mode]));
      card.append(shortLength(tour.sample(leg).stats.length));
      card.style.setProperty('--c', tour.colourOf(leg));
      card.title = [label, name, length].filter(Boolean).join(' · ');
      return card;
    });
    const strip = h('button', 'pg-alt', h('b', '', brush), ...cards);
    strip.dataset.brush = brush;
    strip.style.setProperty('--vc', tour.brushColour(brush));
    strip.title =
      brush === 'A'
        ? t('Switch to main route A')
        : t('Switch to alternative {letter}', { letter: brush });
    strip.ariaLabel = strip.title;
    return strip;
  }

  function forkHead({ id, from, condition = '' }: TourVariant, letter: Brush): HTMLElement {
    const isOwn = id === vid;
    const leaves = from ? t('{letter} leaves A', { letter }) : t('{letter} starts', { letter });
    const reason = h('input', 'pg-fork-cond');
    reason.type = 'text';
    reason.maxLength = 140;
    reason.defaultValue = condition;
    reason.placeholder = t('Add reason for fork…');
    reason.ariaLabel = t('reason for variant {letter}', { letter });
    reason.dataset.var = id;
    const head = h(
      'div',
      'pg-fork',
      h('b', '', isOwn ? leaves : t('Fork {letter}', { letter })),
      reason,
    );
    head.style.setProperty('--vc', tour.brushColour(letter));
    return head;
  }

  function block(item: ForkLayoutItem): readonly HTMLElement[] {
    if (item.kind === 'legs') return rows(item.legs);
    const { v, brush, altLegs, altBrush } = item;
    const letter = brush;
    const isFork = item.kind === 'fork';
    const own = isFork ? rows(item.activeLegs) : [];
    const instead = !isFork
      ? t('Alternative {letter}', { letter })
      : t(altBrush === 'A' ? 'Alternative branch' : 'Main route bypass');
    const shown = own.length ? own : [h('p', 'pg-none', instead)];
    const back =
      isFork &&
      item.rejoin &&
      vid !== 'main' &&
      h('div', 'pg-back', t('{letter} back on A', { letter }));
    if (back) back.style.setProperty('--vc', tour.brushColour(brush));
    return [
      forkHead(v, brush),
      h('div', 'pg-split', h('div', 'pg-own', ...shown), otherWay(altLegs, altBrush)),
      ...(back ? [back] : []),
    ];
  }

  const start = placeRow(placeAt(way[0].properties.from), 'start');
  return [...(start ? [start] : []), ...buildForkLayout(doc, vid).flatMap(block)];
}
