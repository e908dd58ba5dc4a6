// How an address names a mapped tour: "tirol/t-70005", "tirol/t-70005/own:1" for another way down than the usual one,
// and "alps/E0110_N0465/70045" for one that no network of tours has. Pure.
import { WAY_ORIGIN } from '../../tour/pages/ways-down.ts';

export interface NetworkTourLink {
  /** The folder of the region's network. */
  readonly region: string;
  readonly tour: string;
  /** Of another way down than the usual one. */
  readonly downKey?: string | null;
}

/** Of the catalogue that is older than the networks. */
export interface OlderTourLink {
  /** A range. */
  readonly region: string;
  /** The square that its line begins in. */
  readonly tile: string;
  readonly run: string;
}

export type TourLink = NetworkTourLink | OlderTourLink;

const OLDER = /^([\w-]+)\/([EW]\d{4}_[NS]\d{4}(?:-\d+-\d+-\d+)?)\/(\d+)$/;
const OF_NETWORK = new RegExp(
  `^([\\w-]+)/(.+?)(?:/((?:${Object.keys(WAY_ORIGIN).join('|')}):\\d+))?$`,
  's',
);

export function writeTourLink(link: TourLink): string {
  const { region } = link;
  if ('run' in link) return [region, link.tile, link.run].join('/');
  return [region, link.tour, link.downKey ?? []].flat().join('/');
}

/** Null for what names no tour. */
export function readTourLink(text: string): TourLink | null {
  const [, range, tile, run] = OLDER.exec(text) ?? [];
  if (range && tile && run) return { region: range, tile, run };
  const [, region, tour, downKey] = OF_NETWORK.exec(text) ?? [];
  return region && tour ? { region, tour, downKey } : null;
}
