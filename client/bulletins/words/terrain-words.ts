// The ground that bulletins name, each with its own preposition.
import { type InBoth, listWords, type SentenceLang } from './sentence-language.ts';

const RIDGES = { en: 'near ridges', de: 'in der Nähe von Graten' };
const GRASS = { en: 'on grass', de: 'auf Gras' };
const HOLLOWS = { en: 'in hollows', de: 'in Mulden' };
const WALLS = { en: 'at the foot of rock walls', de: 'am Fuß von Felswänden' };

const TERRAIN_WORDS: Readonly<Record<string, InBoth>> = {
  gully: { en: 'in gullies', de: 'in Rinnen' },
  hollow: HOLLOWS,
  bowl: { en: 'in bowls', de: 'in Mulden' },
  ridge: RIDGES,
  near_ridge: RIDGES,
  ridgeline: RIDGES,
  wall_base: WALLS,
  base_of_rock_wall: WALLS,
  behind_break: { en: 'behind breaks in the terrain', de: 'hinter Geländekanten' },
  transition: { en: 'at breaks in the terrain', de: 'an Geländekanten' },
  forest: { en: 'in forest', de: 'im Wald' },
  forest_clearing: { en: 'in forest clearings', de: 'auf Waldlichtungen' },
  forest_lane: { en: 'in forest lanes', de: 'in Waldschneisen' },
  bank: { en: 'on embankments', de: 'an Böschungen' },
  grassy: GRASS,
  grassy_slope: GRASS,
  smooth_grass: { en: 'on smooth grass', de: 'auf glattem Gras' },
  smooth_ground: { en: 'on smooth ground', de: 'auf glattem Untergrund' },
  smooth_rock: { en: 'on smooth rock', de: 'auf glattem Fels' },
  rocky: { en: 'near rocks', de: 'in der Nähe von Felsen' },
  glacier: { en: 'on glaciers', de: 'auf Gletschern' },
  glide_crack: { en: 'near glide cracks', de: 'in der Nähe von Gleitschneerissen' },
  pass: { en: 'at passes', de: 'an Pässen' },
  summit: { en: 'on summits', de: 'auf Gipfeln' },
  runout: { en: 'in runout zones', de: 'in Auslaufbereichen' },
  sheltered: { en: 'in sheltered spots', de: 'an windgeschützten Stellen' },
  wind_loaded: { en: 'on wind-loaded ground', de: 'in eingewehtem Gelände' },
  lee_start_zone: { en: 'in lee starting zones', de: 'in windabgewandten Anrissgebieten' },
  foehn_affected: { en: 'in foehn areas', de: 'in Föhngebieten' },
  thin_snow: { en: 'where the snow is thin', de: 'an Stellen mit wenig Schnee' },
  shallow_to_deep_transition: {
    en: 'where thin snow meets deep snow',
    de: 'an Übergängen von wenig zu viel Schnee',
  },
  heavy_accumulation: {
    en: 'where much snow has gathered',
    de: 'an Stellen mit viel angesammeltem Schnee',
  },
  main_precipitation_areas: {
    en: 'where most snow has fallen',
    de: 'in den Hauptniederschlagsgebieten',
  },
  little_travelled: { en: 'on little-travelled ground', de: 'in wenig befahrenem Gelände' },
  off_piste: { en: 'off the pistes', de: 'abseits der Pisten' },
  outside_secured_pistes: { en: 'away from secured pistes', de: 'abseits gesicherter Pisten' },
  alpine_snow_sports_terrain: {
    en: 'in alpine snow-sport terrain',
    de: 'im alpinen Schneesportgelände',
  },
  near_level_3_region: {
    en: 'near regions of danger level 3',
    de: 'in der Nähe von Gebieten mit Gefahrenstufe 3',
  },
};

const GRASSY = { en: 'grassy', de: 'grasigen' };

/** What is said of the slopes themselves: "on grassy N slopes". */
const SLOPE_KINDS: Readonly<Record<string, InBoth>> = {
  grassy: GRASSY,
  grassy_slope: GRASSY,
  wind_loaded: { en: 'wind-loaded', de: 'eingewehten' },
};

export const slopeKind = (tag: string, lang: SentenceLang): string | undefined =>
  SLOPE_KINDS[tag]?.[lang];

/** Ground that we do not know is told by its own name. */
export const terrainWord = (tag: string, lang: SentenceLang) =>
  TERRAIN_WORDS[tag]?.[lang] ??
  (lang === 'de' ? `im Gelände „${name(tag)}“` : `in “${name(tag)}” terrain`);

const name = (tag: string) => tag.replaceAll('_', ' ');

/** "in gullies and bowls", but "in gullies and near ridges". */
export function placesWords(tags: readonly string[], lang: SentenceLang): string {
  const places = [...new Set(tags.map((tag) => terrainWord(tag, lang)))];
  const parts = places.map((place) => place.split(' '));
  const isAlike = parts.every((words) => words.length === 2 && words[0] === parts[0][0]);
  return listWords(isAlike ? places.map((place, i) => (i ? parts[i][1] : place)) : places, lang);
}
