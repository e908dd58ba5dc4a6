// Where the sample's trains, buses and cable cars stop.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import type { Size } from '../made-up/size.ts';
import { spots } from '../made-up/spots.ts';
import { positionOf } from '../tours/tour-map.ts';

/**
 * One stop, whether listed below or made up. `name`, `lines` and `operator` may be empty strings,
 * but are never left out.
 */
export interface SampleStop {
  readonly kind: string;
  /** From 1, a station with regular trains, to 4, an ordinary stop in a town. */
  readonly tier: number;
  readonly name: string;
  readonly at: LonLat;
  /**
   * Kept as one text with its commas, not split into single lines.
   */
  readonly lines: string;
  readonly operator: string;
}

/** Kind and tier, then name, place, lines and who runs them. Those without a name have none on any map. */
const STOPS = `
R1 Innsbruck Hauptbahnhof: 11.4005 47.2633 | S1, S2, S3, S4, S5, REX 2, RJX | ÖBB
R1 Hall in Tirol: 11.4976 47.2822 | S3, S4, S5 | ÖBB
R1 Telfs-Pfaffenhofen: 11.0735 47.3015 | S4, S5, REX 2 | ÖBB
R1 Ötztal Bahnhof: 10.8593 47.2409 | S4, S5, REX 2, RJX | ÖBB
R1 Imst-Pitztal: 10.7430 47.2195 | S4, REX 2, RJX | ÖBB
R1 Landeck-Zams: 10.5790 47.1480 | S4, REX 2, RJX | ÖBB
R1 Matrei am Brenner: 11.4497 47.1273 | S3, S4 | ÖBB
R1 Steinach in Tirol: 11.4672 47.0906 | S3, S4, REX 1 | ÖBB
H2 St. Jodok: 11.5008 47.0617 | S3 | ÖBB
H2 Gries: 11.4826 47.0372 | S3 | ÖBB
R1 Brenner - Brennero: 11.5050 47.0022 | S3, R, EC | RFI
R1 Gossensaß - Colle Isarco: 11.4452 46.9372 | R | SAD
R1 Sterzing-Pfitsch - Vipiteno-Val di Vizze: 11.4410 46.8872 | R, EC | SAD
R1 Meran - Merano: 11.1500 46.6730 | R 250, R 200 | SAD
H2 Algund - Lagundo: 11.1270 46.6790 | R 250 | SAD
R1 Naturns - Naturno: 11.0060 46.6480 | R 250 | SAD
R1 Seefeld in Tirol: 11.1880 47.3290 | S6, RB 60 | ÖBB
T2 Fulpmes Bahnhof: 11.3480 47.1515 | STB | IVB
T3 Telfes: 11.3590 47.1560 | STB | IVB
C2 Hungerburg: 11.3990 47.2868 | HBB | IVB
C2 Talstation Giggijochbahn: 11.0052 46.9712 | |
C2 Seilbahn Vigiljoch - Funivia San Vigilio: 11.1290 46.6340 | 211 | STA
B2 Sölden Postplatz: 11.0068 46.9657 | 4165, 4166 | PostAuto
B2 Sölden Giggijochbahn: 11.0063 46.9700 | 320, 322 | VVT
B3 Sölden Gaislachkoglbahn: 11.0072 46.9602 | 320, 322, 324 | VVT
B3 Zwieselstein Gampe: Zwieselstein | 320, 324 | VVT
B2 Vent Ortsmitte: 10.9125 46.8593 | 324 | VVT
B2 Obergurgl Zentrum: 11.0274 46.8702 | 320 | VVT
B2 Hochgurgl Timmelsjochstraße: 11.0490 46.8930 | 320 | VVT
B3 Längenfeld Aqua Dome: Längenfeld | 320, 326 | VVT
B4 Huben Kirche: 10.9722 47.0551 | 320 | VVT
B2 Gries im Sulztal: Gries im Sulztal | 326 | VVT
B3 Umhausen Dorfplatz: Umhausen | 320 | VVT
B2 Mittelberg Gletscherexpress: Mittelberg | 310 | VVT
B3 Plangeross Rifflseebahn: 10.8690 46.9902 | 310 | VVT
B3 St. Leonhard Gemeindeamt: St. Leonhard im Pitztal | 310 | VVT
B2 Feichten Quellalpin: Feichten | 250 | VVT
B2 Mutterbergalm Stubaier Gletscher: 11.1495 47.0125 | 590, 590N | VVT
B2 Ranalt Nürnberger Hütte: Ranalt | 590 | VVT
B3 Volderau: 11.2352 47.0652 | 590 | VVT
B3 Neustift Freizeitzentrum: Neustift | 590, 590N, 591 | VVT
B4 Neustift Kirche: 11.3060 47.1085 | 590, 590N | VVT
B2 Gschnitz Gasthof Feuerstein: Gschnitz | 412 | VVT
B2 Obernberg am Brenner Waldesruh: Obernberg | 414 | VVT
B2 Navis Kirche: Navis | 430 | VVT
B2 Kühtai Dorfstadl: Kühtai | 4166, 4150 | VVT
B4: 11.3930 47.2680 | J, LK | IVB
B2 Maiern Bergwerk - Masseria Miniera: 11.2760 46.9252 | 312 | SAD
B2 Innerpflersch - Fleres di Dentro: 11.3300 46.9622 | 313 | SAD
B3 Rosskopfbahn - Funivia Monte Cavallo: 11.4290 46.9010 | 312, 313, 310 | SAD
B2 Pfelders - Plan: Pfelders | 239 | SAD
B3 Moos in Passeier - Moso in Passiria: Moos in Passeier | 239, 240 | SAD
B3 St. Leonhard - San Leonardo: St. Leonhard in Passeier | 240 | SAD
B2 Kurzras - Maso Corto: Kurzras | 261 | SAD
B2 Sulden - Solda: Sulden | 271 | SAD
B4 Meran Theaterplatz - Piazza Teatro: 11.1580 46.6702 | 1, 3, 201, 211, 240 | SASA
`;

/**
 * Two numbers with one space between them are longitude and latitude; anything else is looked up
 * as a place name. So "11.4005 47.2633" gives [11.4005, 47.2633], while "Zwieselstein" goes to
 * `positionOf`. Both numbers must begin with a digit, so one with a minus sign would be taken for
 * a name.
 */
const placeAt = (text: string): LonLat => {
  const [, lon, lat] = /^(\d\S+) (\d\S+)$/.exec(text) ?? [];
  return lon ? [Number(lon), Number(lat)] : positionOf(text);
};

/**
 * Parsed once, when the module loads. The trim removes the line breaks at both ends of the table,
 * which would otherwise give rows without content.
 */
export const TRANSIT_STOPS: readonly SampleStop[] = STOPS.trim()
  .split('\n')
  .map((row) => {
    // The name ends at the first colon followed by a space, so it may hold hyphens and dots. In
    // "B4: 11.3930 47.2680 | J, LK | IVB" that group is missing and the default makes it ''. A row
    // ending in "| |" gives empty lines and an empty operator, but both bars must be there for the
    // row to match.
    const [, kind, tier, name = '', place, lines, operator] =
      /^(\w)(\d)(?: (.+?))?: ([^|]+) \| ?(.*?) ?\| ?(.*)$/.exec(row) ?? [];
    return { kind, tier: Number(tier), name, at: placeAt(place), lines, operator };
  });

/**
 * Judges by longitude alone.
 */
const isAlpine = ([lon]: LonLat) => regionOfLon(lon) === 'alps';

/**
 * Borrows kind, tier, lines and operator from the listed stops in turn, starting over after the
 * last. The first made stop thus becomes a tier 1 station like Innsbruck's, at another place and
 * under another name. `at` and `name` must follow the spread, or the model's own would win.
 */
export const madeStops = (size: Size): SampleStop[] =>
  spots(size, size.stops, 3, isAlpine).map(({ at, name }, i) => ({
    ...TRANSIT_STOPS[i % TRANSIT_STOPS.length],
    at,
    name,
  }));
