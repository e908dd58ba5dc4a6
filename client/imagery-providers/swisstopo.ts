/*
 * Describes one tile source as plain data; its address is put together once, while the module
 * loads, and stays empty if tilesOf finds no origin for the id.
 */
import type { ImageryProvider } from './imagery-provider.ts';
import { outline, tilesOf } from './outline.ts';

export const provider: ImageryProvider = {
  id: 'swisstopo',
  name: 'SWISSIMAGE 10 cm (swisstopo)',
  label: 'Swiss imagery',
  url: tilesOf('swisstopo', '/1.0.0/ch.swisstopo.swissimage/default/current/3857/{z}/{x}/{y}.jpeg'),
  addressing: 'zyx',
  maxZoom: 20,
  minZoom: 2,
  attribution: 'Imagery © swisstopo',
  licence:
    'swisstopo free geodata (OGD), free use incl. commercial; source citation mandatory; not CC',
  notes: '"current" is the newest mosaic.',
};

export const coverage = outline('switzerland');
