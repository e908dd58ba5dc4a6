// Reads colours of the terrain off the map as people do: as the legend's nearest one, brightness and all.
import type { RatedPlace } from '../../client/avalanche/readout.ts';
import type { DrawnOnDemand } from './draw-on-demand.ts';

/** Slopes by their steepness, slopes by their risk, and regions by their danger level. */
export type Cover = 'slope' | 'risk' | 'danger';

export interface Asked {
  readonly cover: Cover;
  /** Of the legend. */
  readonly colours: readonly string[];
  /** Of slopes by steepness: the degrees from which each colour holds. */
  readonly fromDeg?: readonly number[];
  readonly places: number;
}

/**
 * Runs in the page. Answers whether each place wears the colour of another class. Danger levels are dealt out to
 * heights, since no day has all of them side by side.
 */
export function misreadCovers({ cover, colours, fromDeg = [], places }: Asked): boolean[] {
  const { S, view, renderer, scene, camera } = brelkan;
  const { shared: u } = S.ts!;
  const ROWS_A_LEVEL = 20;
  const LEVEL_M = 20 * ROWS_A_LEVEL;
  /** Pixels around a place that are of one class: fine lines and grain don't tell its colour. */
  const REACH = 4;

  const bytes = colours.map((hex) =>
    [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)),
  );

  function dealLevels(): void {
    const { data, width } = u.avyFar.value.image as { data: Uint8Array; width: number };
    const { y: first, z: columns } = u.avyFarDim.value;
    for (let row = 0; row < data.length / 4 / width - first; row++) {
      const colour = bytes[Math.floor(row / ROWS_A_LEVEL) % bytes.length];
      for (let column = 0; column < columns; column++) {
        data.set(colour, 4 * ((first + row) * width + column));
      }
    }
    u.avyFar.value.needsUpdate = true;
  }
  if (cover === 'danger') dealLevels();

  const gl = renderer.getContext();
  const look = window as unknown as DrawnOnDemand;
  const [width, height] = [gl.drawingBufferWidth, gl.drawingBufferHeight];
  const pixels = new Uint8Array(4 * width * height);
  renderer.setRenderTarget(null);
  look.isLookedAt = true;
  renderer.render(scene, camera);
  look.isLookedAt = false;
  gl.readPixels(0, 0, width, height, gl.RGBA, gl.UNSIGNED_BYTE, pixels);

  /** CIE L*a*b*. */
  function lab(colour: ArrayLike<number>): number[] {
    const [r, g, b] = [colour[0], colour[1], colour[2]].map((byte) => {
      const channel = byte / 255;
      return channel <= 0.04045 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4;
    });
    const [x, y, z] = [
      (0.4124 * r + 0.3576 * g + 0.1805 * b) / 0.9505,
      0.2126 * r + 0.7152 * g + 0.0722 * b,
      (0.0193 * r + 0.1192 * g + 0.9505 * b) / 1.089,
    ].map((share) => (share > 0.008856 ? Math.cbrt(share) : 7.787 * share + 16 / 116));
    return [116 * y - 16, 500 * (x - y), 200 * (y - z)];
  }
  const legend = bytes.map(lab);

  function read(x: number, y: number): number {
    const row = height - 1 - y;
    const around = Array.from({ length: 2 * REACH + 1 }, (_, i) => {
      const at = 4 * (row * width + x + i - REACH);
      return lab(pixels.subarray(at, at + 3));
    });
    const seen = around.sort(([a], [b]) => a - b)[REACH];
    const apart = legend.map((each) => Math.hypot(...each.map((part, i) => part - seen[i])));
    return apart.indexOf(Math.min(...apart));
  }

  /** By number in the legend; -1 for ground without a colour, and where near and far colours mix. */
  function classAt(px: number, py: number): number {
    const hit = view.pickScreen(px, py);
    if (!hit) return -1;
    const { x, z, h } = hit;
    if (cover === 'slope') {
      const { slope_deg } = S.ts!.slopeAspectAt(x, z) ?? { slope_deg: 0 };
      return fromDeg.findLastIndex((from) => slope_deg >= from);
    }
    const { x: eastM, y: upM, z: southM } = camera.position;
    const awayM = Math.hypot(x - eastM, h * S.exag - upM, z - southM);
    const { y: farFromM, z: farM } = u.avyFarK.value;
    if (cover === 'danger') {
      // The last of the ground melts into the horizon.
      const isSeen = awayM > farM && awayM < 0.86 * u.fogFar.value;
      return isSeen ? Math.floor(h / LEVEL_M) % colours.length : -1;
    }
    const place = S.ts!.avalancheAt(x, z) as RatedPlace | null | undefined;
    return awayM < farFromM && place?.cls && !place.estimated ? place.cls - 1 : -1;
  }

  let seed = 12_345;
  const chance = () => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed / 2_147_483_647;
  };
  const isMisread: boolean[] = [];
  const taken = colours.map(() => 0);
  for (let tries = 0; isMisread.length < places && tries < 6000; tries++) {
    const x = REACH + Math.floor(chance() * (width - 2 * REACH));
    const y = REACH + Math.floor(chance() * (height - 2 * REACH));
    const wanted = classAt(x, y);
    // Of each class as many, as long as there are some.
    if (wanted < 0 || (tries < 3000 && taken[wanted] >= places / colours.length)) continue;
    const rim = [-REACH - 1, REACH + 1].flatMap((by) => [classAt(x + by, y), classAt(x, y + by)]);
    if (rim.some((each) => each !== wanted)) continue;
    taken[wanted]++;
    isMisread.push(read(x, y) !== wanted);
  }
  return isMisread;
}
