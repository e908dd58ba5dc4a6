// How an address names the page of a place or a connection: "tirol/hut:n12", "tirol/E0110_N0470/17". Pure.

export interface PlaceLink {
  /** The folder of the region's network. */
  readonly region: string;
  readonly place: string;
}

export interface ConnectionLink {
  readonly region: string;
  /** Any tile that holds the connection: ids alone don't tell where it lies. */
  readonly tile: string;
  readonly conn: string;
}

export type PageLink = PlaceLink | ConnectionLink;

export const writeLink = (link: PageLink): string =>
  'place' in link ? `${link.region}/${link.place}` : `${link.region}/${link.tile}/${link.conn}`;

/** Null for what names no page. */
export function readLink(text: string | null): PageLink | null {
  const [, region, rest = ''] = /^([\w-]+)\/(.+)$/s.exec(text ?? '') ?? [];
  if (!region) return null;
  const [, tile, conn] = /^([EW]\d{4}_[NS]\d{4})\/([\w-]+)$/.exec(rest) ?? [];
  return tile && conn ? { region, tile, conn } : { region, place: rest };
}
