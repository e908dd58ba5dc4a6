// The block "Hazards" under the numbers of a tour: what its bulletin, its terrain and the forecasts of mobile
// coverage say.
import './hazards.css';
import { halfAlong } from '../../avalanche/day/line-levels.ts';
import { afterQuiet } from '../../core/after-quiet.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import type { Clock } from '../../core/runtime.ts';
import { isGroundUnread } from '../checks/unsearched.ts';
import type { SampledRoute } from '../legs/leg-desk.ts';
import { levelLines, problemLines } from './bulletin-lines.ts';
import { coverageWords } from './coverage-lines.ts';
import type { HazardLine, HazardWords } from './hazard-line.ts';
import type { HazardSource } from './hazard-source.ts';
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

export function createHazards(
  source: Pick<HazardSource, 'issue' | 'phone'>,
  clock: Pick<Clock, 'after'>,
): HazardBlock {
  const list = h('div');
  const notes = h('div');
  const about = h('details', '', h('summary', '', t('About the coverage line')), notes);
  const el = h('section', 'te-hazards', h('h3', '', t('Hazards')), list, about);
  el.hidden = true;
  let shown: readonly SampledRoute[] = [];

  function render(): void {
    const { lines, about: paragraphs } = hazardWords(source, shown);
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
