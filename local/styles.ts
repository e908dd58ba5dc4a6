// How the page's styles are built: they know the kinds of windows by name.
import type { CSSOptions } from 'vite';
import { withWindows } from '../client/core/windows.ts';

export const css: CSSOptions = {
  postcss: {
    plugins: [
      {
        postcssPlugin: 'windows',
        AtRule: { media: (rule) => void (rule.params = withWindows(rule.params)) },
      },
    ],
  },
};
