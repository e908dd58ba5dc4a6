// Whether a link leads to the very thing that it stands beside. A front page, a licence or an imprint is
// no source that a person could check.

const LICENCES: readonly string[] = ['creativecommons.org', 'opendatacommons.org', 'topo.verlag'];
const REPOSITORIES = 'github.com';

export function isSpecificSourceUrl(url: unknown): url is string {
  if (typeof url !== 'string' || !/^https:\/\//i.test(url) || !URL.canParse(url)) return false;
  const { hostname, pathname } = new URL(url);
  const path = pathname.replace(/\/+$/, '');
  const isFront = !path || /^\/(en|de|fr|it|es|ca)(\/index\.[^/]+)?$/i.test(path);
  const isRepository = hostname === REPOSITORIES && /^\/[^/]+\/[^/]+(\/tree\/[^/]+)?$/.test(path);
  const isFinePrint =
    LICENCES.includes(hostname) ||
    /impressum|license\.html|terms-of-use/i.test(path) ||
    path.startsWith('/articles/');
  return !isFront && !isRepository && !isFinePrint;
}

/** Links in files may be anything, such as a script. */
export const isWebAddress = (url: string | undefined): url is string =>
  /^https?:\/\//i.test(url ?? '') && URL.canParse(url as string);
