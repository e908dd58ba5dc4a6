// Drawing tours. The editor's code comes when somebody first draws or opens one.
import type { OpenName } from '../../core/address/open-name.ts';
import { openName } from '../../core/address/urlstate.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { missingPart } from '../../core/missing-part.ts';
import { untilAnswered } from '../../core/net/until-answered.ts';
import { yieldTick } from '../../core/yield-tick.ts';
import type { TourDraft } from '../../editor/document/drafts.ts';
import type { OpenTourEditor } from '../../editor/editor.ts';
import type { RouteSun } from '../../editor/host.ts';
import type { DbTour } from '../../extras/db-tour.ts';
import type { Overlays } from '../../extras/overlays.ts';
import { NO_TOUR_EDITOR, type TourEditor } from '../../neighbours/tour-editor.ts';
import type { LoadBulletin } from '../avalanche/bulletin-door.ts';
import type { SharedInstants } from '../instant.ts';
import type { LateParts } from '../late-parts.ts';
import { strokesToUndo } from '../sheets/history-steps.ts';
import type { OpenNamed } from '../sheets/open-names.ts';
import { keepSteps } from '../sheets/overlay-entry.ts';
import type { ShellContext } from '../shell-context.ts';
import { createEditingSlopes } from './editing-slopes.ts';
import type { OthersTours } from './others-tours.ts';
import type { PublishedTours } from './published-tours.ts';
import { readTourLink } from './tour-link.ts';
import type { TourStage } from './tour-stage.ts';

export interface TourDoorParts {
  /** Lets one source draw the aerial pictures, for this visit. */
  preferImagery(id: string): Promise<void>;
  readonly extras: Pick<Overlays, 'liftsAt' | 'pistes' | 'tourGraph' | 'hazards' | 'readTourGraph'>;
  readonly sun: RouteSun;
  readonly loadBulletin: LoadBulletin;
  readonly timeFor: SharedInstants['timeFor'];
  readonly late: Promise<LateParts>;
}

export interface TourDoor extends TourEditor, OthersTours {
  /** Opens on that tour, or on the one that it holds: the last draft at first. */
  open(tour?: TourDraft): Promise<void>;
  /** Null while nobody has asked for it. */
  readonly editor: OpenTourEditor | null;
  /** Rejects while its code can't be had, or there is no ground. */
  load(): Promise<OpenTourEditor>;
  /** What shows tours without the editor's panels. */
  stage(): Promise<TourStage>;
  /** Those that people have shared on the site, and what shows one of them. */
  published(): Promise<PublishedTours>;
  /** Shows one of them, as its link does. */
  readonly openPublished: PublishedTours['openPublishedTour'];
  /** Shows a mapped tour. False when there is no ground yet, or the editor is open. */
  openDbTour(tour: DbTour): boolean;
  /** As an address names them. */
  readonly openNamed: Readonly<Record<Exclude<OpenName['kind'], 'page'>, OpenNamed>>;
}

export function createTourDoor(ctx: ShellContext, parts: TourDoorParts): TourDoor {
  const { S, env, neighbours, runtime } = ctx;
  let editor: OpenTourEditor | null = null;
  /** The tour that was published last, as text: any change makes it another one. */
  let shared: { readonly text: string; readonly path: string } | null = null;
  const tourText = () => JSON.stringify(editor?.doc);
  const slopes = createEditingSlopes({
    S,
    map: ctx.map,
    setDataLayer: (...choice) => ctx.setDataLayer(...choice),
  });
  ctx.news.layer.on('tourEditor', slopes.changed);

  const drafts = loadOnce(async () => {
    const module = await loadModule(() => import('../../editor/document/open-drafts.ts'));
    return module.openDrafts(runtime);
  });

  const load = loadOnce(async () => {
    const { lines, skiStatus } = await parts.late;
    const [{ createEditorHost }, bulletin, own] = await Promise.all([
      loadModule(() => import('./editor-host.ts')),
      parts.loadBulletin(),
      drafts(),
    ]);
    await yieldTick(); // running that code took its time already
    editor = createEditorHost(ctx, {
      drafts: {
        ...own,
        write(draft) {
          // From its first change on, the tour is the reader's own, and not the one that the address names.
          const { openNames, tourView } = neighbours;
          if (tourView.isEdited && ctx.overlays.name?.kind !== 'page') openNames.rename(null);
          return own.write(draft);
        },
      },
      lines,
      skiStatus,
      bulletin,
      extras: parts.extras,
      sun: parts.sun,
      time: parts.timeFor('strip'),
      onClose() {
        const { isEdited, editDone } = neighbours.tourView;
        if (isEdited) editDone();
        else ctx.closeSheet('sheetTour');
      },
      onSummary() {
        neighbours.tourView.renderTourView();
        keepSteps(ctx.overlays, history, strokesToUndo(ctx));
      },
      async publishTour(slug, tour) {
        const text = tourText();
        const url = await (await published()).publishTourToR2(slug, tour);
        if (url) shared = { text, path: new URL(url).pathname };
      },
    });
    // Safari copies a published link only for a press that waits for no code.
    void published().catch(() => {});
    if (ctx.q.has('debug')) Object.assign(globalThis, { __tour: editor });
    await yieldTick(); // and so did making it
    return editor;
  });

  const stage = loadOnce(async () => {
    const module = await loadModule(() => import('./tour-stage.ts'));
    return module.createTourStage(ctx, door);
  });

  const published = loadOnce(async () => {
    const [module, own] = await Promise.all([
      loadModule(() => import('./published-tours.ts')),
      drafts(),
    ]);
    return module.createPublishedTours(ctx, door, own, parts.preferImagery);
  });

  const others = loadOnce(async () => {
    const [module, open] = await Promise.all([
      loadModule(() => import('./others-tours.ts')),
      stage(),
    ]);
    return module.createOthersTours(ctx, open);
  });

  const tellMissing = () => env.toast(missingPart(S));

  /** What the address names stays wanted. */
  const patiently = <Tours>(load: () => Promise<Tours>): Promise<Tours | null> =>
    untilAnswered(load, { clock: runtime, failed: tellMissing });

  async function openOthers(run: (tours: OthersTours) => Promise<boolean>): Promise<boolean> {
    try {
      return await run(await others());
    } catch (error) {
      console.warn("the view of others' tours", error);
      tellMissing();
      return false;
    }
  }

  /** Null when there is no ground yet, or the code does not come. */
  async function get(): Promise<OpenTourEditor | null> {
    if (!S.ts || !S.frame) return null;
    try {
      return await load();
    } catch (error) {
      console.warn('the tour editor', error);
      tellMissing();
      return null;
    }
  }

  /** The sheet opens first: whoever waits sees that something comes. */
  async function begin(run: (open: OpenTourEditor) => Promise<void>): Promise<void> {
    const loaded = await get();
    if (!loaded) return;
    neighbours.spot.closeReadout();
    neighbours.mapOv.closeCard();
    ctx.openSheet('sheetTour');
    await Promise.all([run(loaded), showSlopes(loaded)]);
  }

  /** Another layer changes the legend, the bar and the address: a task of its own. */
  async function showSlopes(open: OpenTourEditor): Promise<void> {
    await yieldTick();
    if (open.active) slopes.show();
  }

  ctx.map.onCameraChange(() => {
    if (editor?.active) slopes.follow();
  });

  const now = (): Omit<TourEditor, 'startTourAt' | 'sharedPath'> => editor ?? NO_TOUR_EDITOR;

  const door: TourDoor = {
    async load() {
      if (!S.ts || !S.frame) throw new Error('no ground to draw on');
      return load();
    },
    stage,
    published,
    async openPublished(...tour) {
      await (await patiently(published))?.openPublishedTour(...tour);
    },
    openDbTour(tour) {
      if (!S.ts || !S.frame || door.active) return false;
      void door.openReadTour(tour);
      return true;
    },
    openNamed: {
      shared: (slug, linked) => door.openPublished(slug, { linked }),
      async tour(id, linked) {
        const link = readTourLink(id);
        const tours = await patiently(others);
        if (!tours || !link) return;
        const options = { isPlaced: linked.hasCamera };
        if ('run' in link) await tours.openOlderTour(link, options);
        else {
          const { tour, region, downKey } = link;
          await tours.openGraphTourView(tour, region, { ...options, downKey });
        }
      },
    },
    openReadTour: (...tour) => openOthers((tours) => tours.openReadTour(...tour)),
    openOlderTour: (...tour) => openOthers((tours) => tours.openOlderTour(...tour)),
    openGraphTourView: (...tour) => openOthers((tours) => tours.openGraphTourView(...tour)),
    openKeptTour: (...tour) => openOthers((tours) => tours.openKeptTour(...tour)),
    get editor() {
      return editor;
    },
    open: (tour) => begin((loaded) => (tour ? loaded.open(tour) : loaded.resume())),
    startTourAt: (lon, lat, to) => begin((loaded) => loaded.startAt(lon, lat, to)),
    openFile: (file) =>
      begin((loaded) => {
        void loaded.open(); // the ground that it waits for is another tour's
        return loaded.openFile(file);
      }),

    get active() {
      return editor?.active ?? false;
    },
    get lineKey() {
      return editor?.lineKey ?? null;
    },
    get hasTour() {
      return editor?.hasTour ?? false;
    },
    get sharedPath() {
      return shared?.text === tourText() ? shared.path : null;
    },
    get tool() {
      return editor?.tool ?? '';
    },
    get undoSteps() {
      return editor?.undoSteps ?? 0;
    },
    get touchUsed() {
      return editor?.touchUsed ?? false;
    },

    close() {
      if (!editor?.active) return;
      editor.close();
      slopes.end();
    },
    undo: () => now().undo(),
    consume: (event, mouse) => now().consume(event, mouse),
    viewTap: (event) => now().viewTap(event),
    chooseVariantAt: (event, mouse) => now().chooseVariantAt(event, mouse),
    hoverInfo: (x, y) => now().hoverInfo(x, y),
    hoverClear: () => now().hoverClear(),
    refreshSnow: () => now().refreshSnow(),
    relocate: () => now().relocate(),
    redrape: (groundChanged) => now().redrape(groundChanged),
    frame: (...view) => now().frame(...view),
  };

  if (ctx.q.has('debug')) {
    const { openGraphTourView } = door;
    Object.assign(globalThis, { __graphTour: openGraphTourView, __tour: () => editor });
  }
  if (!openName() && (ctx.q.get('tour') || location.pathname.startsWith('/tours/'))) {
    // Whoever comes by such an address wants to draw.
    void parts.late.then(() => begin((loaded) => loaded.open()));
  }

  return door;
}
