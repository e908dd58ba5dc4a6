import type { ImageryProvider } from './imagery-provider.ts';
import { outline, tilesOf } from './outline.ts';

export const provider: ImageryProvider = {
  id: 'bw-dop20',
  name: 'LGL Baden-Württemberg DOP20 (WMTS)',
  label: 'BW orthophoto 20 cm (LGL)',
  url: tilesOf(
    'bw-dop20',
    '/owsproxy/ows/WMTS_LGL-BW_ATKIS_DOP_20_C?SERVICE=WMTS&REQUEST=GetTile&VERSION=1.0.0&LAYER=DOP_20_C&STYLE=default&FORMAT=image%2Fjpeg&TILEMATRIXSET=GoogleMapsCompatible&TILEMATRIX=GoogleMapsCompatible:{z}&TILEROW={y}&TILECOL={x}',
  ),
  addressing: 'zyx',
  maxZoom: 19,
  minZoom: 0,
  attribution: 'Datenquelle: LGL, www.lgl-bw.de, dl-de/by-2-0',
  licence: 'dl-de/by-2-0 (www.govdata.de/dl-de/by-2-0)',
};

export const coverage = outline('badenWurttemberg');
