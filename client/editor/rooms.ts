// How the rooms of the tour editor call each other. `createTourEditor` makes them in this order; until all are
// there, none may call another.
import type { LonLat } from '../geo/lon-lat.ts';
import type { DrapedPoly } from '../ground/draped-line.ts';
import type { RouteProfile } from '../route/bends/route-profile.ts';
import type { Brush, LegRef, TourDocument, TourLeg } from '../route/document/types.ts';
import type { RouteTerrainStore } from '../route/terrain/route-terrain.ts';
import type { RouteClient } from '../route/worker/route-client.ts';
import type { TourNameResult } from '../tour/name/name-tour.ts';
import type { TourSource, TourViewRecord } from '../tour/view/tour-record.ts';
import type { Tip } from './brush/stroke-tips.ts';
import type { LiftWords } from './checks/lift-words.ts';
import type { TourDraft } from './document/drafts.ts';
import type { TourEditorHost } from './host.ts';
import type { SampledRoute } from './legs/leg-desk.ts';
import type { LegRoom } from './legs/legs.ts';
import type { ScreenPoint } from './map/drawn-ground.ts';
import type { EditorState, EditorTool, NewTour } from './state.ts';

/** A recorded step back. */
export type Step = object;

/** All that brings another tour ends what a hand is doing, as if it had never begun. */
export interface TourHistory {
  readonly undoSteps: number;
  /**
   * The last of them, since the editor was opened and the present tour came: also by a step back, which may have been
   * one too many.
   */
  readonly tourSteps: number;
  /** The editor has been. */
  opened(): void;
  /** Before each change of the tour: gives up a reading that runs, unless only a note changes. */
  record(kind?: { readonly isNote?: boolean }): Step;
  /** Another tour takes the place of this one, to which one step back leads where that `isStep`. */
  replace(tour: NewTour, kind?: { readonly isStep: boolean }): void;
  /** The change came to nothing: as if the step had never been, unless there is a newer one. */
  withdraw(step: Step): void;
  undo(): boolean;
  redo(): void;
  saveDraft(): void;
}

/** Reads strokes into legs. */
export interface RouteReading {
  readonly isRunning: boolean;
  /** Paint waits to be read, or is being read. */
  readonly isBehind: boolean;
  /** A stroke was released. `guarded`: how often the brush was kept from jumping over hidden ground. */
  paintDone(
    path: readonly LonLat[],
    radius: number,
    guarded?: number,
    brush?: Brush,
  ): Promise<void>;
  /**
   * The main line with what hangs on it, or one variant. Of the main line only new paint is read, with the legs that
   * were `touched` besides, by their ids. Resolves when nothing is left to read.
   */
  rebuild(what?: string, touched?: readonly string[]): Promise<void>;
  /** What the tour's last readings lack. */
  rebuildStale(): Promise<void>;
  /** Everything, also the variants that wait until somebody looks at them: before a tour is written. */
  finish(): Promise<void>;
  cancel(): void;
}

/** Degrees, of equal length. */
export type MapLine = Pick<DrapedPoly, 'lon' | 'lat'>;

/** The tour as it is drawn on the map. */
export interface RouteOnMap {
  draw(): void;
  /** Works out ahead what takes longest to draw of a leg. */
  prepare(leg: TourLeg): void;
  drawPaint(): void;
  /** Keeps the present line, with a new stroke, until its reading has come. */
  hold(vid: string, stroke?: readonly LonLat[]): void;
  /** Moves the held line into the new one; with `vid` only that variant's. */
  settle(vid?: string): void;
  /**
   * Follows a drag, and stays as `hold` does when it ends; or goes back to the tour's own line. `lit` is what the
   * route would be put on.
   */
  bend(route: RouteProfile, lit?: MapLine): void;
  /** The bent line that stays until its reading has come; null for none. */
  readonly bent: RouteProfile | null;
  unbend(): void;
  /** Outlines what the camera was squared to while a tour is on show. */
  square(ring: readonly LonLat[]): void;
  /** Shows roads and stops that the route has just been put on, by leg and by node. */
  pulse(legs: ReadonlySet<string>, nodes: ReadonlySet<string>): void;
  /** CSS pixels of the window; null where the point can't be on the screen. */
  toScreen(lon: number, lat: number): readonly [x: number, y: number] | null;
  /** No mountain stands before it. */
  isSeen(at: LonLat): boolean;
  colourOf(leg: TourLeg): number;
  frame(w: number, h: number, pixelRatio: number, exag: number): void;
  redrape(): void;
  relocate(): void;
}

/** Paint on the ground; positions are metres of the range's frame. */
export interface GroundBrush {
  /** A stroke is under way. */
  readonly active: boolean;
  /**
   * Both ends of a stroke may be on the name of a place, told by `tip`. False where there is neither that nor ground
   * under the point, as all points in CSS pixels of the window.
   */
  begin(at: ScreenPoint, brush: Brush, tip: Tip | null): boolean;
  move(x: number, y: number): void;
  /** Null for a mere dab. */
  end(tip: Tip | null): {
    readonly pts: readonly (readonly [x: number, z: number])[];
    readonly radius: number;
    readonly guarded: number;
    readonly brush: Brush;
  } | null;
  hover(x: number, y: number, brush: Brush): void;
  /** The paint that stays; `key` tells strokes apart. */
  setTrails(
    trails: readonly {
      readonly key: object;
      readonly pts: readonly (readonly [x: number, z: number])[];
      readonly radius: number;
      readonly brush: Brush;
    }[],
  ): void;
  /** Fall lines along the tour, and none under the pointer any more. */
  setRoute(lines: readonly (readonly (readonly [x: number, z: number])[])[], key: string): void;
  flowOff(): void;
  frame(w: number, h: number, pixelRatio: number, exag: number): void;
  redrape(): void;
}

export interface EditorHand {
  /** White circles where the route was bent, and on its stops. */
  drawWaypoints(): void;
  /** From 0 to 1. */
  swellStops(share: number): void;
  /** One finger paints, and does not move the map. */
  readonly isBrushOn: boolean;
  setBrushOn(on: boolean): void;
  /** Ends what is under way: a stroke, a drag. */
  drop(): void;
  /** A click on the map while the editor is open. False for a finger's that changes nothing of the tour. */
  consume(event: Pick<MouseEvent, 'clientX' | 'clientY' | 'altKey'>, isMouse: boolean): boolean;
  /** While the editor is closed: true where another variant runs, which is selected. */
  chooseVariantAt(event: Pick<MouseEvent, 'clientX' | 'clientY'>, isMouse: boolean): boolean;
  /** Empty where the tour isn't. */
  hoverInfo(x: number, y: number): readonly (Node | string)[] | null;
  hoverClear(): void;
  closed(): void;
  frame(w: number, h: number, pixelRatio: number, exag: number): void;
  redrape(): void;
}

export interface EditorPanel {
  render(): void;
  showTitle(): void;
  /** What is being done, in words; empty for nothing. */
  busy(text: string): void;
  /** Once for each tour and key. */
  announce(key: string, text: string): void;
  setTool(tool: EditorTool): void;
  selectBrush(brush: Brush): void;
  /** Where the selected variant is to leave the main line, or to join it. */
  splitAt(at: LonLat): void;
  /** Marks a place on the profile, in metres from the tour's start. */
  showPlace(metres: number | null): void;
  /**
   * Where the selected variant forks, with the field for its reason. The focus stays with the map: the letters that
   * choose a brush would be typed there.
   */
  showFork(): void;
  opened(): void;
  closed(): void;
}

export interface TourTitle {
  /** Why the tour is named so; empty for a name that a person gave. */
  readonly tip: string;
  /** What a tour that is looked at, and has a name of its own, would be called by its route. */
  readonly generated: Pick<TourNameResult, 'title' | 'tip' | 'level'> | null;
  /** Names the tour by its route, unless a person has. */
  apply(): void;
  /** The same once the places around its ends are there; `isForced` when nothing but the name has changed. */
  renew(options?: { readonly isForced?: boolean }): Promise<void>;
}

export interface TourNotes {
  readonly selected: string | null;
  draw(): void;
  begin(event: PointerEvent): boolean;
  move(event: PointerEvent): boolean;
  end(event?: PointerEvent, isCancelled?: boolean): boolean;
  /** At CSS pixels of the window: the note there, if any. */
  hoverAt(at: readonly [x: number, y: number] | null): string | null;
  tap(x: number, y: number): boolean;
  select(id: string | null): void;
  /** Selects it and flies there. False for a note that is not there. */
  show(id: string): boolean;
  escape(): boolean;
  leave(): void;
  frame(w: number, h: number, pixelRatio: number, exag: number): void;
  redrape(): void;
  relocate(): void;
}

/** Avalanche danger along the tour, from the route worker. */
export interface DangerChecks {
  /** The tour's lines may be others, or the day. Searches what is not known of them, and tells the panels. */
  follow(): void;
  /** What is known of a leg already is put into its new sample. */
  recall(leg: SampledRoute): void;
  /** The ground is another. */
  forget(): void;
}

/** Whether lifts and runs are open. */
export interface ResortWords {
  /** Of the one that a leg follows. */
  of(ref: LegRef | undefined): LiftWords;
  /**
   * Names those that are known to be closed, in sentences; empty for none. Those that lead up to where the way starts
   * count when all of them are.
   */
  closedOn(way: readonly TourLeg[]): string;
  /** Looks on the map for the lifts of a tour from the tours' network, which has but their numbers. */
  findLifts(doc: TourDocument): Promise<void>;
}

/** Sun and snow along the shown way, for as long as its profile shows. */
export interface SunAlongTour {
  /** The profile shows the tour, or something else. */
  show(isShown: boolean): void;
  /** Begins anew when the shown way is another. */
  follow(): void;
}

export interface ShownTour {
  readonly doc: TourDocument;
  /** Of a tour that is mapped or published, and not by a person's link. */
  readonly source?: TourSource | null;
  /** The file that its link leads to. */
  readonly link?: string | null;
  /** Its climbs and descents are told apart by the ground's slope. */
  readonly isCutByGround?: boolean;
}

export interface ToursOnShow {
  /** In place of any other. Settles once it is drawn on its ground, or has been taken off. */
  put(tour: ShownTour): Promise<void>;
  /** The person's own is there again, as before; but a copy that they have changed is theirs. */
  takeOff(): void;
  /**
   * The chosen tour is edited from now on, or else the one on show, or the person's own. False where the open editor
   * has it already.
   */
  takeOver(chosen?: TourDraft): boolean;
  /** The tour in the editor is somebody else's still. */
  isUntouched(): boolean;
  /** It is the person's own from now on, though nobody has changed it. */
  makeOwn(): void;
}

/** Tours that the person has, as files or drawn here. */
export interface TourFiles {
  open(file: Pick<File, 'name' | 'text'> & Partial<Pick<File, 'size'>>): Promise<void>;
  /** One that was drawn here before. */
  openKept(draft: TourDraft): Promise<void>;
  save(): Promise<void>;
  exportGpx(): Promise<void>;
  publish(): Promise<void>;
  /** Frames the whole tour. */
  fit(): void;
  summary(): TourViewRecord;
}

export interface EditorRooms {
  readonly history: TourHistory;
  readonly onShow: ToursOnShow;
  readonly legs: LegRoom;
  readonly reading: RouteReading;
  readonly brush: GroundBrush;
  readonly route: RouteOnMap;
  readonly checks: DangerChecks;
  readonly resorts: ResortWords;
  readonly sun: SunAlongTour;
  readonly title: TourTitle;
  readonly notes: TourNotes;
  readonly panel: EditorPanel;
  readonly hand: EditorHand;
  readonly files: TourFiles;
}

/** What each room is made with. */
export interface EditorContext {
  readonly state: EditorState;
  readonly host: TourEditorHost;
  readonly terrain: RouteTerrainStore;
  readonly router: RouteClient;
  readonly rooms: EditorRooms;
  /** The tour is another: draws map, panel and strip, names it anew and keeps the draft. */
  changed(): void;
}
