// Tells in plain words what a statement of the bulletin means for a place.
import { SAY } from '../sentences/phrases.ts';
import { facedAspects, landWords, subjectHere } from '../sentences/place-words.ts';
import {
  claimOf,
  isNegated,
  isRemark,
  ownText,
  ruleLine,
  sentencesOf,
} from '../sentences/rule-line.ts';
import type {
  BulletinStatement,
  DimensionAnswer,
  EvaluatorSite,
  StatementExplanation,
} from '../statement.ts';
import { boundsOf, sunWord, terrainAny } from '../statements/statement-fields.ts';
import { aspectWords } from '../words/aspect-words.ts';
import { fmtM } from '../words/elevation-words.ts';
import { altitudeWord } from '../words/qualifier-words.ts';
import { listWords, type SentenceLang } from '../words/sentence-language.ts';
import { terrainWord } from '../words/terrain-words.ts';
import { evaluate } from './evaluate.ts';

export function explain(
  rule: BulletinStatement,
  site: EvaluatorSite,
  lang: SentenceLang,
): StatementExplanation {
  const found = evaluate(rule, site);
  const { text, kind, quote = null } = ruleLine(rule, lang);
  const isAttributed = Boolean(ownText(rule, lang)) || isNegated(rule);
  const service = isAttributed ? text : `${text} ${SAY[lang].bulletinSaysSo}`;
  const sentences = (asked: (answer: DimensionAnswer) => string) =>
    found.dims.flatMap((answer) => {
      const sentence = asked(answer);
      return sentence ? [{ dim: answer.dim, text: sentence }] : [];
    });
  const matched = sentences((answer) => matchedLine(rule, site, answer, lang));
  const check = sentences((answer) => checkLine(rule, site, answer, lang));
  return {
    ...found,
    rule,
    kind,
    service,
    quote,
    matched,
    check,
    line: [service, ...[...matched, ...check].map((sentence) => sentence.text)].join(' '),
    brief:
      (isRemark(rule) && ownText(rule, lang)) ||
      sentencesOf(subjectHere(rule, found, lang), [claimOf(rule, lang)]),
  };
}

function matchedLine(
  rule: BulletinStatement,
  site: EvaluatorSite,
  { dim, state, tags = [], via }: DimensionAnswer,
  lang: SentenceLang,
): string {
  if (state !== 'applies') return '';
  const say = SAY[lang];
  const treeline = treelineWords(site, lang);
  switch (dim) {
    case 'elevation': {
      const { lo, hi } = boundsOf(rule);
      const asksTreeline = lo === 'treeline' || hi === 'treeline';
      return say.inRange(fmtM(site.z, lang), asksTreeline ? treeline : '');
    }
    case 'altitude':
      return say.atTreeline(fmtM(site.z, lang), altitudeWord(rule.altitude, lang), treeline);
    case 'aspect':
      return say.faces(aspectWords(facedAspects(rule, site), lang));
    case 'sun':
      return say[sunWord(rule) ?? 'sunny'];
    case 'slope':
      return say.steep(Math.round(site.msa));
    case 'terrain':
      return via === 'landcover'
        ? say.landcover(landWords(site, lang))
        : say.terrain(placesWords(tags, lang));
    default:
      return '';
  }
}

function checkLine(
  rule: BulletinStatement,
  site: EvaluatorSite,
  { dim, missing }: DimensionAnswer,
  lang: SentenceLang,
): string {
  if (!missing) return '';
  const tags = dim === 'also' ? [rule.also_requires ?? ''] : terrainAny(rule);
  const named = missing === 'metres' ? altitudeWord(rule.altitude, lang) : placesWords(tags, lang);
  return SAY[lang].check[missing]({ named, treeline: treelineWords(site, lang) });
}

const treelineWords = ({ treeline }: EvaluatorSite, lang: SentenceLang) =>
  treeline ? fmtM(treeline.z, lang) : '';

const placesWords = (tags: readonly string[], lang: SentenceLang) =>
  listWords([...new Set(tags.map((tag) => terrainWord(tag, lang)))], lang);
