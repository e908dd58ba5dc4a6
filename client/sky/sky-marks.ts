// Marks at the top of the sky that tell where sun and moon stand when they are out of the picture.

import { MathUtils, Matrix4, Vector3 } from 'three';
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import { onPicturesLost } from '../core/lost-pictures.ts';
import { windowSize } from '../core/window-size.ts';
import type { SkyBodies, SkyMarks, SkyMarksOptions } from '../map/ports/sky.ts';
import { towards } from './bodies.ts';
import { MARK_PX, type MarkSide, markPlace, markWords } from './mark-place.ts';
import { moonGlyph } from './moon-glyph.ts';
import './sky-marks.css';

/** Below the page's top row, or below this where there is none. */
const TOP_PX = 70;
/**
 * Canvas pixels per CSS pixel at most, so that a dense screen or a zoomed page does not enlarge
 * the canvas without end.
 */
const MOST_RATIO = 3;
const MIDDLE = MARK_PX / 2;
const EDGE = 'rgba(11, 18, 32, 0.55)';

/** Dark under light, to be read against a pale day and a black night. */
function paintPatch(c: CanvasRenderingContext2D): void {
  // A radius one less than half the patch leaves room for the ring, whose line of 1.6 reaches 0.8
  // beyond the arc.
  c.beginPath();
  c.arc(MIDDLE, MIDDLE, MIDDLE - 1, 0, 2 * Math.PI);
  c.fillStyle = 'rgba(11, 18, 32, 0.62)';
  c.fill();
  c.strokeStyle = 'rgba(246, 250, 255, 0.92)';
  c.lineWidth = 1.6;
  c.stroke();
}

/** Orange when low, yellow from 15 degrees. */
function paintSun(c: CanvasRenderingContext2D, elDeg: number): void {
  const R = 5;
  // 0 at the horizon and 1 from 15 degrees: the colour goes from rgb(255, 150, 40) over rgb(255,
  // 180, 60) at 7.5 degrees to rgb(255, 210, 80).
  const warmth = MathUtils.clamp(elDeg / 15, 0, 1);
  const colour = `rgb(255, ${Math.round(150 + 60 * warmth)}, ${Math.round(40 + 40 * warmth)})`;
  c.lineCap = 'round';
  // The rays are drawn twice, wide and dark first, then narrow in the sun's colour, which leaves a
  // dark rim of 0.8 on either side.
  for (const [width, stroke] of [
    [3, EDGE],
    [1.4, colour],
  ] as const) {
    c.beginPath();
    for (let ray = 0; ray < 8; ray++) {
      const [x, y] = [Math.cos((ray * Math.PI) / 4), Math.sin((ray * Math.PI) / 4)];
      c.moveTo(MIDDLE + 1.35 * R * x, MIDDLE + 1.35 * R * y);
      c.lineTo(MIDDLE + 1.85 * R * x, MIDDLE + 1.85 * R * y);
    }
    c.lineWidth = width;
    c.strokeStyle = stroke;
    c.stroke();
  }
  c.beginPath();
  c.arc(MIDDLE, MIDDLE, R, 0, 2 * Math.PI);
  c.fillStyle = colour;
  c.fill();
  c.lineWidth = 1;
  c.strokeStyle = EDGE;
  c.stroke();
}

/** What the glyph of a body looks like, in steps that can be told apart. */
const lookOf = (id: keyof SkyBodies, { sun, moon }: SkyBodies) =>
  id === 'sun'
    ? `${Math.round(Math.min(15, sun.el))}`
    : `${Math.round(40 * moon.fraction)} ${moon.waxing}`;

function createMark(id: keyof SkyBodies) {
  const canvas = h('canvas');
  const label = h('span', 'sm-t');
  const button = h('button', 'skymark', canvas, label);
  button.dataset.body = id;
  button.hidden = true;
  // The map is not to take it for a place.
  button.addEventListener('click', (event) => event.stopPropagation());
  // The element overMap must be in the page by now, or making the marks throws.
  document.getElementById('overMap')!.append(button);
  // What the button shows now, so that show writes to the page only where something differs. NaN
  // equals no number, so the first leftPx is written whatever it is.
  const shown = { look: '', leftPx: Number.NaN, side: '' as MarkSide, title: '' };
  onPicturesLost(() => {
    // No look is empty, so the next paint draws again even where the body looks as before.
    shown.look = '';
  });

  function paint(bodies: SkyBodies): void {
    const ratio = Math.min(MOST_RATIO, devicePixelRatio);
    const look = `${lookOf(id, bodies)} ${ratio}`;
    if (look === shown.look) return;
    shown.look = look;
    // Setting the size clears the canvas and resets its transform, so the scale below starts
    // afresh and does not pile up from one paint to the next.
    canvas.width = Math.round(MARK_PX * ratio);
    canvas.height = canvas.width;
    const c = canvas.getContext('2d');
    if (!c) return;
    c.scale(ratio, ratio);
    paintPatch(c);
    if (id === 'sun') paintSun(c, bodies.sun.el);
    else moonGlyph(c, MIDDLE, MIDDLE, 9.5, bodies.moon);
  }

  return {
    id,
    hide() {
      if (!button.hidden) button.hidden = true;
    },
    show(bodies: SkyBodies, { leftPx, side }: { leftPx: number; side: MarkSide }) {
      paint(bodies);
      if (leftPx !== shown.leftPx) button.style.setProperty('--x', `${leftPx}px`);
      if (side !== shown.side) {
        button.classList.toggle('sm-l', side === 'l');
        button.classList.toggle('sm-r', side === 'r');
      }
      const words =
        id === 'sun'
          ? markWords(t('Sun'), bodies.sun)
          : markWords(t('Moon'), bodies.moon, bodies.moon.fraction);
      if (words.title !== shown.title) {
        button.title = words.title;
        button.ariaLabel = words.title;
        label.textContent = words.label;
      }
      Object.assign(shown, { leftPx, side, title: words.title });
      if (button.hidden) button.hidden = false;
    },
  };
}

export function createSkyMarks({ camera, sky, skyBg }: SkyMarksOptions): SkyMarks {
  const marks = (['sun', 'moon'] as const).map(createMark);
  const toCamera = new Matrix4();
  const direction = new Vector3();
  const topRow = document.getElementById('top');
  let topPx = TOP_PX;

  function readTop(): void {
    // A row that is missing or not displayed gives a bottom of 0, and TOP_PX takes over.
    const { bottom = 0 } = topRow?.getBoundingClientRect() ?? {};
    topPx = bottom || TOP_PX;
  }
  // The observer also calls readTop once when it starts, so update can use topPx without measuring
  // the layout itself.
  if (topRow) new ResizeObserver(readTop).observe(topRow);

  return {
    update() {
      const { bodies, uniforms } = skyBg;
      // Before the first update of the sky there are no bodies; a sky that is hidden or at most
      // half blended in gets no marks either.
      if (!bodies || !sky.visible || uniforms.skyK.value <= 0.5) {
        for (const mark of marks) mark.hide();
        return;
      }
      toCamera.copy(camera.matrixWorld).invert();
      // Half the view's height at distance 1; tanH below is half its width, by the aspect.
      const tanV = Math.tan((camera.fov / 2) * MathUtils.DEG2RAD);
      const [widthPx, heightPx] = windowSize();
      const view = {
        widthPx,
        heightPx,
        topPx,
        tanV,
        tanH: tanV * camera.aspect,
      };
      for (const mark of marks) {
        const body = bodies[mark.id];
        // transformDirection takes only the turn from the matrix and normalizes, so the camera's
        // own place does not count. Sun and moon share this one vector, so the place is worked out
        // before the loop goes on.
        towards(body, direction).transformDirection(toCamera);
        const place = body.el > 0 ? markPlace(direction, view) : null;
        if (place) mark.show(bodies, place);
        else mark.hide();
      }
    },
  };
}
