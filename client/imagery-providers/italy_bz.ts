import type { ImageryProvider } from './imagery-provider.ts';
import { outline, tilesOf } from './outline.ts';

export const provider: ImageryProvider = {
  id: 'italybz',
  name: 'P_BZ Aerial-2023-RGB (Südtirol)',
  label: 'Italy: South Tyrol Orthofoto 2023',
  url: tilesOf(
    'italybz',
    '/mapproxy/root/wmts/p_bz-Orthoimagery:Aerial-2023-RGB/EPSG_3857/{z}/{x}/{y}.png',
  ),
  addressing: 'zyx',
  maxZoom: 19,
  minZoom: 1,
  attribution: '© Autonome Provinz Bozen - Südtirol / Provincia autonoma di Bolzano - Alto Adige',
  licence: 'CC0 1.0 (Creative Commons Zero, province geodata default); stream live, never rehost',
  notes: 'Answers are JPEG, whatever the address says.',
};

export const coverage = outline('southTyrol');
