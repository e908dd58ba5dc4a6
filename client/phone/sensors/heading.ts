// The phone app's compass, and the browser's where there is none.
import { browserHeadings, type HeadingSource } from '../../map/follow/heading.ts';
import type { FindPlugin, OwnPlugin } from '../bridge/plugin-types.ts';

export function phoneHeadings(plugin: FindPlugin): HeadingSource {
  /** The map and the log's panel may listen at once. */
  let listening = 0;

  return (heard, options) => {
    const own = plugin('VelmoraNative') as OwnPlugin | null;
    if (!own) return browserHeadings(heard, options);

    let stopBrowser = () => {};
    let isStopped = false;
    const useBrowser = () => {
      if (!isStopped) stopBrowser = browserHeadings(heard, options);
    };
    listening++;
    const subscription = own.on('heading', ({ reference = '', source = '', ...reading }) => {
      if (!isStopped) heard({ ...reading, reference, source });
    });
    own.startHeading().then(({ available }) => {
      if (available) return;
      options.note('no compass on this device');
      useBrowser();
    }, useBrowser);

    return () => {
      if (isStopped) return;
      isStopped = true;
      stopBrowser();
      void subscription.remove();
      if (--listening === 0) own.stopHeading().catch(() => {});
    };
  };
}
