// What a statement of the bulletin speaks of, and where and when.
import type { BulletinStatement } from '../statement.ts';
import {
  altitudeOf,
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
import { ALL_SLOPES, hazardWord, problemName } from '../words/problem-words.ts';
import { altitudeWord, timeWords } from '../words/qualifier-words.ts';
import { capital, type InBoth, type SentenceLang } from '../words/sentence-language.ts';
import { placesWords, slopeKind, terrainWord } from '../words/terrain-words.ts';

/** How the service brings up a place; without one of these it names the place outright. */
const EMPHASIS: Readonly<Record<string, InBoth>> = {
  example: { en: 'for example', de: 'zum Beispiel' },
  especially: { en: 'especially', de: 'vor allem' },
  also: { en: 'also', de: 'auch' },
};

/** A problem zone without bounds and aspects has them all; prose may just not repeat them. */
const EVERYWHERE: InBoth = { en: 'in the whole region', de: 'in der ganzen Region' };

/** "above 2,000 m on NW to E slopes steeper than 35°"; empty for the whole region. */
function ruleZone(rule: BulletinStatement, lang: SentenceLang): string {
  const { bounds_wording, also_requires } = rule;
  const tags = terrainAny(rule);
  const kind = tags.length === 1 ? slopeKind(tags[0], lang) : undefined;
  const ground = kind ? '' : placesWords(tags, lang);
  const isGerman = lang === 'de';
  const steepness = steepnessOf(rule);
  const steeper = isGerman ? `ab ${steepness}° Steilheit` : `steeper than ${steepness}°`;
  return [
    altitudeWord(altitudeOf(rule), lang),
    rangeWords(boundsOf(rule), lang, bounds_wording === 'approximate'),
    slopeWords(rule, kind, lang) || (steepness && !ground && PLAIN_SLOPES[lang]),
    ground,
    steepness && (ground && !isGerman ? `where it is ${steeper}` : steeper),
    also_requires &&
      `(${isGerman ? 'dort nur' : 'there only'} ${terrainWord(also_requires, lang)})`,
  ]
    .filter(Boolean)
    .join(' ');
}

const PLAIN_SLOPES: InBoth = { en: 'on slopes', de: 'an Hängen' };
const GERMAN_SIDES = { sunny: 'sonnigen', shady: 'schattigen' };

/** "on shady grassy slopes", "on NW to E slopes"; empty where nothing is said of them. */
function slopeWords(rule: BulletinStatement, kind: string | undefined, lang: SentenceLang): string {
  const aspects = aspectsOf(rule);
  const sun = sunWord(rule);
  if (aspects === null && !sun && !kind) return rule.aspect_scope === 'all' ? ALL_SLOPES[lang] : '';
  const [on, slopes] = PLAIN_SLOPES[lang].split(' ');
  const side = sun && (lang === 'de' ? GERMAN_SIDES[sun] : sun);
  return [on, side, kind, aspects === null ? slopes : aspectSlopes(aspects, lang)]
    .filter(Boolean)
    .join(' ');
}

/**
 * What it is about, where and when: "Wind slab above 2,000 m, in the morning". Under a title with the problem's
 * name and its half of the day it only adds to that.
 */
export function subjectWords(rule: BulletinStatement, lang: SentenceLang, isNamed = false): string {
  const words = topicWords(rule, lang);
  const topic = isNamed && words === problemName(problemOf(rule), lang) ? '' : words;
  const zone = ruleZone(rule, lang) || (rule.type ? EVERYWHERE[lang] : '');
  const emphasis = zone && EMPHASIS[rule.example ? 'example' : (rule.scope ?? '')]?.[lang];
  const place = emphasis
    ? [topic, `${emphasis} ${zone}`].filter(Boolean).join(', ')
    : [topic, zone].filter(Boolean).join(' ');
  return capital([place, timeWords(rule, lang, isNamed)].filter(Boolean).join(', '));
}

/**
 * An event speaks for itself, and may well be a reassuring one: it gets the problem's plain name, unless
 * it has that in its own words.
 */
function topicWords(rule: BulletinStatement, lang: SentenceLang): string {
  const problem = problemOf(rule);
  if (!rule.event) return hazardWord(problem, lang);
  const name = namesProblem(problem) ? problemName(problem, lang) : '';
  return eventWord(rule.event, lang).includes(name) ? '' : name;
}
