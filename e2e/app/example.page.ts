// Runs in the page: every panel with made-up content, as its unit will fill it. The map is a plain
// colour, or the picture that a person who looks at the page brings along.
import '../../client/styles/look.css';
import '../../client/styles/page.css';
import '../../client/styles/unit-card.css';
import '../../client/styles/splash.css';
import { halfName } from '../../client/app/avalanche/issue-words.ts';
import { barZoom } from '../../client/app/chrome/bar-zoom.ts';
import { dayRow } from '../../client/app/days/fake-forecast.ts';
import { type LegendFacts, legendSpec } from '../../client/app/layers/legend-spec.ts';
import { elementFinder, type SheetId } from '../../client/app/page-elements.ts';
import { pageLook, sheetClasses } from '../../client/app/sheets/sheet-rules.ts';
import { type Sheet, setClasses } from '../../client/app/sheets/sheets.ts';
import {
  installLanguage,
  language,
  languagePills,
  number,
  speak,
  t,
} from '../../client/core/language/i18n.ts';
import { textsIn } from '../../client/core/language/messages.ts';
import { WINDOWS } from '../../client/core/windows.ts';
import { EXTRAS, GOODIE_GROUPS } from '../../client/extras/all.ts';
import html from '../../client/index.html?raw';
import { SNOW, TERRAIN } from '../../client/look/layer-tables.ts';
import { renderCoverLegend, renderLegend } from '../../client/look/legend.ts';
import { NO_DANGER } from '../../client/map/ports/avalanche.ts';
import { cssGradient } from '../../client/shading/colour.ts';
import { CMAPS, layerSwatch } from '../../client/shading/ramps.ts';
import '../../client/places/search/search.css';
import '../../client/spot/spot.css';
import { lineCell, lineRow, type SpotLine } from '../../client/spot/spot-words.ts';

// The texts below are translated as they are written down.
speak(textsIn(language));

const $ = elementFinder(document);

/**
 * Makes one button for each entry of the table, in the table's order. Without `chosen` no id
 * equals undefined, so every button comes out unpressed, as in the terrain rows below. The string
 * is put into several places of the page, so it must carry no element ids.
 */
const tabs = (
  group: 'snow' | 'terrain',
  options: Readonly<Record<string, string>>,
  chosen?: string,
) =>
  Object.entries(options)
    .map(([id, name]) => {
      // A layer may have no swatch: the class `swatched` is then left off, and `--swatch` stays
      // empty.
      const swatch = layerSwatch(group, id);
      const attribute = group === 'snow' ? 'data-layer' : 'data-terrain';
      return `<button type="button" ${attribute}="${id}" aria-pressed="${id === chosen}"
        class="${id === chosen ? 'on' : ''} ${swatch ? 'swatched' : ''}" style="--swatch:${swatch ?? ''}">${t(name)}</button>`;
    })
    .join('');

/**
 * Goes into the bar and into the layer panel alike. The choice is written down twice, as the class
 * `on` and as `aria-pressed`, and both have to move together.
 */
const background = `<div class="img-seg" role="group" style="--n:2;--i:1">
  <button type="button" data-bg="topo" aria-pressed="false">${t('Topo')}</button>
  <button type="button" data-bg="satellite" class="on" aria-pressed="true">${t('Satellite')}</button></div>`;

/**
 * The first two switches of each group are on, whichever they are. The counts that `fill` writes,
 * 7 of 15, are fixed text and don't follow from this list.
 */
const goodies = GOODIE_GROUPS.map(
  ({ title, ids }) =>
    `<section class="gp-col"><h3>${t(title)}</h3>${ids
      .map((id, at) => {
        const isOn = at < 2;
        return `<div class="gp-cell"><button type="button" role="switch" aria-checked="${isOn}"
        class="ov-row ${isOn ? 'on' : ''}">${t(EXTRAS[id].name)}</button>${
          id === 'huts' ? '<p class="ov-note">Check with the hut before you go.</p>' : ''
        }</div>`;
      })
      .join('')}</section>`,
).join('');

const coords = '<button type="button" class="coords">47.0512, 11.2348</button>';
/**
 * The same lines are drawn as cells in the sheet and as rows in the readout. One has a detail and
 * `isShown` set, the others have neither, so both functions meet both cases.
 */
const readings: readonly SpotLine[] = [
  {
    label: t('depth {until}', { until: t('by {day} night', { day: 'Wednesday' }) }),
    detail: t('station-corrected'),
    value: '146 cm',
    isShown: true,
  },
  { label: t('Zuvere since {day} night', { day: 'Sat' }), value: '+23 cm', isShown: false },
  { label: t('elevation'), value: '2,345 m', isShown: false },
  { label: t('slope · aspect'), value: '32° · NE (51°)', isShown: false },
];
/**
 * Turns elements into text, so that they fit into the templates below. Only markup survives this:
 * listeners on the elements would be lost.
 */
const markupOf = (elements: readonly HTMLElement[]) =>
  elements.map(({ outerHTML }) => outerHTML).join('');
const peak = `<div class="wide"><small>${t('nearest peak')}</small><b>Gamskogel · 2,815 m · 1.4 km W</b></div>`;
const spotActions = `<button type="button" class="btn main">${t('Open Morvane')}</button>
  <button type="button" class="btn">${t('Measure from here')}</button>`;

/**
 * Newest first, and tied to the dates by position: the list in `fill` counts down from 28, so
 * index 3 is Tuesday the 25th, the same day that the date pill names as today.
 */
const days = ['Friday', 'Thursday', 'Wednesday', 'Tuesday', 'Monday', 'Sunday', 'Saturday'];

/**
 * Needs the body of index.html in place, and may run only once for each body: the legend and the
 * goodies window are appended to, so a second run would show their content twice.
 */
function fill(): void {
  document.body.dataset.snow = 'depth';
  document.body.dataset.terrain = 'off';
  $('fresh').innerHTML =
    `<i class="dot"></i><span><b>${t('evening run')}</b>, 24 Nov · ${t('published {date}', { date: '19:42' })}</span>`;
  $('accChip').innerHTML =
    '<i class="dot warn"></i><span>station error yesterday <b>±12 cm</b> · season <b>±14 cm</b></span>';
  $('legend').hidden = false;
  // Appended rather than set, so that what index.html already has inside the legend stays.
  $('legend').insertAdjacentHTML(
    'beforeend',
    `<div class="lg-head"><span class="lg-title">${t('Snow depth')}</span><span class="tag">${t('by {day} night', { day: 'Tuesday' })}</span></div>
    <div class="lg-bar" style="background:${cssGradient(CMAPS.snow)}"><i class="lg-tick on" style="left:38%"></i></div>
    <div class="lg-labels"><span>0 m</span><span>1.2 m</span><span>2.4 m</span></div>`,
  );
  $('datePill').innerHTML =
    `<span class="big">${t('Today')} <span class="dim">· Tue 25 Nov</span></span><span class="small">${t('morning run')} (00 UTC)</span>`;
  $('layerSeg').innerHTML = tabs('snow', SNOW, 'snow');
  $('terrainSeg').innerHTML = tabs('terrain', TERRAIN);
  $('barBg').innerHTML = background;
  $('goodiesN').innerHTML = '<span class="goodies-n">7</span>/15';
  $('lpSnow').innerHTML = tabs('snow', SNOW, 'snow');
  $('lpTerrain').innerHTML = tabs('terrain', TERRAIN);
  $('lpBackground').innerHTML = background;
  $('lpGoodies').innerHTML = goodies;
  $('goodiesPop').insertAdjacentHTML('beforeend', goodies);
  // The position `.78` and the text 78% are written separately and have to agree.
  for (const slider of document.querySelectorAll<HTMLElement>('.opsl')) {
    slider.style.setProperty('--swatch', layerSwatch('terrain', 'slope'));
    slider.style.setProperty('--at', '.78');
    slider.querySelector('.opsl-thumb')!.textContent = '78%';
  }
  $('layerSince').innerHTML = [1, 2, 3, 4, 5]
    .map(
      (n) =>
        `<button type="button" class="chip ${n === 3 ? 'on' : ''}" data-days="${n}">${n}</button>`,
    )
    .join('');
  // Headings are found by their position in the page, so this order must be that of the
  // `.layer-heading` elements, and there must be at least four of them.
  for (const [at, name] of [
    'Snow · Depth',
    'Terrain · Off',
    'Background · Satellite',
    'Goodies · 7 on',
  ].entries()) {
    // Only the first word is translated: "Goodies · 7 on" gives the group "Goodies" and the rest
    // "· 7 on", which is shown as it stands. A group name of two words would be torn apart.
    const [group, ...rest] = name.split(' ');
    document.querySelectorAll('.layer-heading')[at]!.innerHTML =
      `<div>${t(group!)}<span> ${rest.join(' ')}</span></div><span class="layer-chevron" aria-hidden="true">›</span>`;
  }
  $('layerSnow').innerHTML = `<div class="tiles">${tabs('snow', SNOW, 'snow')}</div>`;
  $('spotTtl').innerHTML = coords;
  $('spotBody').innerHTML = `<div class="nums">${markupOf(readings.map(lineCell))}${peak}</div>`;
  $('spotAct').innerHTML = spotActions;
  $('readout').innerHTML =
    `<header class="card-head">${coords}<button type="button" class="x" aria-label="${t('close')}"><i class="i i-close"></i></button></header>
    ${markupOf(readings.map(lineRow))}
    <div class="nums">${peak}</div><div class="actions">${spotActions}</div>`;
  // Taken by position: the first three children of the notice have to be its title, its line and
  // its button.
  const [title, line, button] = $('dayNotice').children;
  title!.textContent = t("Tomorrow's forecast is being prepared");
  line!.textContent = t('Check back soon.');
  button!.textContent = t('Show {day}', { day: t('today') });
  $('urlBanner').innerHTML =
    `<span class="ub-m">${t("Nothing found for '{name}'", { name: 'seres' })}</span><span class="ub-l">${t('Did you mean')}</span><button type="button" class="ub-s">Serles</button><button type="button" class="ub-x">×</button>`;
  $('searchResults').innerHTML = '<button type="button" class="sr"></button>'.repeat(9);
  $('scale').innerHTML = '<i style="width:133px"></i><span>400 m</span>';
  $('hkTip').textContent = 'Share this view (Shift+C)';
  // Index 0, Friday the 28th, is disabled. Index 3 gets the heading for today and is the chosen
  // one, and index 4, Monday the 24th, opens the archive.
  $('dateList').innerHTML = `<h3>${t('Forecast')}</h3>${days
    .map(
      (
        day,
        at,
      ) => `${at === 3 ? `<h3>${t('Today')}</h3>` : at === 4 ? `<h3>${t('Archive')}</h3>` : ''}
      <button type="button" class="drow lrow ${at === 3 ? 'on' : ''}" ${at === 0 ? 'disabled' : ''}>
      <span class="lead"><b>${28 - at}</b><small>Nov</small></span>
      <span>${at === 3 ? t('Today') : day}<small>${day} ${28 - at} November · ${t('evening run')}, 12 UTC</small></span></button>`,
    )
    .join('')}`;
  $('datesNote').textContent = t('{n} of {total} days published', { n: '57', total: '59' });
  $('thrVal').textContent = '5 cm';
  document.getElementById('unitsNow')!.textContent = '1 cm · the metric system';
  $('mTrustNow').textContent = 'evening run, 24 Nov · station error ±12 cm';
  $('toast').textContent = 'You are outside the forecast area (12 km from the nearest cell).';
  $('pillText').textContent = 'Sharpening the map… · 3.4 MB left';
}

/** Opens a panel as the shell does: with the classes on the body that make room for it. */
function open(id: string, isPhone: boolean): void {
  const panel = document.getElementById(id)!;
  panel.hidden = false;
  panel.classList.add('open', 'on');
  // The place is written by hand here, and `cssText` replaces any inline style that the element
  // had.
  if (id === 'goodiesPop') panel.style.cssText = 'left: 108px; bottom: 86px; width: 1064px';
  document.body.classList.toggle('search-open', id === 'search');
  // Other panels end here, and leave the scrim and the sheet classes of the body as they are.
  if (!panel.matches('.sheet')) return;
  const peek = isPhone && id === 'sheetSpot';
  panel.classList.toggle('peek', peek);
  // The list of open sheets has just this one. The cast holds as long as every element with the
  // class `sheet` has an id that `SheetId` knows.
  const { scrim, body } = pageLook([{ id: id as SheetId, peek }], isPhone);
  setClasses($('scrim'), scrim);
  setClasses(document.body, { ...body, reporting: id === 'sheetReport' });
}

/** `ground` is a colour or picture, as CSS has them; `panel` the id of what is open, if anything. */
export async function show(ground: string, panel?: string): Promise<void> {
  // Scripts in a document parsed this way don't run, not even after their elements have moved into
  // the page, so the markup comes without the app that belongs to it.
  const page = new DOMParser().parseFromString(html, 'text/html');
  // Of the head only this is taken over. Without it a phone would lay the page out at a wider
  // fallback width.
  document.head.append(page.querySelector('meta[name=viewport]')!);
  // Spread into a list first, because `children` is live and shrinks while its elements move.
  // Attributes of the parsed body itself are not taken over.
  document.body.replaceChildren(...page.body.children);
  installLanguage();
  // Made anew for each place, as an element can stand in only one: a shared set would move to the
  // second.
  for (const id of ['language', 'unitsLang'] as const) $(id).append(...languagePills(() => {}));
  $('splash').remove();
  $('view').style.background = `${ground} center / cover`;
  for (const sheet of document.querySelectorAll<Sheet>('.sheet')) {
    // `shut` comes last and so wins over whatever the rules say: all sheets start closed, and only
    // the asked one loses the class again below.
    setClasses(sheet, { ...sheetClasses(sheet.id), shut: true });
  }
  fill();
  if (panel) {
    document.getElementById(panel)!.classList.remove('shut');
    open(panel, matchMedia(WINDOWS.phone).matches);
  }
  // Web fonts change the width and height of texts, so the top and the bar are measured only after
  // this.
  await document.fonts.ready;
  const tellTop = () => {
    const { bottom } = $('top').getBoundingClientRect();
    document.documentElement.style.setProperty('--topB', `${Math.round(bottom)}px`);
  };
  // Called directly too, because the observer reports only later, and the height should be known
  // when `show` ends. A bottom edge at 55.6 gives 56px.
  tellTop();
  new ResizeObserver(tellTop).observe($('top'));
  // What follows fits the bar to the window, and on a phone it is left alone.
  if (matchMedia(WINDOWS.phone).matches) return;
  const bar = $('bar');
  // The width is read after `fill` has put the buttons in, and before a zoom is set on the bar.
  const { zoom, isWide } = barZoom({
    natural: bar.offsetWidth,
    available: innerWidth,
    compass: 64,
  });
  bar.style.zoom = `${zoom}`;
  document.body.classList.toggle('bar-wide', isWide);
}

/**
 * Snow layer, terrain layer, then the avalanche scales: the row with "slopes" and "regions" gives
 * `scales` both words, and a row of two gives it an empty list.
 */
const LAYERS = [
  ['snow', 'off'],
  ['powder', 'off'],
  ['off', 'slope'],
  ['off', 'aspect'],
  ['off', 'landcover'],
  ['off', 'avalanche', 'slopes', 'regions'],
  ['off', 'avalanche', 'regions'],
] as const;

/** Texts of the legends that lie on each other, or reach out of the legend. */
export function legendFaults(): string[] {
  // Needs `show` to have run, which also unhides the legend. In a hidden one all texts have no
  // height and are filtered out, and the result would be an empty list, as if all were well.
  const legend = $('legend');
  const half = halfName('afternoon');
  const worse = t('{half}: higher in places', { half });
  return LAYERS.flatMap(([layer, terrain, ...scales]) => {
    // The body has to name the same layers as the facts, since each legend is drawn and measured
    // within one step, before the next replaces it.
    Object.assign(document.body.dataset, { snow: layer, terrain });
    const facts: LegendFacts = {
      layer,
      terrain,
      row: { ...dayRow('2027-01-20'), rel: 0 },
      gap: '',
      since: 3,
      hasBase: true,
      hasDarkGround: false,
      depthTopM: 2.5,
      depthText: (metres) => `${number(metres)} m`,
      stationsDay: '2027-01-19',
      modelNote: '',
      foreignHost: '',
      landcover: '© ESA WorldCover project 2021',
      hasLandcoverFailed: false,
      terrainM: 30,
      faintAt: null,
      avalanche: {
        ...NO_DANGER,
        note: t('Velmora estimates only, no official bulletin'),
        bare: t('No colour: very low risk, or rock'),
        warnings: [t('{day}: not today’s danger', { day: t('Tomorrow') })],
        scales,
        hasColours: true,
        halves: [
          { text: halfName('morning'), level: null, isOn: true, choose() {} },
          { text: worse, level: 4, isOn: false, choose() {} },
        ],
      },
    };
    // The assertion rests on each row of `LAYERS` having at least one layer that is not "off".
    const spec = legendSpec(facts)!;
    if (layer === 'off') renderCoverLegend(legend, spec);
    else renderLegend(legend, spec);
    const box = legend.getBoundingClientRect();
    // `toJSON` is needed because the sides of a DOMRect are getters that a spread would not copy.
    // The selectors must not match an element inside another match, for the two would count as
    // lying on each other.
    const texts = [
      ...legend.querySelectorAll(
        '.lg-labels > *, .lg-title, .tag, .chip, .lg-name, .lg-besides, .lg-note',
      ),
    ]
      .map((element) => ({
        text: element.textContent,
        ...element.getBoundingClientRect().toJSON(),
      }))
      // On a phone, tags without room are cut away below the title.
      .filter(({ height, top }) => height > 0 && top < box.bottom);
    // `slice(at + 1)` compares each pair once. Edges that merely touch are no fault: a text that
    // ends at 120 and one that begins at 120 fail `b.left < a.right`. One from 10 to 60 and one
    // from 55 to 90 on the same line are reported.
    return texts.flatMap((a, at) => [
      ...(a.left < box.left || a.right > box.right
        ? [`${layer} ${terrain}: ${a.text} is cut`]
        : []),
      ...texts
        .slice(at + 1)
        .filter((b) => a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom)
        .map((b) => `${layer} ${terrain}: ${a.text} lies on ${b.text}`),
    ]);
  });
}
