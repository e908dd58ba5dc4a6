import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { legs } from '../../client/route/document/read.ts';
import { expect, test } from '../harness.ts';
import { TEST_SAMPLE } from '../test-world.ts';

const SHARED = 'zuckerhuetl-und-hinaus-nach-ranalt';

test('a tour on show lies whole on the free map, and its panel keeps its buttons', async ({
  site,
}) => {
  const page = await site(`tour/${SHARED}`, { viewport: { width: 1000, height: 700 } });
  const panel = page.locator('#sheetMeasure');
  await panel.locator('.tv-acts').waitFor();
  // Opened by its address: the panel is read out, and no ring stands around one of its controls.
  expect(await panel.evaluate((each) => each === document.activeElement)).toBe(true);

  const file = join(TEST_SAMPLE, 'world/tour', `${SHARED}.tour`);
  const line = legs(JSON.parse(readFileSync(file, 'utf8'))).flatMap(
    ({ geometry }) => geometry.coordinates,
  );
  const faults = () =>
    page.evaluate((points) => {
      const { S, view } = brelkan;
      const places = points.map(([lon, lat]) => {
        const height = S.frame && view.heightAt(...S.frame.toWorld(lon, lat));
        return [lon, lat, height ?? 0] as const;
      });
      const over = '#top > *, #bar, #mapctl, #ctlNorth, #ctlLayers, .layer-heading, #pill, #scale';
      const boxes = [...document.querySelectorAll(`${over}, .sheet.open`)]
        .filter((each) => each.checkVisibility({ visibilityProperty: true }))
        .map((each) => ({ id: each.id, ...each.getBoundingClientRect().toJSON() }));
      const covered = boxes.filter((box) =>
        view
          .labelScreen(places)
          .some(([x, y]) => x > box.left && x < box.right && y > box.top && y < box.bottom),
      );
      const isOut = view.labelScreen(places).some(([, , isInWindow]) => !isInWindow);
      return [...covered.map(({ id }) => id), ...(isOut ? ['the edge'] : [])];
    }, line);
  await expect.poll(faults, { timeout: 60_000 }).toEqual([]);

  const cut = await panel.locator('.tv-acts .btn').evaluateAll((buttons) =>
    buttons
      .filter((each) => {
        const { bottom, left } = each.getBoundingClientRect();
        const seen = document.elementFromPoint(left + 12, bottom - 4);
        return bottom > innerHeight || !each.contains(seen);
      })
      .map((each) => each.textContent),
  );
  expect(cut).toEqual([]);
});
