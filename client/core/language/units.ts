// Snow depth in the unit that a person declared: centimetres, or multiples of a length of their own
// (d). Whatever prints a depth, a change or a scale does it through here.
import { browserRuntime, type Runtime } from '../runtime.ts';
import { number, t } from './i18n.ts';

export const EUROPEAN_MEAN = 14.12;
export const FREEDOM = 2.54;
export const METRIC = 1;

const KEY = 'brelkan.refLengthCm';
const MISSING = '–';

type Depth = number | null | undefined;

const isMissing = (value: Depth): value is null | undefined => value == null || Number.isNaN(value);

/** Two significant places or so: 11, 1.6, 0.35. */
export function dNum(x: number): string {
  if (x === 0) return '0';
  const size = Math.abs(x);
  return exactly(x, size >= 10 ? 0 : size >= 1 ? 1 : 2);
}

const exactly = (value: number, decimals: number) =>
  number(value, {
    minimumFractionDigits: decimals,
    maximumFractionDigits: decimals,
    useGrouping: false,
  });

/** What rounds to nothing has no sign. */
const withPlus = (value: number, text: string) =>
  (value > 0 && /[1-9]/.test(text) ? '+' : '') + text;

export function createUnits({ local, tab }: Pick<Runtime, 'local' | 'tab'>) {
  // Earlier versions kept the length with the tab.
  const found = [local, tab]
    .map((store) => Number.parseFloat(store.read(KEY) ?? ''))
    .find((cm) => cm > 0 && cm < Infinity);
  let ref = found ?? METRIC;
  let stored = found !== undefined;
  const subscribers = new Set<() => void>();

  const metric = () => ref === METRIC;
  const inD = (valueCm: number) => `${dNum(valueCm / ref)} d`;

  function cm(value: Depth): string {
    if (isMissing(value)) return MISSING;
    return metric() ? `${number(Math.round(value))} cm` : inD(value);
  }

  function signedCm(value: Depth): string {
    if (isMissing(value)) return MISSING;
    return withPlus(value, cm(value));
  }

  function m(value: Depth, decimals = 2): string {
    if (isMissing(value)) return MISSING;
    return metric() ? `${exactly(value, decimals)} m` : inD(value * 100);
  }

  function signedM(value: Depth, decimals = 2): string {
    return isMissing(value) ? MISSING : withPlus(value, m(value, decimals));
  }

  return {
    /** Centimetres a unit; 1 is the metric system. */
    refCm: () => ref,
    declared: () => stored,
    metric,
    setRef(cmLength: number): void {
      ref = cmLength > 0 && cmLength < Infinity ? cmLength : METRIC;
      stored = true;
      local.write(KEY, String(ref));
      for (const tell of subscribers) tell();
    },
    /** The answer ends that. */
    onChange(tell: () => void): () => void {
      subscribers.add(tell);
      return () => void subscribers.delete(tell);
    },
    /** Depths and changes in centimetres, then in metres. */
    cm,
    signedCm,
    m,
    signedM,
    /** A legend's tick: its own text where the metric system holds. */
    tick: (metres: Depth, metricText: string) => (metric() ? metricText : signedM(metres)),
    bareNum: (valueCm: number) => (metric() ? number(Math.round(valueCm)) : dNum(valueCm / ref)),
    unit: () => (metric() ? 'm' : 'd'),
    describe(): string {
      if (metric()) return t('1 cm · the metric system');
      const length = `1 d = ${number(ref)} cm`;
      return ref === FREEDOM ? `${length} · ${t('freedom units')}` : length;
    },
  };
}

export const {
  refCm,
  declared,
  metric,
  setRef,
  onChange,
  cm,
  signedCm,
  m,
  signedM,
  tick,
  bareNum,
  unit,
  describe,
} = createUnits(browserRuntime);
