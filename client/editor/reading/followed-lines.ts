// The lifts, runs and roads that a tour follows, as the map would tell of them. Pure.
import { roadClassInfo } from '../../extras/roads/road-class.ts';
import { legs } from '../../route/document/read.ts';
import type { TourDocument } from '../../route/document/types.ts';
import type { Mapped } from './mapped-line.ts';

/** Of a run or a road only what is travelled. */
export const followedLines = (doc: TourDocument): Mapped[] =>
  legs(doc).flatMap(({ geometry, properties: { ref } }): Mapped[] => {
    if (!ref || !('id' in ref)) return [];
    const { name } = ref;
    const line = {
      lon: Float64Array.from(geometry.coordinates, ([lon]) => lon),
      lat: Float64Array.from(geometry.coordinates, ([, lat]) => lat),
    };
    if (ref.kind === 'road') {
      const { group, sac } = roadClassInfo(ref.cls);
      const isOpen = { restricted: false, noMotor: false };
      return [
        {
          type: 'road',
          feature: { id: Number(ref.id), cls: ref.cls, name, group, sac, ...isOpen, ...line },
        },
      ];
    }
    const { area: [sid, area] = ['', ''], k = '' } = ref;
    const own = {
      difficulty: ref.kind === 'run' ? (ref.difficulty ?? '') : '',
      lift: ref.kind === 'lift' ? (ref.type ?? '') : '',
    };
    const feature = { id: String(ref.id), type: ref.kind, name, sid, area, k, ref: '' };
    return [{ type: ref.kind, feature: { ...feature, tunnel: false, ...own, ...line } }];
  });
