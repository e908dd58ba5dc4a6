import { readdirSync, readFileSync } from 'node:fs';
import { parseAst } from 'rolldown/parseAst';
import { expect, test } from 'vitest';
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
  return [...own, ...Object.values(node).flatMap(translatedIn)];
}

const trees = readdirSync('client', { recursive: true, encoding: 'utf8' })
  .filter((file) => file.endsWith('.ts') && !file.endsWith('.test.ts'))
  .map((file) => {
    const tree = parseAst(readFileSync(`client/${file}`, 'utf8'), { lang: 'ts' }, file);
    return { file, tree };
  });

test('every text that the code has translated stands in the table', () => {
  const texts = trees.flatMap(({ tree }) => translatedIn(tree));
  expect(texts).toContain('Weather here');
  expect(texts.filter((text) => text && !Object.hasOwn(messages, text))).toEqual([]);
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
