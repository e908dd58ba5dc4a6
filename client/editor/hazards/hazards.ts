// The block "Hazards" under the numbers of a tour: what sources warn of on its way, and what its bulletin, its terrain
// and the forecasts of mobile coverage say.
import './hazards.css';
import { halfAlong } from '../../avalanche/day/line-levels.ts';
import { afterQuiet } from '../../core/after-quiet.ts';
import { h } from '../../core/dom.ts';
import { labelled, t } from '../../core/language/i18n.ts';
import type { Clock } from '../../core/runtime.ts';
import { HAZARDS_UNREAD } from '../../tour/view/ground-note.ts';
import { isGroundUnread } from '../checks/unsearched.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { levelLines, problemLines } from './bulletin-lines.ts';
import { coverageWords } from './coverage-lines.ts';
import type { HazardLine, HazardWords } from './hazard-line.ts';
import type { HazardSource, KnownHazards } from './hazard-source.ts';
import { hazardStretch } from './hazard-stretch.ts';
import { terrainFacts } from './terrain-facts.ts';

/** A line that is being bent is judged when it rests. */
const REST_MS = 100;

export interface HazardBlock {
  readonly el: HTMLElement;
  update(legs: readonly SampledRoute[]): void;
}

export function hazardWords(
  { issue, phone }: Pick<HazardSource, 'issue' | 'phone'>,
  legs: readonly SampledRoute[],
): HazardWords {
  const stretch = hazardStretch(legs);
  if (!stretch) return { lines: [], about: [] };
  const held = issue();
  const coverage = coverageWords(phone, stretch);
  const levels = held && levelLines(held, stretch, isGroundUnread(legs));
  const lines = [
    ...(levels?.lines ?? []),
    ...terrainFacts(legs, {
      day: held?.state.want,
      half: held && halfAlong(held, stretch),
      hasLevels: levels?.isRated,
    }),
    ...(held ? problemLines(held, stretch) : []),
    ...coverage.lines,
  ];
  return { lines, about: coverage.about };
}

function knownLines({ hazards, areHazardsUnread }: KnownHazards['told']): HazardLine[] {
  const known = (hazards ?? []).map(({ kind, label, quote, credit }) => ({
    text: label || kind,
    small: quote && credit ? labelled(credit, quote) : quote || credit,
  }));
  const all = areHazardsUnread ? [...known, { text: t(HAZARDS_UNREAD) }] : known;
  return all.map((line) => ({ ...line, isWarning: true }));
}

export function createHazards(
  source: Pick<HazardSource, 'issue' | 'phone' | 'known'>,
  clock: Pick<Clock, 'after'>,
): HazardBlock {
  const list = h('div');
  const notes = h('div');
  const about = h('details', '', h('summary', '', t('About the coverage line')), notes);
  const el = h('section', 'te-hazards', h('h3', '', t('Hazards')), list, about);
  el.hidden = true;
  let shown: readonly SampledRoute[] = [];

  function render(): void {
    const { lines: found, about: paragraphs } = hazardWords(source, shown);
    const lines = [...knownLines(source.known.told), ...found];
    el.hidden = !lines.length;
    about.hidden = !paragraphs.length;
    list.replaceChildren(...lines.map(paragraph));
    notes.replaceChildren(...paragraphs.map((text) => h('p', '', text)));
  }
  const renderSoon = afterQuiet(clock, REST_MS, render);

  return {
    el,
    update(legs) {
      shown = legs;
      renderSoon();
    },
  };
}

/** A date or a range of heights stays on one line. */
const unbroken = (text: string) => text.replace(/(?<=\d)-(?=\d)/g, '\u2011');

function paragraph({ text, small, colour, isWarning, lang }: HazardLine): HTMLElement {
  const mark = colour && h('i', 'te-level');
  if (mark) mark.style.background = colour;
  const said = h(
    'p',
    isWarning ? 'warn' : '',
    mark,
    unbroken(text),
    small && h('small', '', ` ${unbroken(small)}`),
  );
  if (lang) said.lang = lang;
  return said;
}
