// For tests: as little as others ask of whatever stands around the shell. A test puts in what it looks at.
import { NO_OVERLAYS } from '../map/ports/extras.ts';
import { NO_PHONE } from '../map/ports/phone.ts';
import { NO_TOUR_EDITOR } from '../neighbours/tour-editor.ts';
import { type Neighbours, withoutLateOnes } from './neighbours.ts';

export const fakeNeighbours = () =>
  ({
    ...withoutLateOnes(),
    mapOv: NO_OVERLAYS,
    phone: NO_PHONE,
    tourEd: NO_TOUR_EDITOR,
    avalanche: { avyOv: { visible: false }, syncAvyIdleState() {} },
    layerSelector: { close: () => false },
    places: { useRegionPlaces: async () => {} },
    placeNav: { flushDeferred() {}, onPop: async () => {}, opened() {} },
    search: { isOpen: false, close() {}, setRegion() {} },
    skiAreas: { dismiss: () => false, frame() {}, skiAreaAtHit: () => null },
    sunControls: {
      runLine(line: Element, status: string) {
        line.textContent = status;
      },
    },
    openNames: { entryChanged() {}, onPop: () => false, rename() {} },
  }) as unknown as { -readonly [Name in keyof Neighbours]: Neighbours[Name] };
