// Tours that people have shared on the site, and the reader's own: lists them for the search, and opens them.
import { BASE, pushPath } from '../../core/address/urlstate.ts';
import { copyText } from '../../core/clipboard.ts';
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { failWords, readText } from '../../core/net/netcache.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { keptDrafts, readDraft } from '../../editor/document/draft.ts';
import { regionOfLon } from '../../geo/regions.ts';
import type { SearchTourRow } from '../../places/search/tour-rows.ts';
import { legs } from '../../route/document/read.ts';
import { parse, serialize } from '../../route/document/text.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { ShellContext } from '../shell-context.ts';
import { applyTourView } from './map-look.ts';
import { publishTour } from './publish-tour.ts';
import { ownRows, publishedRows, type TourRow } from './search-rows.ts';
import type { TourDoor } from './tour-door.ts';
import { createTourView } from './tour-view.ts';

const SAID_MS = 5000;
const LINK_MS = 6000;

export interface PublishedTours {
  /** `show` hears the list whenever it is read; a failed read leaves the last one. */
  loadPublishedTours(show?: (rows: readonly TourRow[]) => void): Promise<void>;
  ownTours(): readonly TourRow[];
  openTour(row: SearchTourRow): Promise<void>;
  /** `pushUrl` puts the tour's link into the address. True once the tour shows. */
  openPublishedTour(
    slug: string,
    options?: { readonly pushUrl?: boolean; readonly name?: string },
  ): Promise<boolean>;
  /** Tells the reader how it went. */
  publishTourToR2(slug: string, tour: TourDocument): Promise<void>;
}

/** Also puts the view of a tour into the page. */
export function createPublishedTours(
  ctx: ShellContext,
  door: TourDoor,
  preferImagery: (id: string) => Promise<void>,
): PublishedTours {
  const { S, env, map, neighbours, overlays, runtime } = ctx;
  const view = createTourView(ctx, door, (slug) => void openPublishedTour(slug));
  neighbours.tourView = view;
  let picks = 0;
  let showList: (rows: readonly TourRow[]) => void = () => {};

  const ownDrafts = () => [readDraft(runtime) ?? [], keptDrafts(runtime)].flat();

  async function loadPublishedTours(show = showList): Promise<void> {
    showList = show;
    const read = (path: string) => fetchJSON(BASE + path, 'shared tours', { cache: 'no-cache' });
    // Where only files are served, the list is one of them.
    const rows = publishedRows(await read('api/tours').catch(() => read('tour/index.json')));
    if (rows) show(rows);
  }

  /** For as long as it is wanted: a train leaves its tunnel. */
  async function readTour(slug: string, isWanted: () => boolean): Promise<TourDocument> {
    let isTold = false;
    const read = () =>
      readText(`${BASE}tour/${slug}.tour`, {}).catch((error) => {
        const isMissing = error.status === 404;
        if (!isMissing && !isTold && isWanted()) env.toast(t(failWords(error)), SAID_MS);
        isTold = true;
        throw error;
      });
    const text = await untilAnswered(read, { clock: runtime, isWanted });
    if (text === null) throw new Error('tour not found');
    const tour = parse(text);
    if (!legs(tour).length) throw new Error('a tour without a way');
    return tour;
  }

  const getEditor = (isWanted: () => boolean) =>
    untilAnswered(
      async () => {
        const editor = await door.load();
        if (!editor) throw new Error('the editor did not load');
        return editor;
      },
      { clock: runtime, isWanted },
    );

  /** Into the entry that open panels share, so that closing the panel leads back to the address before. */
  function nameInAddress(slug: string): void {
    // What is read by a relative address would be looked for one folder deeper.
    if (!document.querySelector('base')) {
      const base = h('base');
      base.href = BASE;
      document.head.append(base);
    }
    pushPath(`${BASE}tour/${slug}`, history.state, { replace: overlays.entry, keepCamera: true });
  }

  function showRange(tour: TourDocument): void {
    const [[lon]] = legs(tour)[0].geometry.coordinates;
    const range = regionOfLon(lon);
    if (range !== S.region?.id) void ctx.switchRegion(range);
  }

  /** Ground seen from far out has no covers: whoever comes from there gets the tour's on the way. */
  async function showLook({ velmora }: TourDocument, isWanted: () => boolean): Promise<void> {
    while (map.ovShowing() && isWanted()) {
      await new Promise<void>((drawn) => {
        const stop = map.view.onFrame(() => {
          stop();
          drawn();
        });
      });
    }
    if (isWanted()) await applyTourView(ctx, velmora.view, preferImagery);
  }

  async function openPublishedTour(
    slug: string,
    { pushUrl = false, name = '' } = {},
  ): Promise<boolean> {
    if (door.active) {
      env.toast(t('Close the tour editor to view another tour'), SAID_MS);
      return false;
    }
    const pick = ++picks;
    const isWanted = () => pick === picks && view.tv.on && !door.active;
    neighbours.spot.closeReadout();
    neighbours.mapOv.closeCard();
    view.showTourView(name);
    try {
      const [tour, editor] = await Promise.all([readTour(slug, isWanted), getEditor(isWanted)]);
      if (!editor || !isWanted()) return false;
      showRange(tour);
      showLook(tour, isWanted).catch((error) => console.warn("the tour's map", error));
      editor.viewMode(true);
      const file = { name: `${slug}.tour`, text: async () => serialize(tour) };
      await editor.openFile(file, { result: true });
      if (!isWanted()) return false;
      if (editor.doc.velmora.id !== tour.velmora.id) throw new Error('the editor refused it');
      view.showTourView();
      editor.files.fit(); // above the panel, which is higher by now
      if (pushUrl) nameInAddress(slug);
      return true;
    } catch (error) {
      if (!isWanted()) return false;
      console.warn('the shared tour', slug, error);
      ctx.closeSheet('sheetMeasure');
      const isMissing = (error as Error).message === 'tour not found';
      env.toast(t(isMissing ? 'tour not found' : 'could not open that tour'), SAID_MS);
      return false;
    }
  }

  return {
    loadPublishedTours,
    openPublishedTour,
    ownTours: () => ownRows(ownDrafts().map(({ doc }) => doc)),

    async openTour({ slug, id, name }) {
      if (slug) {
        await openPublishedTour(slug, { pushUrl: true, name });
        return;
      }
      const draft = ownDrafts().find(({ doc }) => doc.velmora.id === id);
      if (!draft) return;
      showRange(draft.doc);
      await door.open(draft);
      door.editor?.files.fit();
    },

    async publishTourToR2(slug, tour) {
      const parts = { address: `${BASE}api/tour`, local: runtime.local };
      try {
        const url = await publishTour(parts, slug, tour);
        const isCopied = await copyText(url);
        const text = isCopied ? 'Published — link copied: {url}' : 'Published: {url}';
        env.toast(t(text, { url }), LINK_MS);
        void loadPublishedTours().catch(() => {}); // the search keeps its list
      } catch (error) {
        const reason = t((error as Error).message);
        env.toast(t('Publish failed: {reason}', { reason }), SAID_MS);
      }
    },
  };
}
