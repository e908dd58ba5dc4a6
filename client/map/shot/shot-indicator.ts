// What the page says while the map sharpens a still view.

export type ShotIndicator =
  | { readonly status: 'loading'; readonly pending: number }
  | { readonly status: 'ready'; readonly pixelRatio: number; readonly readyMs: number };
