/*
 * Checks which edition of a friend's tour a phone without a network opens. Each row keeps a tour
 * with its link, may publish a later edition and let the saves refresh, then goes offline and
 * opens the manifest's entry through the real host and the real published tours. Only the stage is
 * faked: it reads the document and puts it in `shown`, where the first longitude tells the
 * editions apart.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { fakeSaves, fakeSite } from '../../phone/saves/fake-saves.ts';
import { addLeg } from '../../route/document/edit.ts';
import { newRoute } from '../../route/document/new-route.ts';
import { legs } from '../../route/document/read.ts';
import { serialize } from '../../route/document/text.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { ShellContext } from '../shell-context.ts';
import { createPublishedTours } from '../tours/published-tours.ts';
import type { TourDoor } from '../tours/tour-door.ts';
import type { TourStage } from '../tours/tour-stage.ts';
import { createOfflineHost } from './offline-host.ts';

vi.mock('../../core/address/urlstate.ts', () => ({ BASE: '/' }));

// The stubbed `fetch` and the shell's global would otherwise reach into the next row.
afterEach(() => {
  globalThis.phoneShell = undefined;
  vi.unstubAllGlobals();
});

/**
 * Longitudes of the tour's first point, the one thing in which the two editions differ.
 */
const [BEFORE, NOW] = [11.05, 11.07];

test.each<[string, { isRefreshed: boolean; pin?: boolean; file?: string }, number]>([
  ['as its author leads it now', { isRefreshed: true }, NOW],
  ['as it came, where its file is not on the phone', { isRefreshed: false }, BEFORE],
  ['as it came, where its file is no tour', { isRefreshed: true, file: '<html>' }, BEFORE],
  ['as a person has kept it', { isRefreshed: true, pin: true }, BEFORE],
])(
  "a phone without a network opens a friend's tour %s",
  async (_, { isRefreshed, pin = false, file }, lon) => {
    const site = fakeSite();
    const phone = await fakeSaves(site);
    const publish = (at: number) => {
      const shared = newRoute({ title: 'Serles' });
      addLeg(shared, {
        coords: [
          [at, 47.05],
          [at, 47.06],
        ],
      });
      site.set('/tour/serles.tour', serialize(shared));
      return shared;
    };
    const link = 'https://localhost/tour/serles.tour';
    const id = phone.saves.keepTour(publish(BEFORE), '', '', { link, pin });
    if (isRefreshed) {
      await phone.pass();
      publish(NOW);
      // Overwrites the edition just published, so that the refresh meets a page of HTML under the
      // tour's address.
      if (file) site.set('/tour/serles.tour', file);
      phone.saves.refreshStale({ all: true });
      await phone.pass();
    }
    // Only after the passes, which need the fake site to answer.
    phone.around.isOnline = false;

    vi.stubGlobal('fetch', phone.store.fetch);
    const shown: TourDocument[] = [];
    const stage: Pick<TourStage, 'show'> = {
      async show(_tour, read) {
        const patient = { clock: phone.runtime, isWanted: () => true, failed() {} };
        const { document } = await read(patient);
        shown.push(await document({} as never));
        return true;
      },
    };
    const ctx = {
      runtime: phone.runtime,
      neighbours: {},
      env: {},
      map: {},
      closeSheets() {},
    } as unknown as ShellContext;
    const door = { stage: async () => stage } as unknown as TourDoor;
    const published = createPublishedTours(ctx, door, {} as never, async () => {});
    const host = createOfflineHost(
      ctx,
      { registerMenuPanel() {} },
      {
        openPublished: published.openPublishedTour,
        // The pinned row ends here, since the host passes a pinned tour's text straight on. `push`
        // returns the new length, so this resolves to true.
        openKeptTour: async (text) => shown.push(JSON.parse(text)) > 0,
      },
    );
    await host.openTour(phone.manifest(id!)!);
    // A list of exactly one longitude also proves that the tour was shown once, not first as kept
    // and then again as refreshed.
    expect(shown.map((opened) => legs(opened)[0].geometry.coordinates[0][0])).toEqual([lon]);
  },
);
