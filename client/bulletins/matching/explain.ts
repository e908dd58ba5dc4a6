// Tells in plain words what a statement of the bulletin means for a place.
import { SAY } from '../sentences/phrases.ts';
import { facedAspects, hereWords, landWords, subjectHere } from '../sentences/place-words.ts';
import {
  claimOf,
  isNegated,
  kindOf,
  ownText,
  ruleLine,
  sentencesOf,
} from '../sentences/rule-line.ts';
import type {
  BulletinStatement,
  DimensionAnswer,
  EvaluatorSite,
  StatementEvaluation,
  StatementExplanation,
} from '../statement.ts';
import { altitudeOf, boundsOf, sunWord, terrainAny } from '../statements/statement-fields.ts';
import { aspectWords } from '../words/aspect-words.ts';
import { fmtM } from '../words/elevation-words.ts';
import { altitudeWord } from '../words/qualifier-words.ts';
import { capital, type SentenceLang } from '../words/sentence-language.ts';
import { placesWords } from '../words/terrain-words.ts';
import { evaluate } from './evaluate.ts';

export const explain = (
  rule: BulletinStatement,
  site: EvaluatorSite,
  lang: SentenceLang,
): StatementExplanation => new Explanation(rule, evaluate(rule, site), lang);

/** Its sentences are made when they are read: the pointer asks about all statements as it moves. */
class Explanation implements StatementExplanation {
  readonly rule: BulletinStatement;
  readonly state: StatementEvaluation['state'];
  readonly dims: StatementEvaluation['dims'];
  readonly why: StatementEvaluation['why'];
  readonly site: EvaluatorSite;
  readonly kind: string;
  readonly quote: string | null;
  readonly #lang: SentenceLang;

  constructor(rule: BulletinStatement, found: StatementEvaluation, lang: SentenceLang) {
    this.rule = rule;
    this.state = found.state;
    this.dims = found.dims;
    this.why = found.why;
    this.site = found.site;
    this.kind = kindOf(rule);
    this.quote = rule.quote ?? null;
    this.#lang = lang;
  }

  get service(): string {
    return serviceLine(this.rule, this.#lang);
  }

  get matched() {
    return this.#sentences(matchedLine);
  }

  get check() {
    return this.#sentences(checkLine);
  }

  get line(): string {
    return [this.service, ...[...this.matched, ...this.check].map(({ text }) => text)].join(' ');
  }

  get brief(): string {
    const { rule } = this;
    const own = ownText(rule, this.#lang);
    if (!own) return sentencesOf(subjectHere(rule, this, this.#lang), [claimOf(rule, this.#lang)]);
    const here = hereWords(rule, this, this.#lang);
    return here ? `${own} ${capital(here)}.` : own;
  }

  #sentences(lineFor: typeof matchedLine) {
    return this.dims.flatMap((answer) => {
      const text = lineFor(this.rule, this.site, answer, this.#lang);
      return text ? [{ dim: answer.dim, text }] : [];
    });
  }
}

function serviceLine(rule: BulletinStatement, lang: SentenceLang): string {
  const { text } = ruleLine(rule, lang);
  const isAttributed = ownText(rule, lang) || isNegated(rule);
  return isAttributed ? text : `${text} ${SAY[lang].bulletinSaysSo}`;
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
      return say.atTreeline(fmtM(site.z, lang), altitudeWord(altitudeOf(rule), lang), treeline);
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
  { dim, missing, tags }: DimensionAnswer,
  lang: SentenceLang,
): string {
  if (tags) {
    const others = terrainAny(rule).filter((tag) => !tags.includes(tag));
    return others.length ? SAY[lang].otherTerrain(placesWords(others, lang)) : '';
  }
  if (!missing) return '';
  const asked = dim === 'also' ? [rule.also_requires ?? ''] : terrainAny(rule);
  const named =
    missing === 'metres' ? altitudeWord(altitudeOf(rule), lang) : placesWords(asked, lang);
  return SAY[lang].check[missing]({ named, treeline: treelineWords(site, lang) });
}

const treelineWords = ({ treeline }: EvaluatorSite, lang: SentenceLang) =>
  treeline ? fmtM(treeline.z, lang) : '';
