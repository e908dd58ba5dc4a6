// The lifts and runs of the sample's ski areas, as their own maps would list them. Lifts and stations bear
// names that fit the place; none is meant to be the real one.
import { regionOfLon } from '../../client/geo/regions.ts';

/**
 * A place where lifts and runs start, pass or end. readMap makes one object per title and hands
 * that same object to every piece that names it, so lifts and runs of an area that name the same
 * station meet at exactly the same point.
 */
export interface Station {
  readonly lon: number;
  readonly lat: number;
}

/** Between stations, in the order in which it was mapped: sometimes from the bottom up. */
export interface MappedPiece {
  /** Its own among all lifts, or among all runs. */
  readonly id: number;
  /**
   * At least the two ends in the maps above. Pieces of one feature need not run the same way: the
   * last piece of the Gletscherstollen goes from Firnstation to Ausstieg, although the piece
   * before it already ended at Ausstieg. Joining the pieces end to end in list order would
   * therefore double back.
   */
  readonly stations: readonly Station[];
  /**
   * Holds for this piece alone, not for the whole feature: of the three pieces of the
   * Gletscherstollen, just the middle one is underground.
   */
  readonly inTunnel: boolean;
}

/**
 * Lifts and runs share this shape, and nothing in it says which of the two it is; that is told by
 * the list of the SkiAreaMap in which it lies. The kind may be empty, as for the Panorama run at
 * Vent, whose line begins with its name.
 */
export interface MappedFeature {
  /** A lift kind, or a run's difficulty. */
  readonly kind: string;
  /** Its number on the signs. */
  readonly ref?: string;
  /**
   * Missing where the line goes from its kind or number straight to the colon, as in "rope_tow:
   * Übungswiese, Kinderland".
   */
  readonly name?: string;
  /** What volunteers mapped piece by piece is still one lift or run. */
  readonly pieces: readonly MappedPiece[];
}

export interface SkiAreaMap {
  /**
   * The key of the area's text in MAPS.
   */
  readonly sid: string;
  /**
   * Follows from the longitude of the first station in the area's text, so the order of the
   * stations matters there.
   */
  readonly range: 'alps' | 'pyrenees';
  readonly lifts: readonly MappedFeature[];
  readonly runs: readonly MappedFeature[];
}

/**
 * This list alone decides whether a line of a map is a lift or a run. A line whose kind is not
 * spelled exactly as here ends up among the runs without any error, so a new lift kind has to be
 * added here before a map uses it.
 */
const LIFT_KINDS = [
  'gondola',
  'cable_car',
  'mixed_lift',
  'chair_lift',
  'funicular',
  'railway',
  'drag_lift',
  't-bar',
  'j-bar',
  'platter',
  'rope_tow',
  'magic_carpet',
];

/**
 * After the stations, a line each: the kind, a run's number if it has one, the name if it has one, and
 * the way. `|` parts pieces, `~` leads one underground.
 */
const MAPS: Readonly<Record<string, string>> = {
  // Stubaier Gletscher
  a10000000001: `
Mutterbergalm 11.1500 47.0130, Eisgrat 11.1195 46.9963, Daunjoch 11.1080 46.9890, Gamsgarten 11.1222 47.0069
Schaufeljoch 11.1107 46.9844, Fernau 11.1451 46.9895, Fernaujoch 11.1275 46.9859, Rotkar 11.1001 47.0039
Daunboden 11.1151 47.0069, Eisboden 11.1010 46.9895, Wilde Grube 11.1328 47.0063, Daunsattel 11.0948 46.9931
Übungswiese 11.1200 47.0058, Kinderland 11.1187 47.0069, Pfaffenschneid 11.1539 46.9853, Fernauboden 11.1504 46.9931
gondola Eisgratbahn: Mutterbergalm, Eisgrat
gondola Gamsgartenbahn: Mutterbergalm, Gamsgarten
chair_lift Daunjochbahn: Eisgrat, Daunjoch
chair_lift Rotkarbahn: Rotkar, Daunboden
mixed_lift Fernaubahn: Fernau, Fernaujoch
t-bar Schaufelferner I: Eisgrat, Schaufeljoch
t-bar Daunferner: Eisboden, Daunsattel
j-bar Eisboden: Eisboden, Daunjoch
chair_lift Pfaffenbahn: Fernauboden, Pfaffenschneid
platter Gamsgartenlift: Gamsgarten, Kinderland
magic_carpet Zwergenteppich: Gamsgarten, Übungswiese
rope_tow: Übungswiese, Kinderland
easy 1 Eisgratabfahrt: Eisgrat, Gamsgarten
intermediate 2 Daunabfahrt: Daunjoch, Daunboden, Gamsgarten
easy 3 Schaufelferner: Schaufeljoch, Eisgrat
easy 4 Daunferner: Daunsattel, Eisboden
novice 5 Eisboden: Daunjoch, Eisboden
advanced 6 Fernau Mauern: Fernaujoch, Fernau
intermediate 7 Fernauabfahrt: Fernaujoch, Fernauboden
intermediate 8 Pfaffenabfahrt: Pfaffenschneid, Fernauboden
advanced 9 Rotkar: Rotkar, Daunboden
expert 10 Daunhang: Rotkar, Gamsgarten
intermediate 11 Schaufelspitz: Schaufeljoch, Gamsgarten
easy 12 Daunboden: Daunboden, Gamsgarten
intermediate 13 Daunjoch Nord: Daunjoch, Daunboden
easy 15 Eisjoch: Schaufeljoch, Eisgrat
advanced 16 Pfaffenhang: Pfaffenschneid, Fernauboden
skiroute 14 Wilde Grube: Gamsgarten, Wilde Grube | Wilde Grube, Mutterbergalm
freeride Fernaurinne: Fernaujoch, Wilde Grube
novice Gamsgarten: Kinderland, Gamsgarten
novice: Übungswiese, Gamsgarten
`,
  // Sölden
  a10000000002: `
Sölden Nord 11.0070 46.9700, Giggijoch 10.9780 46.9750, Sölden Süd 11.0060 46.9600, Gaislachkogl 10.9670 46.9420
Gaislachalm 10.9845 46.9422, Rettenbach 10.9616 46.9537, Seiterkar 10.9463 46.9450, Rettenbachjoch 10.9307 46.9370
Rotkogljoch 10.9651 46.9705, Silberbrünnl 10.9598 46.9783, Hainbachkar 10.9510 46.9759, Roßkirpl 10.9334 46.9687
Langegg 10.9775 46.9549, Heidebach 10.9722 46.9471, Wasserkar 10.9581 46.9398, Innerwald 10.9995 46.9555
Tiefenbach 10.9436 46.9045, Mutkogl 10.9217 46.9185, Seiterboden 10.9368 46.9138, Hochsölden 10.9704 46.9789
gondola Giggijochbahn: Sölden Nord, Giggijoch
gondola Gaislachkoglbahn: Sölden Süd, Langegg | Gaislachkogl, Langegg
chair_lift Silberbrünnlbahn: Silberbrünnl, Rotkogljoch
chair_lift Hainbachkarbahn: Hainbachkar, Roßkirpl
chair_lift Langeggbahn: Rettenbach, Heidebach
chair_lift Wasserkarbahn: Heidebach, Wasserkar
gondola Schwarze Schneid: Seiterkar, Rettenbachjoch
cable_car Tiefenbachbahn: Tiefenbach, Mutkogl
t-bar Seiterkar: Rettenbach, Seiterkar
t-bar Mutkogl: Seiterboden, Mutkogl
drag_lift Hochsölden: Giggijoch, Hochsölden
funicular Innerwaldbahn: Sölden Süd, Innerwald
intermediate 1 Gaislachabfahrt: Gaislachkogl, Wasserkar, Heidebach | Heidebach, Langegg | Langegg, Innerwald, Sölden Süd
advanced 2 Gaislachkogl Nord: Gaislachkogl, Heidebach
intermediate 11 Talabfahrt: Giggijoch, Sölden Nord
easy 12 Giggijoch: Rotkogljoch, Giggijoch
easy 17 Silberbrünnl: Hochsölden, Silberbrünnl
intermediate 13 Rotkogl: Rotkogljoch, Silberbrünnl
easy 14 Hainbachkar: Roßkirpl, Hainbachkar
intermediate 15 Hochsölden: Hochsölden, Giggijoch
advanced 16 Hainbachkante: Roßkirpl, Silberbrünnl
easy 18 Rotkoglweg: Rotkogljoch, Silberbrünnl
intermediate 19 Roßkirpl: Roßkirpl, Hainbachkar, Silberbrünnl
easy 30 Wasserkar: Wasserkar, Heidebach
intermediate 31 Rettenbachferner: Rettenbachjoch, Seiterkar
easy 32 Rettenbachtal: Seiterkar, Rettenbach | Langegg, Rettenbach
easy 33 Seiterkar: Rettenbachjoch, Seiterkar
intermediate 34 Gletscherzunge: Seiterkar, Rettenbach
advanced 35 Wasserkar Steil: Wasserkar, Heidebach
intermediate 38 Tiefenbachferner: Mutkogl, Tiefenbach
easy 39 Mutkogl: Mutkogl, Seiterboden, Tiefenbach
extreme 20 Schwarze Schneid: Rettenbachjoch, Rettenbach
freeride Rettenbachhang: Gaislachkogl, Rettenbach
`,
  // Obergurgl
  a10000000003: `
Obergurgl 11.0269 46.8700, Hohe Mut 11.0400 46.8530, Festkogl 11.0442 46.8695, Ferwalltal 11.0531 46.8725
Ferwalljoch 11.0760 46.8761, Plattachboden 11.0601 46.8593, Plattachjoch 11.0733 46.8617, Rosskar 11.0672 46.8545
Steinmann 11.0301 46.8569, Gaisberg 11.0231 46.8653, Mutsattel 11.0478 46.8478, Wurmkogl 11.0442 46.8833
Untergurgl 11.0285 46.8880, Kirchenkar 11.0601 46.8833, Kirchenjoch 11.0760 46.8833
gondola Hohe-Mut-Bahn: Obergurgl, Hohe Mut
gondola Festkoglbahn: Obergurgl, Festkogl
gondola Wurmkoglbahn: Untergurgl, Wurmkogl
chair_lift Ferwalltalbahn: Ferwalltal, Ferwalljoch
chair_lift Plattachbahn: Plattachboden, Plattachjoch
chair_lift Rosskarbahn: Plattachboden, Rosskar
chair_lift Kirchenkarbahn: Kirchenkar, Wurmkogl
t-bar Kirchenjoch: Kirchenkar, Kirchenjoch
drag_lift Gaisberg: Gaisberg, Steinmann
magic_carpet: Obergurgl, Gaisberg
intermediate 1 Hohe Mut: Hohe Mut, Steinmann, Gaisberg
easy 2 Gaisberg: Steinmann, Gaisberg, Obergurgl
advanced 3 Mutschneise: Hohe Mut, Gaisberg
intermediate 4 Festkogl: Festkogl, Ferwalltal
advanced 5 Festkogl Direkt: Festkogl, Obergurgl
easy 6 Ferwalltal: Ferwalljoch, Ferwalltal
intermediate 7 Plattach: Plattachjoch, Plattachboden
expert 8 Rosskar: Rosskar, Plattachboden
easy 9 Plattachweg: Plattachboden, Ferwalltal
intermediate 10 Ferwalljoch: Ferwalljoch, Ferwalltal
easy 11 Plattach Familie: Plattachjoch, Plattachboden
intermediate 20 Wurmkogl: Wurmkogl, Kirchenkar
intermediate 21 Talabfahrt Untergurgl: Wurmkogl, Untergurgl
easy 22 Kirchenkar: Kirchenjoch, Kirchenkar
intermediate 23 Kirchenjoch: Kirchenjoch, Kirchenkar
advanced 24 Wurmkogl Steil: Wurmkogl, Kirchenkar
novice Mutrunde: Mutsattel, Hohe Mut, Mutsattel
`,
  // Rosskopf
  a10000000004: `
Sterzing 11.4275 46.9025, Rosskopf 11.4050 46.9120, Kuhalm 11.4001 46.9199, Furlalm 11.3878 46.9235, Telfer Wiesen 11.3842 46.9181
Valming 11.4072 46.9187, Übungshang 11.4062 46.9128
gondola Rosskopfbahn: Sterzing, Rosskopf
chair_lift Panorama: Rosskopf, Valming
chair_lift Telfer Weiße: Telfer Wiesen, Furlalm
platter Kuhalm: Rosskopf, Kuhalm
rope_tow: Rosskopf, Übungshang
intermediate 1 Talabfahrt Sterzing: Rosskopf, Sterzing
intermediate 2 Panorama: Valming, Rosskopf
easy 3 Kuhalm: Kuhalm, Rosskopf
advanced 4 Telfer Weiße: Furlalm, Telfer Wiesen
easy Höhenweg: Kuhalm, Furlalm
novice: Übungshang, Rosskopf
`,
  // Vent
  a10000000005: `
Vent 10.9120 46.8589, Stablein 10.9020 46.8650, Wildspitzblick 10.8970 46.8705
chair_lift Stableinbahn: Vent, Stablein
t-bar Wildspitzblick: Stablein, Wildspitzblick
intermediate 1 Stablein: Stablein, Vent
intermediate 2 Wildspitzblick: Wildspitzblick, Stablein
Panorama: Wildspitzblick, Vent
`,
  // Baqueira
  a10000000006: `
Val de Ruda 0.8401 42.6900, Era Comba 0.8314 42.6862, Cap de Baqueira 0.8194 42.6846, Bonaigua 0.8292 42.6798, Tuc des Plans 0.8205 42.6782
chair_lift Telesilla Era Comba: Val de Ruda, Era Comba
chair_lift Telesilla Cap de Baqueira: Era Comba, Cap de Baqueira
chair_lift Telesilla Tuc des Plans: Bonaigua, Tuc des Plans
intermediate 1 Cap de Baqueira: Cap de Baqueira, Era Comba | Era Comba, Val de Ruda
advanced 2 Tuc des Plans: Tuc des Plans, Bonaigua
easy 3 Passeig: Bonaigua, Val de Ruda
`,
  // Superbagnères
  a10000000007: `
Luchon 0.5895 42.7860, Superbagnères 0.5730 42.7602, Céciré 0.5626 42.7510, Coumes 0.5768 42.7542, Lac 0.5779 42.7478, Arbesquens 0.5572 42.7510
gondola Télécabine de Luchon: Luchon, Superbagnères
chair_lift Télésiège de Céciré: Lac, Céciré
chair_lift Télésiège de Coumes: Coumes, Superbagnères
platter Téléski d’Arbesquens: Céciré, Arbesquens
easy La Coumes: Superbagnères, Coumes
intermediate Céciré: Céciré, Lac
easy Arbesquens: Arbesquens, Céciré
intermediate Retour Lac: Coumes, Lac
`,
  // Pitztaler Gletscher
  a10000000008: `
Mittelberg 10.8740 46.9520, Portal 10.8751 46.9400, Ausstieg 10.8916 46.9279, Firnstation 10.8950 46.9232, Brunnenboden 10.9025 46.9326
Firnboden 10.8806 46.9195, Mittelbergjoch 10.8888 46.9138, Notausgang 10.8834 46.9340
funicular Gletscherstollen: Mittelberg, Portal | ~Portal, Ausstieg | Firnstation, Ausstieg
chair_lift Mittelbergjochbahn: Firnboden, Mittelbergjoch
t-bar Brunnenboden: Brunnenboden, Firnstation
railway Materialbahn: ~Notausgang, Ausstieg
intermediate 25 Mittelbergferner: Mittelbergjoch, Firnboden
easy 26 Firnweg: Mittelbergjoch, Firnstation
novice 27 Brunnenboden: Firnstation, Brunnenboden
skiroute 30 Notweg: Firnboden, Portal, Mittelberg
`,
};

/**
 * Kind, number and name are each optional, the colon and the way are not. "easy 1 Eisgratabfahrt:
 * Eisgrat, Gamsgarten" gives easy, 1, Eisgratabfahrt and the rest as the way. A kind has small
 * letters, underscores and hyphens only, so in "Panorama: Wildspitzblick, Vent" the capital leaves
 * the kind out and the word becomes the name. The name ends at the first colon followed by a
 * space. Lines of stations have no such colon and do not match at all.
 */
const FEATURE = /^(?:([a-z_-]+)\b)?(?: ?(\d+)\b)?(?: ?(.+?))?: (.+)$/;

/** Far apart, so that a new lift changes no number of another area. */
const FIRST_ID = 1000;

/**
 * Reads the lines from top to bottom in a single pass, gathering stations by title and looking
 * them up as soon as a lift or run names them. A station must therefore stand above the first line
 * that uses it. The position of the area in MAPS goes in only to number its pieces.
 */
function readMap(sid: string, text: string, at: number): SkiAreaMap {
  const stations = new Map<string, Station>();
  const lifts: MappedFeature[] = [];
  const runs: MappedFeature[] = [];
  // The first area counts from 1000, the second from 2000. One counter serves lifts and runs alike
  // and goes up by piece, not by feature: in the second area the Giggijochbahn gets 2000, the two
  // pieces of the Gaislachkoglbahn 2001 and 2002. An area may have up to 1000 pieces before it
  // runs into the numbers of the next.
  let id = FIRST_ID * (at + 1);
  // The trim matters, as each text starts with a line break. Without it the first line would be
  // empty and be taken for a station without a title, with NaN for its coordinates, and the range
  // would then be worked out from that.
  for (const line of text.trim().split('\n')) {
    // A line that does not match leaves all of these undefined except the kind, which falls back
    // to an empty string.
    const [, kind = '', ref, name, way] = FEATURE.exec(line) ?? [];
    // The way is the one part that a lift or run cannot lack, so its absence marks a line of
    // stations.
    if (!way) {
      for (const station of line.split(', ')) {
        // The last two words are longitude and latitude, and all before them is the title, which
        // may thus have spaces: "Wilde Grube 11.1328 47.0063" gives Wilde Grube.
        const [, title, lon, lat] = /^(.+) (\S+) (\S+)$/.exec(station) ?? [];
        stations.set(title, { lon: Number(lon), lat: Number(lat) });
      }
      continue;
    }
    // The spaces around the bar belong to the separator; without them the titles would keep a
    // blank and not be found. The tilde counts only as the very first character of a piece, and it
    // is taken off before the titles are looked up.
    const pieces = way.split(' | ').map((piece) => ({
      id: id++,
      inTunnel: piece.startsWith('~'),
      stations: piece
        .replace('~', '')
        .split(', ')
        .map((title) => {
          // Titles are compared letter by letter, accents included.
          const station = stations.get(title);
          // Stops the whole reading and quotes the line, so that a misspelled title shows up at
          // once and not as a gap in a lift.
          if (!station) throw new Error(`${line}: there is no ${title}`);
          return station;
        }),
    }));
    // Whatever is not a known lift kind counts as a run, the empty kind included.
    (LIFT_KINDS.includes(kind) ? lifts : runs).push({ kind, ref, name, pieces });
  }
  // The first station listed stands for the whole area. Taking it apart like this throws if the
  // text has no station.
  const [{ lon }] = stations.values();
  return { sid, range: regionOfLon(lon), lifts, runs };
}

/**
 * Built once, when the module is loaded, so a mistake in a text already fails the import. The
 * areas keep the order in which MAPS lists them, and an area put in between would shift the
 * numbers of all that follow; a new one belongs at the end.
 */
export const SKI_AREA_MAPS: readonly SkiAreaMap[] = Object.entries(MAPS).map(([sid, text], at) =>
  readMap(sid, text, at),
);
