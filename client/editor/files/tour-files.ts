// The room of the tour editor that opens tours from files, writes them, and tells of the one on show.
import { errorText, t } from '../../core/language/i18n.ts';
import { fmtDuration } from '../../core/language/measures.ts';
import { refuseTooLarge } from '../../route/document/file-size.ts';
import { toGpx } from '../../route/document/gpx.ts';
import { touch } from '../../route/document/new-route.ts';
import { notes } from '../../route/document/notes.ts';
import { hasGaps, path } from '../../route/document/path.ts';
import { beginningOf, legs, pointsAlong } from '../../route/document/read.ts';
import { serialize } from '../../route/document/text.ts';
import { fileName, slug } from '../../route/document/title.ts';
import { MIME, type TourDocument } from '../../route/document/types.ts';
import { normView } from '../../route/document/view.ts';
import { pathStats } from '../../route/stats/path-stats.ts';
import { UNTITLED } from '../../tour/name/name-tour.ts';
import { joinGraphParts } from '../../tour/parts/by-slope.ts';
import { partKey } from '../../tour/parts/part.ts';
import { noSnowDataM, tourSummary } from '../../tour/summary.ts';
import { cliffWords } from '../checks/danger-words.ts';
import {
  dangerKnown,
  isGroundUnread,
  isPartUnrated,
  unsearchedWords,
} from '../checks/unsearched.ts';
import type { TourDraft } from '../document/drafts.ts';
import { awaitGround, cutFile } from '../legs/missing-ground.ts';
import { rulesFrom } from '../network/network-rules.ts';
import { tagRoute } from '../network/tag-route.ts';
import { variantChoices } from '../panel/tour-strip.ts';
import type { EditorContext, TourFiles } from '../rooms.ts';
import { isLookedAt } from '../state.ts';
import { readTourFile } from './read-tour-file.ts';
import { tellKeepers } from './tell-keepers.ts';
import { showOnGround, showWholeTour } from './whole-tour.ts';

const SAID_MS = 4000;

export function createTourFiles(ctx: EditorContext): TourFiles {
  const { host, rooms, state, terrain } = ctx;
  let opening = 0;
  let committed = 0;

  /** One step back from the tour that was in the editor. False when another has taken its place meanwhile. */
  async function put({ doc, start }: TourDraft, own: number): Promise<boolean> {
    rooms.history.replace({ doc, start });
    committed = own;
    // The ground may take long to come, and what is drawn meanwhile goes into this tour.
    ctx.changed();
    rooms.route.drawPaint();
    const points = pointsAlong(legs(doc));
    await showOnGround(ctx, terrain.ensure(points));
    // Or a step back has taken it away.
    if (own !== committed || state.doc !== doc) return false;
    cutFile(ctx);
    state.samples.clear();
    ctx.changed();
    rooms.route.drawPaint();
    void rooms.reading.rebuildStale();
    void awaitGround(ctx);
    return true;
  }

  async function openKept(draft: TourDraft): Promise<void> {
    const from = beginningOf(draft.doc);
    if (from) host.showRange([from]);
    await put(draft, ++opening);
  }

  async function open(file: Parameters<TourFiles['open']>[0]): Promise<void> {
    const own = ++opening;
    try {
      refuseTooLarge(file);
      const doc = await readTourFile(file, ctx);
      joinGraphParts(doc);
      // The last one that was asked for counts, also when it is only looked at.
      if (own < committed || isLookedAt(state)) return;
      if (!legs(doc).length) throw new Error('that file holds no route');
      if (!host.showRange(legs(doc).map(({ geometry }) => geometry.coordinates[0]))) {
        throw new Error('that tour is outside the Alps and Pyrenees maps');
      }
      host.drafts.noteFile(doc);
      if (await put({ doc, start: null }, own)) tellKeepers('open', doc, file.name || null);
    } catch (error) {
      if (own < committed) return;
      console.warn('the tour could not be opened', error);
      host.toast(errorText(error, 'could not read that file'), SAID_MS);
    }
  }

  /** Nothing to wait for: within the click, or browsers refuse the file. */
  async function whenRead(write: () => void | Promise<void>): Promise<void> {
    rooms.notes.leave(); // a note that is being written goes along
    if (!legs(state.doc).length && !rooms.reading.isRunning) {
      host.toast(t('nothing drawn yet'));
      return;
    }
    const { id } = state.doc.velmora;
    try {
      if (rooms.reading.isBehind) await rooms.reading.finish();
      // Another tour, opened meanwhile, is not the one that was to go out.
      if (state.doc.velmora.id !== id || !legs(state.doc).length) throw new Error('no such tour');
      await write();
    } catch (error) {
      console.warn('the tour could not be written', error);
      host.toast(t('that did not work'));
    }
  }

  /** As it goes into the world: named, counted, and with the map's look. */
  function stamp(): TourDocument {
    const { doc } = state;
    rooms.title.apply();
    touch(doc, host.runtime.nowMs());
    const points = pointsAlong(legs(doc));
    const view = normView(host.viewState(points));
    if (view) doc.velmora.view = view;
    // The next save goes on from this one, also after a restart.
    rooms.history.saveDraft();
    return doc;
  }

  /** With the places and connections of the tours' network that it runs over. */
  function tagged(doc: TourDocument): TourDocument {
    const graph = host.tourGraph();
    if (!graph) return doc;
    const { connections, places, rules } = graph;
    const network = { connections: [...connections.values()], places: [...places.values()] };
    try {
      return tagRoute(doc, network, rulesFrom(rules));
    } catch (error) {
      console.warn('the tour is written without its places in the network', error);
      return doc;
    }
  }

  return {
    open,
    openKept,
    fit: () => showWholeTour(ctx),

    save: () =>
      whenRead(() => {
        // A tour that is only looked at goes on as it was shared, until somebody has drawn on it.
        const doc = rooms.onShow.isUntouched() ? state.doc : stamp();
        // Whoever keeps it shows it again by the parts that the ground gave it, which the network's would replace.
        tellKeepers('save', doc, null);
        host.handOver(fileName(doc), serialize(tagged(doc)), MIME);
      }),

    exportGpx: () =>
      whenRead(() => {
        rooms.title.apply();
        const { doc } = state;
        const whole = structuredClone(doc);
        // Other programs, and the editor that opens the file, would take each change of slope for a leg.
        joinGraphParts(whole);
        const gpx = toGpx(whole, terrain.heightAt);
        host.handOver(fileName(doc, '.gpx'), gpx, 'application/gpx+xml');
        if (doc.velmora.variants.some(({ id }) => id !== 'main' && legs(doc, id).length)) {
          host.toast(t('Variants come back only from a .tour file: download that too.'), SAID_MS);
        }
      }),

    publish: () =>
      whenRead(async () => {
        rooms.onShow.makeOwn(); // its link goes by its id, which a copy opened anew would not have
        const doc = tagged(stamp());
        await host.publishTour(slug(doc.velmora.title), doc);
      }),

    summary() {
      const { doc, source, vid } = state;
      const { title, author, created } = doc.velmora;
      const way = path(doc, vid);
      const sampled = way.map((leg) => rooms.legs.sample(leg));
      const whole = pathStats(sampled.map(({ stats }) => stats));
      const sum = tourSummary(sampled, whole);
      return {
        source,
        sum,
        waiting: false,
        empty: way.length === 0,
        title: title || t(UNTITLED),
        generated: rooms.title.generated,
        author: author?.name ?? null,
        created: source ? null : (created ?? null),
        variants: variantChoices(doc, vid),
        timeText: fmtDuration(sum.seconds),
        groundShare: whole.coverage,
        isGroundUnread: isGroundUnread(sampled),
        isRough: sampled.some(({ isRough }) => isRough),
        hasGaps: hasGaps(way),
        closed: rooms.resorts.closedOn(way),
        cliff: cliffWords(sampled),
        noSnowDataM: host.linePending('snow') ? 0 : noSnowDataM(sampled),
        parts: isLookedAt(state) ? partKey(way) : null,
        avyEstimated: sampled.some(({ avyEstimated }) => avyEstimated),
        isPartUnrated: sampled.some(isPartUnrated),
        danger: dangerKnown(sampled),
        unsearched: unsearchedWords(sampled),
        ...host.danger.levelsAlong(sampled),
        ...host.danger.known.told,
        notes: notes(doc).map(({ id, properties }) => ({ id, text: properties.text.trim() })),
        selected: rooms.notes.selected,
      };
    },
  };
}
