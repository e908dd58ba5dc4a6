// What the map draws with: the renderer with its canvas, the scene, the camera and its controls.
import {
  Color,
  createCanvasElement,
  LinearSRGBColorSpace,
  PerspectiveCamera,
  Raycaster,
  Scene,
  WebGLRenderer,
} from 'three';
import { MapControls } from 'three/addons/controls/MapControls.js';
import { outliveContexts } from '../../ground/lost-context.ts';
import { rendererSupportError } from '../../ground/renderer-check.ts';
import { HAZE } from '../../ground/shader/terrain-uniforms.ts';
import type { MapSettings } from '../env.ts';
import { MOST_TILT } from '../far/tilt.ts';

const FOV_DEG = 46;
const NEAR_M = 5;
const FAR_M = 900_000;
/** Nobody gets closer to the look point. */
export const MIN_DIST = 30;
const FARTHEST_M = 320_000;
const POLAR_MIN = 0.02;
const DAMPING = 0.09;
const PICK_POINT_M = 60;

/** An object as the renderer sorts it; its types leave out the program. */
interface DrawItem {
  readonly id: number;
  readonly groupOrder: number;
  readonly renderOrder: number;
  readonly z: number;
  readonly material: { readonly program?: { readonly id: number } };
}

/** Objects that share a program follow each other, whatever their materials. */
const byProgram = (a: DrawItem, b: DrawItem): number =>
  a.groupOrder - b.groupOrder ||
  a.renderOrder - b.renderOrder ||
  (a.material.program?.id ?? 0) - (b.material.program?.id ?? 0) ||
  a.z - b.z ||
  a.id - b.id;

/**
 * The renderer reads the logs of each new program, and each log keeps the page waiting for all that the driver still has
 * to do. Whether it is linked comes in one answer with its uniforms, so the logs of those that are count as empty.
 */
function readLogsOfBroken(gl: WebGLRenderingContext | WebGL2RenderingContext): void {
  const readProgram = gl.getProgramInfoLog.bind(gl);
  const readShader = gl.getShaderInfoLog.bind(gl);
  /** Of the program whose log was last asked for: those of its shaders come next. */
  let isBroken = false;
  gl.getProgramInfoLog = (program) => {
    isBroken = gl.getProgramParameter(program, gl.LINK_STATUS) === false;
    return isBroken ? readProgram(program) : '';
  };
  gl.getShaderInfoLog = (shader) => (isBroken ? readShader(shader) : '');
}

function createRenderer({ QUALITY, splash, $ }: MapSettings): WebGLRenderer {
  const { pixelRatio } = QUALITY;
  // As large as it stays: once it has a context, each change of a side waits for the GPU's new buffers.
  const canvas = createCanvasElement();
  canvas.width = Math.floor(innerWidth * pixelRatio);
  canvas.height = Math.floor(innerHeight * pixelRatio);
  let renderer: WebGLRenderer | null = null;
  try {
    renderer = new WebGLRenderer({
      canvas,
      antialias: QUALITY.antialias,
      powerPreference: QUALITY.coarse ? 'default' : 'high-performance',
    });
  } catch {
    // No context at all; the check below says so.
  }
  const missing = rendererSupportError(renderer);
  if (!renderer || missing) {
    splash.fail(missing ?? '');
    throw new Error('unsupported WebGL capabilities');
  }
  readLogsOfBroken(renderer.getContext());
  outliveContexts(renderer);
  renderer.setDrawingBufferSize(innerWidth, innerHeight, pixelRatio);
  renderer.setSize(innerWidth, innerHeight);
  // Our shaders write display colours. Were it to convert those of the screen alone, each ground would need two programs.
  renderer.outputColorSpace = LinearSRGBColorSpace;
  renderer.setOpaqueSort(byProgram as unknown as Parameters<WebGLRenderer['setOpaqueSort']>[0]);
  $('view').append(canvas);
  return renderer;
}

export function createSceneObjects(settings: MapSettings) {
  const renderer = createRenderer(settings);
  const canvas = renderer.domElement;
  const scene = new Scene();
  scene.background = new Color().setHex(HAZE, LinearSRGBColorSpace);
  // Only the ground's nodes have a place of their own, and none of them ever moves.
  scene.matrixWorldAutoUpdate = false;
  const camera = new PerspectiveCamera(FOV_DEG, innerWidth / innerHeight, NEAR_M, FAR_M);
  const controls = new MapControls(camera, canvas);
  controls.enableDamping = true;
  controls.dampingFactor = DAMPING;
  controls.minDistance = MIN_DIST;
  controls.maxDistance = FARTHEST_M;
  controls.minPolarAngle = POLAR_MIN;
  controls.maxPolarAngle = MOST_TILT;
  controls.screenSpacePanning = false;
  // The map's own drag and orbit keep the ground that was grabbed under the pointer.
  controls.enableRotate = false;
  controls.enablePan = false;
  const raycaster = new Raycaster();
  raycaster.params.Points.threshold = PICK_POINT_M;
  return { renderer, canvas, scene, camera, controls, raycaster };
}
