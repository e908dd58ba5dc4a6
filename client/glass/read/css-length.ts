// A CSS length or percentage in pixels, with `calc()` and its kin. Pure.
const TOKEN = /\s+|[-+*/(),]|(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?(?:px|%)?|[a-z][a-z\d-]*/iy;

const FUNCTIONS: ReadonlyMap<string, (values: readonly number[]) => number> = new Map([
  ['calc', ([value]) => value],
  ['min', (values) => Math.min(...values)],
  ['max', (values) => Math.max(...values)],
  [
    'clamp',
    ([least, value, most, ...more]) =>
      more.length ? Number.NaN : Math.max(least, Math.min(value, most)),
  ],
]);

/** Undefined where the text holds anything else. */
function tokensOf(text: string): string[] | undefined {
  const tokens: string[] = [];
  TOKEN.lastIndex = 0;
  while (TOKEN.lastIndex < text.length) {
    const token = TOKEN.exec(text)?.[0];
    if (!token) return undefined;
    if (token.trim()) tokens.push(token.toLowerCase());
  }
  return tokens;
}

/** `basis`: the pixels of 100%. NaN for a text that is no length. */
export function lengthPx(text: string, basis: number): number {
  const tokens = tokensOf(text) ?? [];
  let at = 0;
  const takes = (token: string): boolean => tokens[at] === token && ++at > 0;

  function sum(): number {
    let value = product();
    for (;;) {
      if (takes('+')) value += product();
      else if (takes('-')) value -= product();
      else return value;
    }
  }

  function product(): number {
    let value = factor();
    for (;;) {
      if (takes('*')) value *= factor();
      else if (takes('/')) value /= factor();
      else return value;
    }
  }

  function factor(): number {
    if (takes('-')) return -factor();
    if (takes('+')) return factor();
    if (takes('(')) return inBrackets()[0];
    const token = tokens[at++] ?? '';
    if (/^[\d.]/.test(token)) {
      const value = Number.parseFloat(token);
      return token.endsWith('%') ? (value / 100) * basis : value;
    }
    return takes('(') ? (FUNCTIONS.get(token)?.(inBrackets()) ?? Number.NaN) : Number.NaN;
  }

  /** The last bracket may be missing. */
  function inBrackets(): number[] {
    const values = [sum()];
    while (takes(',')) values.push(sum());
    takes(')');
    return values;
  }

  const value = sum();
  return at === tokens.length && Number.isFinite(value) ? value : Number.NaN;
}
