// The spot: the one point of the ground that somebody picked. It lives in one of three forms, a card beside
// the pointer, the desktop's drawer, or the phone's sheet, low or full, and its square of the forecast stays
// outlined for as long.
import { isOpen } from '../core/panel-focus.ts';
import './spot.css';
import { h } from '../core/dom.ts';
import { fill } from '../core/fill.ts';
import { t } from '../core/language/i18n.ts';
import { onChange as onUnits } from '../core/language/units.ts';
import type { WorldCorners } from '../geo/rectangles.ts';
import type { GroundHit } from '../ground/ground-questions.ts';
import { slopeRange } from '../ground/readouts/slope-range.ts';
import { slopeAspectAt } from '../ground/readouts/slope-readout.ts';
import type { PositionFix } from '../map/follow/position-fix.ts';
import type { SkiAreaPick } from '../neighbours/ski-areas.ts';
import type { CardWords, Spot } from '../neighbours/spot.ts';
import { fallbackPlaces } from '../places/fallback-places.ts';
import type { SpotHost } from './host.ts';
import { markup } from './markup.ts';
import { ownOffM } from './own-place.ts';
import { installSpotActions } from './spot-actions.ts';
import { createSpotChanges } from './spot-change.ts';
import { createSpotFacts } from './spot-facts.ts';
import { createSpotGround } from './spot-ground.ts';
import { CARD_GAPS, cardPlace } from './spot-places.ts';
import { createSpotSnow } from './spot-snow.ts';
import { lineCell, lineRow, ownPlace, spotActions, spotLines, spotTitle } from './spot-words.ts';
import { createSquareMarker, type SquareMarker } from './square-marker.ts';

type SkiArea = SkiAreaPick['area'];
type PagePoint = Pick<MouseEvent, 'clientX' | 'clientY'>;

export interface SpotParts {
  /** Where the device is; null when it has not told of late. */
  presentFix(): PositionFix | null;
  /** Into the sheet; nothing happens for the same point. */
  showWeather(hit: GroundHit): void;
  clearWeather(): void;
  refreshPlaceSnow(): void;
  /** What lies under the pointer may say something else. */
  lookAgain(): void;
  /** The snow that was read along lines and under the pointer. */
  forgetPointed(): void;
  /** What the weather's chart tells of the snow. */
  forgetDepths(): void;
}

/** What is known of the ground that somebody picked. */
export interface SpotAbout {
  /** Of the place whose name was tapped. */
  readonly name?: string;
  /** As its name on the map tells it; the terrain model rounds summits and passes off. */
  readonly surveyedM?: number;
  readonly resort?: SkiArea | null;
  /** Somebody pointed at the dot of the user's position. */
  readonly isOwn?: boolean;
}

export interface OpenSpot extends Spot, SquareMarker {
  openReadout(at: PagePoint, hit: GroundHit, about?: SpotAbout): void;
  /** The ski area that it lies in, when that is known. */
  readonly pinnedResort: SkiArea | null;
  /** The floating card. */
  readonly isCardOpen: boolean;
}

/** Metres: somebody has pointed at the spot, so that its pin covers the ring of its accuracy. */
const RING_M = 0.01;

/** Read out whenever it says something else: the bulletin may come late, and another day has another one. */
function dangerBlock(head: string): HTMLElement {
  const block = h('div', '', markup(head));
  block.ariaLive = 'polite';
  block.ariaAtomic = 'true';
  return block;
}

/** Upright, the card needs as much for the danger and its four numbers. */
const UPRIGHT_PX = 300;
/** It needs as much for them when it lies. */
const LYING_PX = 160;

export function createSpot(host: SpotHost, parts: SpotParts): OpenSpot {
  const { $, S, env, mqPhone, neighbours, overlays, panelFocus, runtime } = host;
  const square = createSquareMarker(host);
  const card = $('readout');
  const sheet = $('sheetSpot');

  let pinned: GroundHit | null = null;
  let about: SpotAbout = {};
  let readoutAt: readonly [x: number, y: number] | null = null;
  /** What the card says while it belongs to no spot. */
  let cardWords: (() => CardWords) | null = null;
  /** The pin and the outline on the ground are the spot's. */
  let spotMark = false;

  const groundAt = createSpotGround(host, refreshSoon);
  const spotSnow = createSpotSnow(host, refreshSoon);
  const spotChanges = createSpotChanges(host, refreshSoon);
  const spotFacts = createSpotFacts({
    places: () => S.places ?? fallbackPlaces(),
    stationRow: () =>
      S.rows.slice(0, S.dateIdx + 1).findLast(({ stations }) => Boolean(stations)) ?? null,
    loadStations: host.loadStations,
    clock: runtime,
    onReady: refreshSoon,
  });

  const isCardOpen = () => isOpen(card);
  const spotOpen = () => isOpen(sheet);
  const isPeek = () => sheet.classList.contains('peek');

  // Contents.

  /** Card, danger and weather tell the same, from wherever the spot is seen. */
  const heightM = (hit: GroundHit) => about.surveyedM || groundAt(hit).heightM;

  /** Metres; 0 where there is nothing to say of it. */
  function offM(hit: GroundHit): number {
    const fix = about.isOwn ? parts.presentFix() : null;
    return fix && S.frame ? ownOffM(fix, S.frame, hit) : 0;
  }

  function ownWords(hit: GroundHit): string {
    const reachM = offM(hit);
    const { ts } = S;
    if (!reachM || !ts) return '';
    const slopes = slopeRange((x, z) => slopeAspectAt(ts, x, z), hit.x, hit.z, reachM);
    return slopes ? ownPlace(reachM, slopes.max) : '';
  }

  /** Listed, but not on the server. */
  const isMissing = () => S.badDays.has(env.row()?.date ?? '');

  function contents(hit: GroundHit) {
    const snow = spotSnow.at(hit);
    const [reading, waiting] = typeof snow === 'string' ? [null, snow] : [snow, null];
    const height = heightM(hit);
    const [lon, lat] = S.frame?.toGeo(hit.x, hit.z) ?? [Number.NaN, Number.NaN];
    const { read, ...ground } = groundAt(hit);
    const danger = neighbours.avalanche.avySpotAll(hit, read);
    return {
      title: spotTitle(about.name ?? ownWords(hit), lon, lat),
      lines: spotLines({
        row: env.row(),
        base: env.prevRowOf(),
        layer: S.layer,
        reading,
        waiting: isMissing() ? null : waiting,
        change: spotChanges.spotChange(reading),
        surveyedM: about.surveyedM,
        ...ground,
      }),
      near: spotFacts.cells(lon, lat, height, reading?.field.isCorrected ?? false),
      danger: dangerBlock(danger.head),
      warnings: markup(danger.body),
    };
  }

  /** The danger leads whatever is shown; then comes what the map's colours are about. */
  const inOrder = (danger: Node, warnings: Node, numbers: Node, near: Node) =>
    S.terrain === 'avalanche'
      ? [danger, warnings, numbers, near]
      : [danger, numbers, warnings, near];

  function cardHead(title: Node): HTMLElement {
    const close = h('button', 'x', h('i', 'i i-close'));
    close.ariaLabel = t('close');
    close.dataset.spot = 'close';
    return h('div', 'card-head', title, close);
  }

  function fillWords({ title, body }: CardWords): void {
    const words = h('div', 'card-body', markup(body));
    words.id = 'readoutLines';
    words.ariaLive = 'polite'; // a region's danger is another on another day
    fill(card, cardHead(h('h2', '', title)), words);
  }

  function fillCard(hit: GroundHit): void {
    const { title, lines, near, danger, warnings } = contents(hit);
    const rows = h('div', 'sp-rows', ...lines.map(lineRow));
    const facts = inOrder(danger, warnings, rows, h('div', 'nums', ...near));
    const body = h('div', 'card-body', ...facts);
    body.id = 'readoutLines'; // read out with the card's name
    fill(card, cardHead(title), body, h('div', 'actions', ...spotActions()));
  }

  function renderSpot(): void {
    if (!pinned) return;
    const { title, lines, near, danger, warnings } = contents(pinned);
    const grid = h('div', 'nums', ...lines.map(lineCell));
    fill($('spotBody'), ...inOrder(danger, warnings, grid, h('div', 'nums', ...near)));
    fill($('spotTtl'), title);
    fill($('spotAct'), ...spotActions());
    $('spotResort').hidden = !about.resort;
    $('spotResort').textContent = about.resort?.name ?? '';
    showSpotWeather();
  }

  /** Half a megabyte, so only where it is seen. */
  function showSpotWeather(): void {
    if (!pinned || !spotOpen() || (mqPhone.matches && isPeek())) return;
    parts.showWeather({ ...pinned, h: heightM(pinned) });
  }

  let cancelRefresh: (() => void) | undefined;

  /** Much of what is read for a spot comes at once. */
  function refreshSoon(): void {
    cancelRefresh?.();
    cancelRefresh = runtime.after(0, refreshReadout);
  }

  function refreshReadout(): void {
    parts.refreshPlaceSnow();
    parts.lookAgain();
    if (cardWords) {
      fillWords(cardWords());
      floatReadout();
    }
    if (!pinned) return;
    if (isCardOpen()) {
      fillCard(pinned);
      floatReadout();
    }
    if (spotOpen()) renderSpot();
  }

  // Placing.

  const topPx = () => $('top').getBoundingClientRect().bottom;
  /** Of the bar, and of what stands open on it. */
  function barPx(): number {
    const boxes = (['bar', 'layerOp', 'layerSince'] as const).map((id) =>
      $(id).getBoundingClientRect(),
    );
    return Math.min(...boxes.filter(({ height }) => height > 0).map(({ top }) => top));
  }

  function floatReadout(): void {
    const { innerWidth: w, innerHeight: height } = window;
    const box = $('layerMenu').getBoundingClientRect();
    const bar = barPx();
    const free = bar - topPx() - CARD_GAPS;
    // Above a tour's profile the map is low.
    card.classList.toggle('lying', Boolean(pinned) && free < UPRIGHT_PX);
    const room = Math.max(free, LYING_PX);
    card.style.maxHeight = `${room}px`;
    const { x, y } = cardPlace(
      readoutAt ?? [w / 2, height / 2],
      { w: card.offsetWidth, h: card.offsetHeight },
      {
        window: { w, h: height },
        leftPx: isOpen($('sheetTour')) ? $('sheetTour').offsetWidth : 0,
        topPx: bar - room - CARD_GAPS,
        barPx: bar,
        layers: box.height ? box : null,
      },
    );
    Object.assign(card.style, { left: `${x}px`, top: `${y}px` });
  }

  function revealSpot(): void {
    if (!pinned || !S.frame) return;
    const { x, z, h: pickedM } = pinned;
    const drawnM = S.ts?.finestHeightAt(x, z) || pickedM;
    host.panelRoom.open(sheet, [...S.frame.toGeo(x, z), drawnM]);
  }

  // The life of the spot.

  function hideCard(): void {
    cardWords = null;
    if (!isCardOpen()) return;
    card.classList.remove('open');
    overlays.closed('readout');
    panelFocus.leave(card);
  }

  function openReadout(
    { clientX, clientY }: PagePoint,
    hit: GroundHit,
    known: SpotAbout = {},
  ): void {
    pinned = hit;
    about = known;
    readoutAt = [clientX, clientY];
    neighbours.mapOv.closeCard();
    neighbours.avalanche.ensureAvalancheForSpot();
    if (!square.reportingMap()) {
      const found: WorldCorners | null = square.squareAt(hit.x, hit.z)?.rect ?? null;
      square.setHighlight(found, { x: hit.x, z: hit.z, r: RING_M });
      spotMark = true;
    }
    if (mqPhone.matches) presentSpot('peek');
    else if (spotOpen()) presentSpot('panel');
    else {
      cardWords = null;
      fillCard(hit);
      showCard();
    }
    panelFocus.enter(spotOpen() ? sheet : card);
    if (!known.name) neighbours.placeNav.opened(null);
  }

  function showCard(): void {
    if (!isCardOpen()) {
      card.classList.add('open');
      overlays.opened('readout');
    }
    floatReadout();
    // They are kept from the spot before, where somebody may have read on.
    card.querySelector('.card-body')?.scrollTo(0, 0);
  }

  function showFold({ target }: Event): void {
    floatReadout();
    if (target instanceof HTMLDetailsElement && target.open) {
      target.scrollIntoView({ block: 'nearest' });
    }
  }

  function openCard({ clientX, clientY }: PagePoint, words: () => CardWords): () => void {
    if (pinned) closeReadout();
    neighbours.mapOv.closeCard();
    readoutAt = [clientX, clientY];
    cardWords = words;
    fillWords(words());
    showCard();
    panelFocus.enter(card);
    neighbours.placeNav.opened(null);
    return () => {
      if (cardWords === words) closeReadout();
    };
  }

  function presentSpot(form: 'peek' | 'panel'): void {
    if (!pinned) return;
    const hasSheet = spotOpen();
    sheet.classList.toggle('peek', form === 'peek');
    syncSpotUp();
    if (hasSheet) host.syncScrim();
    else host.openSheet('sheetSpot');
    // After the sheet is noted as open, so that the history keeps its entry.
    hideCard();
    readoutAt = null;
    renderSpot();
    if (form === 'peek' || !mqPhone.matches) revealSpot();
    else host.panelRoom.hold(sheet);
  }

  function syncSpotUp(): void {
    const isBig = !isPeek();
    $('spotUp').ariaExpanded = String(isBig);
    $('spotUp').ariaLabel = t(isBig ? 'lower spot details' : 'show all spot details');
  }

  function setSpotBig(big: boolean): void {
    if (!mqPhone.matches || !spotOpen()) return;
    sheet.classList.toggle('peek', !big);
    syncSpotUp();
    host.syncScrim();
    if (!big) {
      revealSpot();
      return;
    }
    host.panelRoom.hold(sheet);
    showSpotWeather();
  }

  function clearSpot(): void {
    pinned = null;
    about = {};
    readoutAt = null;
    $('spotResort').hidden = true;
    parts.clearWeather();
    host.panelRoom.close(sheet);
    if (spotMark && !square.reportingMap()) square.setHighlight(null, null);
    spotMark = false;
  }

  function closeReadout(): void {
    hideCard();
    if (spotOpen()) host.closeSheet('sheetSpot');
    clearSpot();
  }

  const open: OpenSpot = {
    ...square,
    get pinned() {
      return pinned;
    },
    get pinnedResort() {
      return about.resort ?? null;
    },
    get isCardOpen() {
      return isCardOpen();
    },
    spotOpen,
    openReadout,
    openCard,
    presentSpot,
    setSpotBig,
    floatReadout,
    refreshReadout,
    forgetAnswers() {
      spotSnow.forget();
      spotChanges.forget();
      parts.forgetPointed();
      parts.forgetDepths();
    },
    closeReadout,
    clearSpot,
  };
  // Details that unfold make the card longer; the event does not bubble.
  card.addEventListener('toggle', showFold, { capture: true });
  let toldM = 0;
  host.map.view.onFrame(() => {
    const nowM = pinned ? offM(pinned) : 0;
    if (nowM !== toldM) refreshSoon();
    toldM = nowM;
  });
  installSpotActions(host, open, { near: spotFacts.last, presentFix: parts.presentFix });
  onUnits(refreshReadout);
  return open;
}
