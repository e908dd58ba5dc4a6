// Runs in the page: the user's position over a map that only holds a camera, with the browser's own fixes.
import { PerspectiveCamera, Scene, Vector3 } from 'three';
import { createCoverage } from '../../client/app/position/coverage.ts';
import { createPosition } from '../../client/app/position/position.ts';
import type { ShellContext } from '../../client/app/shell-context.ts';
import { shellNews } from '../../client/app/shell-news.ts';
import { browserRuntime } from '../../client/core/runtime.ts';
import { Frame } from '../../client/geo/frame.ts';
import { REGIONS } from '../../client/geo/regions.ts';
import { NO_PHONE } from '../../client/map/ports/phone.ts';
import { makeLabels } from '../../client/places/labels/make-labels.ts';

document.body.innerHTML =
  '<div id="view"></div><button id="ctlLocate">Locate</button><div id="labels"></div>';
const $ = (id: string) => document.getElementById(id)!;
$('labels').style.cssText = 'position:fixed;inset:0;pointer-events:none';

const camera = new PerspectiveCamera(46, innerWidth / innerHeight, 5, 900_000);
const target = new Vector3();
const frame = new Frame(REGIONS.alps.frame);
const labels = makeLabels($('labels'), camera, () => 0);
const told: string[] = [];
let departures = 0;
let nowMs = 0;
/** How long the device has slept. */
let sleptMs = 0;
let disc: number[] = [];

const S = {
  region: REGIONS.alps,
  frame,
  ts: {},
  cells: [{}],
  terrainIndex: { coarse: { E0111_N0469: { bytes: 1 }, E0006_N0426: { bytes: 1 } } },
  ovLandGen: 0,
  exag: 1,
};

/** Straight above a place, at once. */
function flyTo(lon: number, lat: number): void {
  const [x, z] = frame.toWorld(lon, lat);
  target.set(x, 0, z);
  camera.position.set(x, 5000, z + 1);
  camera.lookAt(target);
  camera.updateMatrixWorld();
  departures++;
}
flyTo(11.12, 46.92);

const map = {
  scene: new Scene(),
  camera,
  controls: { target },
  canvas: $('view'),
  view: { heightAt: () => 0 },
  fly: null,
  departures: () => departures,
  flyTo,
  viewDistance: () => 5000,
  compassAngle: () => 0,
  poke: () => {},
  wake: () => {},
  pokeLabels: () => {},
  setPositionDisc: (...circle: number[]) => void (disc = circle),
};

const made = {
  $,
  S,
  map,
  env: { labels, toast: (text: string) => told.push(text), reportingMap: () => false },
  neighbours: { phone: NO_PHONE },
  news: shellNews(),
  mqPhone: { matches: false },
  q: new URLSearchParams(),
  runtime: { ...browserRuntime, nowMs: () => Date.now() + sleptMs },
};
/** The browser tells the time of its fixes by its own clock, which has not slept. */
const { geolocation } = navigator;
const ask = geolocation.getCurrentPosition.bind(geolocation);
geolocation.getCurrentPosition = (heard, ...rest) =>
  ask(
    ({ coords, timestamp }) => {
      heard({ coords, timestamp: timestamp + sleptMs } as GeolocationPosition);
    },
    ...rest,
  );

const position = createPosition(made as unknown as ShellContext, {
  coverage: createCoverage(S),
  landAt: async () => {},
});

/** Loads this module, and with it the button. */
export const start = () => position.follow.state;

let seen: Element | undefined;

/** Waits for a fix at this longitude and draws; then tells of the dot, and where the map looks. */
export async function stateAt(lon: number) {
  while (position.lastFix?.lon !== lon || position.follow.state === 'locating') {
    await new Promise((next) => setTimeout(next, 20));
  }
  for (let frames = 0; frames < 10; frames++) {
    position.follow.step((nowMs += 500));
    camera.updateMatrixWorld();
    labels.update(innerWidth, innerHeight);
    position.paintMe();
  }
  const [dot, ...others] = document.querySelectorAll('.me');
  const box = dot?.querySelector('i')?.getBoundingClientRect();
  const isNew = dot !== seen;
  seen = dot;
  return {
    isNew,
    others: others.length,
    at: box && [Math.round(box.x + box.width / 2), Math.round(box.y + box.height / 2)],
    follow: position.follow.state,
    looksAt: frame.toGeo(target.x, target.z).map((deg) => Math.round(deg * 1000) / 1000),
    told,
  };
}

/** As when the page opens. */
export const findQuietly = () => position.locate(false);

export function setHidden(hidden: boolean): void {
  Object.defineProperty(document, 'hidden', { value: hidden, configurable: true });
  document.dispatchEvent(new Event('visibilitychange'));
}

export function sleep(ms: number): void {
  sleptMs += ms;
}

/** The dot's place in degrees and how it looks; null for none. */
export function dot() {
  labels.update(innerWidth, innerHeight);
  position.paintMe();
  const me = document.querySelector('.me');
  if (!me) return null;
  const lon = position.lastFix?.lon;
  return {
    lon,
    isOld: me.matches('[data-was]'),
    radiusM: disc[2],
    isPresent: position.presentFix !== null,
  };
}
