// Every parameter of the snow model. Results are kept under `version`: it changes with any value.
//
// Temperatures are degrees Celsius, pressures Pa, fluxes W/m², masses kg/m² (the same number as mm of
// water), densities kg/m³, angles radians, lengths m, times s unless a name says otherwise.

export const CONFIG = {
  version: 'piste-phys-0.3',
  albedo: { dry: 0.82, wet: 0.62 },
  emissivity: 0.98,
  /** Aerodynamic roughness of a groomed surface. */
  roughness: 0.001,
  /** W/m/K: a + b·rho + c·rho², at least `min`. */
  conductivity: { a: 0.138, b: -1.01e-3, c: 3.233e-6, min: 0.05 },
  layers: {
    /** Nominal masses from the top down. */
    masses: [6, 9, 14, 22, 35, 55, 85, 130],
    rho0: 400,
    /** Liquid that a layer holds before it drains, as a share of its mass. */
    irreducible: 0.04,
    /** K over which a wet layer's latent heat is spread in a conduction solve. */
    wetBuffer: 0.3,
    /** What compaction tends to, and how fast. */
    rhoMax: 560,
    tauDry: 25 * 86_400,
    tauWet: 3 * 86_400,
    /** Multiples of a nominal mass beyond which mass moves between layers. */
    regridHigh: 1.6,
    regridLow: 0.6,
  },
  /** In any other mode no heat crosses the bottom. */
  bottom: { mode: 'ground' as 'ground' | 'insulated', T: 0 },
  sky: { cloudLW: 0.952, cloudPow: 4 },
  terrain: {
    /** Share of the light reflected by the snow around that comes back. */
    reflect: 0.5,
    /** K by which the snow around is warmer than the air. */
    dT: 0,
    dniMax: 1100,
    /** No direct beam below it. */
    minSunEl: 0.035,
    /** Most that an hour's light may exceed a clear sky's by. */
    kcMax: 1.3,
    horizonAzimuths: 24,
    horizonRangeM: 8000,
  },
  turbulence: {
    zRef: 2,
    zWind: 10,
    minWind: 0.5,
    fMin: 0.02,
    fMax: 3,
    stableA: 5,
    unstableA: 16,
  },
  /** K a metre of height, for air and dew point. */
  lapse: { T: 6.5e-3, Td: 2e-3 },
  grooming: { hourLocal: 3, nLayers: 3, rhoAfter: 450 },
  snowmaking: {
    hoursLocal: [22, 23, 0, 1, 2],
    /** Made only while the wet-bulb temperature is below it. */
    twbMax: -2,
    rateMmH: 1.5,
    rhoCold: 380,
    rhoWarm: 560,
    twbColdRho: -10,
    twbWarmRho: -1.5,
    /** Above it the snow carries water, at 0 °C the share `liqWarm`. */
    liqFrom: -4,
    liqWarm: 0.15,
  },
  ensemble: { minMembers: 5 },
  stepsPerHour: 4,
  /** The past days of the forecast that let the snow settle into its own temperatures. */
  spinUpHours: 48,
};

export type ModelConfig = typeof CONFIG;

export interface Scenario {
  readonly id: string;
  /** Tilled in the night. */
  readonly groom: boolean;
  /** Snow is made in the night. */
  readonly technical: boolean;
}

export const SCENARIO_VERSION = 'sc-1';

/** In the order in which they are run. */
export const SCENARIOS: readonly [Scenario, ...Scenario[]] = [
  { id: 'weather', groom: false, technical: false },
  { id: 'groomed', groom: true, technical: false },
  { id: 'snowmaking', groom: false, technical: true },
  { id: 'both', groom: true, technical: true },
];

export const scenarioById = (id?: string): Scenario =>
  SCENARIOS.find((scenario) => scenario.id === id) ?? SCENARIOS[0];
