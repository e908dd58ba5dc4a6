// Hears of tours that are opened or saved, also before the code is there that keeps them on the phone.
import type { TourDocument } from '../../route/document/types.ts';

export interface TourNewsDetail {
  readonly reason: 'save' | 'open' | 'link';
  /** The open one: whoever keeps it takes its text. */
  readonly doc?: TourDocument;
  readonly text: string;
  readonly name: string;
  readonly file: string | null;
}

/** Takes over, with all that was told until then. */
export type TourNews = (heard: (tour: TourNewsDetail) => void) => void;

export function hearTours(): TourNews {
  const early: TourNewsDetail[] = [];
  let tell = (tour: TourNewsDetail): void => void early.push(tour);
  addEventListener('velmora:tour', (event) => tell((event as CustomEvent<TourNewsDetail>).detail));
  return (heard) => {
    tell = heard;
    for (const tour of early.splice(0)) heard(tour);
  };
}
