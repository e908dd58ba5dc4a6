// The filter through which a liquid panel shows what lies behind it.
import { svg } from '../../core/dom.ts';
import { BLUE_SHARE, type DisplacementMap } from './displacement-map.ts';

/** Blurred before it bends, in tones that white text can be read on. */
export interface Frost {
  /** CSS pixels across and down. */
  readonly blur: readonly [number, number] | null;
  /** Each channel becomes so much of itself, and so much is added. */
  readonly tone: readonly [slope: number, intercept: number] | null;
}

export interface LiquidPanel {
  readonly id: string;
  /** CSS pixels. */
  readonly w: number;
  readonly h: number;
  /** The address of the picture that bends it. */
  readonly mapUrl: string;
  readonly scale: number;
  readonly frost: Frost;
  /** Colours part at the rim. */
  readonly disperse: boolean;
}

const GREEN_SHARE = 1.04;
/** Keep one colour, and how opaque it is. */
const CHANNELS = [
  ['red', 1, '1 0 0 0 0  0 0 0 0 0  0 0 0 0 0  0 0 0 1 0'],
  ['green', GREEN_SHARE, '0 0 0 0 0  0 1 0 0 0  0 0 0 0 0  0 0 0 1 0'],
  ['blue', BLUE_SHARE, '0 0 0 0 0  0 0 0 0 0  0 0 1 0 0  0 0 0 1 0'],
] as const;

export function pictureUrl({ pixels, width, height }: DisplacementMap): string {
  const canvas = document.createElement('canvas');
  canvas.width = width;
  canvas.height = height;
  canvas.getContext('2d')?.putImageData(new ImageData(pixels, width, height), 0, 0);
  return canvas.toDataURL();
}

export function liquidFilter({ id, w, h, mapUrl, scale, frost, disperse }: LiquidPanel) {
  const { blur, tone } = frost;
  const source = blur ? 'src' : 'SourceGraphic';
  const bend = (share: number, result: string) =>
    svg('feDisplacementMap', {
      in: source,
      in2: 'map',
      scale: (scale * share).toFixed(1),
      xChannelSelector: 'R',
      yChannelSelector: 'G',
      result,
    });
  const parts: SVGElement[] = [
    svg('feImage', {
      href: mapUrl,
      x: 0,
      y: 0,
      width: w,
      height: h,
      preserveAspectRatio: 'none',
      result: 'map',
    }),
  ];
  if (blur) {
    parts.push(
      svg('feGaussianBlur', {
        in: 'SourceGraphic',
        stdDeviation: blur.join(' '),
        edgeMode: 'duplicate',
        result: 'src',
      }),
    );
  }
  if (disperse) {
    for (const [colour, share, values] of CHANNELS) {
      const bent = `bent-${colour}`;
      parts.push(bend(share, bent), svg('feColorMatrix', { in: bent, values, result: colour }));
    }
    const join = (first: string, second: string, result: string) =>
      svg('feBlend', { in: first, in2: second, mode: 'screen', result });
    parts.push(join('red', 'green', 'two'), join('two', 'blue', 'glass'));
  } else parts.push(bend(1, 'glass'));
  if (tone) {
    const [slope, intercept] = tone;
    const linear = { type: 'linear', slope, intercept };
    parts.push(
      svg(
        'feComponentTransfer',
        { in: 'glass' },
        svg('feFuncR', linear),
        svg('feFuncG', linear),
        svg('feFuncB', linear),
      ),
    );
  }
  const region = { x: 0, y: 0, width: '100%', height: '100%' };
  return svg('filter', { id, ...region, 'color-interpolation-filters': 'sRGB' }, ...parts);
}
