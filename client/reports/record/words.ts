// The words of a field report's record. Whoever reads reports knows them: they never change their meaning.

export const SCHEMA = 'brelkan.field_report.v1';
/** Of the page that wrote the record. */
export const BUILD = '2026-11-06-reports-1';

export const KINDS = ['snow', 'avy_nosigns', 'avy_slid', 'avy_test'] as const;
export const REGIONS = ['alps', 'pyrenees'] as const;

/** How a depth was measured: no longer asked, still read. */
export const METHODS = ['probe', 'pole', 'eyeballed'] as const;
/** What loose snow lies on. */
export const FIRM_KINDS = ['crust', 'wind_packed', 'old_firm', 'unsure'] as const;
export const WINDS = ['scoured', 'neutral', 'loaded', 'deep_drift'] as const;
export const SURFACES = [
  'powder',
  'wind_affected',
  'breakable_crust',
  'rain_crust',
  'melt_freeze',
  'wet',
  'sharks',
] as const;

export const AVY_SIZES = ['small', 'medium', 'large', 'very_large'] as const;
export const AVY_WHEN = ['today', 'yesterday', 'older'] as const;
/** Where the observer is. */
export const AVY_WHERE = ['start_zone', 'track', 'debris', 'seen'] as const;
export const AVY_TRIGGER = ['natural', 'person', 'unsure'] as const;

/** Extended column test and compression test. */
export const TESTS = ['none', 'ect', 'ct'] as const;
export const ECT_RESULTS = ['ectp', 'ectn', 'ectx'] as const;
export const CT_RESULTS = ['ctv', 'cte', 'ctm', 'cth', 'ctn'] as const;
export const TEST_RESULTS = [...ECT_RESULTS, ...CT_RESULTS] as const;
export const FLAGS = ['whumpfing', 'shooting_cracks', 'recent_avalanche', 'none_seen'] as const;
/** From the terrain model, the phone laid on the snow, or typed. */
export const SLOPE_SOURCES = ['dem', 'phone', 'typed'] as const;

/** No depth of a record is above it. */
export const CM_MAX = 500;
export const NAME_MAX = 80;
/** Of an observer's own unit, in centimetres. */
export const REF_CM = { least: 0.01, most: 1000 };

export type WordOf<List extends readonly string[]> = List[number];
