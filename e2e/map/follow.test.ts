import { expect, type Lab, test } from '../harness.ts';

const load = async ({ load }: Lab) => {
  const map = load<typeof import('./follow.page.ts')>('e2e/map/follow.page.ts');
  await map.look();
  return map;
};

type Map = Awaited<ReturnType<typeof load>>;

/** Pressed, found and landed. */
async function following(map: Map): Promise<void> {
  await map.look();
  await map.press();
  await map.fix(0, 0);
  expect(await map.answer(0, true)).toBe('follow');
}

test('the button finds the user, and the map goes where they go', async ({ lab }) => {
  const map = await load(lab);
  expect((await map.pass(20)).button).toEqual(['', 'false', 'find my position']);
  await map.press();
  await map.press();
  expect((await map.pass(20)).button).toEqual(['loc-locating', 'false', 'finding your position…']);
  await map.fly('there');
  expect(await map.answer(0, true)).toBe('follow');
  expect(await map.move(20, 5000, 0)).toBe('follow'); // its own flight
  await map.land();

  await map.fix(5010, 0);
  const label = 'following your position; tap to centre on it';
  expect(await map.pass(17)).toMatchObject({ target: [5000, 1000, 0], moved: 1 });
  expect(await map.pass(3000)).toMatchObject({
    target: [5010, 1000, 0],
    offset: [0, 1000, 1000],
    button: ['loc-follow', 'true', label],
  });
  expect((await map.pass(100)).moved).toBe(0);
  await map.fix(30_010, 0);
  expect((await map.pass(17)).target).toEqual([30_010, 1000, 0]);
});

test('an answer that nobody waits for changes nothing', async ({ lab }) => {
  const map = await load(lab);
  await map.press();
  await map.stop();
  expect(await map.answer(0, true)).toBe('off');
  await map.press();
  await map.stop();
  await map.press();
  expect(await map.answer(1, false)).toBe('locating');
  expect(await map.answer(2, false)).toBe('off');
});

test('what had stopped following takes it up again, after a flight of its own', async ({ lab }) => {
  const map = await load(lab);
  await following(map);
  await map.stop();
  expect(await map.move(10, 400, 0)).toBe('off');
  await map.fly('there');
  await map.resume();
  expect(await map.move(10, -300, 0)).toBe('follow');
  await map.land();
  expect((await map.pass(5000)).target).toEqual([0, 1000, 0]);

  await map.stop();
  await map.press();
  await map.resume();
  expect(await map.answer(1, false)).toBe('off');
});

test('a pan takes the map back, a zoom or a turn does not', async ({ lab }) => {
  const map = await load(lab);
  await following(map);
  await lab.page.mouse.move(100, 50);
  await lab.page.mouse.down();
  expect(await map.move(10, 400, 30, 0.5)).toBe('follow');
  await lab.page.mouse.up();
  expect((await map.pass(600)).moved).toBe(0); // the view still swings out
  expect((await map.pass(3000)).target).toEqual([0, 1000, 0]);

  await lab.page.mouse.click(100, 200); // a panel, not the map
  expect((await map.pass(17)).state).toBe('follow');
  await following(map);
  await lab.page.dispatchEvent('#map', 'wheel');
  expect(await map.move(10, 400, 0)).toBe('off');
});

test('the map turns with the compass until it is turned by hand', async ({ lab }) => {
  const map = await load(lab);
  await following(map);
  await map.setPhone(true);
  await map.press();
  expect(await map.pass(20)).toMatchObject({
    state: 'follow',
    told: ['No compass heading from this device, so the map cannot turn with it'],
  });
  await map.turnDevice(90, 35);
  const calibrate = 'Compass inaccurate: wave your phone in a figure 8 to calibrate it';
  expect(await map.pass(20)).toMatchObject({
    button: [
      'loc-follow',
      'true',
      'following your position; tap to turn the map with your compass',
    ],
    hint: calibrate,
  });
  await map.press();
  const turned = await map.pass(2500);
  expect(turned.state).toBe('heading');
  expect(turned.offset[0]).toBeLessThan(-999);
  expect(turned.offset[1]).toBe(1000);
  await map.turnDevice(90, 15);
  expect((await map.pass(20)).hint).toBeNull();
  await map.fly('around'); // the compass control's turn to north
  expect(await map.move(10, 0, 0)).toBe('follow');
});

test('positions are read only while the page can be seen', async ({ lab }) => {
  const map = await load(lab);
  expect([await map.hide(true), await map.hide(false)]).toEqual([0, 0]);
  await map.press();
  expect(await map.fix(0, 0)).toBe(1);
  expect([await map.hide(true), await map.hide(false)]).toEqual([0, 1]);
  // Refused, and allowed after all.
  await map.deny();
  await map.answer(0, false);
  expect(await map.fix(0, 0)).toBe(0);
  await map.press();
  expect(await map.fix(0, 0)).toBe(1);
});

test('headings come as the browser has them, and turn with the screen', async ({ lab }) => {
  const map = await load(lab);
  const plain = { accuracy: null, status: null, heading: 350, screenHeading: 80 };
  expect(await map.readHeadings(90)).toEqual([
    { ...plain, reference: 'unknown', source: 'deviceorientationabsolute' },
    { ...plain, reference: 'magnetic', source: 'webkitCompassHeading' },
  ]);
  expect(await map.askSensors(false, 'granted')).toEqual(['iOS asks for motion access from a tap']);
  expect(await map.askSensors(true, 'denied')).toEqual(['motion permission denied']);
  expect(await map.askSensors(true, 'granted')).toEqual([]);
});
