// Where the sample's ski tours lead, from place to place.
import type { LonLat } from '../../client/geo/lon-lat.ts';
import { regionOfLon } from '../../client/geo/regions.ts';
import { NAMED, RANGES } from '../ground/lines.ts';
import type { Move } from '../made-up/spots.ts';

/**
 * Turns three text tables into places, areas and tours, and answers questions about the way a tour
 * takes. While the module loads, PLACES becomes a map of places, and each line of TOURS becomes a
 * tour whose legs point at shared stretches. A stretch is added the first time two places are
 * joined and reused in either direction afterwards, so its track has to be found once only. The
 * constants must keep their order, since later ones read earlier ones during loading.
 */
export interface TourPlace {
  /** `hut`, `summit`, `pass`, `parking`, `bus`, `lift_bottom`, `lift_top`, `area` or `fork`. */
  readonly kind: string;
  readonly name: string;
  readonly lon: number;
  readonly lat: number;
  /** What a made-up place is known by, and where one starts from it. */
  readonly node?: string;
  readonly area?: TourPlace;
}

/** Kind and names. Those that the ground names need no position. */
const PLACES = `
summit Wildspitze|Zuckerhütl|Wilder Freiger|Schrankogel|Habicht|Hochfirst|Botzer|Feuerstein|Ruderhofspitze|Schalfkogel
summit Großer Ramolkogel|Similaun|Hohe Geige|Aneto|Weißkugel|Hochwilde|Tribulaun|Wilder Pfaff 11.1684 46.965
summit Stubaier Wildspitze 11.1296 46.976|Windacher Daunkogel 11.06 46.992|Hinterer Daunkopf 11.1052 47.0264
summit Großer Trögler 11.1812 47.0074|Kuhscheibe 11.0356 47.0144|Hoher Nebelkogel 11.0716 46.9806
summit Wildes Hinterbergl 11.1302 47.0356|Aglsspitze 11.2576 46.962|Schwarzwandspitze 11.1348 46.9532
summit Äußere Schwarze Schneid 10.9352 46.929|Granatenkogel 11.044 46.8056|Fineilspitze 10.83 46.7776
summit Östlicher Daunkogel 11.0974 47.0062|Mairspitze 11.199 46.994
summit Hinterer Brunnenkogel 10.8756 46.9|Hochvernagtspitze 10.8338 46.9094|Glättespitze 11.2774 47.0282
hut Breslauer Hütte|Dresdner Hütte|Amberger Hütte|Becherhaus|Hochstubaihütte
hut Langtalereckhütte 11.0157 46.8243
parking Vent|Mittelberg|Ranalt|Gries im Sulztal|Gschnitz|Obergurgl|Obernberg|Sölden|Mutterbergalm|Pfelders
parking Maiern 11.275 46.925|Innerpflersch 11.330 46.9622|Plangeross 10.869 46.990|Hospital de Benasque 0.608 42.687
pass Timmelsjoch|Pfaffensattel 11.162 46.9655|Niederjoch 10.872 46.775
lift_top Eisgrat|Stablein 10.902 46.865|Rettenbachjoch 10.9307 46.937
fork Taschachboden 10.870 46.928|Sulzenau 11.172 46.996|Langtalboden 11.015 46.825|Rofental 10.870 46.835
fork Rotmoosboden 11.040 46.835|Windachtal 11.060 46.965|Ridnauner Boden 11.220 46.945|Sulztalboden 11.086 47.030
fork Ramolboden 11.000 46.840|Niedertal 10.890 46.810|Hochmoos 11.180 47.050
summit Kreuzspitze 10.8872 46.811|Hintere Schwärze 10.9213 46.7766|Vorderer Brochkogel 10.8538 46.878
summit Festkogel 11.0502 46.8534|Liebenerspitze 11.0642 46.8228|Wurmkogel 11.0787 46.878
summit Östliche Seespitze 11.1699 47.0632|Winnebacher Weißkogel 11.0561 47.1031|Breiter Grieskogel 11.0296 47.1115
summit Schneespitze 11.2464 46.9824|Weißwandspitze 11.2915 46.9672|Obernberger Tribulaun 11.3607 46.9847
summit Grubenkopf 11.4126 46.9899|Rötenspitze 11.3988 47.0311|Muttenkopf 11.3933 47.0271
summit Wetterspitze 11.3099 46.9449|Einachtspitze 11.3538 46.9332|Hoher Trog 11.2527 46.9459
summit Fleckner 11.3092 46.851|Saxner 11.2697 46.8668|Rostizkogel 10.8135 46.9772|Mittagskogel 10.8509 46.9411
summit Kirchdachspitze 11.3293 47.0825|Sonklarspitze 11.1746 46.9479|Fluchtkogel 10.7967 46.8574
summit Innere Schwarze Schneid 10.9197 46.9249|Matatzspitze 11.1006 46.8264
parking Neustift|Jaufenpass
area Venter Tal 10.912 46.859|Gurgler Tal 11.027 46.87|Hinteres Pitztal 10.873 46.972|Hinteres Stubaital 11.18 47.03
area Sulztal 11.026 47.069|Söldner Skigebiet 11.006 46.965|Gschnitztal 11.352 47.045|Obernbergtal 11.418 47.018
area Ridnauntal 11.275 46.925|Pflerschtal 11.33 46.9622|Passeiertal 11.085 46.799|Valle de Benasque 0.608 42.687
`;

/** Where tours start, by the areas that people look for them in. */
const AREAS = `
Venter Tal: Vent
Gurgler Tal: Obergurgl
Hinteres Pitztal: Mittelberg, Plangeross
Hinteres Stubaital: Ranalt, Mutterbergalm, Eisgrat, Neustift
Sulztal: Gries im Sulztal
Söldner Skigebiet: Sölden, Rettenbachjoch
Gschnitztal: Gschnitz
Obernbergtal: Obernberg
Ridnauntal: Maiern
Pflerschtal: Innerpflersch
Passeiertal: Pfelders, Timmelsjoch, Jaufenpass
Valle de Benasque: Hospital de Benasque
`;

/**
 * From the start to the top. The way down is the same unless it follows after `>`. `?`: nobody has sorted
 * the tour into the graph yet.
 */
const TOURS = `
Wildspitze: Vent, Stablein, Breslauer Hütte, Wildspitze
Wildspitze über den Taschachferner: Mittelberg, Taschachboden, Wildspitze
Hinterer Brunnenkogel: Mittelberg, Taschachboden, Hinterer Brunnenkogel
Hochvernagtspitze: Mittelberg, Taschachboden, Hochvernagtspitze
Zuckerhütl: Mutterbergalm, Eisgrat, Pfaffensattel, Zuckerhütl > Sulzenau, Ranalt
Wilder Pfaff: Mutterbergalm, Eisgrat, Pfaffensattel, Wilder Pfaff
Wilder Freiger: Ranalt, Sulzenau, Wilder Freiger
Wilder Freiger über das Becherhaus: Maiern, Ridnauner Boden, Becherhaus, Wilder Freiger
Schrankogel: Gries im Sulztal, Amberger Hütte, Schrankogel
Kuhscheibe: Gries im Sulztal, Amberger Hütte, Kuhscheibe
Hinterer Daunkopf: Gries im Sulztal, Amberger Hütte, Sulztalboden, Hinterer Daunkopf
Wildes Hinterbergl: Gries im Sulztal, Amberger Hütte, Sulztalboden, Wildes Hinterbergl
Habicht: Gschnitz, Habicht
Glättespitze: Gschnitz, Glättespitze
Tribulaun: Obernberg, Tribulaun
Hochfirst: Obergurgl, Rotmoosboden, Hochfirst
Schalfkogel: Obergurgl, Langtalboden, Schalfkogel
Hochwilde: Obergurgl, Langtalboden, Hochwilde
Granatenkogel: Obergurgl, Rotmoosboden, Granatenkogel
Großer Ramolkogel: Obergurgl, Ramolboden, Großer Ramolkogel
Botzer: Maiern, Ridnauner Boden, Botzer
Aglsspitze: Maiern, Aglsspitze
Feuersteinrunde: Innerpflersch, Feuerstein, Aglsspitze > Innerpflersch
Hoher Nebelkogel: Sölden, Windachtal, Hochstubaihütte, Hoher Nebelkogel
Windacher Daunkogel: Sölden, Windachtal, Windacher Daunkogel
Ruderhofspitze: Mutterbergalm, Ruderhofspitze > Hochmoos, Ranalt
Similaun: Vent, Niedertal, Similaun
Fineilspitze: Vent, Rofental, Fineilspitze
Weißkugel: Vent, Rofental, Weißkugel
Hohe Geige: Plangeross, Hohe Geige
Wildspitze, Überschreitung: Mittelberg, Taschachboden, Wildspitze > Breslauer Hütte, Vent
Hochvernagtspitze von Vent: Vent, Rofental, Hochvernagtspitze
Fineilspitze über das Niederjoch: Vent, Niedertal, Niederjoch, Fineilspitze
Schalfkogel von Vent: Vent, Niedertal, Schalfkogel
Großer Ramolkogel von Vent: Vent, Großer Ramolkogel
Östlicher Daunkogel: Gries im Sulztal, Amberger Hütte, Sulztalboden, Östlicher Daunkogel
Ruderhofspitze über das Sulztal: Gries im Sulztal, Amberger Hütte, Sulztalboden, Ruderhofspitze
Stubaier Wildspitze von Sölden: Sölden, Windachtal, Stubaier Wildspitze
Kuhscheibe von Sölden: Sölden, Kuhscheibe
Mairspitze: Ranalt, Sulzenau, Mairspitze
Zuckerhütl über Sulzenau: Ranalt, Sulzenau, Pfaffensattel, Zuckerhütl
Wilder Pfaff über das Becherhaus: Maiern, Ridnauner Boden, Becherhaus, Wilder Pfaff
Feuerstein: Maiern, Ridnauner Boden, Feuerstein
Wildes Hinterbergl von der Mutterbergalm: Mutterbergalm, Wildes Hinterbergl
? Großer Trögler: Ranalt, Großer Trögler
? Äußere Schwarze Schneid: Rettenbachjoch, Äußere Schwarze Schneid
? Schwarzwandspitze: Timmelsjoch, Schwarzwandspitze
? Stubaier Wildspitze: Eisgrat, Stubaier Wildspitze
? Granatenkogel von Pfelders: Pfelders, Granatenkogel
? Ötztaler Runde: Obergurgl, Langtalboden, Schalfkogel, Similaun, Niederjoch, Fineilspitze, Weißkugel, Rofental, Vent, Breslauer Hütte, Wildspitze > Taschachboden, Mittelberg
? Stubaier Runde: Ranalt, Sulzenau, Wilder Freiger, Pfaffensattel, Eisgrat, Hinterer Daunkopf, Sulztalboden, Amberger Hütte, Schrankogel, Ruderhofspitze > Hochmoos, Ranalt
Aneto: Hospital de Benasque, Aneto
Kreuzspitze: Vent, Niedertal, Kreuzspitze
Hintere Schwärze: Vent, Niedertal, Hintere Schwärze
Vorderer Brochkogel: Vent, Stablein, Breslauer Hütte, Vorderer Brochkogel
Fluchtkogel: Vent, Rofental, Fluchtkogel
Festkogel: Obergurgl, Festkogel
Liebenerspitze: Obergurgl, Rotmoosboden, Liebenerspitze
Wurmkogel: Obergurgl, Wurmkogel
Östliche Seespitze: Ranalt, Hochmoos, Östliche Seespitze
Winnebacher Weißkogel: Gries im Sulztal, Winnebacher Weißkogel
Breiter Grieskogel: Gries im Sulztal, Breiter Grieskogel
Schneespitze: Innerpflersch, Schneespitze
Weißwandspitze: Innerpflersch, Weißwandspitze
Obernberger Tribulaun: Obernberg, Obernberger Tribulaun
Grubenkopf: Obernberg, Grubenkopf
Rötenspitze: Gschnitz, Rötenspitze
Muttenkopf: Obernberg, Muttenkopf
Wetterspitze: Maiern, Wetterspitze
Einachtspitze: Maiern, Einachtspitze
Hoher Trog: Maiern, Hoher Trog
Fleckner: Jaufenpass, Fleckner
Saxner: Jaufenpass, Saxner
Rostizkogel: Mittelberg, Rostizkogel
Mittagskogel: Mittelberg, Mittagskogel
Kirchdachspitze: Neustift, Kirchdachspitze
Sonklarspitze: Maiern, Ridnauner Boden, Becherhaus, Sonklarspitze
Innere Schwarze Schneid: Rettenbachjoch, Innere Schwarze Schneid
Venter Runde: Vent, Niedertal, Similaun, Niederjoch, Fineilspitze > Rofental, Vent
Matatzspitze: Pfelders, Matatzspitze
Dresdner Hütte: Mutterbergalm, Dresdner Hütte
Amberger Hütte: Gries im Sulztal, Amberger Hütte
Langtalereckhütte: Obergurgl, Langtalereckhütte
`;

/**
 * Must stand above TOUR_PLACES, which reads it while the module loads to place names that come
 * without numbers. For a name in both lists the entry from RANGES wins, as a Map keeps the later
 * pair.
 */
const here = new Map(
  [...NAMED, ...RANGES.flatMap(({ places }) => places)].map((place) => [place.name, place]),
);

/** Of any place that tours or the ground itself name. */
export function positionOf(name: string): LonLat {
  // A position written in PLACES beats the ground's own for the same name. TOUR_PLACES is declared
  // further down, so this can't be called before the module has got past it.
  const place = TOUR_PLACES.get(name) ?? here.get(name);
  if (!place) throw new Error(`${name} lies nowhere`);
  return [place.lon, place.lat];
}

export const TOUR_PLACES: ReadonlyMap<string, TourPlace> = new Map(
  PLACES.trim()
    .split('\n')
    .flatMap((line) => {
      const kind = line.slice(0, line.indexOf(' '));
      return line
        .slice(kind.length + 1)
        .split('|')
        .map((entry): [string, TourPlace] => {
          // Numbers are split off only if the last word begins with a digit, and longitude comes
          // first: `Wilder Pfaff 11.1684 46.965` gives name, lon and lat. `Gries im Sulztal`
          // doesn't match, so the whole entry becomes the name and its position comes from the
          // ground.
          const [, name = entry, lon, lat] = /^(.+) (\S+) (\d\S+)$/.exec(entry) ?? [];
          const at = lon ? { lon: Number(lon), lat: Number(lat) } : here.get(name);
          if (!at) throw new Error(`${name} lies nowhere`);
          return [name, { kind, name, lon: at.lon, lat: at.lat }];
        });
    }),
);

/** What tours share: the way between two places, found once. */
export interface Stretch {
  /** Its place in the list of what is found. */
  readonly at: number;
  readonly from: TourPlace;
  readonly to: TourPlace;
  /** Up by cable, down on a piste. */
  readonly isLift: boolean;
  /** From where its track was found: a made-up one is a copy of another. */
  readonly move?: Move;
}

export interface Leg {
  readonly stretch: Stretch;
  /** Walked from its end to its start. */
  readonly isBack: boolean;
}

export interface MappedTour {
  readonly name: string;
  readonly range: 'alps' | 'pyrenees';
  readonly top: TourPlace;
  readonly up: readonly Leg[];
  /** Without any, it is the way up. */
  readonly down: readonly Leg[];
  readonly isSorted: boolean;
  /** Shares its places with those of the same valley alone. The sample's own have none. */
  readonly valley?: number;
}

/**
 * Filled by legTo while MAPPED_TOURS is built, so it must be declared before that. The `at` of a
 * stretch is its index here, and the stage plans its work by these indexes: append, but don't sort
 * or remove.
 */
export const STRETCHES: Stretch[] = [];

function legTo(from: TourPlace, to: TourPlace): Leg {
  // Compares the objects, not the names. This works because findPlace hands out the one object
  // that TOUR_PLACES holds for a name.
  const known = STRETCHES.find((known) => known.from === from && known.to === to);
  if (known) return { stretch: known, isBack: false };
  // The opposite direction needs no stretch of its own. Zuckerhütl comes down from Sulzenau to
  // Ranalt and adds that stretch; Wilder Freiger, listed later, climbs from Ranalt to Sulzenau and
  // gets the same one with `isBack` true.
  const back = STRETCHES.find((known) => known.from === to && known.to === from);
  if (back) return { stretch: back, isBack: true };
  // A pair counts as a lift only if it is first met going up, as with Mutterbergalm to Eisgrat.
  // When a tour is walked, the climb of such a leg counts towards the grade but its line is left
  // out.
  const isLift = from.kind === 'parking' && to.kind === 'lift_top';
  const stretch = { at: STRETCHES.length, from, to, isLift };
  STRETCHES.push(stretch);
  return { stretch, isBack: false };
}

function findPlace(name: string): TourPlace {
  const place = TOUR_PLACES.get(name);
  if (!place) throw new Error(`No tour leads to ${name}`);
  return place;
}

/**
 * A tour's position here decides its number and its sources, so a new line in the middle of TOURS
 * shifts those of all tours after it.
 */
export const MAPPED_TOURS: readonly MappedTour[] = TOURS.trim()
  .split('\n')
  .map((line) => {
    // The name ends at the first colon with a space behind it, so it may hold commas, as in
    // `Wildspitze, Überschreitung`. The mark and the way down are optional. A line that doesn't
    // match leaves `up` undefined, and the split below throws.
    const [, mark, name, up, down] = /^(\? )?(.+?): (.+?)(?: > (.+))?$/.exec(line) ?? [];
    const way = up.split(', ').map(findPlace);
    const top = way[way.length - 1];
    // Joins each place to the one before it, so n places give n - 1 legs. The way down gets the
    // top put in front: Feuersteinrunde names just Innerpflersch after `>`, which gives one leg,
    // from Aglsspitze to Innerpflersch.
    const legs = (places: readonly TourPlace[]) =>
      places.slice(1).map((place, i) => legTo(places[i], place));
    return {
      name,
      range: regionOfLon(top.lon),
      top,
      up: legs(way),
      down: down ? legs([top, ...down.split(', ').map(findPlace)]) : [],
      isSorted: !mark,
    };
  });

/**
 * Turns the rows round, from start to area. A start named in two rows would belong to the later
 * one.
 */
const areaNames = new Map(
  AREAS.trim()
    .split('\n')
    .flatMap((line) => {
      const [area, starts] = line.split(': ');
      return starts.split(', ').map((start): [string, string] => [start, area]);
    }),
);

/**
 * A place that carries its own area keeps it; others are looked up by name. Areas must stand in
 * PLACES too, because findPlace fetches them from there.
 */
export const areaAround = ({ name, area }: TourPlace): TourPlace =>
  area ?? findPlace(areaNames.get(name) ?? '');

/**
 * Both the order of the legs and the direction of each must turn: A to B, B to C becomes C to B, B
 * to A. The stretches stay the same objects, so the way home needs no track of its own.
 */
export const homeward = (legs: readonly Leg[]): Leg[] =>
  legs.toReversed().map(({ stretch, isBack }) => ({ stretch, isBack: !isBack }));

/** Where each leg leads. */
export const placesAlong = (legs: readonly Leg[]): TourPlace[] =>
  legs.map(({ stretch, isBack }) => stretch[isBack ? 'from' : 'to']);

/**
 * Needs at least one leg up. The climb to Wilder Freiger begins with the stretch from Sulzenau to
 * Ranalt walked back, so its start is that stretch's `to`, Ranalt.
 */
export const startOf = ({ up: [{ stretch, isBack }] }: MappedTour): TourPlace =>
  stretch[isBack ? 'to' : 'from'];

/** What lies between the start and the top. */
export const passedBy = ({ up }: MappedTour): TourPlace[] => placesAlong(up.slice(0, -1));

/**
 * Without its own way down a tour ends where it began, and this returns the same object as
 * startOf, so the two can be compared by identity.
 */
export const endOf = ({ up, down }: MappedTour): TourPlace =>
  placesAlong(down.length ? down : homeward(up)).at(-1) as TourPlace;

export function shapeOf(tour: MappedTour): string {
  if (!tour.down.length) return 'out_back';
  // Counts the top as well, which passedBy leaves out.
  const summits = placesAlong(tour.up).filter(({ kind }) => kind === 'summit').length;
  // A different end settles the shape, however many summits there are: Ötztaler Runde leads from
  // Obergurgl to Mittelberg and is a day_traverse.
  if (endOf(tour) !== startOf(tour)) return 'day_traverse';
  // Venter Runde climbs two summits, Similaun and Fineilspitze, and passes three places before the
  // top, so it is multi_day. Feuersteinrunde has two summits as well but passes only one place,
  // which makes it a loop.
  return summits > 1 && passedBy(tour).length > 2 ? 'multi_day' : 'loop';
}
