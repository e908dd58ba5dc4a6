import type { ImageryProvider } from './imagery-provider.ts';
import { outline, tilesOf } from './outline.ts';

export const provider: ImageryProvider = {
  id: 'austria',
  name: 'bmaporthofoto30cm',
  label: 'Austria: basemap.at Orthofoto 30 cm',
  url: tilesOf('austria', '/basemap/bmaporthofoto30cm/normal/google3857/{z}/{y}/{x}.jpeg'),
  addressing: 'zyx',
  maxZoom: 19,
  minZoom: 1,
  attribution: 'Datenquelle: basemap.at',
  licence: 'CC BY 4.0 (Open Government Data Österreich); stream live, never rehost',
  notes: 'The row stands before the column.',
};

export const coverage = outline('austria');
