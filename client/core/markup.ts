// Text inside markup that is written by hand.

const ENTITIES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
};

/** Safe between tags and in quoted attributes. */
export const escHtml = (text: unknown): string =>
  String(text).replace(/[&<>"']/g, (sign) => ENTITIES[sign]);
