// The phone app around the page. In a browser there is none.
import { type HeadingReading, watchHeading } from '../follow/heading.ts';

/** How much the map may spend: 0 for all, 1 for fewer pixels, 2 for less ground too. */
export type ThermalTier = 0 | 1 | 2;

/** The coolest first. */
export type ThermalLevel = 'nominal' | 'light' | 'moderate' | 'severe' | 'critical';

export interface DeviceProfile {
  /** Bytes; null for unknown. */
  readonly memory: { readonly total: number | null };
}

export interface SavedFix {
  readonly lat: number;
  readonly lon: number;
  /** Metres. */
  readonly acc: number;
  readonly alt: number | null;
  readonly t: number;
}

/** As an address names it: `d` in metres, angles in degrees. */
export interface StartView {
  readonly lon: number;
  readonly lat: number;
  readonly d?: number;
  readonly az?: number;
  readonly tilt?: number;
}

export interface PhoneBridge {
  nativeOn(): boolean;
  /** The app serves the page from its own copy. */
  bundledPage(): boolean;
  /** Where other devices find the page. Its own copy takes its data from there, and sends its tours there. */
  readonly site: string;
  bootOk(): void;
  /** Names of the files that the phone holds copies of; null in a browser. */
  copies(): Iterable<string> | null;
  /** Enough for the map to open without a network. */
  hasMapRoom(): boolean;
  savedFix(): SavedFix | null;
  /**
   * Where the map begins when its address leads nowhere; null while the phone knows no place. The phone is asked where it
   * is by now for as long as `start` lasts, and the first picture never waits for that.
   */
  startView(
    isOnMap: (place: Pick<StartView, 'lon' | 'lat'>) => Promise<boolean>,
    start: Promise<unknown>,
  ): Promise<StartView | null>;
  /** The map has come to rest there. */
  keepView(view: StartView): void;
  /** That of an earlier start, at once; and a new one. */
  cachedDeviceProfile(): DeviceProfile | null;
  deviceProfile(): Promise<DeviceProfile | null>;
  /** Hands a file to the phone's other apps. False in a browser, which can download it. */
  shareFile(name: string, text: string, toast: (text: string, ms?: number) => void): boolean;
  /** The back button asks first; true takes the press. */
  setBackHandler(handler: () => boolean): void;
  /** The answer stops it. */
  watchHeading(heard: (reading: HeadingReading) => void, options: { fromTap: boolean }): () => void;
  /** Lets the phone's heat take from the map what it may spend. */
  governHeat(setTier: (tier: ThermalTier) => void): void;
}

export const NO_PHONE: PhoneBridge = {
  nativeOn: () => false,
  bundledPage: () => false,
  get site() {
    return location.origin;
  },
  bootOk: () => {},
  copies: () => null,
  hasMapRoom: () => true,
  savedFix: () => null,
  startView: async () => null,
  keepView: () => {},
  cachedDeviceProfile: () => null,
  deviceProfile: async () => null,
  shareFile: () => false,
  setBackHandler: () => {},
  watchHeading,
  governHeat: () => {},
};
