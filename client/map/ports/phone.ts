// The phone app around the page. In a browser there is none.

/** The coolest first. */
export type ThermalLevel = 'nominal' | 'light' | 'moderate' | 'severe' | 'critical';

export interface HeadingReading {
  /** Degrees clockwise from north, 0 up to 360: of the device, and of what is up on its screen. */
  readonly heading: number;
  readonly screenHeading: number;
  /** Degrees, null for unknown. */
  readonly accuracy: number | null;
  readonly reference: string;
  readonly source: string;
  /** 0 is unreliable, null says nothing. */
  readonly status: number | null;
  readonly t: number;
}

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

export interface PhoneBridge {
  nativeOn(): boolean;
  /** The app serves the page from its own copy. */
  bundledPage(): boolean;
  bootOk(): void;
  savedFix(): SavedFix | null;
  /** That of an earlier start, at once; and a new one. */
  cachedDeviceProfile(): DeviceProfile | null;
  deviceProfile(): Promise<DeviceProfile | null>;
  /** The back button asks first; true takes the press. */
  setBackHandler(handler: () => boolean): void;
  /** The answers of both stop it. */
  watchHeading(heard: (reading: HeadingReading) => void, options: { fromTap: boolean }): () => void;
  onThermal(heard: (level: ThermalLevel) => void): () => void;
}

export const NO_PHONE: PhoneBridge = {
  nativeOn: () => false,
  bundledPage: () => false,
  bootOk: () => {},
  savedFix: () => null,
  cachedDeviceProfile: () => null,
  deviceProfile: async () => null,
  setBackHandler: () => {},
  watchHeading: () => () => {},
  onThermal: () => () => {},
};
