/** Of markup that another part of the page has made. Texts from data never come this way. */
export const markup = (html: string): DocumentFragment =>
  document.createRange().createContextualFragment(html);
