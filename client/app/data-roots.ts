// Where each kind of published data is read from. The page's first script asks the same rules, since
// an early request only serves the exact address that is read later.
import { BETA_HOST_NAME, isPhoneCopy, LIVE_ORIGIN, SITE_HOST } from '../core/site.ts';

export interface PageFacts {
  /** The page's own address. */
  readonly location: Pick<Location, 'hostname' | 'origin' | 'pathname' | 'protocol'>;
  /** What relative addresses are resolved against. */
  readonly base: string;
  readonly query: { get(key: string): string | null };
  /** The phone app's runtime says so. */
  readonly isNative: boolean;
  /** Origin that the phone app takes its updates from, when one is stored. */
  readonly channel?: string | null;
}

const withoutSlash = (root: string) => root.replace(/\/$/, '');
const withoutSlashes = (root: string) => root.replace(/\/+$/, '');

/**
 * A root that the address names. Only a folder on a web server counts: a `data:` address would let a link put made-up
 * snow under this site's name, and behind a "?" or "#" every file would be one and the same, such as a tour that
 * somebody has published here.
 */
function namedRoot({ query, base, location }: PageFacts, key: string): string | undefined {
  const value = query.get(key);
  if (!value || /[?#]/.test(value)) return undefined;
  const protocol = URL.canParse(value, base) && new URL(value, base).protocol;
  const isServed = protocol === 'https:' || protocol === 'http:' || protocol === location.protocol;
  return isServed ? value : undefined;
}

/** Only the site's own: whatever tells of coverage names the operators alone as its source. */
function coverageRoot(page: PageFacts, site: string): string | null {
  if (page.query.get('coverage') === '') return null;
  const named = namedRoot(page, 'coverage') ?? '';
  const isOwn = named && !foreignHosts([named], page.base)[named];
  return `${withoutSlash(isOwn ? named : `${site}/coverage/v1`)}/`;
}

/** The hosts of those roots that are neither the page's nor the live site's. */
function foreignHosts(roots: readonly string[], base: string): Readonly<Record<string, string>> {
  const own = [new URL(base).host, SITE_HOST];
  const hosts = roots.map((root) => [root, new URL(root, base).host]);
  return Object.fromEntries(hosts.filter(([, host]) => !own.includes(host)));
}

export function dataRoots(page: PageFacts) {
  const { location } = page;
  const CHANNEL = page.channel || `https://${BETA_HOST_NAME}`;
  const isNativeBeta = page.isNative && isPhoneCopy(location) && CHANNEL.includes(BETA_HOST_NAME);
  const BETA_HOST = location.hostname === BETA_HOST_NAME || isNativeBeta;
  const isOneFolderDown = /^\/(beta\d*|tours)\//.test(location.pathname);
  const SITE = BETA_HOST ? LIVE_ORIGIN : isOneFolderDown ? '..' : '.';

  const data = namedRoot(page, 'data');
  const terrain = namedRoot(page, 'terrain');
  const TERRAIN = withoutSlash(terrain ?? `${SITE}/terrain`);
  const ownMerc = BETA_HOST && !terrain ? `${location.origin}/terrain/merc` : `${TERRAIN}/merc`;
  const ownStations = `${BETA_HOST ? location.origin : SITE}/data-stations`;
  const DATA_LIVE = withoutSlash(data ?? `${SITE}/data`);
  const DATA_ST = withoutSlash(namedRoot(page, 'data_st') ?? ownStations);
  const MERC_ROOT = withoutSlashes(namedRoot(page, 'merc') ?? ownMerc);
  const AVALANCHE = withoutSlash(namedRoot(page, 'avalanche') ?? `${SITE}/avalanche`);
  return {
    BETA_HOST,
    SITE,
    TERRAIN,
    MERC_ROOT,
    DATA_LIVE,
    /** The beta publisher's own tree, compared with the live one. */
    DATA_BETA:
      BETA_HOST && !data
        ? `${withoutSlashes(isNativeBeta ? CHANNEL : location.origin)}/data`
        : undefined,
    DATA_FIXTURE: `${SITE}/fixtures`,
    AVALANCHE,
    /** Forecasts of mobile coverage; an empty key in the address asks for none. */
    COVERAGE: coverageRoot(page, SITE),
    DATA_ST,
    FOREIGN: foreignHosts([DATA_LIVE, DATA_ST, AVALANCHE, TERRAIN, MERC_ROOT], page.base),
  };
}
