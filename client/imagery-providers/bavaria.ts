import type { ImageryProvider } from './imagery-provider.ts';
import { outline, tilesOf } from './outline.ts';

export const provider: ImageryProvider = {
  id: 'bavaria',
  name: 'Bayern DOP (Luftbild Bayern)',
  label: 'Bavaria aerial (DOP)',
  url: tilesOf('bavaria', '/wmts/by_dop/smerc/{z}/{x}/{y}'),
  addressing: 'zyx',
  maxZoom: 19,
  minZoom: 0,
  attribution:
    '© Datenquellen: Bayerische Vermessungsverwaltung, Europäische Union, enthält Copernicus Sentinel-2 Daten 2018, verarbeitet durch das Bundesamt für Kartographie und Geodäsie (BKG)',
  licence:
    'CC BY 4.0 (DOP, Bayerische Vermessungsverwaltung); free no-key WMTS, commercial use allowed',
  notes: 'Coarse levels show satellite imagery.',
};

export const coverage = outline('bavaria');
