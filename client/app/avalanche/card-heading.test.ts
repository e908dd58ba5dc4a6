import { expect, test } from 'vitest';
import { COARSE_PLACEHOLDER } from '../../bulletins/card/card-html.ts';
import { bulletinSays } from '../../bulletins/matching/bulletin-says.ts';
import { siteAtPoint } from '../../bulletins/site/site-at-point.ts';
import { coverageClass } from '../../core/mobile-coverage/words.ts';
import { avalancheCard, avalancheCardModel, type CardPlace } from './cards.ts';

test('a slope that the bulletin warns of is headed by its danger level', () => {
  const site = siteAtPoint({ region: 'AT-S1', z: 2900, mask: 1, msa: 38 });
  const slab = {
    problem: 'wind_slab',
    type: 'wind_slab',
    lo: 2200,
    text: 'wind slab',
    structure: true,
  };
  const says = bulletinSays({ daily: null }, [slab], site, { lang: 'en', summary: null });
  const inputs = {
    dl: 3,
    ce: 2200,
    aspMask: 255,
    flags: 0,
    src: 'AT-S',
    period: null,
    bulletin: null,
  };
  const reading = {
    ...{ region: 'AT-S1', inputs, says, fine: null, cov: coverageClass(22) },
    ...{ wall: false, msa: 38, rr: 12, cls: 3, label: 'high', estimated: false, coarse: false },
  };
  const place = {
    S: { ts: { avalancheAt: () => reading, drawnSpacingAt: () => null }, merc: null },
    layer: {
      days: {
        ...{
          day: '2026-12-23',
          daily: null,
          overviewFor: () => null,
          hasEnded: () => false,
          today: () => '2026-12-22',
          wantedDay: () => '2026-12-22',
        },
        state: { kind: 'official', valid: true },
      },
    },
  } as unknown as CardPlace;
  const card = avalancheCard(avalancheCardModel(place, { x: 0, z: 0, h: 2900 }, 'card'), 'card');
  expect(card).toMatch(/Bulletin Wed.* 23 Dec · level 3<\/b>.*Wind slab/);
  expect(card).toContain('High · VUROR 12×');
  expect(card).not.toContain(COARSE_PLACEHOLDER);
});
