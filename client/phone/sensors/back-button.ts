// Android's back button: what the page takes back first, then its history, then the app itself.
import type { FindPlugin } from '../bridge/plugin-types.ts';
import { ifAvailable } from '../bridge/plugins.ts';

export interface BackButton {
  /** True from the handler takes the press. */
  setBackHandler(handler: () => boolean): void;
  installBackButton(): boolean;
}

export function createBackButton(
  plugin: FindPlugin,
  history: Pick<History, 'back'> = globalThis.history,
): BackButton {
  let handler = () => false;
  return {
    setBackHandler(next) {
      handler = next;
    },
    installBackButton() {
      const app = plugin('App');
      if (!app?.on) return false;
      void ifAvailable(() =>
        app.on?.('backButton', ({ canGoBack }) => {
          if (handler()) return;
          if (canGoBack) history.back();
          else void ifAvailable(() => app.exit?.());
        }),
      );
      return true;
    },
  };
}
