import type { ImageryProvider } from './imagery-provider.ts';
import { outline, tilesOf } from './outline.ts';

export const provider: ImageryProvider = {
  id: 'ign',
  name: 'BD ORTHO (IGN)',
  label: 'France: IGN orthophotos',
  url: tilesOf(
    'ign',
    '/wmts?SERVICE=WMTS&REQUEST=GetTile&VERSION=1.0.0&LAYER=ORTHOIMAGERY.ORTHOPHOTOS&STYLE=normal&FORMAT=image%2Fjpeg&TILEMATRIXSET=PM&TILEMATRIX={z}&TILEROW={y}&TILECOL={x}',
  ),
  addressing: 'zyx',
  maxZoom: 19,
  minZoom: 0,
  attribution: '© IGN',
  licence: 'Licence Ouverte / Etalab 2.0',
};

export const coverage = outline('france');
