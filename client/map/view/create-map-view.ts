// The view that answers about the map, over whatever draws it.
import type { FrameNews, MapAdapter, MapCommands, MapView } from './mapview.ts';

/** What may stand behind a view. */
export const RENDERERS = ['merc'] as const;

/**
 * Turns NaN and the infinities into null; a height of 0 stays 0.
 */
const finite = (value: number) => (Number.isFinite(value) ? value : null);

export interface DeliveringView extends MapView {
  /** For the frame loop alone. */
  deliverFrame(news: FrameNews): void;
}

export function createMapView(impl: MapAdapter): DeliveringView {
  // A set, so a function subscribed twice is called once per frame, and either of its two endings
  // removes it.
  const subscribers = new Set<(frame: FrameNews) => void>();

  // Looks the method up at the call, not when the view is built. An adapter may therefore lack
  // commands, and the error comes only when a lacking one is used.
  function command<Name extends keyof MapCommands>(name: Name): MapCommands[Name] {
    const run = (...args: unknown[]) => {
      const own = impl[name] as ((...args: unknown[]) => unknown) | undefined;
      if (!own) {
        throw new Error(
          `mapview.${name}: not implemented (setOverlay: the overlay modules keep their own data paths)`,
        );
      }
      // Called on the adapter, so that methods written with `this` keep working.
      return own.apply(impl, args);
    };
    return run as MapCommands[Name];
  }

  return {
    renderer: impl.name,
    pickRay: ({ origin, dir }, { fine = true } = {}) => impl.intersect(origin, dir, fine),

    pickScreen(x, y) {
      const ray = impl.screenRay(x, y);
      // Null from the ray or from the ground both end as null below; geographic coordinates are
      // worked out only for a hit.
      const hit = ray && impl.intersect(ray.origin, ray.dir, true);
      if (!hit) return null;
      const [lon, lat] = impl.toGeo(hit.x, hit.z);
      return { x: hit.x, z: hit.z, h: hit.h, lon, lat };
    },

    heightAt: (x, z) => finite(impl.heightAt(x, z)),
    finestHeightAt: (x, z) => finite(impl.finestHeightAt(x, z)),
    finestResAt: (x, z) => finite(impl.finestResAt(x, z)),

    onFrame(drawn) {
      subscribers.add(drawn);
      // Calling it again does no harm.
      return () => void subscribers.delete(drawn);
    },

    deliverFrame(news) {
      for (const drawn of subscribers) {
        // Caught one by one, so that a subscriber that throws does not keep the news from those
        // after it.
        try {
          drawn(news);
        } catch (error) {
          console.error('mapview onFrame', error); // the frame goes on
        }
      }
    },

    report: (options) => impl.report(options),
    settled: (options) => impl.settle(options),
    // The adapter's stats are spread last, so a `renderer` among them replaces the name; null adds
    // nothing.
    stats: () => ({ renderer: impl.name, ...impl.stats?.() }),

    camera: command('camera'),
    setCamera: command('setCamera'),
    flyTo: command('flyTo'),
    setLayer: command('setLayer'),
    setBackground: command('setBackground'),
    setExaggeration: command('setExaggeration'),
    setDate: command('setDate'),
    setOverlay: command('setOverlay'),
    labelScreen: command('labelScreen'),
  };
}
