// Every named place of the sample world. What the ground's own lines name stands where they have it; the
// rest comes from general knowledge, good to a few hundred metres near the forecast and to a kilometre
// farther out.
import { kmBetween } from '../../client/places/files/place-table.ts';
import { NAMED, RANGES } from '../ground/lines.ts';
import { HUTS_ON_MAP } from '../signs/huts.ts';
import type { Ground } from '../stage.ts';
import { TOUR_PLACES } from '../tours/tour-map.ts';

/**
 * Which optional fields are filled depends on the list a place comes from: isolation and
 * prominence are worked out only for the peaks that the ground itself names.
 */
export interface SamplePlace {
  /**
   * Also the key to the tables below for kind, prominence, encyclopedia id and far tier, so a name
   * has to be spelled the same in all of them.
   */
  readonly name: string;
  readonly kind: string;
  readonly lon: number;
  readonly lat: number;
  /**
   * In metres. It comes from the ground for summits found by search, from the text for far places,
   * and from the water level for the lakes of the ranges.
   */
  readonly ele: number;
  /** 1, the most prominent, to 4. */
  readonly tier: number;
  readonly prom?: number;
  /**
   * Kilometres to the nearest higher peak, to one decimal and never above 100.
   */
  readonly iso_km?: number;
  /**
   * The id from ENCYCLOPEDIA_IDS, undefined for a name that is not listed there.
   */
  readonly wd?: string;
  /** Seen on the far map. */
  readonly isFar?: true;
  /** Outside the mountains: the far map alone names it. */
  readonly isCity?: true;
  /** Where its position does not tell whether Tyrol's own list has it. */
  readonly isInCore?: boolean;
}

/** Kind and tier of all that the ground names and that is no summit. */
const SETTLED = `
town 1 Innsbruck|Garmisch|Meran|Luchon|Vielha
town 2 Sölden|Landeck|Imst|Telfs|Hall|Schwaz|Sterzing|Brixen|Schlanders|Reutte|Neustift|Benasque|Mittenwald|Seefeld
village 2 Obergurgl|Vent|Längenfeld|Steinach|St. Leonhard im Pitztal|Ehrwald|Umhausen|Mals|Matrei|Sulden|St. Ulrich|St. Leonhard in Passeier
village 3 Gschnitz|Ranalt|Gries im Sulztal|Gries am Brenner|Gries im Sellrain|Sellrain|Kühtai|Mittelberg|Zwieselstein|Pfelders|Moos in Passeier|Gossensaß|Obernberg|Navis|Schmirn|Feichten|Pfunds|Reschen|Kurzras|Naturns|Scharnitz|Sarnthein
pass 1 Timmelsjoch|Brenner|Jaufenpass
hut 2 Dresdner Hütte|Amberger Hütte|Breslauer Hütte|Becherhaus|Hochstubaihütte
hut 3 Mutterbergalm|Giggijoch
lake 2 Achensee
`;

/** Kind, tier, longitude, latitude, name. */
const MORE = `
valley 1 10.93 47.10 Ötztal
valley 1 11.32 47.10 Stubaital
valley 1 11.46 47.08 Wipptal
valley 1 11.07 47.31 Inntal
valley 1 11.86 47.27 Zillertal
valley 2 10.865 47.02 Pitztal
valley 2 10.71 47.045 Kaunertal
valley 2 11.40 47.04 Gschnitztal
valley 2 11.22 46.78 Passeiertal
valley 2 11.34 46.91 Ridnauntal
valley 2 10.70 46.63 Vinschgau
valley 3 10.945 46.88 Venter Tal
valley 3 11.03 46.90 Gurgler Tal
valley 3 11.06 47.05 Sulztal
valley 3 11.06 46.966 Windachtal
valley 2 0.57 42.67 Valle de Benasque
village 4 11.018 46.953 Kaisers
village 4 11.004 46.976 Hochsölden
village 4 10.972 47.055 Huben
village 4 11.235 47.065 Volderau
village 4 11.14 47.008 Almdorf "Sonne & Schnee"
`;

/** Lesser summits with their heights. Each stands on the sample's highest ground close by, if that fits. */
const SUMMITS = `
11.170 46.965 3456 Wilder Pfaff|11.130 46.978 3341 Stubaier Wildspitze|11.101 47.001 3330 Östlicher Daunkogel
11.073 46.993 3300 Westlicher Daunkogel|11.058 46.990 3348 Windacher Daunkogel|11.100 47.022 3225 Hinterer Daunkopf
11.150 46.985 3353 Aperer Pfaff|11.178 47.003 2902 Großer Trögler|11.205 47.000 2781 Mairspitze
11.030 47.018 3189 Kuhscheibe|11.070 46.975 3211 Hoher Nebelkogel|11.125 47.030 3288 Wildes Hinterbergl
11.165 47.060 3416 Östliche Seespitze|11.262 46.968 3194 Aglsspitze|11.130 46.952 3358 Schwarzwandspitze
10.955 46.965 3016 Schwarzkogel|10.930 46.929 3255 Äußere Schwarze Schneid|10.985 46.912 3163 Nederkogel
11.050 46.875 3038 Festkogel|11.075 46.845 3399 Liebener Spitze|11.050 46.800 3304 Granatenkogel
10.915 46.840 3406 Talleitspitze|10.870 46.832 3455 Kreuzspitze|10.830 46.772 3514 Fineilspitze
10.870 46.900 3438 Hinterer Brunnenkogel|10.835 46.905 3535 Hochvernagtspitze|11.275 47.025 3133 Glättespitze
11.370 47.005 2780 Obernberger Tribulaun|11.300 47.055 2564 Kalkwand|0.600 42.645 3107 Pico de Alba
`;

/** Tier, longitude, latitude, height, name: what the map still names from far out. */
const FAR_TOWNS = `
1 9.84 46.803 1560 Davos|1 7.749 46.021 1608 Zermatt|1 6.869 45.924 1035 Chamonix|1 12.136 46.541 1211 Cortina
1 11.354 46.498 262 Bozen|1 11.121 46.067 194 Trento|1 9.53 46.85 593 Chur|1 6.643 44.898 1326 Briançon
1 13.85 46.614 501 Villach|1 7.32 45.737 583 Aosta|1 1.522 42.506 1023 Andorra|1 -0.549 42.57 818 Jaca
2 9.838 46.498 1822 St. Moritz|2 8.594 46.636 1437 Andermatt|2 7.863 46.686 568 Interlaken|2 7.36 46.233 500 Sion
2 6.98 45.449 1850 Val d’Isère|2 6.08 44.559 740 Gap|2 6.651 44.387 1132 Barcelonnette|2 8.292 46.116 272 Domodossola
2 9.022 46.193 230 Bellinzona|2 9.871 46.17 307 Sondrio|2 10.37 46.467 1225 Bormio|2 11.936 46.796 838 Bruneck
2 12.769 46.83 673 Lienz|2 12.392 47.446 762 Kitzbühel|2 12.797 47.325 757 Zell am See|2 13.687 47.394 745 Schladming
2 13.134 47.116 1002 Bad Gastein|2 13.0 47.631 572 Berchtesgaden|2 14.113 46.369 507 Bled|2 6.392 45.676 352 Albertville
2 11.864 47.167 633 Mayrhofen|2 10.291 47.012 1377 Ischgl|2 10.264 47.13 1304 St. Anton|2 10.299 46.797 1244 Scuol
2 7.07 46.103 471 Martigny|2 13.021 46.406 323 Tolmezzo|2 -0.374 42.775 1500 Formigal|2 1.458 42.358 691 La Seu d’Urgell
`;
/**
 * Same columns as the far towns. These become towns as well, but marked as cities.
 */
const CITIES = `
1 8.541 47.374 408 Zürich|1 11.576 48.137 519 München|1 13.045 47.8 424 Salzburg|1 7.447 46.948 540 Bern
1 6.147 46.202 375 Genève|1 5.724 45.188 214 Grenoble|1 7.686 45.07 239 Torino|1 9.19 45.464 120 Milano
1 7.262 43.703 10 Nice|1 14.506 46.051 295 Ljubljana|1 15.438 47.07 353 Graz|2 14.306 46.624 446 Klagenfurt
2 8.307 47.05 435 Luzern|2 6.129 45.899 447 Annecy|2 9.747 47.503 398 Bregenz|2 8.952 46.004 273 Lugano
1 -0.37 43.295 210 Pau|1 2.895 42.698 30 Perpignan|2 -0.046 43.095 420 Lourdes
`;
/**
 * Same columns again. The tiers are set by hand here, since these peaks do not go through
 * withIsolation.
 */
const FAR_PEAKS = `
1 6.865 45.833 4806 Mont Blanc|1 7.658 45.976 4478 Matterhorn|1 7.867 45.937 4634 Monte Rosa|1 7.962 46.537 4158 Jungfrau
1 8.126 46.537 4274 Finsteraarhorn|1 9.908 46.382 4049 Piz Bernina|1 12.694 47.074 3798 Großglockner
1 11.851 46.434 3343 Marmolada|1 13.837 46.378 2864 Triglav|1 6.36 44.922 4102 Barre des Écrins
1 7.091 44.667 3841 Monte Viso|1 7.266 45.517 4061 Gran Paradiso|1 13.606 47.475 2995 Dachstein
2 10.496 46.156 3539 Adamello|2 6.828 45.405 3855 Grande Casse|2 9.343 47.249 2502 Säntis|2 8.915 46.811 3614 Tödi
2 10.119 46.844 3312 Piz Buin|2 13.063 47.42 2941 Hochkönig|2 12.922 47.554 2713 Watzmann|2 12.346 47.109 3657 Großvenediger
2 12.261 46.452 3264 Antelao|2 7.304 44.178 3297 Monte Argentera|2 7.299 45.938 4309 Grand Combin
2 9.04 46.494 3402 Rheinwaldhorn|2 9.749 46.268 3678 Monte Disgrazia|2 10.664 46.22 3558 Presanella
2 15.143 47.618 2277 Hochschwab|2 14.063 47.717 2515 Großer Priel
1 0.034 42.676 3355 Monte Perdido|2 -0.147 42.774 3298 Vignemale|2 2.457 42.519 2784 Canigou|2 -0.438 42.843 2884 Pic du Midi d’Ossau
`;
/** Places near the forecast that the far map keeps, with their tiers there. */
const FAR_HERE = new Map([
  ...['Innsbruck', 'Wildspitze', 'Zugspitze', 'Ortler', 'Aneto'].map((name) => [name, 1] as const),
  ...['Landeck', 'Sölden', 'Meran', 'Sterzing', 'Garmisch', 'Brixen'].map(
    (name) => [name, 2] as const,
  ),
  ...['Zuckerhütl', 'Olperer', 'Hochfeiler', 'Vielha', 'Luchon'].map((name) => [name, 2] as const),
  ...['Inntal', 'Ötztal', 'Stubaital', 'Wipptal', 'Zillertal'].map((name) => [name, 2] as const),
]);

/**
 * In metres. Read only for peaks that the ground names; others listed here would have no effect.
 */
const PROMINENCE: Readonly<Record<string, number>> = {
  Ortler: 1953,
  Wildspitze: 2261,
  Zugspitze: 1746,
  Zuckerhütl: 1033,
  Aneto: 2812,
};

/** Encyclopedia ids of our own: the sample's encyclopedia answers to these. */
export const ENCYCLOPEDIA_IDS: Readonly<Record<string, string>> = {
  Innsbruck: 'Q9001',
  Sölden: 'Q9002',
  Wildspitze: 'Q9003',
  Zuckerhütl: 'Q9004',
  Obergurgl: 'Q9005',
  Neustift: 'Q9006',
};

/**
 * Cuts a table into cells at bars and line breaks, and each cell into words. Numbers come first
 * and the name last, as a name may have several words: "1 6.36 44.922 4102 Barre des Écrins" ends
 * in three, which the callers gather and join again.
 */
const cellsOf = (text: string) =>
  text
    .trim()
    .split(/[\n|]/)
    .map((cell) => cell.trim().split(' '));

/**
 * Kind and tier by name. It has three uses in gazetteer: it picks which points of the ranges count
 * as places, tells settlements from peaks, and keeps huts from being listed twice.
 */
const settled = new Map(
  SETTLED.trim()
    .split('\n')
    .flatMap((line) => {
      // One word, one digit, then names up to the end of the line. Names are parted by bars alone,
      // so they may hold spaces and dots.
      const [, kind, tier, names] = /^(\w+) (\d) (.*)$/.exec(line) ?? [];
      return names.split('|').map((name) => [name, { kind, tier: Number(tier) }] as const);
    }),
);

/**
 * Takes the height as written, without asking the ground. The key isCity is left out altogether
 * unless it is passed.
 */
const farPlaces = (text: string, kind: string, isCity?: true): SamplePlace[] =>
  cellsOf(text).map(([tier, lon, lat, ele, ...name]) => ({
    name: name.join(' '),
    kind,
    tier: Number(tier),
    lon: Number(lon),
    lat: Number(lat),
    ele: Number(ele),
    isFar: true,
    ...(isCity && { isCity }),
  }));

/** The farther the next higher summit, the more prominent; but low summits are seldom famous. */
function withIsolation(peaks: readonly SamplePlace[]): SamplePlace[] {
  return peaks.map((peak) => {
    // Strictly higher, so two peaks of equal height do not limit each other.
    const higher = peaks.filter(({ ele }) => ele > peak.ele);
    // The 100 also serves the highest peak, which has nothing above it and would otherwise get
    // Infinity.
    const km = Math.min(100, ...higher.map((other) => kmBetween(peak, other)));
    const isFamous = km > 30 || (km > 9 && peak.ele > 3250);
    // A peak of 3400 m with 12 km to the next higher one gets tier 1, one of 3100 m at the same
    // distance tier 2. Beyond 30 km the height no longer matters, and at 4.5 km or less it is tier
    // 3.
    const tier = isFamous ? 1 : km > 4.5 ? 2 : 3;
    return { ...peak, tier, iso_km: Math.round(10 * km) / 10, prom: PROMINENCE[peak.name] };
  });
}

/**
 * Half the side of the searched square: around 670 m to the north and south, but only some 450 m
 * to the east and west at 47 degrees.
 */
const CLOSE_DEG = 0.006;
/**
 * About 30 steps a side, so nearly a thousand heights are read for each summit. A finer step makes
 * that grow with the square.
 */
const SEARCH_STEP_DEG = 0.0004;

/** The highest ground close to a point. */
function summitNear(ground: Ground, lon: number, lat: number) {
  // Starts below any height, so that the first point read already replaces it.
  let top = { lon, lat, ele: -Infinity };
  for (let x = -CLOSE_DEG; x <= CLOSE_DEG; x += SEARCH_STEP_DEG) {
    for (let y = -CLOSE_DEG; y <= CLOSE_DEG; y += SEARCH_STEP_DEG) {
      const ele = Math.round(ground.heightM(lon + x, lat + y));
      // Heights are compared in whole metres, and of equal ones the first stays: the westernmost,
      // then the southernmost.
      if (ele > top.ele) top = { lon: lon + x, lat: lat + y, ele };
    }
  }
  return top;
}

/**
 * Five decimals, about a metre.
 */
const rounded = (degrees: number) => Math.round(1e5 * degrees) / 1e5;

/**
 * Collects the places list by list. The order matters for summits: the ground's own peaks come
 * first, lesser summits must keep clear of them, and summits of tours must keep clear of both.
 */
export function gazetteer(ground: Ground): SamplePlace[] {
  const points = [
    ...NAMED,
    ...RANGES.flatMap(({ places }) => places).flatMap(({ name, ...point }) =>
      // Tops of lifts are no places of their own.
      name && settled.has(name) ? [{ ...point, name }] : [],
    ),
  ];
  // A name that SETTLED does not list is taken for a peak. Its tier 3 is only a start, as
  // withIsolation replaces it.
  const named = points.map(({ name, lon, lat, heightM }) => ({
    name,
    lon,
    lat,
    ele: heightM,
    ...(settled.get(name) ?? { kind: 'peak', tier: 3 }),
  }));
  const peaks = named.filter(({ kind }) => kind === 'peak');
  // The listed position is just where the search begins. What is kept are the place and height
  // that the search found, so that the name stands on a top of the sample's ground.
  const lesser = cellsOf(SUMMITS).flatMap(([lon, lat, height, ...name]) => {
    const top = summitNear(ground, Number(lon), Number(lat));
    // Measured from the top found, since the search may have climbed onto a peak that already has
    // a name.
    const isFree = peaks.every((peak) => kmBetween(peak, top) > 0.7);
    // A summit listed at 3456 m is kept if the ground reaches between 3257 and 3655 m there;
    // otherwise the name is dropped.
    const fits = Math.abs(top.ele - Number(height)) < 200;
    return isFree && fits ? [{ name: name.join(' '), kind: 'peak', tier: 4, ...top }] : [];
  });
  // Unlike lesser summits, these stay exactly where the tour map has them, and only the height is
  // read from the ground.
  const ofTours = [...TOUR_PLACES.values()].flatMap(({ kind, name, lon, lat }) => {
    const isFree = [...peaks, ...lesser].every((peak) => kmBetween(peak, { lon, lat }) > 0.7);
    const ele = Math.round(ground.heightM(lon, lat));
    return kind === 'summit' && isFree ? [{ name, kind: 'peak', tier: 4, lon, lat, ele }] : [];
  });
  const more = cellsOf(MORE).map(([kind, tier, lon, lat, ...name]) => ({
    name: name.join(' '),
    kind,
    tier: Number(tier),
    lon: Number(lon),
    lat: Number(lat),
    ele: Math.round(ground.heightM(Number(lon), Number(lat))),
  }));
  // The name is that of the upper point, but the label stands at the lower one, with that point's
  // height. Ice without a name is skipped.
  const ice = RANGES.flatMap((range) => range.ice).flatMap(([firn, below]) =>
    firn.name
      ? [
          {
            name: firn.name,
            kind: 'glacier',
            tier: 2,
            lon: below.lon,
            lat: below.lat,
            ele: below.heightM,
          },
        ]
      : [],
  );
  const lakes = RANGES.flatMap((range) => range.lakes).map(({ name, lon, lat, levelM }) => ({
    name,
    kind: 'lake',
    tier: 2,
    lon,
    lat,
    ele: levelM,
  }));
  // Huts listed in SETTLED are left to the ground's named points, and records whose name is no
  // string are passed over.
  const huts = HUTS_ON_MAP.flatMap(({ at: [lon, lat], record: { n } }) =>
    typeof n === 'string' && !settled.has(n)
      ? [
          {
            name: n,
            kind: 'hut',
            tier: 3,
            lon,
            lat,
            ele: Math.round(ground.heightM(lon, lat)),
          },
        ]
      : [],
  );
  // Rounding waits until here, after all distances have been measured. The encyclopedia id and the
  // far mark go by name alone, whatever the kind of place.
  const here = [
    ...withIsolation(peaks),
    ...lesser,
    ...ofTours,
    ...named.filter(({ kind }) => kind !== 'peak'),
    ...more,
    ...huts,
    ...ice,
    ...lakes,
  ].map((place) => ({
    ...place,
    lon: rounded(place.lon),
    lat: rounded(place.lat),
    wd: ENCYCLOPEDIA_IDS[place.name],
    ...(FAR_HERE.has(place.name) && { isFar: true as const }),
  }));
  // Far places are added as they are, without rounding or encyclopedia ids, and they play no part
  // in the isolation of the peaks here.
  return [
    ...here,
    ...farPlaces(FAR_TOWNS, 'town'),
    ...farPlaces(FAR_PEAKS, 'peak'),
    ...farPlaces(CITIES, 'town', true),
  ];
}

/** On the far map. */
export const farTier = ({ name, tier }: SamplePlace): number => FAR_HERE.get(name) ?? tier;
