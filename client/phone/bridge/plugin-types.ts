// The phone app's plugins, as far as the page relies on them. Any of them, and any method, may be missing.
import type { NetworkStatus } from '../saves/queue/connection.ts';

export interface Subscription {
  remove(): Promise<unknown>;
}

/** `on` tells each event from now on. */
export type Heard<Events> = {
  on<Name extends keyof Events>(
    name: Name,
    heard: (event: Events[Name]) => void,
  ): Promise<Subscription> & Subscription;
};

export interface DeviceInfo {
  readonly model?: string;
  readonly osVersion?: string;
  readonly simulator?: boolean;
  /** Bytes: on Android, on iOS, and free now. */
  readonly totalMem?: number;
  readonly physicalMemory?: number;
  readonly availMem?: number;
  readonly lowMemory?: boolean;
  readonly lowPowerMode?: boolean;
  readonly thermalState?: unknown;
  readonly thermalStatus?: unknown;
  /** Volume keys can be captured. */
  readonly volumeKeys?: boolean;
}

/** A level's name, or Android's number from 0 to 6. */
export interface ThermalStatus {
  readonly state?: unknown;
  readonly thermalState?: unknown;
  readonly status?: unknown;
}

export interface HeadingEvent {
  /** Degrees clockwise from north. */
  readonly heading: number;
  readonly accuracy?: number;
  readonly reference?: string;
  /** "ios-corelocation" tells changes only: its last reading stays true. */
  readonly source?: string;
  /** Android's: 0 is unreliable. */
  readonly status?: number;
}

export interface VolumeKeyEvent {
  readonly key: string;
  readonly action: string;
  /** Counts up while the key is held. */
  readonly repeat?: number;
}

/** Bytes of the phone's storage. */
export interface StorageInfo {
  readonly free: number;
  readonly total: number;
}

/** The app's own. */
export interface OwnPlugin
  extends Heard<{
    heading: HeadingEvent;
    thermal: ThermalStatus;
    volumeKey: VolumeKeyEvent;
    networkStatus: NetworkStatus;
  }> {
  networkStatus(): Promise<NetworkStatus>;
  info(): Promise<DeviceInfo>;
  getThermalStatus(): Promise<ThermalStatus>;
  /** `heading` events follow where there is a compass. */
  startHeading(): Promise<{ readonly available?: boolean }>;
  stopHeading(): Promise<unknown>;
  /** Headings refer to true north from then on. `alt` in metres. */
  setDeclinationAt(place: { lat: number; lon: number; alt: number }): Promise<unknown>;
  /** While captured, the keys change no volume. */
  setVolumeKeyCapture(options: { enabled: boolean }): Promise<unknown>;
  storageInfo(): Promise<StorageInfo>;
  /** The whole path of the folder that holds the builds of the page. */
  snapshotRoot(): Promise<{ readonly root: string }>;
  /** Serves a build from now on, or from the next start. */
  stageSnapshot(options: { path: string; armed: boolean }): Promise<unknown>;
  /** The page has started and painted. */
  bootOk(): Promise<unknown>;
}

/** Paths start from the app's private folder. Bytes travel as Base64. */
export interface FileSystemPlugin {
  /** Makes the folders on the way, and replaces the file unless it appends. */
  write(options: {
    path: string;
    data: string;
    encoding: 'text' | 'base64';
    append?: boolean;
  }): Promise<unknown>;
  read(options: { path: string; encoding: 'text' | 'base64' }): Promise<{ readonly data: string }>;
  list(options: {
    path: string;
  }): Promise<{ readonly entries: readonly { readonly name: string }[] }>;
  /** A folder goes with all that is in it. */
  remove(options: { path: string }): Promise<unknown>;
  /** Over whatever has the new name. */
  rename(options: { from: string; to: string }): Promise<unknown>;
  /** Where the phone keeps a file or folder. */
  address(options: { path: string }): Promise<{ readonly address: string }>;
}

export interface HttpPlugin {
  request(options: {
    url: string;
    method: string;
    headers: Readonly<Record<string, string>>;
    responseType: 'binary';
    connectTimeoutMs: number;
    readTimeoutMs: number;
  }): Promise<{
    readonly status?: number;
    readonly headers?: Readonly<Record<string, string>>;
    /** Base64 or bytes; JSON comes as the object that it describes. */
    readonly data?: unknown;
  }>;
}

export interface PluginPosition {
  readonly timestamp: number;
  readonly coords: Partial<
    Readonly<Record<keyof Omit<GeolocationCoordinates, 'toJSON'>, number | null>>
  > & { readonly latitude: number; readonly longitude: number };
}

export interface PluginPositionOptions {
  enableHighAccuracy?: boolean;
  timeout: number;
  maximumAge: number;
  /** How often a watch may tell, in ms. */
  interval?: number;
  minimumUpdateInterval?: number;
}

export interface GeolocationPlugin {
  getCurrentPosition(options: PluginPositionOptions): Promise<PluginPosition>;
  /** Tells its id. */
  watchPosition(
    options: PluginPositionOptions,
    heard: (position: PluginPosition | null, error?: unknown) => void,
  ): Promise<string>;
  clearWatch(options: { id: string }): Promise<unknown>;
}

export interface AppPlugin extends Heard<{ backButton: { readonly canGoBack?: boolean } }> {
  exit(): Promise<unknown>;
}

export interface WebViewPlugin {
  /** The page starts anew from this folder. */
  serveFrom(options: { path: string }): Promise<unknown>;
}

export interface NetworkPlugin {
  getStatus(): Promise<NetworkStatus>;
}

export interface SharePlugin {
  /** `files` are their addresses. */
  share(options: {
    title: string;
    text: string;
    files: readonly string[];
    dialogTitle: string;
  }): Promise<unknown>;
}

export interface PhonePlugins {
  VelmoraNative: OwnPlugin;
  FileSystem: FileSystemPlugin;
  Http: HttpPlugin;
  Geolocation: GeolocationPlugin;
  App: AppPlugin;
  WebView: WebViewPlugin;
  Network: NetworkPlugin;
  Share: SharePlugin;
}

/** Null for a plugin that this phone hasn't got. */
export type FindPlugin = <Name extends keyof PhonePlugins>(
  name: Name,
) => Partial<PhonePlugins[Name]> | null;
