// Which function of the ground's shader reads the colour of each layer. GLSL.
import { COVER_IDS, type CoverId, isChange, SNOW_IDS } from '../../core/map-layers.ts';
import { COVER_FEATURES } from './features.ts';
import { SNOW_MODES, TERRAIN_MODES } from './layer-codes.ts';

/** Over the arguments of `coverAt`. */
const COVER_READERS: Readonly<Record<CoverId, string>> = {
  slope: 'steepnessOf(m)',
  aspect: 'steepnessOf(m)',
  landcover: 'landcoverAt(uv)',
  avalanche: 'avyLayerAt(uv)',
};

const codeName = (id: string) => `LAYER_${id.toUpperCase()}`;
const isOneOf = (ids: readonly string[]) => ids.map((id) => `m == ${codeName(id)}`).join(' || ');

/** The layers' codes, and their sorts. */
export const LAYER_TESTS_GLSL = `${Object.entries({ ...SNOW_MODES, ...TERRAIN_MODES })
  .map(([id, code]) => `const int ${codeName(id)} = ${code};`)
  .join('\n')}
bool isSnow(int m) { return ${isOneOf(SNOW_IDS)}; }
bool isChange(int m) { return ${isOneOf(SNOW_IDS.filter(isChange))}; }
bool isDepth(int m) { return isSnow(m) && !isChange(m); }`;

/** Drivers copy what a call reads into each place that calls: layers with the same reader share one. */
const casesOf = <Id extends string>(ids: readonly Id[], readers: Readonly<Record<Id, string>>) =>
  [...new Set(ids.map((id) => readers[id]))].map((reader) => {
    const alike = ids.filter((id) => readers[id] === reader);
    return { alike, text: `if (${isOneOf(alike)}) return ${reader};` };
  });

export const COVER_CASES = casesOf(COVER_IDS, COVER_READERS)
  .map(({ alike: [first], text }) => `#ifdef ${COVER_FEATURES[first!]}\n${text}\n#endif`)
  .join('\n');
