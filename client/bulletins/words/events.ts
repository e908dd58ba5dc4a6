// What a bulletin can say of the snow or its avalanches. Each text can stand alone or after any place
// ("Above 2,000 m: the danger is rising"), and is never surer than the service: what is possible stays
// possible. In German a whole sentence begins with a capital there.
import type { SentenceLang } from './sentence-language.ts';

/** The German one may hold `PLACE`. */
type Event = readonly [en: string, de: string];

/** Where German says how often; without it, and in English, that stands at the end. */
const PLACE = ' ~';

const GROUPS: Readonly<Record<string, Readonly<Record<string, Event>>>> = {
  release: {
    easy_release: ['avalanches are easy to release', 'Lawinen sind ~ leicht auslösbar'],
    very_easy_release: [
      'avalanches are very easy to release',
      'Lawinen sind ~ sehr leicht auslösbar',
    ],
    release_possible: ['a release is possible', 'Eine Auslösung ist ~ möglich'],
    slab_possible: ['slab avalanches are possible', 'Schneebrettlawinen sind ~ möglich'],
    loose_release_possible: [
      'loose-snow avalanches are possible',
      'Lockerschneelawinen sind ~ möglich',
    ],
    loose_release: ['loose-snow avalanches', 'Lockerschneelawinen'],
    slides_possible: ['snow slides are possible', 'Rutsche sind ~ möglich'],
    deep_release: ['releases in deep layers', 'Auslösungen in tiefen Schichten'],
    deep_release_possible: [
      'a release in deep layers is possible',
      'Eine Auslösung in tiefen Schichten ist ~ möglich',
    ],
    cannot_exclude: ['releases cannot be ruled out', 'Auslösungen sind ~ nicht auszuschließen'],
  },
  natural_release: {
    release_expected: ['releases are expected', 'Auslösungen sind ~ zu erwarten'],
    release_increases: ['releases become more frequent', 'Auslösungen werden ~ häufiger'],
    release_resumes: ['releases start again', 'Auslösungen setzen ~ wieder ein'],
    loose_release_expected: [
      'loose-snow avalanches are expected',
      'Lockerschneelawinen sind ~ zu erwarten',
    ],
    reported_avalanches: ['avalanches were reported', 'Lawinen wurden ~ gemeldet'],
    loose_activity_decreasing: [
      'loose-snow avalanches become less frequent',
      'Lockerschneelawinen werden ~ seltener',
    ],
  },
  sensitive_snowpack: {
    weak_layers: ['weak layers in the snowpack', 'Schwachschichten in der Schneedecke'],
    weak_snow_beneath: ['weak old snow underneath', 'schwacher Altschnee darunter'],
    basal_facets: ['faceted crystals near the ground', 'kantige Kristalle in Bodennähe'],
    basal_weakness: ['a weak layer near the ground', 'eine Schwachschicht in Bodennähe'],
    surface_hoar: ['surface hoar', 'Oberflächenreif'],
    surface_hoar_under_slab: ['surface hoar under the slab', 'Oberflächenreif unter dem Brett'],
    facets_under_wind_slab: [
      'faceted crystals under the wind slab',
      'kantige Kristalle unter dem Triebschnee',
    ],
    deep_facets: [
      'faceted crystals deep in the snowpack',
      'kantige Kristalle tief in der Schneedecke',
    ],
    possible_buried_facets: [
      'buried faceted crystals are possible',
      'Eingeschneite kantige Kristalle sind ~ möglich',
    ],
    possible_upper_weak_layers: [
      'weak layers in the upper snowpack are possible',
      'Schwachschichten im oberen Teil der Schneedecke sind ~ möglich',
    ],
    upper_old_snow_weakness: [
      'weak layers in the upper old snow',
      'Schwachschichten im oberen Altschnee',
    ],
    poor_bond_between_vuror: [
      'the slabs are poorly bonded to each other',
      'Die Schneebretter sind ~ schlecht miteinander verbunden',
    ],
    recent_loading: ['slopes recently loaded by the wind', 'frisch eingewehte Hänge'],
    forming: ['danger spots are forming', 'Gefahrenstellen entstehen'],
    growing: ['danger spots are growing', 'Gefahrenstellen werden ~ größer'],
    weakening: ['the snowpack is losing strength', 'Die Schneedecke verliert ~ an Festigkeit'],
    slow_bonding: ['the layers bond slowly', 'Die Schichten verbinden sich ~ nur langsam'],
    fairly_well_bonded: [
      'the layers are fairly well bonded',
      'Die Schichten sind ~ recht gut verbunden',
    ],
    hard_to_trigger: ['avalanches are hard to release', 'Lawinen sind ~ schwer auslösbar'],
    hard_to_detect: [
      'danger spots are hard to recognise',
      'Gefahrenstellen sind ~ schwer zu erkennen',
    ],
    sensitive: ['the snowpack is prone to triggering', 'Die Schneedecke ist ~ störanfällig'],
    very_sensitive: [
      'the snowpack is very prone to triggering',
      'Die Schneedecke ist ~ sehr störanfällig',
    ],
    drifts_and_cornices: ['snowdrifts and cornices', 'Triebschneeansammlungen und Wechten'],
  },
  warning_signs: {
    alarm_signs: ['watch for warning signs', 'auf Alarmzeichen achten'],
    observed_instability: [
      'signs of instability were observed',
      'Anzeichen von Instabilität wurden ~ beobachtet',
    ],
  },
  consequence: {
    large_possible: ['large avalanches are possible', 'Große Lawinen sind ~ möglich'],
    larger_fractures_possible: ['larger fractures are possible', 'Größere Brüche sind ~ möglich'],
    can_reach_flat_ground: [
      'avalanches can reach flat ground',
      'Lawinen können ~ bis ins Flache vorstoßen',
    ],
    extended_runout: ['long runouts', 'weite Auslaufstrecken'],
    fall_or_sweep_hazard: [
      'danger of being swept away or falling',
      'Gefahr ~, mitgerissen zu werden oder abzustürzen',
    ],
    fall_possible: ['a fall is possible', 'Ein Sturz ist ~ möglich'],
    fall_on_hard_surface: [
      'danger of a fall on the hard surface',
      'Sturzgefahr auf der harten Oberfläche',
    ],
    fall_can_trigger_slab: [
      'a fall can release a slab avalanche',
      'Ein Sturz kann ~ eine Schneebrettlawine auslösen',
    ],
    exposed_transport_at_risk: [
      'exposed roads and railways are at risk',
      'Exponierte Verkehrswege sind ~ gefährdet',
    ],
    small_slab_can_unbalance: [
      'even a small slab can knock a skier over',
      'Schon ein kleines Schneebrett kann ~ Skifahrer umwerfen',
    ],
    long_vertical_travel: [
      'avalanches can run a long way down',
      'Lawinen können ~ weit hinunterreichen',
    ],
    entrain_old_snow: ['avalanches sweep old snow along', 'Lawinen reißen ~ Altschnee mit'],
    exceptional_cascade_possible: [
      'in exceptional cases one avalanche can set off others',
      'In Ausnahmefällen kann eine Lawine ~ weitere auslösen',
    ],
    dangerous: ['the situation is dangerous', 'Die Lage ist ~ gefährlich'],
    very_dangerous: ['the situation is very dangerous', 'Die Lage ist ~ sehr gefährlich'],
  },
  surface: {
    refreeze_then_soften: [
      'the snow freezes, then softens',
      'Der Schnee gefriert ~ und weicht dann auf',
    ],
    softening: ['the snow is softening', 'Der Schnee weicht ~ auf'],
    rapid_softening: ['the snow softens quickly', 'Der Schnee weicht ~ rasch auf'],
    slight_moistening: ['the snow becomes slightly moist', 'Der Schnee wird ~ leicht feucht'],
    rapid_wetting: ['the snow becomes wet quickly', 'Der Schnee wird ~ rasch nass'],
    wet_snow_present: ['there is wet snow', 'Es liegt ~ Nassschnee'],
    already_soft: ['the snow is already soft', 'Der Schnee ist ~ bereits weich'],
    supportive_crust: ['a supportive crust', 'ein tragfähiger Harschdeckel'],
    poor_refreeze: ['the snow refreezes poorly', 'Der Schnee gefriert ~ nur schlecht'],
    icy: ['an icy surface', 'eine eisige Oberfläche'],
    limited_overnight_cooling: ['little cooling overnight', 'geringe nächtliche Abkühlung'],
    highly_variable_snow: ['very variable snow', 'sehr unterschiedlicher Schnee'],
    scoured: ['the wind has scoured the snow', 'Der Wind hat den Schnee ~ abgeblasen'],
    scouring_possible: [
      'the wind may have scoured the snow',
      'Der Wind hat den Schnee möglicherweise ~ abgeblasen',
    ],
    little_snow: ['little snow', 'wenig Schnee'],
    reported_no_snow: ['no snow reported', 'kein Schnee ~ gemeldet'],
    variable_below_normal_snow: [
      'varying amounts of snow, less than usual',
      'unterschiedlich viel Schnee, weniger als üblich',
    ],
  },
  trend: {
    danger_rises: ['the danger is rising', 'Die Gefahr steigt'],
    slight_increase: ['the danger is rising slightly', 'Die Gefahr steigt ~ leicht an'],
    marked_increase: ['the danger is rising markedly', 'Die Gefahr steigt ~ deutlich an'],
    gradual_decrease: ['the danger is easing gradually', 'Die Gefahr nimmt ~ allmählich ab'],
    quiet_early: ['quiet early in the day', 'am Morgen ruhig'],
    more_locations: ['more danger spots', 'mehr Gefahrenstellen'],
    more_and_larger_locations: ['more and larger danger spots', 'mehr und größere Gefahrenstellen'],
    many_locations: ['many danger spots', 'viele Gefahrenstellen'],
    locations_also_present: [
      'there are danger spots as well',
      'Es gibt ~ ebenfalls Gefahrenstellen',
    ],
  },
  advice: {
    caution: ['take care', 'Vorsicht ist ~ geboten'],
    avoid_deposits: ['avoid the drifted snow', 'Triebschneeansammlungen ~ meiden'],
    experience_and_restraint: [
      'experience and restraint are needed',
      'Erfahrung und Zurückhaltung sind ~ nötig',
    ],
    finish_early: ['finish early', 'die Tour früh beenden'],
    start_and_finish_in_time: [
      'start and finish in good time',
      'rechtzeitig aufbrechen und zurück sein',
    ],
    sparse_observations_check_locally: [
      'few observations, so check locally',
      'wenige Beobachtungen, daher vor Ort prüfen',
    ],
    mostly_stable: ['the snowpack is mostly stable', 'Die Schneedecke ist ~ meist stabil'],
  },
};

const EVENTS = new Map(
  Object.entries(GROUPS).flatMap(([group, events]) =>
    Object.entries(events).map(([event, [en, de]]) => [event, { group, en, de }] as const),
  ),
);

export const groupOf = (event: string | undefined) => EVENTS.get(event ?? '')?.group ?? 'other';

/** An event that we do not know is told by its own name. `often` has its blank or comma in front. */
export function eventWord(event = '', lang: SentenceLang, often = ''): string {
  const text = EVENTS.get(event)?.[lang] ?? event.replaceAll('_', ' ');
  return text.includes(PLACE) && !often.startsWith(',')
    ? text.replace(PLACE, often)
    : text.replace(PLACE, '') + often;
}
