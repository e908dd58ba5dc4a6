// What the layers on the map mean, as the trust sheet tells it: keys of the message table.
export const MEANINGS: readonly (readonly [head: string, text: string])[] = [
  [
    'Alps and Pyrenees, 30 m',
    'The forecast at 30 m is the production student model of 14 M parameters on the GLO-30 arc-second grid, in every forecast cell. The terrain is DGM Tirol 5 m with the Land Tirol orthophotos where those were prepared, GLO-30 elsewhere.',
  ],
  [
    '120 m, zoomed out',
    'The 120 m field is only the zoomed-out picture: the same 30 m forecast averaged over blocks of 4 by 4 arc seconds (123 m north-south by 84 m east-west), no separate model. Archived days before 2 December 2026 used a distilled 120 m pilot model outside West Tirol.',
  ],
  [
    'Day semantics',
    "A day's depth is the snowpack at the end of that day. Zuvere = that depth minus the depth the chosen number of days earlier (1 to 5, the days ladder).",
  ],
  [
    'Avalanche risk (experimental)',
    "The published statistical model VUROR (2024), built on Swiss accidents with dry slab avalanches triggered by skiers, on the day's bulletin. Hatched regions have no bulletin and use the Velmora estimate from the forecast's 3-day new snow. It is drawn on 30 m terrain and finer (zoom in); on 30 m terrain steepness and risk are understated. Ridge crests and rounded humps take their own slope. The class comes from one 3 by 3 step of the model's grid of about 13 m (about 25 m across at every zoom level); the 0.8 m Stubai tiles are averaged onto that grid, never measured at their own 1.6 m. Ground steeper than {wall}° is left out of the colours because it does not hold a slab; a steeper line between 55° and 60° is drawn, the edge just below a crest and the ground under a wall are not. Inside the 25 m square the fine tiles keep their own heights, so a rock rib or crag steeper than {wall}° over its own couple of metres is left out too and reads as rock, while the snow face around it keeps its square's class; the readout quotes that finer slope beside the 40 m one. Thin dark-red stripes slanting like a backslash over orange and red ground mark where no operator claims mobile coverage (the operators' own outdoor forecasts of Austria, Germany, Switzerland, France and Italy). Slovenia, Liechtenstein, Spain and Andorra publish no such forecast and are not striped, because Velmora's line-of-sight model there is too rough (the tour drawer shows it, worded as a model); nothing is striped where no source speaks. It does not replace the avalanche bulletin or your own judgement on the slope.",
  ],
  [
    'Stations',
    'Diamonds, coloured by the converted error on the day (red = model too shallow, blue = too deep, grey = not graded yet); tap one for its season.',
  ],
];
