// The page's elements by id, each with what it is, so that a unit gets a typed one or is told what the
// page lacks. Elements that a unit makes for itself are not here.

interface Kinds {
  /**
   * Promises no particular tag, and elementFinder does not check one.
   */
  any: HTMLElement;
  /**
   * From here on the keys are tag names as well: elementFinder compares them with the element's
   * localName, so a new kind must be spelled like its tag.
   */
  button: HTMLButtonElement;
  input: HTMLInputElement;
  canvas: HTMLCanvasElement;
}

/**
 * The one place where an id is entered; the id types and the check at run time both follow from
 * it. `as const` keeps each kind as a literal, and `satisfies` rejects a kind that Kinds lacks
 * without widening the rest. An id must stand in one group alone, since the groups are merged
 * later: of two entries the last would win at run time, while the type would allow both kinds.
 */
export const PAGE_ELEMENTS = {
  /** From the ground up. */
  map: {
    view: 'any',
    dockFrost: 'any',
    borderCanvas: 'canvas',
    topoLabelCanvas: 'canvas',
    rangeCanvas: 'canvas',
    labels: 'any',
    ovCanvas: 'canvas',
    hutCanvas: 'canvas',
    parkCanvas: 'canvas',
    wcCanvas: 'canvas',
    transitCanvas: 'canvas',
  },
  top: {
    top: 'any',
    topleft: 'any',
    fresh: 'button',
    accChip: 'button',
    menuBtn: 'button',
    searchBtn: 'button',
    legend: 'any',
    ribbon: 'any',
  },
  cards: {
    bubble: 'any',
    search: 'any',
    searchInput: 'input',
    searchResults: 'any',
    searchClose: 'button',
    searchTours: 'button',
    suggestPanel: 'any',
    readout: 'any',
    ovCard: 'any',
    ovClose: 'button',
    ovBody: 'any',
  },
  bar: {
    bar: 'any',
    daterow: 'any',
    prevDay: 'button',
    datePill: 'button',
    nextDay: 'button',
    layerSeg: 'any',
    layerSince: 'any',
    terrainSeg: 'any',
    layerOp: 'any',
    layerOpacity: 'input',
    barBg: 'any',
    goodiesBtn: 'button',
    goodiesN: 'any',
    goodiesPop: 'any',
    pill: 'any',
    pillText: 'any',
  },
  controls: {
    mapctl: 'any',
    ctlBug: 'button',
    ctlSearch: 'button',
    ctlShare: 'button',
    ctlLocate: 'button',
    ctlOverview: 'button',
    ctlFull: 'button',
    ctlLayers: 'button',
    ctlNorth: 'button',
    scale: 'any',
    layerMenu: 'any',
    layerSnow: 'any',
    layerTerrain: 'any',
    flyOp: 'any',
    flyOpacity: 'input',
    layerBackground: 'any',
    layerGoodies: 'any',
    overlayRows: 'any',
  },
  notices: {
    copyModal: 'any',
    toast: 'any',
    dayStatus: 'any',
    urlBanner: 'any',
    dayNotice: 'any',
    scrim: 'any',
    hkTip: 'any',
    rpReticle: 'any',
  },
  sheets: {
    sheetMenu: 'any',
    sheetSpot: 'any',
    sheetMeasure: 'any',
    sheetTour: 'any',
    sheetTgPlace: 'any',
    sheetDates: 'any',
    sheetTrust: 'any',
    sheetStations: 'any',
    sheetStation: 'any',
    sheetSkiArea: 'any',
    sheetPlace: 'any',
    sheetReport: 'any',
    sheetLayers: 'any',
    sheetHelp: 'any',
    sheetDumps: 'any',
  },
  menu: {
    languageRow: 'any',
    language: 'any',
    regionSeg: 'any',
    passRow: 'any',
    mFind: 'button',
    mTour: 'button',
    mGpx: 'button',
    mGpxEdit: 'button',
    mGpxClear: 'button',
    gpxFile: 'input',
    gpxInfo: 'any',
    mDumps: 'button',
    mStations: 'button',
    mTrust: 'button',
    mTrustNow: 'any',
    mHelp: 'button',
    mRecal: 'button',
    mSlope: 'button',
    mOutbox: 'any',
    thrSlider: 'input',
    thrVal: 'any',
    thrWhy: 'button',
    thrWhyText: 'any',
    fpsRow: 'any',
    fpsShow: 'button',
    lowPerfShow: 'button',
    shotModeRow: 'any',
    shotModeShow: 'button',
    ingestRow: 'any',
    ingestShow: 'button',
    ingestDesc: 'any',
    ingestThrough: 'any',
    slowNetShow: 'button',
    slowNetHint: 'any',
    /** Country pictures of the ground; shown once there is a switch in the list. */
    imageryRow: 'any',
    imageryList: 'any',
    buildStamp: 'any',
  },
  spot: {
    spotGrab: 'any',
    spotUp: 'button',
    spotTtl: 'any',
    spotBody: 'any',
    spotAct: 'any',
    spotResort: 'any',
    spotMore: 'any',
    spotWx: 'any',
    spotActions: 'any',
    spotReport: 'button',
    spotTour: 'button',
    spotMeasure: 'button',
  },
  stations: {
    stSearch: 'input',
    stPills: 'any',
    stSort: 'input',
    stShow: 'input',
    stList: 'any',
    stListNote: 'any',
    stListFoot: 'any',
    stCard: 'any',
  },
  /** What the other sheets are filled with. */
  contents: {
    lpSnow: 'any',
    lpTerrain: 'any',
    lpBackground: 'any',
    lpGoodies: 'any',
    lpOp: 'any',
    lpOpacity: 'input',
    dateList: 'any',
    datesNote: 'any',
    staleBox: 'any',
    accCard: 'any',
    aboutBox: 'any',
    attrib: 'any',
    dumpsInfo: 'button',
    dumpsMetric: 'any',
    dumpsList: 'any',
    dumpsFoot: 'any',
    measureHead: 'any',
    tourRow: 'button',
    measureBody: 'any',
    measureProfile: 'any',
    tgPlaceBody: 'any',
    skiAreaBody: 'any',
    placeBody: 'any',
    rpGrab: 'any',
    rpBody: 'any',
    helpBody: 'any',
  },
  units: { units: 'any', unitsLang: 'any' },
  splash: {
    splash: 'any',
    splashSteps: 'any',
    splashBar: 'any',
    splashBytes: 'any',
    splashRate: 'any',
    splashErr: 'any',
    splashAgain: 'button',
  },
} as const satisfies Record<string, Record<string, keyof Kinds>>;

type Groups = typeof PAGE_ELEMENTS;
/**
 * The condition is there to take a union apart, group by group. Plain `keyof` on a union of groups
 * gives just the ids they share, which here is none; this way IdOf<'units' | 'top'> is the ids of
 * both together.
 */
type IdOf<Group extends keyof Groups> = Group extends keyof Groups ? keyof Groups[Group] : never;

/**
 * The ids of all groups in one union, so a misspelt id fails when types are checked.
 */
export type PageElementId = IdOf<keyof Groups>;
/** The phone app builds one more sheet. */
export type SheetId = IdOf<'sheets'> | 'sheetOffline';

/**
 * Asks each group for the id and joins the answers. For 'datePill' the group `bar` gives 'button'
 * and the others give never, which vanishes from the union, so 'button' remains.
 */
type KindOf<Id extends PageElementId> = {
  [Group in keyof Groups]: Id extends keyof Groups[Group] ? Groups[Group][Id] : never;
}[keyof Groups];

/** Throws when the page lacks the element. */
export type FindElement = <Id extends PageElementId>(id: Id) => Kinds[KindOf<Id> & keyof Kinds];

/**
 * The groups laid into one flat table, so a lookup needs no group: `units: { units, unitsLang }`
 * leaves the two ids side by side. The empty object in front receives them; without it the first
 * group of PAGE_ELEMENTS would be written to.
 */
const KIND_BY_ID: Readonly<Record<string, keyof Kinds>> = Object.assign(
  {},
  ...Object.values(PAGE_ELEMENTS),
);

/**
 * Needs just getElementById of a document, so a plain object will do in a test. Nothing is
 * remembered between calls: each one looks the element up anew, and throws at the place that asked
 * for it.
 */
export function elementFinder(page: Pick<Document, 'getElementById'>): FindElement {
  return <Id extends PageElementId>(id: Id) => {
    const element = page.getElementById(id);
    const kind = KIND_BY_ID[id];
    // Comes before the check of the tag, which reads localName and would fail on null with a
    // message that names no id.
    if (!element) throw new Error(`The page has no element "${id}".`);
    // For 'layerOpacity' the kind is 'input', so a div with that id is refused here, before
    // somebody reads a value it does not have. An id of kind 'any' passes with whatever tag it
    // has.
    if (kind !== 'any' && element.localName !== kind) {
      throw new Error(`The page's "${id}" is <${element.localName}>, not <${kind}>.`);
    }
    // TypeScript cannot follow from the comparison of strings to the element's type, so the cast
    // states what the check above has established. The intersection with `keyof Kinds` assures it
    // that the looked-up kind is a key of Kinds.
    return element as Kinds[KindOf<Id> & keyof Kinds];
  };
}
