// Opens the pages of places and connections in one panel, one after the other: the last one that was asked for shows.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { missingPart } from '../../core/missing-part.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import { connectionRecords } from '../../extras/graph/graph-files.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import { tileKey } from '../../geo/overlay-tiles.ts';
import type { HutOnPage } from '../../map/ports/extras.ts';
import type { WikiInfo } from '../../places/card/wiki-text.ts';
import type { GraphRows, GraphTourRow } from './graph-rows.ts';
import { type PageLink, writeLink } from './page-link.ts';
import type { PageDay } from './page-rows.ts';
import type { PlaceData } from './place-data.ts';
import {
  type ConnectionFacts,
  connectionModel,
  type PageModel,
  placeModel,
  type ValleyPlace,
  valleyModel,
} from './place-model.ts';
import { renderPlacePage, repaintPlacePage } from './place-page.ts';
import { hasReferences } from './place-photos.ts';

export interface PlacePagesHost {
  readonly body: HTMLElement;
  /** What kind of thing the panel tells of. */
  readonly heading: HTMLElement;
  readonly data: PlaceData;
  /** Opens the panel, which may be open, for a page that is on its way. */
  open(link: PageLink): void;
  isOpen(): boolean;
  /** YYYY-MM-DD; null while no day is shown. */
  date(): string | null;
  isOffline(): boolean;
  readonly loadWiki?: (wd: string) => Promise<WikiInfo>;
  /** Shows a tour on the map. */
  openTour(tour: GraphTourRow, folder: string): void;
  /** It shows. */
  shown(page: PlaceOnPage): void;
  /** With the name on the map, which may lack it. */
  flyTo(at: LonLat, place: Pick<PageModel, 'name' | 'kind'>): void;
  /** What the map's sign tells of a hut. */
  hut(id: string, at: LonLat): Promise<HutOnPage | null>;
}

export interface PlaceOnPage {
  /** Undefined for unknown. */
  readonly at?: LonLat;
  /** The id of a connection; null for a place. */
  readonly connection: string | number | null;
}

export interface PlaceOptions {
  /** The folder of the region's network. */
  readonly region: string;
  /** Of a valley that the network doesn't know, with the tours that were grouped by it. */
  readonly valley?: ValleyPlace;
  readonly tours?: readonly GraphTourRow[];
  /** Shows what else is known of the place, where its page can't be read. */
  readonly instead?: () => void;
}

/** A connection as the map's ribbons hold it; the first point of its lines tells where it lies. */
export interface RibbonConnection extends ConnectionFacts {
  readonly lines?: readonly (readonly (readonly [lon: number, lat: number])[])[];
}

export interface PlacePages {
  /** All answer whether the page was drawn. */
  openPlacePage(id: string, options: PlaceOptions): Promise<boolean>;
  openConnectionPage(
    conn: RibbonConnection,
    options: { readonly region: string },
  ): Promise<boolean>;
  /** As an address names it. */
  openLink(link: PageLink): Promise<boolean>;
  /** Where the shown place lies; undefined for unknown. */
  readonly at: LonLat | undefined;
  /** The shown place; null for a connection, and where nobody knows where it lies. */
  readonly place: (Pick<PageModel, 'name' | 'kind' | 'ele'> & PlacePoint) | null;
  /** Another day is on the map. */
  refreshDay(): Promise<void>;
  /** The panel has closed: nothing that is still on its way shows any more. */
  closed(): void;
}

interface PlacePoint {
  readonly lon: number;
  readonly lat: number;
}

interface Found extends PlaceOnPage {
  readonly model: PageModel;
  readonly rows: GraphRows;
  readonly hut?: HutOnPage | null;
}

export function createPlacePages(host: PlacePagesHost): PlacePages {
  const { body, heading, data } = host;
  /** Valleys that only suggestions know, by their links: a step back leads to them too. */
  const valleys = new Map<string, PlaceOptions>();
  /** By the links of pages: how far each was scrolled, and which of its rows was pressed. */
  const left = new Map<string, { readonly scrollPx: number; readonly row: number }>();
  let opens = 0;
  let shown: (Found & { readonly link: PageLink }) | null = null;

  const dayOf = (region: string, date: string | null): PageDay => ({
    date,
    recordOf: (tourId) => data.dayRecord(region, date, tourId),
  });

  function tell(title: string, ...content: readonly (Node | string)[]): void {
    heading.textContent = title;
    body.replaceChildren(...content);
    body.scrollTop = 0;
  }

  async function openPage(
    link: PageLink,
    find: () => Promise<Found | null>,
    isStep: boolean,
    instead?: () => void,
  ): Promise<boolean> {
    const { region } = link;
    if (!region) return false;
    const open = ++opens;
    const isNewest = () => open === opens;
    const hadFocus = body.contains(document.activeElement);
    host.open(link);
    shown = null;
    tell(t('Place'), h('p', 'tg-msg', h('span', 'spinner'), t('Loading...')));
    body.ariaBusy = 'true';
    const [found] = await Promise.all([
      find().catch((error: unknown) => {
        console.warn('the page of a place', error);
        return null;
      }),
      data.loadDay(region, host.date()),
    ]);
    if (!isNewest()) return false;
    body.ariaBusy = null;
    if (!found) {
      if (instead) instead();
      else tellMissing(region, isNewest, () => void openPage(link, find, isStep));
      return false;
    }
    const { model, at, hut } = found;
    shown = { ...found, link };
    heading.textContent = t(model.kind === 'connection' ? 'Connection' : 'Place');
    // The map may show another day by now, whose table is still on its way.
    const date = host.date();
    const showOnMap = () => {
      if (at) host.flyTo(at, model);
      hut?.open();
    };
    renderPlacePage(body, model, {
      day: dayOf(region, date),
      loadWiki: host.loadWiki,
      facts: hut?.facts,
      ...(at && { showOnMap }),
    });
    host.shown(found);
    if (!data.dayNow(region, date)) void refreshDay();
    const isBack = isStep && comeBack(link);
    if (!isBack && hadFocus) body.querySelector<HTMLElement>('.tg-head')?.focus();
    return true;
  }

  const rowsOf = () => [...body.querySelectorAll<HTMLElement>('[data-tour], [data-place]')];

  /** A step back leads to the row that was pressed there. */
  function comeBack(link: PageLink): boolean {
    const last = left.get(writeLink(link));
    const row = last && rowsOf()[last.row];
    if (!row) return false;
    const block = row.closest('details');
    if (block) block.open = true;
    if (row.hidden) block?.querySelector<HTMLElement>('.tg-all')?.click();
    body.scrollTop = last.scrollPx;
    row.focus({ preventScroll: true });
    return true;
  }

  function tellMissing(region: string, isNewest: () => boolean, again: () => void): void {
    if (!data.hasFailed(region)) {
      tell(t('Place'), h('p', 'tg-msg', t('This place is not in the tour graph for this region.')));
      return;
    }
    const retry = h('button', 'btn', t('Try again'));
    retry.addEventListener('click', () => {
      data.retry();
      again();
    });
    const why = missingPart(
      { offline: host.isOffline() },
      'This page could not be read right now.',
    );
    tell(t('Place'), h('p', 'tg-msg', why), retry);
    const stop = whenOnline(() => {
      stop();
      if (isNewest()) again();
    });
  }

  /** Entries name most of their photos by number only. */
  async function withPhotos(region: string, rows: GraphRows, ...entries: (unknown | null)[]) {
    const needs = entries.some((entry) =>
      hasReferences((entry as { readonly media?: unknown } | null)?.media),
    );
    return needs ? { ...rows, photos: await data.loadPhotos(region) } : rows;
  }

  async function findPlace(id: string, options: PlaceOptions): Promise<Found | null> {
    const { region, valley, tours = [] } = options;
    const [rows, entry] = await Promise.all([
      data.loadGraphRows(region),
      data.loadPlace(region, id),
    ]);
    if (!rows || (!entry && !valley)) return null;
    const { lon, lat } = rows.places.get(id) ?? valley ?? {};
    const at: LonLat | undefined = lon === undefined || lat === undefined ? undefined : [lon, lat];
    const found = { rows, at, connection: null };
    if (entry) {
      const [hut, withMedia] = await Promise.all([
        at && entry.kind === 'hut' ? host.hut(id, at) : null,
        withPhotos(region, rows, entry),
      ]);
      return { ...found, hut, model: placeModel(entry, withMedia) };
    }
    valleys.set(writeLink({ region, place: id }), options);
    return { ...found, model: valleyModel(valley as ValleyPlace, tours) };
  }

  async function findConnection(conn: RibbonConnection, region: string): Promise<Found | null> {
    const [rows, aEntry, bEntry, connTours] = await Promise.all([
      data.loadGraphRows(region),
      data.loadPlace(region, conn.a),
      data.loadPlace(region, conn.b),
      data.loadConnTours(region, conn.id),
    ]);
    if (!rows) return null;
    const idx = await withPhotos(region, rows, aEntry, bEntry);
    const model = connectionModel(conn, { aEntry, bEntry, idx, connTours });
    const [line = []] = conn.lines ?? [];
    return { model, rows, at: line[line.length >> 1], connection: conn.id };
  }

  function openPlace(id: string, options: PlaceOptions, isStep = false): Promise<boolean> {
    const link = { region: options.region, place: id };
    return openPage(link, () => findPlace(id, options), isStep, options.instead);
  }

  const optionsFor = (region: string, place: string): PlaceOptions =>
    valleys.get(writeLink({ region, place })) ?? { region };

  function openLink(link: PageLink): Promise<boolean> {
    const { region } = link;
    if ('place' in link) {
      return openPlace(link.place, optionsFor(region, link.place), true);
    }
    return openPage(
      link,
      async () => {
        const tile = await data.loadConnections(region, link.tile);
        const conn = connectionRecords(tile).find(({ id }) => String(id) === link.conn);
        return conn ? findConnection(conn, region) : null;
      },
      true,
    );
  }

  body.addEventListener('click', ({ target }) => {
    const row = (target as Element).closest<HTMLElement>('[data-tour], [data-place]');
    if (!row || !shown) return;
    const { link, rows } = shown;
    const { region } = link;
    left.set(writeLink(link), { scrollPx: body.scrollTop, row: rowsOf().indexOf(row) });
    const { tour = '', place } = row.dataset;
    const found = rows.tours.get(tour);
    if (place) void openPlace(place, optionsFor(region, place));
    else if (found) host.openTour(found, region);
  });

  async function refreshDay(): Promise<void> {
    const page = shown;
    if (!page || !host.isOpen()) return;
    const date = host.date();
    const { region } = page.link;
    await data.loadDay(region, date);
    if (page !== shown || date !== host.date()) return;
    const focused = rowsOf().indexOf(document.activeElement as HTMLElement);
    repaintPlacePage(body, page.model, dayOf(region, date));
    rowsOf()[focused]?.focus({ preventScroll: true });
  }
  whenOnline(() => {
    if (shown && data.hasDayFailed(shown.link.region, host.date())) void refreshDay();
  });

  return {
    refreshDay,
    get at() {
      return shown?.at;
    },
    get place() {
      if (!shown?.at || shown.connection !== null) return null;
      const { name, kind, ele } = shown.model;
      const [lon, lat] = shown.at;
      return { name, kind, ele, lon, lat };
    },
    openPlacePage: (id, options) => openPlace(id, options),
    openLink,

    async openConnectionPage(conn, { region }) {
      const [first] = conn.lines?.[0] ?? [];
      if (!conn.a || !conn.b) return false;
      const tile = first ? tileKey(...first) : '';
      const link = { region, tile, conn: String(conn.id) };
      return openPage(link, () => findConnection(conn, region), false);
    },

    closed() {
      opens++;
      shown = null;
    },
  };
}
