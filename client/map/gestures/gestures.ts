// Everything that moves the camera by hand but for what presses on the map do.
import { Vector3 } from 'three';
import type { CameraGestures } from '../map-handle.ts';
import { createCameraKeys } from './camera-keys.ts';
import { yaw } from './camera-moves.ts';
import type { Hand } from './hand.ts';
import { createTapGlide } from './tap-glide.ts';
import { installTrackpadTwist } from './trackpad-twist.ts';
import { createZoom, wheelNotches } from './zoom.ts';

/**
 * Share of the view distance. A map that follows its user stays at a slope that was tapped farther off; one nearer by
 * stays on a phone's screen anyway.
 */
const ELSEWHERE = 0.1;

/** For as long as the page lives. */
export function installGestures(hand: Hand): CameraGestures {
  const { map } = hand;
  const { canvas, controls } = map;
  const zoom = createZoom(hand);
  const glide = createTapGlide(hand);

  /** What still moves the camera leads on from where it was. */
  function rest(): void {
    glide.cancel();
    zoom.drop();
  }

  /** One gesture takes the camera from all others. */
  function takeOver(): void {
    hand.interrupt();
    rest();
  }

  controls.touches.TWO = null;
  installTrackpadTwist(hand, takeOver);
  // On the window, since a press that turns the view never reaches the canvas.
  window.addEventListener(
    'pointerdown',
    ({ target }) => {
      if (target === canvas) rest();
    },
    { capture: true, passive: true },
  );
  canvas.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault();
      event.stopImmediatePropagation(); // the controls would zoom about the look point
      const notches = wheelNotches(event, hand.bounds.height || innerHeight);
      if (!notches || !Number.isFinite(notches)) return;
      hand.interrupt();
      glide.cancel();
      zoom.queue(notches, event.clientX, event.clientY);
    },
    { capture: true, passive: false },
  );

  return {
    ...createCameraKeys(hand, takeOver),
    cancelGlide: rest,

    doubleTapZoom(x, y) {
      const target = new Vector3();
      if (!hand.groundOrLevel(x, y, target)) return false;
      map.userJump();
      takeOver();
      const look = controls.target;
      if (look.distanceTo(target) > ELSEWHERE * look.distanceTo(map.camera.position)) map.letGo();
      glide.to(target);
      return true;
    },

    dragZoomStart(x, y) {
      takeOver();
      zoom.start(x, y);
      return true;
    },
    dragZoom: zoom.by,

    dragYawStart() {
      takeOver();
      return true;
    },
    dragYaw(rad) {
      if (yaw(hand, rad)) hand.commit();
    },
  };
}
