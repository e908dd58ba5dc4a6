// What open sheets mean for the page around them. Pure.
export interface SheetFacts {
  readonly id: string;
  /** A left drawer on desktops. */
  readonly lpanel: boolean;
  /** One of the menu's own panels. */
  readonly mpanel: boolean;
  /** The spot's low form on phones. */
  readonly peek: boolean;
}

export const isLeftPanel = ({ id, lpanel }: SheetFacts, isPhone: boolean): boolean =>
  lpanel && !isPhone && id !== 'sheetMeasure';

const BESIDE_MAP = ['sheetReport', 'sheetMeasure', 'sheetTour'];

/** Whether the map behind it is out of reach. */
export function isModalSheet(sheet: SheetFacts, isPhone: boolean): boolean {
  const isPeek = sheet.id === 'sheetSpot' && sheet.peek && isPhone;
  return !BESIDE_MAP.includes(sheet.id) && !isPeek && !isLeftPanel(sheet, isPhone);
}

export interface PageLook {
  readonly scrim: { readonly on: boolean; readonly clear: boolean };
  /** Classes of the page's body. */
  readonly body: Readonly<Record<string, boolean>>;
}

export function pageLook(openSheets: readonly SheetFacts[], isPhone: boolean): PageLook {
  const open = openSheets.filter(({ id }) => id !== 'sheetReport');
  const modal = open.filter((sheet) => isModalSheet(sheet, isPhone));
  const isOpen = (id: string) => open.some((sheet) => sheet.id === id);
  /** One chooses what the map shows, and looks at it. */
  const isForMap = ({ id }: SheetFacts) => isPhone && id === 'sheetLayers';
  const isSeenThrough = (sheet: SheetFacts) =>
    sheet.id === 'sheetSpot' || (isPhone && sheet.id === 'sheetMenu') || isForMap(sheet);
  return {
    scrim: { on: modal.length > 0, clear: modal.length > 0 && modal.every(isSeenThrough) },
    body: {
      'sheet-open': modal.some((sheet) => !isForMap(sheet)),
      'lpanel-open': open.some((sheet) => isLeftPanel(sheet, isPhone)),
      'menu-open': !isPhone && open.some(({ mpanel }) => mpanel),
      'dock-l': !isPhone && isOpen('sheetTour'),
      'dock-b': !isPhone && (isOpen('sheetTour') || isOpen('sheetMeasure')),
      'measure-sheet': isPhone && isOpen('sheetMeasure'),
      'spot-peek': isPhone && open.some(({ id, peek }) => id === 'sheetSpot' && peek),
    },
  };
}

/** Seconds of a computed style's list of times; NaN for what is none. */
const seconds = (list: string): number[] =>
  list.split(',').map((time) => {
    const value = Number.parseFloat(time);
    return time.trim().endsWith('ms') ? value / 1000 : value;
  });

/** How long a computed style's transitions take altogether: a shorter list of delays repeats. */
export function secsMax(durations: string, delays: string): number {
  const waits = seconds(delays);
  const sums = seconds(durations).map((duration, at) => duration + waits[at % waits.length]);
  return Math.max(0, ...sums.filter(Number.isFinite));
}
