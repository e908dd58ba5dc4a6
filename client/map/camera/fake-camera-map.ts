// A map for tests of its camera: the parts that move it, real controls and a made-up ground, stepped in the
// order of the frame loop. There is no picture.
import { PerspectiveCamera, Raycaster } from 'three';
import { MapControls } from 'three/addons/controls/MapControls.js';
import type { FakeRuntime } from '../../core/fake-runtime.ts';
import type { Runtime } from '../../core/runtime.ts';
import { Frame } from '../../geo/frame.ts';
import { outsideBoxM } from '../../geo/globe-bend.ts';
import { OV_REGIONS } from '../../geo/overview-geo.ts';
import { REGIONS } from '../../geo/regions.ts';
import type { CellStore } from '../../ground/cells/cell-store.ts';
import type { GroundRay, HeightFunction } from '../../ground/ground-questions.ts';
import type { ImageryRegistry } from '../../ground/pictures/imagery-registry.ts';
import { sharedUniforms } from '../../ground/shader/terrain-uniforms.ts';
import { startState } from '../app-state.ts';
import type { MapSettings } from '../env.ts';
import { createCollapse } from '../far/collapse.ts';
import { createFarFrame } from '../far/far-frame.ts';
import { createGlobeFrame } from '../far/globe-frame.ts';
import { installGestures } from '../gestures/gestures.ts';
import { createHand } from '../gestures/hand.ts';
import { groundBox } from '../gestures/range-ground.ts';
import { mapAlone } from '../map-alone.ts';
import type { MapContext } from '../map-context.ts';
import { createGroundHit } from '../plan/ground-hit.ts';
import type { Globe, Overview } from '../ports/overview.ts';
import type { MapTerrainScene } from '../scene/terrain-scene.ts';
import { createCameraPose } from './camera-pose.ts';
import { createFlights } from './flights.ts';
import { createFloor } from './floor.ts';
import { createHomeCamera } from './home-camera.ts';
import { createLookPoint } from './look-point.ts';
import { createPanOrbit } from './pan-orbit.ts';
import { createPoseTaking } from './take-pose.ts';

const FRAME_MS = 16;

/** All that the controls ask of an element that nobody touches. */
const untouched = () =>
  Object.assign(new EventTarget(), {
    style: {},
    ownerDocument: new EventTarget(),
    getRootNode: () => new EventTarget(),
  });

/** In steps that grow with the way, as far as ground is looked for. */
export function groundOn({ origin, direction }: GroundRay, heightAt: HeightFunction, exag: number) {
  const at = (way: number) => {
    const [x, z] = [origin.x + way * direction.x, origin.z + way * direction.z];
    const h = heightAt(x, z);
    return { x, z, h, above: origin.y + way * direction.y - h * exag };
  };
  let before = 0;
  for (let way = 1; way < 2e6; way *= 1.01) {
    let above = before;
    let under = way;
    before = way;
    if (!(at(way).above <= 0)) continue;
    for (let half = 0; half < 40; half++) {
      const middle = (above + under) / 2;
      if (at(middle).above <= 0) under = middle;
      else above = middle;
    }
    // From below, or from where there is none, nobody sees it.
    if (!(at(above).above > 0)) continue;
    const { x, z, h } = at(under);
    return { x, z, h };
  }
  return null;
}

/** `canvas` is a real one where somebody touches it. */
export function fakeCameraMap(
  runtime: Runtime,
  heightAt: HeightFunction,
  canvas = untouched() as unknown as HTMLCanvasElement,
) {
  const frame = new Frame(REGIONS.alps.frame);
  const ts = {
    heightAt: (x: number, z: number) => heightAt(x, z),
    finestHeightAt: (x: number, z: number) => heightAt(x, z),
    intersect: (ray: GroundRay, exag: number) => groundOn(ray, heightAt, exag),
    shared: sharedUniforms(),
  };
  const S = Object.assign(startState({} as ImageryRegistry, 1), {
    region: REGIONS.alps,
    frame,
    ts: ts as unknown as CellStore,
  });
  const splash = { active: false };
  const made = { S, q: new URLSearchParams(), runtime, splash, row: () => null };
  const settings = made as unknown as MapSettings;
  const camera = new PerspectiveCamera(46, 16 / 9, 5, 900_000);
  const controls = new MapControls(camera, canvas);
  Object.assign(controls, {
    enablePan: false,
    enableRotate: false,
    enableDamping: true,
    minDistance: 30,
    maxDistance: 1_300_000,
    minPolarAngle: 0.02,
    maxPolarAngle: Math.PI / 2.08,
  });
  const ctx = {
    env: mapAlone(settings),
    camera,
    controls,
    canvas,
    raycaster: new Raycaster(),
    poke: () => {},
    userJump: () => {},
    resortQueue: () => {},
    updateLOD: async () => {},
    ovShowing: () => false,
    isOrbiting: () => false,
    isDragging: () => false,
    isPanning: () => false,
    isGliding: () => false,
    letGo: () => {},
    moveHeld: () => {},
    stepHand: () => false,
    shotLoop: { onCameraMove: () => {} },
    shotMode: { enabled: false },
    gestures: { captureHome: () => {}, cancelGlide: () => {} },
    lodTimer: null,
    lodLast: 0,
  } as unknown as MapContext;
  for (const create of [
    createPoseTaking,
    createCameraPose,
    createFloor,
    createGroundHit,
    createLookPoint,
    createFlights,
    createCollapse,
    createGlobeFrame,
    createHomeCamera,
  ]) {
    Object.assign(ctx, create(ctx));
  }

  /** True while anything still asks for frames. */
  function step(): boolean {
    const now = runtime.ticksMs();
    const steps = [
      ctx.stepHand(now),
      ctx.stepFlight(now),
      ctx.rebaseDeepLink(),
      ctx.takePose(),
      ctx.collapse(now),
      ctx.globeFrame(now),
      ctx.keepAboveGround(),
    ];
    return steps.includes(true);
  }

  return { ctx, S, frame, step };
}

/** The ground of the fake range, in degrees. */
const RANGE = { w: 10.3, s: 46.5, e: 11.7, n: 47.5 };

/** Such a map in a window without a browser, where hands can do to it what they do on the page. */
export function fakeMapInHand(runtime: FakeRuntime, heightAt: HeightFunction) {
  const bounds = { left: 0, top: 0, width: 0, height: 0 };
  const canvas = Object.assign(untouched(), {
    getBoundingClientRect: () => ({ ...bounds }),
    setPointerCapture() {},
  }) as unknown as HTMLCanvasElement;
  const map = fakeCameraMap(runtime, heightAt, canvas);
  const { ctx, S, frame } = map;
  const { shared } = S.ts!;
  const cov = { rects: [RANGE] };
  const group = { visible: true };
  const drawn = { cov, group, heightAt, finestResAt: () => 10, availableResAt: () => 10 };
  S.merc = drawn as unknown as MapTerrainScene;
  Object.assign(ctx, { wake() {}, isMapTarget: () => true, capturePointer() {} });
  ctx.controls.enableZoom = false; // the gestures keep the wheel from it
  Object.assign(ctx, createFarFrame(ctx), { ovL1Pass() {} });
  const hand = createHand(ctx);
  Object.assign(ctx, createPanOrbit(ctx, hand), { gestures: installGestures(hand) });

  const hear = (type: string, x: number, y: number, more: object) => {
    const event = Object.assign(new Event(type, { cancelable: true }), more);
    const own = { clientX: x, clientY: y, timeStamp: runtime.ticksMs(), target: canvas };
    for (const [name, value] of Object.entries(own)) Object.defineProperty(event, name, { value });
    return event;
  };

  const box = groundBox(frame, { has: () => true }, cov) ?? [0, 0, 0, 0];
  const [west, north, east, south] = box;

  const offRange = (x: number, z: number) => Math.max(0, west - x, x - east, north - z, z - south);

  return {
    ...map,
    box,

    /**
     * Gives the map an overview of the range and a globe, which come with the first wish for them. Answers what tells
     * whether anything is drawn of a place on the Earth.
     */
    addOverview(coarseAt: HeightFunction): (x: number, z: number) => boolean {
      const { area } = OV_REGIONS.alps;
      const drawn = { relief: false, globe: false };
      const isInArea = (x: number, z: number) => outsideBoxM(...frame.toGeo(x, z), area) === 0;
      const reliefAt: HeightFunction = (x, z) => (isInArea(x, z) ? coarseAt(x, z) : Number.NaN);
      const isInHole = (x: number, z: number) => {
        const [west, north, east, south] = shared.ovHole.value;
        return x > west! && x < east! && z > north! && z < south!;
      };
      const terrain = {
        nodes: new Map(),
        ready: false,
        bboxes: [area],
        heightAt: reliefAt,
        intersect: (ray: GroundRay, exag: number) => groundOn(ray, reliefAt, exag),
        setVisible: (on: boolean) => void (drawn.relief = on),
        cull() {},
      };
      const globe = {
        u: { hasEarth: { value: true } },
        update(_: unknown, on: boolean) {
          drawn.globe = on && terrain.ready;
          return false;
        },
      };
      S.ov = { exagMax: 3, terrain } as unknown as Overview;
      S.globe = globe as unknown as Globe;
      ctx.env.ovLoad = async () => {
        terrain.ready = true;
        Object.assign(S.ov!, { wanted: true, loadP: Promise.resolve(true) });
        return true;
      };
      return (x, z) =>
        drawn.globe ||
        (drawn.relief && isInArea(x, z) && !isInHole(x, z)) ||
        (group.visible && offRange(x, z) < 1);
    },

    async frames(count: number, seen = () => {}): Promise<void> {
      for (let frame = 0; frame < count; frame++) {
        await runtime.advance(FRAME_MS);
        map.step();
        ctx.ovFrame(ctx.viewDistance());
        seen();
      }
    },

    /** Metres from there to the ground: 0 on it. */
    offRange,

    resize(width: number, height: number): void {
      Object.assign(bounds, { width, height });
      ctx.camera.aspect = width / height;
      ctx.camera.updateProjectionMatrix();
      window.dispatchEvent(new Event('resize'));
    },

    /** A finger, unless `more` makes it a mouse. */
    point(type: string, x: number, y: number, more: Partial<PointerEvent> = {}): void {
      const finger = { pointerId: 1, pointerType: 'touch', isPrimary: true, button: 0, buttons: 1 };
      const event = hear(type, x, y, { ...finger, ...more });
      window.dispatchEvent(event);
      if (type === 'pointerdown' && !event.cancelBubble) canvas.dispatchEvent(event);
    },

    wheel(x: number, y: number, deltaY: number): void {
      canvas.dispatchEvent(hear('wheel', x, y, { deltaY, deltaMode: 0, ctrlKey: false }));
    },
  };
}
