// What a statement of the bulletin says, and where, from its fields alone: the same statement always
// gives the same words.
import type { BulletinStatement } from '../statement.ts';
import {
  aspectsOf,
  boundsOf,
  namesProblem,
  problemOf,
  steepnessOf,
  sunWord,
  terrainAny,
} from '../statements/statement-fields.ts';
import { aspectSlopes } from '../words/aspect-words.ts';
import { rangeWords } from '../words/elevation-words.ts';
import { eventWord } from '../words/events.ts';
import { hazardWord } from '../words/problem-words.ts';
import {
  altitudeWord,
  frequencyWord,
  sizeWords,
  timeWords,
  triggerWord,
} from '../words/qualifier-words.ts';
import { capital, type InBoth, listWords, type SentenceLang } from '../words/sentence-language.ts';
import { terrainWord } from '../words/terrain-words.ts';

/** How the service brings up a place; without one of these it names the place outright. */
const EMPHASIS: Readonly<Record<string, InBoth>> = {
  example: { en: ', for example', de: ', zum Beispiel' },
  especially: { en: ', especially', de: ', vor allem' },
  also: { en: ', also', de: ', auch' },
};

/** A problem zone without bounds and aspects has them all; prose may just not repeat them. */
const EVERYWHERE: InBoth = { en: 'in the whole region', de: 'in der ganzen Region' };

/** "above 2,000 m on NW to E slopes steeper than 35°"; empty for the whole region. */
export function ruleZone(rule: BulletinStatement, lang: SentenceLang): string {
  const { altitude, bounds_wording, also_requires } = rule;
  const terrain = [...new Set(terrainAny(rule).map((tag) => terrainWord(tag, lang)))];
  const only = lang === 'de' ? 'dort nur' : 'there only';
  return [
    altitudeWord(altitude, lang),
    rangeWords(boundsOf(rule), lang, bounds_wording === 'approximate'),
    slopeWords(rule, lang),
    listWords(terrain, lang),
    steepnessWords(rule, lang),
    also_requires && `(${only} ${terrainWord(also_requires, lang)})`,
  ]
    .filter(Boolean)
    .join(' ');
}

/** "on sunny slopes", "on NW to E slopes"; plain slopes only where the steepness needs them. */
function slopeWords(rule: BulletinStatement, lang: SentenceLang): string {
  const aspects = aspectsOf(rule);
  const sun = sunWord(rule);
  const isGerman = lang === 'de';
  if (aspects === null && !sun) {
    if (rule.aspect_scope === 'all') return isGerman ? 'in allen Expositionen' : 'in all aspects';
    const needsSlopes = steepnessOf(rule) !== null && !terrainAny(rule).length;
    return needsSlopes ? (isGerman ? 'an Hängen' : 'on slopes') : '';
  }
  const side = sun && (isGerman ? GERMAN_SIDES[sun] : sun);
  const slopes = aspects === null ? (isGerman ? 'Hängen' : 'slopes') : aspectSlopes(aspects, lang);
  return [isGerman ? 'an' : 'on', side, slopes].filter(Boolean).join(' ');
}

const GERMAN_SIDES = { sunny: 'sonnigen', shady: 'schattigen' };

function steepnessWords(rule: BulletinStatement, lang: SentenceLang): string {
  const steepness = steepnessOf(rule);
  if (steepness === null) return '';
  return lang === 'de' ? `ab ${steepness}° Steilheit` : `from ${steepness}° steepness`;
}

export const isLocated = (rule: BulletinStatement) =>
  Boolean(ruleZone(rule, 'en') || timeWords(rule, 'en'));

/** Where a statement names no problem, but says something of the avalanches. */
const AVALANCHES: InBoth = { en: 'avalanches', de: 'Lawinen' };

/** What threatens, where and when: "Wind slab above 2,000 m, in the morning". */
export function subjectWords(rule: BulletinStatement, lang: SentenceLang): string {
  const zone = ruleZone(rule, lang) || (rule.type ? EVERYWHERE[lang] : '');
  const emphasis = EMPHASIS[rule.example ? 'example' : (rule.scope ?? '')]?.[lang] ?? '';
  const time = timeWords(rule, lang);
  const problem = problemOf(rule);
  const hazard =
    rule.event && !namesProblem(problem) ? AVALANCHES[lang] : hazardWord(problem, lang);
  return `${capital(hazard)}${zone && `${emphasis} ${zone}`}${time && `, ${time}`}`;
}

/** What the bulletin says of it, with all that softens it. */
export function claimWords(rule: BulletinStatement, lang: SentenceLang): string {
  const isGerman = lang === 'de';
  const avoid = rule.kind === 'avoid' && (isGerman ? 'meiden' : 'keep away');
  const event = rule.event ? eventWord(rule.event, lang) : avoid;
  const isOnlyPossible = rule.modality === 'possible' && !SAYS_POSSIBLE.test(event || '');
  return [
    event,
    frequencyWord(rule.frequency, lang),
    triggerWord(rule.trigger, lang),
    sizeWords(rule, lang),
    isOnlyPossible && (isGerman ? 'möglich, aber nicht sicher' : 'possible but not certain'),
    rule.uncertainty &&
      (isGerman ? 'sofern wir das Bulletin richtig lesen' : 'if we read the bulletin rightly'),
  ]
    .filter(Boolean)
    .join(', ');
}

const SAYS_POSSIBLE = /possibl|\bcan\b|möglich|\bkann\b|\bkönnen\b/;
