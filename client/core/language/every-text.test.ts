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

test('every text that the code has translated stands in the table', () => {
  const files = readdirSync('client', { recursive: true, encoding: 'utf8' }).filter(
    (file) => file.endsWith('.ts') && !file.endsWith('.test.ts'),
  );
  const texts = files.flatMap((file) =>
    translatedIn(parseAst(readFileSync(`client/${file}`, 'utf8'), { lang: 'ts' }, file)),
  );
  expect(texts).toContain('Weather here');
  expect(texts.filter((text) => text && !Object.hasOwn(messages, text))).toEqual([]);
});
