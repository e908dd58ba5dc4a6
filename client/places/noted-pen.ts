// A pen that notes what it is told, for canvases that mostly come out as they are: names stand still while data come in
// under them. After a few drawings in a row browsers make the whole page wait for the graphics card.

type Stroke = 'drawImage' | 'fillRect' | 'fillText' | 'strokeText';
type Turn = 'restore' | 'rotate' | 'save' | 'setTransform' | 'translate';
type Look =
  | 'fillStyle'
  | 'font'
  | 'globalAlpha'
  | 'lineJoin'
  | 'lineWidth'
  | 'shadowBlur'
  | 'shadowColor'
  | 'strokeStyle'
  | 'textAlign'
  | 'textBaseline';

/** It answers nothing, and what was set on it can't be read. */
export type NotedPen = Pick<CanvasRenderingContext2D, Stroke | Turn | Look>;

export interface Notes {
  readonly pen: NotedPen;
  /** Has the next drawing count as new. */
  forget(): void;
  /** Lays down what was noted since the last time, unless that was the same. `open` readies the canvas. */
  drawOn(pen: CanvasRenderingContext2D, open: () => void): void;
}

export function createNotes(): Notes {
  /** One after the other: a name, how many values it was given, and those. */
  let noted: unknown[] = [];
  let drawn: unknown[] = [];
  const calls = new Map<string | symbol, (...given: unknown[]) => void>();

  function callOf(name: string | symbol) {
    let call = calls.get(name);
    if (!call) {
      call = (...given) => void noted.push(name, given.length, ...given);
      calls.set(name, call);
    }
    return call;
  }

  return {
    pen: new Proxy({} as NotedPen, {
      get: (_, name) => callOf(name),
      set: (_, name, value) => noted.push(name, 1, value) > 0,
    }),

    forget() {
      drawn = [];
    },

    drawOn(pen, open) {
      const isSame = noted.length === drawn.length && noted.every((each, i) => each === drawn[i]);
      [drawn, noted] = [noted, drawn];
      noted.length = 0;
      if (isSame) return;
      open();
      const target = pen as unknown as Record<string, unknown>;
      for (let at = 0; at < drawn.length; ) {
        const name = drawn[at++] as string;
        const count = drawn[at++] as number;
        const given = drawn.slice(at, at + count);
        at += count;
        if (typeof target[name] === 'function') target[name](...given);
        else [target[name]] = given;
      }
    },
  };
}
