// What the editor reads of the dangers of a tour: avalanche bulletins, hazards that sources know of, and where a phone
// may find no network.
import { t } from '../../core/language/i18n.ts';
import { coverageClass } from '../../core/mobile-coverage/words.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import type { LonLat } from '../../geo/lon-lat.ts';
import type { CoverReading } from '../../tour/strip/strip-options.ts';
import type { TourViewRecord } from '../../tour/view/tour-record.ts';
import type { DangerSource } from '../checks/danger-checks.ts';
import { type BulletinSource, dangerSource } from './bulletins.ts';
import { type CoverageParts, createPhoneCoverage, type PhoneCoverage } from './phone-coverage.ts';
import { createTourLevels } from './tour-levels.ts';

/** On the way of the tour on the map. */
export interface KnownHazards {
  readonly told: Pick<TourViewRecord, 'hazards' | 'areHazardsUnread'>;
  /** One line for each leg, none for no tour. */
  follow(lines: readonly (readonly LonLat[])[]): void;
}

export interface HazardSource extends DangerSource, Pick<BulletinSource, 'issue'> {
  readonly phone: PhoneCoverage;
  readonly known: KnownHazards;
  /** One for all who show the tour: it remembers the way that it was last asked for. */
  readonly levelsAlong: ReturnType<typeof createTourLevels>;
  /** Moves whenever something has come. */
  readonly revision: number;
  /** For as long as the page lives. */
  onLanded(landed: () => void): void;
  /** For the profile: as `phone.at`, in words. */
  coverAt(lon: number, lat: number): CoverReading | null | undefined;
}

/** Nothing is read before somebody asks. */
export function createHazardSource(
  parts: CoverageParts & {
    readonly bulletin: BulletinSource;
    known(landed: () => void): KnownHazards;
  },
): HazardSource {
  const listeners: (() => void)[] = [];
  let revision = 0;
  function landed(): void {
    revision++;
    for (const listener of listeners) listener();
  }
  const { bulletin } = parts;
  bulletin.listen(landed);
  const phone = createPhoneCoverage(parts, landed);
  // Whoever listens asks anew, and what could not be read may then be read again.
  whenOnline(landed);

  return {
    ...dangerSource(bulletin),
    issue: bulletin.issue,
    phone,
    known: parts.known(landed),
    levelsAlong: createTourLevels(bulletin),
    get revision() {
      return revision;
    },
    onLanded: (listener) => void listeners.push(listener),
    coverAt(lon, lat) {
      const byte = phone.at(lon, lat);
      if (typeof byte !== 'number') return byte;
      const { none, nodata, text } = coverageClass(byte);
      return { none, nodata, text: t(text) };
    },
  };
}
