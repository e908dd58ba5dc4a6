// The phone app's compass, and the browser's where there is none.
import { browserHeadings, type HeadingSource } from '../../map/follow/heading.ts';
import type { FindPlugin } from '../bridge/plugin-types.ts';
import { ifAvailable } from '../bridge/plugins.ts';

/**
 * The count is shared by all who listen through this source: with two, the first to stop leaves
 * the compass running and the second ends it.
 */
export function phoneHeadings(plugin: FindPlugin): HeadingSource {
  /** The map and the log's panel may listen at once. */
  let listening = 0;

  return (heard, options) => {
    const own = plugin('VelmoraNative');
    if (!own) return browserHeadings(heard, options);

    let stopBrowser = () => {};
    let isStopped = false;
    const start = async () => {
      const answer = await ifAvailable(() => own.startHeading?.());
      // Whoever stopped during the wait has already run `stopBrowser`, so a browser compass
      // started now would never end.
      if (answer?.available || isStopped) return;
      if (answer) options.note('no compass on this device');
      stopBrowser = browserHeadings(heard, options);
    };
    listening++;
    const subscription = ifAvailable(() =>
      own.on?.('heading', ({ reference = '', source = '', ...reading }) => {
        // Removal takes time, and readings may still come until it is done.
        if (!isStopped) heard({ ...reading, reference, source });
      }),
    );
    void start();

    return () => {
      // A second call would count down twice and silence another listener.
      if (isStopped) return;
      isStopped = true;
      stopBrowser();
      void ifAvailable(async () => (await subscription)?.remove());
      if (--listening === 0) void ifAvailable(() => own.stopHeading?.());
    };
  };
}
