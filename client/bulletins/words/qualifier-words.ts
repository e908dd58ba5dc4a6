// How high, how often, how large, when and by what.
import { periodKey } from '../issue/period.ts';
import type { BulletinStatement } from '../statement.ts';
import type { InBoth, SentenceLang } from './sentence-language.ts';

type Words = Readonly<Record<string, InBoth>>;

const ALTITUDES: Words = {
  above_treeline: { en: 'above the treeline', de: 'oberhalb der Waldgrenze' },
  near_treeline: { en: 'around the treeline', de: 'im Bereich der Waldgrenze' },
  high: { en: 'at high altitude', de: 'in hohen Lagen' },
  high_alpine: { en: 'in high-alpine terrain', de: 'im Hochgebirge' },
  high_to_high_alpine: {
    en: 'in high and high-alpine terrain',
    de: 'in hohen Lagen und im Hochgebirge',
  },
  low_and_middle: { en: 'at low and middle altitude', de: 'in tiefen und mittleren Lagen' },
};

/** What has a comma can only stand behind a whole clause. */
const FREQUENCIES: Words = {
  very_isolated: { en: ' in very isolated places', de: ' an sehr vereinzelten Stellen' },
  isolated: { en: ' in isolated places', de: ' an vereinzelten Stellen' },
  few: { en: ' in a few places', de: ' an wenigen Stellen' },
  some: { en: ' in some places', de: ' an einigen Stellen' },
  many: { en: ' in many places', de: ' an vielen Stellen' },
  very_many: { en: ' in very many places', de: ' an sehr vielen Stellen' },
  local: { en: ' locally', de: ' lokal' },
  rare: { en: ', but rarely', de: ', aber selten' },
  often: { en: ', and often so', de: ', und zwar oft' },
};

const TRIGGERS: Words = {
  single_person: {
    en: 'a single person can be enough for a release',
    de: 'schon eine einzelne Person kann für eine Auslösung genügen',
  },
  skier: {
    en: 'a single skier can be enough for a release',
    de: 'schon ein einzelner Skifahrer kann für eine Auslösung genügen',
  },
  human: { en: 'people can cause a release', de: 'Menschen können Lawinen auslösen' },
  natural: { en: 'avalanches can start by themselves', de: 'Selbstauslösungen sind möglich' },
  remote: { en: 'a release from a distance is possible', de: 'Fernauslösungen sind möglich' },
  small_load: {
    en: 'a small load can be enough for a release',
    de: 'schon eine geringe Zusatzbelastung kann für eine Auslösung genügen',
  },
  large_load: {
    en: 'a large load can cause a release',
    de: 'eine große Zusatzbelastung kann zu einer Auslösung führen',
  },
  usually_large_load: {
    en: 'a release usually takes a large load',
    de: 'für eine Auslösung braucht es meist eine große Zusatzbelastung',
  },
};

const SIZES: readonly InBoth[] = [
  { en: '', de: '' },
  { en: 'small', de: 'klein' },
  { en: 'medium', de: 'mittel' },
  { en: 'large', de: 'groß' },
  { en: 'very large', de: 'sehr groß' },
  { en: 'extremely large', de: 'extrem groß' },
];

const MORNING = { en: 'in the morning', de: 'am Vormittag' };
const AFTERNOON = { en: 'in the afternoon', de: 'am Nachmittag' };

const TIMES: Words = {
  earlier: MORNING,
  morning: MORNING,
  early_morning: { en: 'early in the morning', de: 'am frühen Morgen' },
  first_half_night: { en: 'in the first half of the night', de: 'in der ersten Nachthälfte' },
  later: AFTERNOON,
  afternoon: AFTERNOON,
  during_day: { en: 'in the course of the day', de: 'im Tagesverlauf' },
  from_midday: { en: 'from midday', de: 'ab Mittag' },
  second_half_day: { en: 'in the second half of the day', de: 'in der zweiten Tageshälfte' },
  late_day: { en: 'late in the day', de: 'spät am Tag' },
};

/** "all" restricts nothing and has no words. */
export const altitudeWord = (altitude = '', lang: SentenceLang) =>
  ALTITUDES[altitude]?.[lang] ?? '';

export const frequencyWord = (frequency = '', lang: SentenceLang) =>
  FREQUENCIES[frequency]?.[lang] ?? '';

export const triggerWord = (trigger = '', lang: SentenceLang) => TRIGGERS[trigger]?.[lang] ?? '';

export function sizeWords({ size = 0, size_min = size }: BulletinStatement, lang: SentenceLang) {
  const name = SIZES[size]?.[lang];
  if (!name) return '';
  const from = size_min < size ? SIZES[size_min]?.[lang] : '';
  const range = from ? `${from} ${lang === 'de' ? 'bis' : 'to'} ${name}` : name;
  return lang === 'de' ? `Lawinengröße: ${range}` : `avalanche size: ${range}`;
}

/** The prose's clock word is the more exact one. Under a title that names the half, only that one adds to it. */
export function timeWords(
  { time = '', period, per }: BulletinStatement,
  lang: SentenceLang,
  isNamed = false,
): string {
  const words = TIMES[time] ?? TIMES[periodKey(period ?? per) ?? ''];
  const isHalf = words === MORNING || words === AFTERNOON;
  return words && !(isNamed && isHalf) ? words[lang] : '';
}
