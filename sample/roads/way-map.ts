// What roads are called, the ways over passes and to huts that no valley leads along, and where cars stop.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { positionOf } from '../tours/tour-map.ts';

/** By a place on the valley's line. Where none is told, foresters alone drive. */
export const ROAD_NAMES: Readonly<Record<string, string>> = {
  Längenfeld: 'Ötztalstraße',
  Vent: 'Venter Straße',
  Mittelberg: 'Pitztalstraße',
  Neustift: 'Stubaitalstraße',
  'Moos in Passeier': 'Passeirer Straße',
  Gossensaß: 'Pflerscher Straße',
  'Gries am Brenner': 'Brennerstraße',
  Gschnitz: 'Gschnitzer Straße',
  'Gries im Sulztal': 'Sulztalstraße',
  Obernberg: 'Obernberger Straße',
  Sterzing: 'Ridnauner Straße',
  Benasque: 'Carretera de Benasque',
  Luchon: 'Route de Luchon',
  Vielha: 'Carretera de Vielha',
};

/**
 * A way by its stops in the order of travel, as longitude and latitude. A row with no words
 * between class and colon has no name.
 */
export interface MappedWay {
  readonly cls: string;
  readonly name?: string;
  readonly stops: readonly LonLat[];
}

/**
 * One way a row: a class of two characters, a name if it has one, a colon, then at least one stop.
 * Stops are parted by a comma and a space, so a bare position is written with a space alone,
 * longitude first.
 */
const WAYS = `
s0 Timmelsjochstraße: Obergurgl, Timmelsjoch, 11.125 46.895
s0 Jaufenpassstraße: 11.268 46.845, Jaufenpass, 11.350 46.894
r0 Gletscherstraße: Sölden, 10.9775 46.9549, 10.9616 46.9537, 10.9463 46.9450
p2 Rofenweg: Vent, Breslauer Hütte
p1: Gries im Sulztal, Amberger Hütte
p2 Wilde Grube: Mutterbergalm, Dresdner Hütte
p3 Stubaier Höhenweg: Dresdner Hütte, Sulzenau
p3: Ranalt, Sulzenau
p4 Übeltalweg: Maiern, Ridnauner Boden, Becherhaus
p3: Windachtal, Hochstubaihütte
p4: Gschnitz, Habicht
p5: Amberger Hütte, Schrankogel
p6: Breslauer Hütte, Wildspitze
p9: Timmelsjoch, Schwarzwandspitze
p3: Hospital de Benasque, 0.640 42.668
`;

/**
 * "11.125 46.895" gives [11.125, 46.895]. "Breslauer Hütte" also has two words, but the second
 * does not begin with a digit, so it is looked up by name.
 */
const placeAt = (text: string): LonLat => {
  const [, lon, lat] = /^(\S+) (\d\S+)$/.exec(text) ?? [];
  return lon ? [Number(lon), Number(lat)] : positionOf(text);
};

export const MAPPED_WAYS: readonly MappedWay[] = WAYS.trim()
  .split('\n')
  .map((line) => {
    // A row of another form leaves the way undefined, and the split below then throws as soon as
    // the module loads.
    const [, cls, name, way] = /^(\S\S)(?: (.+?))?: (.+)$/.exec(line) ?? [];
    return { cls, name, stops: way.split(', ').map(placeAt) };
  });
