// Tours that people have shared on the site, and the reader's own: lists them for the search, and opens them.
import { BASE } from '../../core/address/urlstate.ts';
import { copyText } from '../../core/clipboard.ts';
import { errorText, t } from '../../core/language/i18n.ts';
import { fetchJSON } from '../../core/net/fetches.ts';
import { readText } from '../../core/net/netcache.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { addressOf } from '../../core/published.ts';
import type { KeptDraft, TourDrafts } from '../../editor/document/drafts.ts';
import { readSharedTour } from '../../editor/files/read-tour-file.ts';
import type { SearchTourRow } from '../../places/search/tour-rows.ts';
import { legs } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { LinkedView } from '../sheets/open-names.ts';
import type { ShellContext } from '../shell-context.ts';
import { applyTourView } from './map-look.ts';
import { linkedId, publishTour } from './publish-tour.ts';
import { ownRows, publishedRows, type TourRow } from './search-rows.ts';
import { showRangeOf } from './show-range.ts';
import type { TourDoor } from './tour-door.ts';
import { type Patient, TourRefusal } from './tour-stage.ts';
import type { OpenTour } from './tour-view.ts';

const SAID_MS = 5000;
const LINK_MS = 6000;

const startOf = (tour: TourDocument) => legs(tour)[0].geometry.coordinates[0];

export interface PublishedTours {
  /** `show` hears the list whenever it is read; a failed read leaves the last one. */
  loadPublishedTours(show?: (rows: readonly TourRow[]) => void): Promise<void>;
  /** The same list for who asks once. Rejects when it cannot be read. */
  sharedTours(): Promise<readonly TourRow[]>;
  /** As they were when they were last read. */
  ownTours(): readonly TourRow[];
  readOwnTours(): Promise<void>;
  openTour(row: SearchTourRow): Promise<void>;
  /**
   * `linked`: the address that opened the map names it, and its view counts more than the one saved with the tour.
   * `kept` is its text as a phone has it, for when the site's can't be read.
   */
  openPublishedTour(
    slug: string,
    options?: { readonly linked?: LinkedView; readonly name?: string; readonly kept?: string },
  ): Promise<void>;
  /** Tells the reader how it went. Answers the tour's link, or null where it failed. */
  publishTourToR2(slug: string, tour: TourDocument): Promise<string | null>;
}

export function createPublishedTours(
  ctx: ShellContext,
  door: TourDoor,
  drafts: TourDrafts,
  preferImagery: (id: string) => Promise<void>,
): PublishedTours {
  const { env, map, neighbours, runtime } = ctx;
  const { phone } = neighbours;
  let showList: (rows: readonly TourRow[]) => void = () => {};

  let own: readonly KeptDraft[] = [];

  async function readList(): Promise<readonly TourRow[] | null> {
    const read = (path: string) => fetchJSON(BASE + path, 'shared tours', { cache: 'no-cache' });
    // Where only files are served, the list is one of them.
    return publishedRows(await read('api/tours').catch(() => read(addressOf('sharedTours'))));
  }

  async function loadPublishedTours(show = showList): Promise<void> {
    showList = show;
    const rows = await readList();
    if (rows) show(rows);
  }

  async function readTour(slug: string, patient: Patient, kept?: string): Promise<TourDocument> {
    const read = () =>
      readText(BASE + addressOf('sharedTour', slug), { init: { cache: 'reload' } });
    const tourIn = (text: string) => {
      const tour = readSharedTour(text);
      tour.velmora.id = linkedId(runtime, slug, tour);
      if (!legs(tour).length) throw new Error('a tour without a way');
      return tour;
    };
    // Its author may have led it around a loaded slope since the phone app has kept it.
    if (kept) {
      const now = read().then(tourIn);
      return now.catch(() => tourIn(kept));
    }
    const text = await untilAnswered(read, patient);
    if (text === null) throw new TourRefusal(t('tour not found'));
    return tourIn(text);
  }

  /** Ground seen from far out has no covers: whoever comes from there gets the tour's on the way. */
  async function showLook({ velmora }: TourDocument, isWanted: Patient['isWanted']): Promise<void> {
    while (map.ovShowing() && isWanted()) {
      await new Promise<void>((drawn) => {
        const stop = map.view.onFrame(() => {
          stop();
          drawn();
        });
      });
    }
    if (!isWanted()) return;
    await applyTourView(ctx, velmora.view, preferImagery);
    neighbours.mapOv.syncUrl(); // which keeps what is only for the moment to itself
  }

  const openPublishedTour: PublishedTours['openPublishedTour'] = async (
    slug,
    { linked, name: title = '', kept } = {},
  ) => {
    const { show } = await door.stage();
    const shown: OpenTour = { title, name: { kind: 'shared', id: slug } };
    await show(
      shown,
      async (patient) => {
        const tour = await readTour(slug, patient, kept);
        shown.about = { published: tour.velmora.updated };
        return {
          start: startOf(tour),
          document: () => tour,
          link: `${slug}.tour`,
          opening() {
            // Back from the editor, the map has the layer that the reader has chosen since.
            if (linked?.hasLayer || shown.isKnown) return;
            showLook(tour, patient.isWanted).catch((error) =>
              console.warn("the tour's map", error),
            );
          },
        };
      },
      { isPlaced: linked?.hasCamera },
    );
  };

  return {
    loadPublishedTours,
    sharedTours: async () => (await readList()) ?? [],
    openPublishedTour,
    ownTours: () => ownRows(own.map(({ draft }) => draft.doc)),
    async readOwnTours() {
      own = await drafts.list();
    },

    async openTour({ slug, id, name }) {
      if (slug) {
        await openPublishedTour(slug, { name });
        return;
      }
      const draft = own.find((each) => each.draft.doc.velmora.id === id)?.draft;
      if (!draft) return;
      showRangeOf(ctx, startOf(draft.doc));
      await door.open(draft);
      door.editor?.files.fit();
    },

    async publishTourToR2(slug, tour) {
      const parts = { address: `${phone.site}${BASE}api/tour`, local: runtime.local };
      try {
        const publishing = publishTour(parts, slug, tour);
        const copying = copyText(publishing);
        const url = await publishing;
        const isCopied = await copying;
        const text = isCopied
          ? 'Published for everybody — link copied: {url}'
          : 'Published for everybody: {url}';
        env.toast(t(text, { url }), LINK_MS);
        void loadPublishedTours().catch(() => {}); // the search keeps its list
        return url;
      } catch (error) {
        const reason = errorText(error, 'the service is not answering properly');
        env.toast(t('Publish failed: {reason}', { reason }), SAID_MS);
        return null;
      }
    },
  };
}
