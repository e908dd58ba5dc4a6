import { readdirSync, readFileSync } from 'node:fs';
import { sep } from 'node:path';
import { parseAst } from 'rolldown/parseAst';
import { expect, test } from 'vitest';
import { COVERS, SNOW_LAYERS } from '../map-layers.ts';
import { withSiteNames } from '../site.ts';
import { messages } from './messages.ts';

type Tree = { readonly type?: string; readonly [name: string]: unknown };

/** The texts that an argument may be: a choice has two. */
function textsOf(argument: Tree | undefined): string[] {
  if (typeof argument?.value === 'string') return [argument.value];
  if (argument?.type !== 'ConditionalExpression') return [];
  return [argument.consequent, argument.alternate].flatMap((each) => textsOf(each as Tree));
}

/** Where a read's name stands among its arguments: the download pill translates it. */
const NAME_AT: Readonly<Record<string, number>> = {
  t: 0,
  sense: 0,
  bitmap: 2,
  errorText: 1,
  fetchJSON: 1,
  fetchBytes: 1,
  fetchImageBitmap: 2,
  read: 1,
};

function translatedIn(tree: unknown): string[] {
  if (typeof tree !== 'object' || tree === null) return [];
  const node = tree as Tree;
  const callee = node.type === 'CallExpression' ? (node.callee as Tree) : {};
  const at = NAME_AT[String(callee.name ?? (callee.property as Tree | undefined)?.name)];
  const own = at === undefined ? [] : textsOf((node.arguments as Tree[])[at]);
  // And the name of an extra's files, which stands among their options.
  const options = node.type === 'ObjectExpression' ? (node.properties as Tree[]) : [];
  const optionNamed = (name: string) =>
    options.find(({ key }) => (key as Tree | undefined)?.name === name)?.value as Tree | undefined;
  if (optionNamed('kind')) own.push(...textsOf(optionNamed('label')));
  return [...own, ...Object.values(node).flatMap(translatedIn)];
}

const trees = readdirSync('client', { recursive: true, encoding: 'utf8' })
  .map((file) => file.replaceAll(sep, '/'))
  .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  .map((file) => {
    const tree = parseAst(readFileSync(`client/${file}`, 'utf8'), { lang: 'ts' }, file);
    return { file, tree };
  });

/** The map's layers are named in their tables. */
const layerTexts = Object.values({ ...SNOW_LAYERS, ...COVERS }).flatMap((row) =>
  Object.values<unknown>({ ...row }).filter((value) => typeof value === 'string'),
);

test('every text that the code has translated stands in the table', () => {
  const texts = [...layerTexts, ...trees.flatMap(({ tree }) => translatedIn(tree))];
  expect(texts).toContain('Weather here');
  expect(texts.filter((text) => text && !Object.hasOwn(messages, text))).toEqual([]);
});

/** What published files and the site's own answers say: reports of a tour's conditions, gradings, refused tours. */
const FROM_OUTSIDE = [
  'excellent',
  'good',
  'average',
  'poor',
  'awful',
  'Error = (model − point conversion) − observed depth at the mast',
  'tour payload empty or exceeds 2 MB',
];

/** A text with gaps, as in `${difficulty} run`. */
function patternsOf(argument: Tree | undefined): RegExp[] {
  if (argument?.type === 'ConditionalExpression') {
    return [argument.consequent, argument.alternate].flatMap((each) => patternsOf(each as Tree));
  }
  if (argument?.type !== 'TemplateLiteral') return [];
  const parts = argument.quasis as { value: { cooked: string } }[];
  return [new RegExp(`^${parts.map(({ value }) => value.cooked).join('.+')}$`)];
}

/** All texts in a piece of code, also as names of members: tables have their keys from there. */
function wordsIn(tree: unknown): (string | RegExp)[] {
  if (typeof tree !== 'object' || tree === null) return [];
  const node = tree as Tree;
  const own = [node.value, node.type === 'Property' && (node.key as Tree).name];
  const asked = (node.callee as Tree | undefined)?.name === 't' ? (node.arguments as Tree[]) : [];
  return [
    ...own.filter((each) => typeof each === 'string'),
    ...patternsOf(asked[0]),
    ...Object.values(node).flatMap(wordsIn),
  ];
}

test('every text in the table is asked for', () => {
  const page = withSiteNames(readFileSync('client/index.html', 'utf8')).replaceAll('&amp;', '&');
  const inPage = [...page.matchAll(/>([^<]+)|="([^"]+)"/g)].map(([, text, value]) =>
    (text ?? value).trim().replace(/\s+/g, ' '),
  );
  const inCode = trees
    .filter(({ file }) => !file.startsWith('core/language/messages/'))
    .flatMap(({ file, tree }) => {
      const words = wordsIn(tree);
      // As titles, the bulletin's words begin with a capital.
      if (!file.startsWith('bulletins/words/')) return words;
      return words.map((each) => String(each).replace(/^./, (first) => first.toUpperCase()));
    });
  const texts = new Set([...FROM_OUTSIDE, ...inPage, ...inCode]);
  const patterns = inCode.filter((each) => each instanceof RegExp);
  const unasked = Object.keys(messages).filter(
    (text) => !texts.has(text) && !patterns.some((pattern) => pattern.test(text)),
  );
  expect(unasked).toEqual([]);
});

/** The field report speaks English, as do the readouts for developers. */
const ENGLISH = /^(reports|phone\/debug|phone\/fake)\//;
/** Read alike in every language. */
const NAMES = /Brelkan|Velmora|orvane|Open-Meteo|CC BY(-SA)?|MAE|Shift|beta|\b(km|cm|GB|min)\b/g;
const SHOWN = ['textContent', 'title', 'ariaLabel', 'placeholder'];

/** What is written into the page as it stands: its fixed parts, joined by blanks. */
function wordsOf(value: Tree): string[] {
  if (value.type === 'TemplateLiteral') {
    const parts = value.quasis as { value: { cooked: string } }[];
    return [parts.map((part) => part.value.cooked).join(' ')];
  }
  return textsOf(value);
}

function untranslatedIn(tree: unknown): string[] {
  if (typeof tree !== 'object' || tree === null) return [];
  const node = tree as Tree;
  const { name, property } = (node.callee ?? {}) as Tree;
  const called = name ?? (property as Tree | undefined)?.name;
  const target = (node.left as Tree | undefined)?.property as Tree | undefined;
  const shown: Tree[] = [];
  if (called === 'h') shown.push(...(node.arguments as Tree[]).slice(2));
  if (called === 'toast') shown.push(...(node.arguments as Tree[]));
  if (node.type === 'AssignmentExpression' && SHOWN.includes(String(target?.name))) {
    shown.push(node.right as Tree);
  }
  const words = shown.flatMap(wordsOf).filter((text) => /[a-z]{2}/i.test(text.replace(NAMES, '')));
  return [...words, ...Object.values(node).flatMap(untranslatedIn)];
}

test('no words reach the page past the table', () => {
  const translated = trees.filter(({ file }) => !ENGLISH.test(file));
  expect(translated.flatMap(({ tree }) => untranslatedIn(tree))).toEqual([]);
});
