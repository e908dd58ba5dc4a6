import type { WebGLRenderer, WebGLRenderTarget } from 'three';
import { expect, test } from 'vitest';
import { passMaterial, picture, ScreenPass } from './screen-pass.ts';

test('a pass into a picture leaves the screen to whoever draws next, such as the falling snow', () => {
  const drawnOn: (WebGLRenderTarget | null)[] = [];
  let target: WebGLRenderTarget | null = null;
  const renderer = {
    autoClear: true,
    setRenderTarget(next: WebGLRenderTarget | null) {
      target = next;
    },
    render: () => drawnOn.push(target),
  };
  const blurred = picture();
  const pass = new ScreenPass(renderer as unknown as WebGLRenderer);
  pass.draw(passMaterial('', {}), blurred);
  renderer.render();
  expect(drawnOn).toEqual([blurred, null]);
});
