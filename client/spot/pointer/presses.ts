// Hears the presses on the map that do not move the camera, and those beside it that close panels.
import type { MapEnv } from '../../map/env.ts';
import { createTapPress } from '../../map/gestures/tapdrag.ts';
import type { SpotHost } from '../host.ts';
import type { OpenSpot } from '../spot.ts';
import { createDoubleTap } from './double-tap.ts';
import { createRightPress, isRightPress } from './right-press.ts';
import { createTapRouter, type TapParts } from './tap-router.ts';

/** A browser may add a double click to two touches. */
const CLICK_AFTER_TOUCH_MS = 700;

/** Where a press is no press beside a panel. The numbers of a profile's line may stand in one. */
const OWN_GROUND = '.sheet.open, #profileStrip, #menuBtn, .cb-list, #copyModal, #toast';

export function installPresses(
  host: SpotHost,
  spot: OpenSpot,
  parts: TapParts,
): {
  taps: Pick<MapEnv, 'dtapDown' | 'dtapAbort'>;
  /** A press on the map from before anybody listened: `pointerdown`, `pointerup` or `contextmenu`. */
  hearPress(event: PointerEvent): void;
} {
  const { map, neighbours, runtime } = host;
  const router = createTapRouter(host, spot, parts);
  const dpress = createTapPress();
  const rightPress = createRightPress();
  const doubleTap = createDoubleTap({
    clock: runtime,
    gestures: map.gestures,
    windowSize: () => [innerWidth, innerHeight],
    poke: map.poke,
    capture: map.capturePointer,
    tap: (at) => router.runTap(at, 0, 'touch'),
  });
  let isTapToClose = false;
  let lastTouchUp = Number.NEGATIVE_INFINITY;

  function pressed(event: PointerEvent): void {
    const { pointerId, clientX, clientY, button, pointerType, timeStamp: t } = event;
    const fingers = map.touchCount();
    dpress.down({ pointerId, clientX, clientY, t, button, pointerType, fingers });
    isTapToClose = host.closesAt('mapTap');
    // Whoever moves on while a report is still loading wants none.
    if (!spot.reportingMap()) host.closeSheet('sheetReport');
    host.closeAt('mapPress');
    if (neighbours.search.isOpen) neighbours.search.close();
  }

  function released(event: PointerEvent): void {
    const { pointerId, clientX, clientY, timeStamp: t } = event;
    if (doubleTap.isSecond(pointerId)) {
      dpress.cancel();
      return;
    }
    const isToClose = isTapToClose;
    isTapToClose = false;
    const tap = dpress.up({ pointerId, clientX, clientY, t });
    if (!tap) return;
    if (isToClose) host.closeAt('mapTap');
    else if (tap.pointerType === 'touch' && tap.button === 0) doubleTap.hold(event);
    else router.runTap(tap, tap.button, tap.pointerType);
  }

  map.onMapEvent('pointerdown', pressed);
  map.onMapEvent('pointerup', released);
  map.onMapEvent('pointercancel', dpress.cancel);

  map.onMapEvent('dblclick', (event) => {
    const { button, ctrlKey, metaKey, shiftKey, clientX, clientY, timeStamp } = event;
    if (button !== 0 || ctrlKey || metaKey || shiftKey) return;
    if (timeStamp - lastTouchUp < CLICK_AFTER_TOUCH_MS) return;
    host.closeSheet('sheetStation');
    neighbours.mapOv.closeCard();
    map.gestures.doubleTapZoom(clientX, clientY);
    map.poke();
  });

  function menuWanted(event: MouseEvent): void {
    event.preventDefault();
    // A long touch asks for the menu too, also when it is the second one and about to drag.
    const isDragging = doubleTap.isSecond((event as PointerEvent).pointerId);
    if (!isDragging && rightPress.menu(event.timeStamp)) router.spotAt(event);
  }
  map.onMapEvent('contextmenu', menuWanted);

  // The camera stops right presses before they reach the map.
  window.addEventListener(
    'pointerdown',
    (event) => {
      const isOnMap = map.isMapTarget(event.target);
      if (isOnMap && event.pointerType !== 'touch' && isRightPress(event)) rightPress.down(event);
    },
    true,
  );
  window.addEventListener('pointermove', (event) => {
    rightPress.move(event);
    doubleTap.move(event);
  });
  const ended = (event: PointerEvent) => {
    const isReleased = event.type === 'pointerup';
    if (event.pointerType === 'touch') lastTouchUp = event.timeStamp;
    doubleTap.end(event, isReleased);
    if (!isReleased) rightPress.cancel();
    else if (rightPress.up(event, event.timeStamp)) router.spotAt(event);
  };
  window.addEventListener('pointerup', ended);
  window.addEventListener('pointercancel', ended);

  let isBeside = false;
  window.addEventListener(
    'pointerdown',
    ({ target }) => {
      isBeside =
        target instanceof Element && !map.isMapTarget(target) && !target.closest(OWN_GROUND);
    },
    true,
  );
  // Not before the release: the bar moves into the drawer's room, away from under the pointer.
  document.addEventListener(
    'click',
    ({ detail }) => {
      const isByKeys = detail === 0;
      if (isBeside && !isByKeys) host.closeAt('beside');
    },
    true,
  );

  return {
    taps: { dtapDown: doubleTap.dtapDown, dtapAbort: doubleTap.dtapAbort },
    hearPress(event) {
      if (event.type === 'contextmenu') menuWanted(event);
      else if (isRightPress(event)) {
        if (event.type === 'pointerdown') rightPress.down(event);
        else ended(event);
      } else if (event.type === 'pointerdown') pressed(event);
      else released(event);
    },
  };
}
