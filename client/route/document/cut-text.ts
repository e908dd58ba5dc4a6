/** At most so many UTF-16 code units, and never half an emoji. */
export const cutText = (text: string, most: number): string =>
  text.slice(0, most).replace(/[\ud800-\udbff]$/, '');
