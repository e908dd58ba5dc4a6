// Text inside markup that is written by hand.

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
};

/** Safe between tags and in double-quoted attributes, not in single-quoted ones. */
export const escHtml = (text: unknown): string =>
  String(text).replace(/[&<>"]/g, (sign) => ENTITIES[sign]);
