// The page's frosted panels, which the map draws from its own picture.
import type { Object3D, Texture, WebGLRenderer } from 'three';

/** CSS pixels of the window. */
export type ScreenBox = readonly [left: number, top: number, right: number, bottom: number];

export interface GlassOptions {
  /** The coarse levels of the blur are renewed every so many changed frames. */
  readonly refresh: number;
  readonly trail: number;
  /** Whether panels bend the map at their rims. */
  refract(): boolean;
  /** `linked` is told before the next frame in which the object can be drawn without a wait for the driver. */
  link(object: Object3D, linked: () => void): void;
  /** "scan": there are other panels, so labels must be placed anew. "frame": only the glass needs one. */
  onChange(kind: 'scan' | 'frame'): void;
}

export type MakeGlass = (renderer: WebGLRenderer, options: GlassOptions) => MapGlass;

export interface MapGlass {
  /** False while the browser frosts the panels: its programs are on their way, or the graphics context is lost. */
  readonly on: boolean;
  /** Once a loop step; true when the glass needs this frame. */
  tick(now: number): boolean;
  /** Blurs the map's picture, before the screen is composed. */
  prepare(picture: Texture, changed: boolean): void;
  /** Keeps what is on the screen, and puts it back. */
  grab(): Texture;
  readonly grabRT: { readonly texture: Texture } | null;
  blitBack(): void;
  drawPanels(): void;
  resetGL(): void;
  /** What labels must keep clear of. */
  rects(): readonly ScreenBox[] | null;
}
