import { expect, test } from 'vitest';
import { groom, stepColumn } from './column.ts';
import { conductStep, topConductance } from './conduction.ts';
import { CONFIG, SCENARIOS } from './config.ts';
import { type Atmosphere, type Site, shortwaveOnSlope, solveSkin } from './fluxes.ts';
import { CW, clearSkyGhi, esat, horizonAt, LF, pressureAt, sunPos, wetBulb } from './formulas.ts';
import {
  addRain,
  addSnowfall,
  addTechnicalSnow,
  columnH,
  columnMass,
  newColumn,
  settleLayer,
} from './layers.ts';
import { memberBands, runColumn, type SampleForcing } from './run.ts';

const SITE: Site = {
  lat: 47,
  lon: 11,
  ele: 2000,
  slope: 0.4,
  aspect: Math.PI,
  svf: 0.95,
  horizon: new Float32Array(24).fill(0.05),
};
const NIGHT: Atmosphere = { swNet: 0, lwIn: 200, Ta: -5, ea: 300, u10: 2, p: pressureAt(2000) };
const DRY = { snow: 0, rain: 0, Tair: 0 };
const DT = 900;

test('formulas keep to their tables at the edges', () => {
  expect([clearSkyGhi(0.0099), clearSkyGhi(Math.PI / 2)]).toEqual([0, expect.closeTo(1035.1, 1)]);
  expect(wetBulb(-3, 99.5)).toBe(-3);
  expect(wetBulb(20, 50)).toBeCloseTo(13.7, 1);
  const table = [0, 1, 2, 3];
  expect(horizonAt(table, -Math.PI / 2)).toBeCloseTo(3, 10);
  expect(horizonAt(table, 2 * Math.PI)).toBeCloseTo(0, 10);
  expect(horizonAt(table, 1.75 * Math.PI)).toBeCloseTo(1.5, 10);
});

test('heat and mass of a column go nowhere: every flux is found again', () => {
  const cfg = { ...CONFIG, bottom: { ...CONFIG.bottom, mode: 'insulated' as const } };
  const column = newColumn(cfg, { T0: -2 });
  // Clear nights, warm days that melt, and rain in between.
  for (let i = 0; i < 400; i++) {
    const isDay = i % 96 > 32 && i % 96 < 64;
    const air = { ...NIGHT, swNet: isDay ? 250 : 0, lwIn: isDay ? 300 : 200, Ta: isDay ? 6 : -6 };
    const rain = i % 96 === 70 ? 2 : 0;
    const [mass, heat] = [columnMass(column), columnH(column)];
    const step = stepColumn(column, air, { snow: 0, rain, Tair: 1 }, DT, cfg);
    const brought = rain * (LF + CW) + step.fluxIn * DT - step.runoff * LF;
    expect(columnMass(column)).toBeCloseTo(mass + rain - step.runoff, 8);
    expect(columnH(column) / (heat + brought)).toBeCloseTo(1, 9);
    expect(step.Ts).toBeLessThanOrEqual(0);
  }
  expect(column.runoff).toBeGreaterThan(0);
});

test('a thaw takes layer after layer, and frost finds snow in what is left', () => {
  const column = newColumn();
  const thaw = { ...NIGHT, swNet: 200, lwIn: 330, Ta: 10, ea: 900, u10: 8 };
  for (let i = 0; columnMass(column) > 80; i++) {
    const mass = columnMass(column);
    const rain = i % 8 ? 0 : 3;
    const { Ts, runoff } = stepColumn(column, thaw, { snow: 0, rain, Tair: thaw.Ta }, DT);
    expect(columnMass(column)).toBeCloseTo(mass + rain - runoff, 8);
    const warmest = Math.max(Ts, ...column.layers.map(({ T }) => T));
    expect(warmest).toBeLessThan(1e-6);
  }
  expect(column.layers[0]!.M).toBeLessThan(0.001);
  for (let i = 0; i < 48; i++) stepColumn(column, NIGHT, DRY, DT);
  expect(column.Ts).toBeLessThan(-3);
  expect(column.Ts).toBeGreaterThan(-20);
});

test('new snow, rain, snow guns and tilling conserve what they bring', () => {
  const column = newColumn();
  const before = { mass: columnMass(column), heat: columnH(column) };
  addSnowfall(column, 10, -4);
  addTechnicalSnow(column, 1.5, -5, CONFIG);
  addRain(column, 0.5, -1);
  expect(columnMass(column)).toBeCloseTo(before.mass + 12, 9);
  const heat = columnH(column);
  expect(heat).toBeCloseTo(before.heat - 2102 * (10 * 4 + 1.5 * 5) + 0.5 * LF, 3);
  groom(column);
  expect(columnH(column)).toBeCloseTo(heat, 3);
  expect(column.layers.slice(0, 3).every(({ rho }) => rho >= 450)).toBe(true);

  const [top] = newColumn().layers;
  settleLayer(top!, 0);
  expect(top).toMatchObject({ T: 0, ml: 0 });
  settleLayer(top!, LF * top!.M);
  expect(top).toMatchObject({ T: 0, ml: top!.M });
});

test('a steady night ends where the balance of the surface says', () => {
  const column = newColumn();
  for (let day = 0; day < 400; day++) stepColumn(column, NIGHT, DRY, 86_400);
  const [top] = column.layers;
  const expected = solveSkin(top!.T, NIGHT, topConductance(column, CONFIG));
  expect(column.Ts).toBeCloseTo(expected, 1);
  expect(column.Ts).toBeLessThan(NIGHT.Ta);

  const still = newColumn(CONFIG, { T0: 0 });
  conductStep(still, 3600, { G: 0, Tstar: null });
  expect(still.layers.every(({ T }) => T === 0)).toBe(true);
});

test('light on a slope knows the slope, the terrain around and the hour', () => {
  const noon = { ghi: 500, dhi: 100, el: 0.5, az: Math.PI };
  const open = { ...SITE, horizon: new Float32Array(24) };
  const south = shortwaveOnSlope(noon, open, 0.8);
  const cases: [string, typeof noon, Partial<Site>][] = [
    ['behind a ridge', noon, { horizon: new Float32Array(24).fill(0.6) }],
    ['a steep north face', noon, { aspect: 0, slope: 0.8 }],
    ['a sun that has hardly risen', { ...noon, el: 0.03 }, {}],
  ];
  expect(south.direct).toBeGreaterThan(600);
  for (const [name, light, site] of cases) {
    const { direct, diffuse, reflected } = shortwaveOnSlope(light, { ...open, ...site }, 0.8);
    expect([direct, diffuse > 0, reflected > 0], name).toEqual([0, true, true]);
  }
  expect(shortwaveOnSlope({ ...noon, ghi: 0 }, open, 0.8).total).toBe(0);
});

const HOURS = 48;
const START_MS = Date.UTC(2027, 0, 18, 23);

interface Day {
  readonly T: number;
  readonly swing: number;
  readonly cloud: number;
  readonly u10: number;
}

function weather({ T, swing, cloud, u10 }: Day, day = 18): SampleForcing {
  const hours = Array.from({ length: HOURS }, (_, h) => h);
  const t = hours.map((h) => START_MS + (day - 18) * 86_400_000 + (h + 1) * 3_600_000);
  const airs = hours.map((h) => T + swing * Math.sin(((h - 8) / 24) * 2 * Math.PI));
  const suns = t.map((ms) => clearSkyGhi(sunPos(ms - 1_800_000, SITE.lat, SITE.lon).el));
  const none = hours.map(() => 0);
  return {
    t,
    T: airs,
    ea: airs.map((air) => 0.6 * esat(air)),
    u10: hours.map(() => u10),
    cloud: hours.map(() => cloud),
    snow: none,
    rain: none,
    ghi: suns.map((sun) => sun * (1 - 0.7 * cloud)),
    dhi: suns.map((sun) => sun * (0.15 + 0.15 * cloud)),
    offset: 3600,
  };
}

/**
 * The same snow by a plainer way: thin layers, small steps forward in time, and the surface found by halving.
 * Written apart from the model, from the textbook's formulas.
 */
function plainSkin(site: Site, { t, T, ea, u10, cloud, ghi, dhi }: SampleForcing): number[] {
  const [dz, dt, rho] = [0.01, 60, 400];
  const cells = 89;
  const k = 0.138 - 1.01e-3 * rho + 3.233e-6 * rho * rho;
  const heatOfMelting = 3.34e5 * rho * dz;
  const heatPerK = 2102 * rho * dz;
  const start = Array.from(T).reduce((sum, air) => sum + air, 0) / T.length;
  const heats = new Array<number>(cells).fill(heatPerK * Math.max(-15, Math.min(0, start)));
  const temperature = (heat: number) => (heat < 0 ? heat / heatPerK : 0);
  const sky = (site.svf * (1 + Math.cos(site.slope))) / 2;
  const p = 101_325 * (1 - 2.25577e-5 * site.ele) ** 5.25588;
  const glow = (kelvin: number) => 5.670374e-8 * kelvin ** 4;
  const skins: number[] = [];
  for (let h = 0; h < t.length; h++) {
    const before = Math.max(0, h - 1);
    const clear = Array.from({ length: 60 }, (_, m) => {
      const { el, az } = sunPos(t[h]! - 3_600_000 + (m + 0.5) * 60_000, site.lat, site.lon);
      return { el, az, ghi: clearSkyGhi(el) };
    });
    const mean = clear.reduce((sum, sun) => sum + sun.ghi, 0) / 60;
    const share = mean > 1 ? Math.min(1.3, ghi[h]! / mean) : 0;
    let skin = 0;
    for (const [m, sun] of clear.entries()) {
      const at = (values: ArrayLike<number>) =>
        values[before]! + ((values[h]! - values[before]!) * (m + 0.5)) / 60;
      const [air, vapour, wind, cover] = [at(T), at(ea), at(u10), at(cloud) ** 4];
      const global = share * sun.ghi;
      const diffuse = ghi[h]! > 1 ? (global * dhi[h]!) / ghi[h]! : global;
      const facing =
        Math.sin(sun.el) * Math.cos(site.slope) +
        Math.cos(sun.el) * Math.sin(site.slope) * Math.cos(sun.az - site.aspect);
      const beam =
        sun.el > 0.05 && facing > 0
          ? Math.min(1100, (global - diffuse) / Math.sin(sun.el)) * facing
          : 0;
      const albedo = heats[0]! > 0 ? 0.62 : 0.82;
      const light = beam + diffuse * sky + 0.5 * albedo * global * (1 - sky);
      const kelvin = air + 273.15;
      const clearGlow = 1.24 * (vapour / 100 / kelvin) ** (1 / 7);
      const from = (sky * (clearGlow * (1 - cover) + 0.952 * cover) + 1 - sky) * glow(kelvin);
      const gain = (Ts: number) => {
        const u = Math.max(0.5, (wind * Math.log(2000)) / Math.log(10_000));
        const ri = (9.81 * 2 * (air - Ts)) / (((air + Ts) / 2 + 273.15) * u * u);
        const mixing =
          ri > 0 ? Math.max(0.02, 1 / (1 + 5 * ri) ** 2) : Math.min(3, Math.sqrt(1 - 16 * ri));
        const ice = 611.2 * Math.exp((22.46 * Ts) / (272.62 + Ts));
        const q = (e: number) => (0.622 * e) / (p - 0.378 * e);
        const blown = (p / (287.05 * kelvin)) * (0.4 / Math.log(2000)) ** 2 * mixing * u;
        return (
          (1 - albedo) * light +
          0.98 * (from - glow(Ts + 273.15)) +
          blown * (1005 * (air - Ts) + 2.834e6 * (q(vapour) - q(ice)))
        );
      };
      const top = temperature(heats[0]!);
      let [low, high] = [-70, 0];
      for (let i = 0; i < 30; i++) {
        const middle = (low + high) / 2;
        if (gain(middle) > (2 * k * (middle - top)) / dz) low = middle;
        else high = middle;
      }
      skin = high;
      const flows = heats.map((heat, i) => {
        const next = i + 1 < cells ? temperature(heats[i + 1]!) : 0;
        return ((i + 1 < cells ? k : 2 * k) * (temperature(heat) - next)) / dz;
      });
      // At the melting point what the surface cannot pass down melts it.
      const intoTop = high === 0 ? Math.max(gain(0), (-2 * k * top) / dz) : gain(high);
      for (let i = 0; i < cells; i++) {
        heats[i]! += dt * ((i ? flows[i - 1]! : intoTop) - flows[i]!);
      }
      let drained = 0;
      for (let i = 0; i < cells; i++) {
        const heat = heats[i]! + drained;
        heats[i] = Math.min(heat, 0.04 * heatOfMelting);
        drained = heat - heats[i]!;
      }
    }
    skins.push(skin);
  }
  return skins;
}

test.each<[string, Day]>([
  ['a clear cold day', { T: -10, swing: 4, cloud: 0, u10: 2 }],
  ['an overcast one', { T: -4, swing: 1, cloud: 1, u10: 3 }],
  ['a storm', { T: -8, swing: 2, cloud: 0.9, u10: 12 }],
  ['a still one', { T: -3, swing: 6, cloud: 0.2, u10: 0.5 }],
  ['a thaw', { T: 3, swing: 4, cloud: 0.3, u10: 4 }],
  ['a clear spring day', { T: 3, swing: 5, cloud: 0, u10: 2 }],
])('on %s the snow is as warm as a plainer computation has it', (_, day) => {
  const forcing = weather(day);
  const skin = runColumn(SITE, forcing, SCENARIOS[0]);
  const plain = plainSkin(SITE, forcing);
  const apart = plain.map((value, h) => Math.abs(value - skin[h]!));
  expect(apart.reduce((sum, kelvin) => sum + kelvin, 0) / HOURS).toBeLessThan(0.5);
  expect(Math.max(...apart)).toBeLessThan(1.5);
});

test('night air is warmer than snow, sun melts it and shade keeps it cold', () => {
  const clear = weather({ T: 1, swing: 5, cloud: 0, u10: 2 });
  const sunny = runColumn(SITE, clear, SCENARIOS[0]);
  const shaded = runColumn({ ...SITE, aspect: 0 }, clear, SCENARIOS[0]);
  const [dawn, noon] = [24 + 6, 24 + 13];
  expect(sunny[dawn]).toBeLessThan(Number(clear.T[dawn]) - 2);
  expect(sunny[noon]).toBe(0);
  expect(shaded[24 + 10]).toBeLessThan(sunny[24 + 10]! - 1);
  expect(Math.max(...sunny, ...shaded)).toBe(0);
});

test('a likely range needs five members', () => {
  const runs = [1, 2, 3, 4, 5, Number.NaN].map((value) => Float32Array.of(value, value));
  expect(memberBands(runs, 2)).toMatchObject({ n: 5, p50: Float32Array.of(3, 3) });
  expect(memberBands(runs, 2).p10[0]).toBeCloseTo(1.4, 5);
  expect(memberBands(runs.slice(1), 2).p10).toEqual(Float32Array.of(Number.NaN, Number.NaN));
});
