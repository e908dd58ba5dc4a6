// What the pages of places and connections tell, section by section, from the network's files. Pure. Entries are
// outside data: what they lack is passed over.
import { asText, isRecord, listOf } from '../../core/foreign-json.ts';
import { t } from '../../core/language/i18n.ts';
import { CONN_FLAG } from '../../extras/graph/graph-files.ts';
import type { GraphRows, GraphTourRow } from './graph-rows.ts';
import { kindLabel, kindOfId } from './place-kind.ts';
import { mediaGroups, type PhotoGroup, resolveMedia } from './place-photos.ts';

/** The file's own record of a place. */
export type GraphPlaceEntry = Readonly<Record<string, unknown>>;

/** Travelled from end a to end b, or back. */
export type Direction = 'a-b' | 'b-a';

/**
 * Fits a row of the tour table as it stands, so known tours need no conversion.
 */
export interface TourReference
  extends Pick<GraphTourRow, 'id' | 'name' | 'asc' | 'len' | 'traverse' | 'shape'> {
  /** The region's table lacks it: only its id is known. */
  readonly missing?: boolean;
  /**
   * Set for the tours of a connection; the lists of places leave it out.
   */
  readonly dir?: Direction;
}

export interface PlaceReference {
  readonly id: string;
  readonly kind: string;
  readonly name: string;
  /** The network has none for most forks and depots. */
  readonly hasNoPage?: boolean;
}

/** One way to a place, from one of the starts around it. */
export interface ReachRow {
  /**
   * The name and id of the area repeat in each row, because the nesting of area, point and way is
   * flattened.
   */
  readonly area: string;
  readonly areaId: string;
  readonly point: PlaceReference;
  readonly tour: TourReference;
  readonly way: 'skin' | 'lift_descent';
  /** Metres; 0 for unknown. */
  readonly len: number;
  /**
   * The climb of this way, which is read from the way and not from the tour's table row.
   */
  readonly asc: number;
  readonly nsrc: number;
}

/**
 * Serves destinations from a hut as well as tours that start at a place; both come from the
 * entry's `onward` list.
 */
export interface ObjectiveRow {
  readonly dest: string;
  readonly name: string;
  readonly ele: number;
  readonly asc: number;
  readonly tours: readonly TourReference[];
}

export interface DescentRow {
  readonly to: string;
  readonly name: string;
  readonly records: number;
  readonly evidence: string;
}

/**
 * Ties the key of a section to the type of its rows. `RowSection` is derived from it, so a new
 * kind of section begins with a line here.
 */
interface RowsOf {
  readonly reach: ReachRow;
  readonly ways: ReachRow;
  readonly onward: ObjectiveRow;
  readonly starts: ObjectiveRow;
  readonly passes: TourReference;
  readonly traverses: TourReference;
  readonly tours: TourReference;
  readonly descents: DescentRow;
  readonly also: PlaceReference;
  readonly from: PlaceReference;
  readonly to: PlaceReference;
  readonly caution: { readonly text: string };
}

export interface PhotoSection {
  readonly key: 'photos';
  /** English, as all titles here. */
  readonly title: string;
  readonly groups: readonly PhotoGroup[];
  readonly collapsed: boolean;
}

/**
 * A union with one member per key: once code has checked `key`, TypeScript knows the type of
 * `rows`.
 */
export type RowSection = {
  [Key in keyof RowsOf]: {
    readonly key: Key;
    readonly title: string;
    readonly rows: readonly RowsOf[Key][];
    /** Only where the heading tells it. */
    readonly count?: number;
    readonly collapsed: boolean;
  };
}[keyof RowsOf];

export type Section = RowSection | PhotoSection;

export interface PageModel {
  readonly id: string;
  readonly kind: string;
  readonly name: string;
  /** Metres; 0 for unknown. */
  readonly ele: number;
  readonly wd: string;
  readonly area: { readonly id: string; readonly name: string } | null;
  /**
   * Both coordinates are left out when the table lacks the place, and for connections.
   */
  readonly lon?: number;
  readonly lat?: number;
  readonly sections: readonly Section[];
}

/**
 * Sorts names by German rules, so that umlauts stand beside their base letters and not after z.
 */
const german = new Intl.Collator('de');
/**
 * Takes numeric text too: '12' gives 12, while 'x', undefined and Infinity give 0. Negative
 * numbers pass unchanged.
 */
const count = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0);
const records = (value: unknown) => listOf(value).filter(isRecord);

/** `told`: what a file calls it beside its id. A nameless place is called by its kind. */
const nameOf = (id: string, told: unknown, { places }: GraphRows): string =>
  asText(told) || places.get(id)?.name || t(kindLabel(kindOfId(id))) || id;

/**
 * An empty kind in the table falls back to the beginning of the id, so 'fork:u1' is a fork even
 * where no row tells of it.
 */
const placeReference = (id: string, told: unknown, rows: GraphRows): PlaceReference => ({
  id,
  kind: rows.places.get(id)?.kind || kindOfId(id),
  name: nameOf(id, told, rows),
});

function tourReference(id: unknown, { tours }: GraphRows): TourReference {
  const name = asText(id);
  return (
    tours.get(name) ?? {
      id: name,
      name,
      missing: true,
      asc: 0,
      len: 0,
      traverse: false,
      shape: '',
    }
  );
}

/** Ways on skins first. */
export function reachRows({ reach }: GraphPlaceEntry, rows: GraphRows): ReachRow[] {
  // Keeps the file's order of areas, points and ways. An area with two points of three ways each
  // gives six rows; one without points gives none.
  const all = records(reach).flatMap((area) =>
    records(area.points).flatMap((point) =>
      records(point.ways).map(
        (way): ReachRow => ({
          area: asText(area.name),
          areaId: asText(area.id),
          point: placeReference(asText(point.id), point.name, rows),
          tour: tourReference(way.tour, rows),
          way: way.kind === 'lift_descent' ? 'lift_descent' : 'skin',
          len: count(way.len),
          asc: count(way.asc),
          nsrc: count(way.nsrc),
        }),
      ),
    ),
  );
  // Two passes keep the file's order within each group: skin, lift, skin becomes first, third,
  // second.
  return [
    ...all.filter(({ way }) => way === 'skin'),
    ...all.filter(({ way }) => way === 'lift_descent'),
  ];
}

/** Those with the most tours first. */
const onwardRows = ({ onward }: GraphPlaceEntry, rows: GraphRows): ObjectiveRow[] =>
  records(onward)
    .map((item): ObjectiveRow => {
      // Unknown tours count in the sorting below as well, since `tourReference` keeps them. With
      // equal numbers the names decide, so the order doesn't hang on the file.
      const dest = asText(item.dest);
      return {
        dest,
        name: nameOf(dest, item.name, rows),
        ele: count(item.ele),
        asc: count(item.asc),
        tours: listOf(item.tours).map((id) => tourReference(id, rows)),
      };
    })
    .sort((a, b) => b.tours.length - a.tours.length || german.compare(a.name, b.name));

const descentRows = ({ descents }: GraphPlaceEntry, rows: GraphRows): DescentRow[] =>
  records(descents).map((item) => {
    const to = asText(item.to);
    return {
      to,
      name: nameOf(to, item.name, rows),
      records: count(item.records),
      evidence: asText(item.evidence),
    };
  });

/** The other places of the same spot, some of which have only an id. */
const alsoHere = ({ also_here: others }: GraphPlaceEntry, rows: GraphRows): PlaceReference[] =>
  listOf(others).map((item) =>
    isRecord(item)
      ? placeReference(asText(item.id), item.name, rows)
      : placeReference(asText(item), '', rows),
  );

const photoSection = (title: string, groups: readonly PhotoGroup[]): PhotoSection => ({
  key: 'photos',
  title,
  groups,
  collapsed: false,
});

/**
 * `Omit` on a union keeps the fields but loses the tie between `key` and `rows`, which is why
 * `withCount` needs a cast.
 */
type Counted = Omit<RowSection, 'count' | 'collapsed'>;

/**
 * The compiler no longer checks that the rows belong to the key, so whoever calls this must pair
 * them rightly.
 */
const withCount = (section: Counted, collapsed = false): Section =>
  ({ ...section, collapsed, count: section.rows.length }) as RowSection;

/**
 * The entry's own name and height come before those of the table, but the position is taken from
 * the table alone. Sections follow the entry's `kind`, not its id: an entry with just the id
 * 'hut:n1' becomes a 'place' and gets the sections of a start.
 */
export function placeModel(entry: GraphPlaceEntry, rows: GraphRows): PageModel {
  const id = asText(entry.id);
  const kind = asText(entry.kind) || 'place';
  const row = rows.places.get(id);
  const toursOf = (ids: unknown) => listOf(ids).map((tour) => tourReference(tour, rows));
  const photos = photoSection('Photos', mediaGroups(resolveMedia(entry.media, rows.photos)));
  const traverses = withCount(
    { key: 'traverses', title: 'Traverses that stop here', rows: toursOf(entry.traverses) },
    true,
  );

  // The order of these arrays is the order on the page. Empty sections stay in, so that the page
  // can say that nothing is mapped; `passes` is the exception.
  function sectionsOf(): Section[] {
    if (kind === 'hut') {
      const passes = toursOf(entry.passes);
      return [
        withCount({ key: 'reach', title: 'Ways to reach this hut', rows: reachRows(entry, rows) }),
        withCount({
          key: 'onward',
          title: 'Destinations from this hut',
          rows: onwardRows(entry, rows),
        }),
        photos,
        ...(passes.length
          ? [withCount({ key: 'passes', title: 'Tours that pass here', rows: passes }, true)]
          : []),
        traverses,
      ];
    }
    // The same rows as a hut's `reach`, under a key and title of their own.
    if (kind === 'summit' || kind === 'pass') {
      return [
        withCount({ key: 'ways', title: 'Ways up', rows: reachRows(entry, rows) }),
        withCount({
          key: 'descents',
          title: 'Other descents recorded from this objective',
          rows: descentRows(entry, rows),
        }),
        photos,
        traverses,
      ];
    }
    // Everything else lands here, such as car parks, stops, valleys and kinds nobody has listed.
    // Their `onward` list is read as the tours that start there.
    return [
      withCount({ key: 'starts', title: 'Tours that start here', rows: onwardRows(entry, rows) }),
      withCount({ key: 'also', title: 'Also here', rows: alsoHere(entry, rows) }),
      photos,
    ];
  }

  // The entry names its area by id, so the name has to come from the table or, failing that, from
  // the kind.
  const area = asText(entry.area);
  return {
    id,
    kind,
    sections: sectionsOf(),
    name: nameOf(id, entry.name, rows),
    ele: count(entry.ele) || (row?.ele ?? 0),
    wd: asText(entry.wd),
    area: area ? { id: area, name: nameOf(area, '', rows) } : null,
    ...(row && { lon: row.lon, lat: row.lat }),
  };
}

/** A valley that tours are grouped by. The network may not know it. */
export interface ValleyPlace {
  readonly id: string;
  readonly kind: string;
  readonly name: string;
  readonly wd?: string;
  readonly lon: number;
  readonly lat: number;
}

/**
 * For a valley without an entry: the position comes from the caller and the tours are shown in the
 * order given. The height of 0 means unknown.
 */
export function valleyModel(valley: ValleyPlace, tours: readonly GraphTourRow[]): PageModel {
  const { id, kind, name, wd = '', lon, lat } = valley;
  return {
    id,
    kind,
    name,
    wd,
    lon,
    lat,
    ele: 0,
    area: null,
    sections: [withCount({ key: 'tours', title: 'Tours that start here', rows: tours })],
  };
}

/** By the places that each tour names: most stretches end at forks, which none does. */
function toursOver(
  a: string,
  b: string,
  { tourRows }: Pick<GraphRows, 'tourRows'>,
): { readonly id: string; readonly dir: Direction }[] {
  // Looks for a and b as direct neighbours in the chain. In parking, hut, summit the stretch hut
  // to summit gives 'a-b', its reverse 'b-a', and parking to summit nothing, as the hut lies
  // between.
  return tourRows.flatMap(({ id, start, via, dest }) => {
    const chain = [start, ...via, dest];
    const dir = chain.reduce<Direction | null>((found, place, i) => {
      // The first hit wins, so a tour that goes out and back over the stretch is listed once, with
      // its first direction. The first place has no neighbour before it.
      if (found || i === 0) return found;
      if (chain[i - 1] === a && place === b) return 'a-b';
      return chain[i - 1] === b && place === a ? 'b-a' : null;
    }, null);
    return dir ? [{ id, dir }] : [];
  });
}

/** What the map's ribbons know of one connection. */
export interface ConnectionFacts {
  readonly id: string | number;
  readonly a: string;
  readonly b: string;
  /** Bits of `CONN_FLAG`, or a record that tells the caution in words. */
  readonly flags?: unknown;
}

function directed(conn: ConnectionFacts, connTours: unknown, rows: GraphRows) {
  const { fwd, back } = isRecord(connTours) ? connTours : {};
  // One list is enough to trust the network's answer, even an empty one; the chains are read when
  // neither is there.
  if (!Array.isArray(fwd) && !Array.isArray(back)) return toursOver(conn.a, conn.b, rows);
  const forward = new Set(listOf(fwd).map(asText));
  // The set drops repeats but keeps the first position: back [a] and fwd [b, a] give a, then b,
  // both 'a-b', because forward wins for a tour in both lists.
  return [...new Set([...listOf(back).map(asText), ...forward])].map((id) => ({
    id,
    dir: forward.has(id) ? ('a-b' as const) : ('b-a' as const),
  }));
}

function cautionText(flags: unknown): string | null {
  if (isRecord(flags) && typeof flags.caution === 'string' && flags.caution) return flags.caution;
  // Flags that are missing or no number turn into 0 in the bitwise step, so they give no warning.
  // In a record, `caution` must be exactly true or a text that isn't empty.
  const isOn = isRecord(flags) ? flags.caution === true : (Number(flags) & CONN_FLAG.caution) > 0;
  return isOn ? 'Network caution on this stretch: see the tour page.' : null;
}

export function connectionModel(
  conn: ConnectionFacts,
  {
    aEntry,
    bEntry,
    idx,
    connTours,
  }: {
    readonly aEntry: GraphPlaceEntry | null;
    readonly bEntry: GraphPlaceEntry | null;
    readonly idx: GraphRows;
    /** Which tours lead over it either way, as the network lists them. */
    readonly connTours: unknown;
  },
): PageModel {
  // An end without an entry still gets a name, from the table or its kind, but is marked as having
  // no page to open.
  const endOf = (id: string, entry: GraphPlaceEntry | null): PlaceReference => ({
    ...placeReference(id, entry?.name, idx),
    hasNoPage: !entry,
  });
  const [from, to] = [endOf(conn.a, aEntry), endOf(conn.b, bEntry)];
  // Spreads into a new object, because `dir` belongs to this connection and must not end up in the
  // shared row of the table.
  const tours = directed(conn, connTours, idx).map(({ id, dir }) => ({
    ...tourReference(id, idx),
    dir,
  }));
  // Photos hang on the two ends, not on the stretch, so both are searched and those placed 'along'
  // are kept.
  const photos = [aEntry, bEntry].flatMap((entry) => resolveMedia(entry?.media, idx.photos));
  const groups = mediaGroups(photos.filter(({ placement }) => placement === 'along'));
  const caution = cautionText(conn.flags);
  return {
    id: String(conn.id),
    kind: 'connection',
    name: `${from.name} → ${to.name}`,
    ele: 0,
    wd: '',
    area: null,
    sections: [
      { key: 'from', title: 'Where it comes from', rows: [from], collapsed: false },
      { key: 'to', title: 'Where it goes', rows: [to], collapsed: false },
      { key: 'tours', title: 'Tours over this stretch', rows: tours, collapsed: false },
      {
        key: 'caution',
        title: 'Network caution flags',
        rows: caution ? [{ text: caution }] : [],
        collapsed: !caution,
      },
      photoSection('Photos along this stretch', groups),
    ],
  };
}
