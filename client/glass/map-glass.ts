// The frost of the page's panels, drawn by the map: it blurs its own picture once for all of them, where the
// browser would blur the page anew for each. The page's styles say what every panel looks like.
import './map-glass.css';
import { Group, type Texture, Vector2, type WebGLRenderer } from 'three';
import type {
  GlassOptions,
  MakeGlass,
  MapGlass as MapGlassPort,
  ScreenBox,
} from '../map/ports/glass.ts';
import { BoxCut } from './cut/box-cut.ts';
import { LayerCut } from './cut/layer-cut.ts';
import { BlurPyramid, type ScreenSize } from './draw/blur-pyramid.ts';
import { CapturedMap } from './draw/captured-map.ts';
import { PanelMesh } from './draw/panel-mesh.ts';
import { ScreenPass } from './draw/screen-pass.ts';
import { COLOUR_CLASS, PanelFinder } from './read/panel-finder.ts';
import { placePanels } from './read/place-panels.ts';
import { PageWatch } from './watch/page-watch.ts';

/** The root has it while the map draws the panels. Without it, the browser does. */
const ON_CLASS = 'mg';

export class MapGlass implements MapGlassPort {
  readonly #renderer: WebGLRenderer;
  readonly #options: GlassOptions;
  readonly #pass: ScreenPass;
  readonly #captured: CapturedMap;
  readonly #pyramid: BlurPyramid;
  readonly #mesh: PanelMesh;
  readonly #finder = new PanelFinder();
  readonly #layerCut = new LayerCut();
  readonly #boxCut = new BoxCut();
  readonly #watch: PageWatch;
  readonly #size = new Vector2();
  /** The window's size that names and signs are cut for. */
  #cutFor = '';
  #isLinked = false;
  #isLost: boolean;
  #isScanDue = true;
  #isReadDue = true;
  #isDrawDue = true;

  constructor(renderer: WebGLRenderer, options: GlassOptions) {
    this.#renderer = renderer;
    this.#options = options;
    this.#isLost = renderer.getContext().isContextLost();
    this.#pass = new ScreenPass(renderer);
    this.#captured = new CapturedMap(renderer, this.#pass);
    this.#pyramid = new BlurPyramid(this.#pass, options);
    this.#mesh = new PanelMesh();
    const news = {
      changed: () => {
        this.#isScanDue = true;
        options.onChange('frame');
      },
      moved: () => {
        this.#isReadDue = true;
        options.onChange('frame');
      },
    };
    this.#watch = new PageWatch(this.#finder, news, (node) => this.#layerCut.isOwn(node));
    renderer.domElement.addEventListener('webglcontextlost', () => this.#leaveToBrowser());
    const materials = [this.#captured.copy, ...this.#pyramid.materials];
    const parts = new Group().add(this.#mesh, ...materials.map((each) => this.#pass.sample(each)));
    options.link(parts, () => {
      this.#isLinked = true;
    });
  }

  get on(): boolean {
    return this.#isLinked && !this.#isLost;
  }

  get grabRT(): { readonly texture: Texture } | null {
    const { texture } = this.#captured;
    return texture && { texture };
  }

  tick(): boolean {
    const isMoving = this.#watch.isMoving();
    if (this.#isScanDue) this.#scan(isMoving);
    else if (this.#isReadDue || isMoving) this.#read(isMoving);
    // Nobody else may ask for the next step.
    if (isMoving) this.#options.onChange('frame');
    return this.#isDrawDue || this.#pyramid.isDue;
  }

  prepare(picture: Texture, changed: boolean): void {
    const size = this.#screen();
    // The snow has a picture of its own: the copy of the screen is no longer true.
    if (changed && picture !== this.#captured.texture) this.#captured.drop();
    this.#pyramid.update(picture, changed, size);
    this.#mesh.setPictures(this.#pyramid.pictures, size, this.#options.refract());
  }

  grab(): Texture {
    return this.#captured.take();
  }

  blitBack(): void {
    this.#captured.putBack();
  }

  drawPanels(): void {
    if (this.#mesh.shown) this.#pass.over(this.#mesh, null);
    this.#isDrawDue = false;
    const { classList } = document.documentElement;
    if (classList.contains(ON_CLASS)) return;
    this.#watch.hear();
    classList.add(ON_CLASS);
    this.#watch.ignoreOwn();
  }

  resetGL(): void {
    this.#captured.drop();
    this.#pyramid.reset();
    this.#isLost = false;
    this.#isReadDue = true;
    this.#isDrawDue = true;
  }

  rects(): readonly ScreenBox[] {
    return this.#layerCut.room();
  }

  #screen(): ScreenSize {
    const { x, y } = this.#renderer.getSize(this.#size);
    return {
      width: Math.max(1, x),
      height: Math.max(1, y),
      dpr: this.#renderer.getPixelRatio(),
    };
  }

  #scan(isMoving: boolean): void {
    this.#watch.hear();
    const areOthers = this.#finder.find(this.#watch.hovered);
    this.#watch.follow(new Set(this.#finder.panels.map(({ el }) => el)));
    this.#read(isMoving);
    this.#isScanDue = false;
    if (areOthers) this.#options.onChange('scan');
  }

  #read(isMoving: boolean): void {
    this.#watch.hear();
    const { panels, veils } = this.#finder;
    const size = [innerWidth, innerHeight] as const;
    const isCut = (el: Element) => this.#boxCut.isCut(el);
    const shown = placePanels(panels, veils, { size, isCut });
    for (const { el, vis, isUnder, bg } of panels) {
      el.classList.toggle(COLOUR_CLASS, vis && isUnder && bg[3] > 0);
    }
    const isNew = this.#mesh.setPanels(shown);
    const { isLoose } = this.#layerCut;
    if (isNew || isLoose || size.join() !== this.#cutFor) {
      this.#cutFor = size.join();
      this.#boxCut.write(shown, size);
      const isCutNew = this.#layerCut.write(shown, veils, size, isMoving);
      // What the panels have left at rest is the names' again.
      if (isLoose && isCutNew && !isMoving) this.#options.onChange('scan');
    }
    if (isNew) this.#isDrawDue = true;
    this.#isReadDue = false;
    this.#watch.ignoreOwn();
  }

  /** It keeps the page's styles. */
  #leaveToBrowser(): void {
    this.#isLost = true;
    document.documentElement.classList.remove(ON_CLASS);
    this.#layerCut.clear();
    this.#boxCut.clear();
    this.#cutFor = '';
  }
}

export const makeGlass: MakeGlass = (renderer, options) => new MapGlass(renderer, options);
