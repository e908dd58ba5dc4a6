// How many pixels the map draws: by the window, the screen and what the device can bear.
import type { MapContext } from '../map-context.ts';

/** Device pixels; a tablet's processor draws no more at once. */
const MAX_IOS_PIXELS = 1.35e6;

export interface Screen {
  readonly tier: string;
  readonly ios: boolean;
  readonly iosTablet: boolean;
  readonly lowPerf: boolean;
  readonly devicePixelRatio: number;
  /** CSS pixels. */
  readonly width: number;
  readonly height: number;
}

/** Device pixels a CSS pixel. */
export function cappedRatio(screen: Screen): number {
  const { tier, ios, iosTablet, lowPerf, devicePixelRatio, width, height } = screen;
  let ratio = tier === 'low' ? 1 : Math.min(devicePixelRatio || 1, ios ? 1.5 : 2);
  if (iosTablet) {
    const most = Math.sqrt(MAX_IOS_PIXELS / Math.max(1, width * height));
    ratio = Math.min(ratio, Math.max(1, most));
  }
  return lowPerf ? Math.min(1, ratio) : ratio;
}

/** Keeps the drawing buffer in step with the window and the screen that it is on. */
export function watchWindow(ctx: MapContext): void {
  const { QUALITY } = ctx.env;
  const { renderer, camera } = ctx;

  function renewRatio(): void {
    QUALITY.pixelRatio = cappedRatio({
      ...QUALITY,
      lowPerf: ctx.env.lowPerf(),
      devicePixelRatio,
      width: innerWidth,
      height: innerHeight,
    });
  }

  window.addEventListener('resize', () => {
    ctx.shotLoop.onCameraMove();
    camera.aspect = innerWidth / innerHeight;
    camera.updateProjectionMatrix();
    if (QUALITY.iosTablet) {
      renewRatio();
      renderer.setPixelRatio(ctx.effectivePixelRatio());
    }
    renderer.setSize(innerWidth, innerHeight);
    ctx.env.frameAboveCard();
    ctx.poke();
  });

  // The browser keeps no drawn frame that it could print.
  window.addEventListener('beforeprint', () => {
    renderer.render(ctx.scene, camera);
    ctx.poke(); // on the screen, the frost behind the panels is missing now
  });

  // A window that moves to another screen is told of no resize, though all that draws has to know.
  let seen = devicePixelRatio;
  function watchRatio(): void {
    matchMedia(`(resolution: ${devicePixelRatio}dppx)`).addEventListener(
      'change',
      () => {
        watchRatio();
        if (devicePixelRatio === seen) return;
        seen = devicePixelRatio;
        renewRatio();
        renderer.setPixelRatio(ctx.effectivePixelRatio());
        ctx.env.S.pointsSt?.setPixelRatio(renderer.getPixelRatio());
        window.dispatchEvent(new Event('resize'));
      },
      { once: true },
    );
  }
  watchRatio();
}
