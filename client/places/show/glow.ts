// The open place glows on the map: its own name does, never a second copy beside it.
import { normalizeSearchText } from '../../core/search-text.ts';
import type { PlaceRow } from '../../map/ports/places.ts';
import { kmBetween } from '../files/place-table.ts';
import { isPlaceLabel, type PlaceLabel, type PlaceNames } from '../names/place-names.ts';
import type { PlacesHost } from '../places-host.ts';

/** Two sources may have a place in slightly different spots. */
const PLACE_HIT_KM = 3;

export interface Glow {
  /** Null opens none. */
  highlightPlace(place: PlaceRow | null): void;
  /** Its label has gone, and the glow with it; the place stays open. */
  forget(): void;
  /** More names have come: the open place's own may be among them. */
  settle(): void;
}

export function createGlow(
  { S, env, map, neighbours }: Pick<PlacesHost, 'S' | 'env' | 'map' | 'neighbours'>,
  names: Pick<PlaceNames, 'addPlaceLabel' | 'remove' | 'restyle'>,
): Glow {
  /** Takes the glow off the label again. */
  let fade: (() => void) | null = null;
  /** Stands in for a name that is not on the map. */
  let marker: PlaceLabel | null = null;

  function clearHighlight(): void {
    fade?.();
    fade = null;
    S.highlight = null;
    if (S.highlightHut !== null) neighbours.mapOv.selectHut(null);
    S.highlightHut = null;
  }

  function labelForPlace(place: PlaceRow): PlaceLabel | undefined {
    const key = normalizeSearchText(place.name);
    return env.labels.items
      .filter(isPlaceLabel)
      .filter(
        (label) =>
          label !== marker &&
          label.kind === place.kind &&
          !label.off &&
          !label.curOnly &&
          kmBetween(label.place, place) <= PLACE_HIT_KM &&
          normalizeSearchText(label.place.name) === key,
      )
      .sort((a, b) => kmBetween(a.place, place) - kmBetween(b.place, place))[0];
  }

  function light(label: PlaceLabel): void {
    const { force, baseCls } = label;
    S.highlight = label;
    label.force = true;
    label.baseCls = `${baseCls} hl`;
    names.restyle(label);
    fade = () => {
      label.force = force;
      label.baseCls = baseCls;
      names.restyle(label);
    };
  }

  function mark(place: PlaceRow): void {
    const label = names.addPlaceLabel(place, true);
    S.highlight = label;
    marker = label;
    fade = () => {
      marker = null;
      names.remove(label);
    };
  }

  /** The hut's own glyph glows, where the extras have one. */
  async function highlightHut(place: PlaceRow): Promise<void> {
    const { mapOv } = neighbours;
    const hut = await (mapOv.isOn('huts') ? mapOv.namedHut(place) : null);
    if (S.highlightPlace !== place || S.highlight) return;
    if (hut) {
      S.highlightHut = hut.key;
      mapOv.selectHut(hut.key);
    } else mark(place);
    map.poke();
  }

  function highlightPlace(place: PlaceRow | null): void {
    clearHighlight();
    S.highlightPlace = place;
    map.poke();
    if (!place) return;
    if (place.kind === 'hut') {
      void highlightHut(place);
      return;
    }
    const own = labelForPlace(place);
    if (own) light(own);
    else mark(place);
  }

  return {
    highlightPlace,
    forget() {
      fade = null;
      marker = null;
      S.highlight = null;
      S.highlightHut = null;
    },
    settle() {
      const place = S.highlightPlace;
      const own = place && labelForPlace(place);
      if (own && own !== S.highlight) highlightPlace(place);
    },
  };
}
