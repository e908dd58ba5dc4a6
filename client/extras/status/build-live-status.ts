// Turns what a resort tells of itself into a status document. A mapping that people have checked says which lines
// on the map each of its lifts and runs is.
import { siteMs } from '../../core/days/site-clock.ts';
import { viennaStamp } from '../../core/days/vienna-clock.ts';
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import { unescapeMarkup } from '../../core/markup.ts';
import {
  isOutdated,
  type OpenCount,
  type RowState,
  type StatusDocument,
  type StatusPoiRow,
  type StatusRow,
} from './status-document.ts';

interface MappedItem {
  readonly k?: readonly string[];
  readonly pos?: unknown;
}

type MappedItems = Readonly<Record<string, MappedItem>>;

/** Its items go by the ids of the resort's feed. */
export interface LiveStatusMapping {
  readonly v: number;
  readonly slug: string;
  readonly name: string;
  readonly site?: string;
  readonly sids: readonly string[];
  readonly lifts?: MappedItems;
  readonly pistes?: MappedItems;
  readonly pois?: MappedItems;
}

interface FeedItem {
  readonly id: string;
  readonly title: string;
  readonly state: RowState;
  readonly subtitle: string;
  readonly length: unknown;
}

/** Resorts add how far or why: "open_groomed", "closed_avalanche". What is in preparation is neither. */
function stateOf(word: string): RowState {
  if (/^(partially_)?open/.test(word)) return 'o';
  return word.startsWith('closed') ? 'c' : 'u';
}

const own = <Value>(record: Readonly<Record<string, Value>> | undefined, key: string) =>
  record && Object.hasOwn(record, key) ? record[key] : undefined;

const recordOf = (value: unknown) => (isRecord(value) ? value : {});

/** Also without the blanks that were meant to keep words together. */
const plain = (value: unknown) => unescapeMarkup(asText(value)).trim();

function readItem(value: unknown): FeedItem {
  const item = recordOf(value);
  const popup = recordOf(item.popup);
  return {
    id: asText(popup.oid || asText(item.id).split('_').at(-1)),
    title: plain(popup.title),
    state: stateOf(asText(item.status || popup.status)),
    subtitle: plain(item.subtitle),
    length: recordOf(popup['additional-info']).length,
  };
}

const readItems = (list: unknown) => listOf(list).map(readItem);

function isSkiRoute({ subtitle }: FeedItem): boolean {
  const kind = subtitle.toLowerCase();
  return /^(skiroute|ski routes)/.test(kind) || (/ski route/.test(kind) && !/slope/.test(kind));
}

/** Names of the groups of points as the text has them: a parsed object puts names like "12" first. */
function groupNames(pois: Readonly<Record<string, unknown>>, feedText: string): string[] {
  const marked = feedText.replace(/"((?:[^"\\]|\\.)*)"(\s*:)?/g, (written, name, colon) =>
    colon ? `"_${name}"${colon}` : written,
  );
  const written = marked ? recordOf(recordOf(JSON.parse(marked))._pois) : {};
  const inOrder = Object.keys(written).map((name) => name.slice(1));
  return [...new Set([...inOrder, ...Object.keys(pois)])];
}

const count = (rows: readonly StatusRow[]): OpenCount => {
  const ofState = (state: RowState) => rows.filter(({ s }) => s === state).length;
  return { open: ofState('o'), total: rows.length, unknown: ofState('u') };
};

/** `feedText` is the feed as it came. Throws for a mapping of another version: its ids may mean something else. */
export function buildLiveStatus(
  mapping: LiveStatusMapping,
  feed: unknown,
  nowMs: number,
  feedText = '',
): StatusDocument {
  const { v, slug, name, site, sids } = recordOf(mapping) as Partial<LiveStatusMapping>;
  if (v !== 1 || !slug || !name || !Array.isArray(sids)) {
    throw new Error('unsupported live status mapping');
  }
  const { lifts, slopes, pois, lastUpdate } = recordOf(feed);
  const states = new Map<string, 'o' | 'c'>();

  function rowOf({ id, title, state, subtitle, length }: FeedItem, items?: MappedItems): StatusRow {
    const keys = own(items, id)?.k ?? [];
    // One open part of a line is enough for it.
    for (const key of keys) if (state !== 'u' && states.get(key) !== 'o') states.set(key, state);
    return {
      t: title,
      s: state,
      y: subtitle,
      ...(length ? { l: length } : {}),
      ...(keys.length && { k: keys }),
    };
  }

  const runs = readItems(slopes);
  const rows = {
    lifts: readItems(lifts).map((item) => rowOf(item, mapping.lifts)),
    pistes: runs.filter((run) => !isSkiRoute(run)).map((item) => rowOf(item, mapping.pistes)),
    routes: runs.filter(isSkiRoute).map((item) => rowOf(item, mapping.pistes)),
  };
  const groups = recordOf(pois);
  const points = groupNames(groups, feedText).flatMap((group) => readItems(own(groups, group)));
  const updated = asText(lastUpdate);
  return {
    v,
    slug,
    name,
    sids,
    credit: { name, url: site },
    updated,
    fetched: viennaStamp(siteMs(nowMs)),
    stale: isOutdated(updated, nowMs),
    counts: { lifts: count(rows.lifts), pistes: count(rows.pistes), routes: count(rows.routes) },
    f: Object.fromEntries([...states].sort(([a], [b]) => a.localeCompare(b))),
    ...rows,
    pois: points.map(({ id, title, subtitle, state }): StatusPoiRow => {
      const pos = own(mapping.pois, id)?.pos;
      return { t: title, c: subtitle, s: state, ...(pos !== undefined && { p: pos }) };
    }),
  };
}
