// How each panel behaves, one row a panel. For its row it gets classes, which the styles, the glass and whatever
// makes room for a panel go by.
import type { PanelPress } from '../../spot/host.ts';
import type { SheetId } from '../page-elements.ts';

interface Behaviour {
  /**
   * The map behind it on phones. `live`: in reach, and then on desktops too, as one works on it. Else out of reach, and
   * `named`: seen with its names, `clear`: seen without them, or `dimmed`.
   */
  readonly behind: 'live' | 'named' | 'clear' | 'dimmed';
  /** It follows a finger in its own way. Others are pulled down until they close. */
  readonly hasOwnPull?: true;
  /** On desktops its glass does not bend the map at the rim. */
  readonly isPlain?: true;
}

/** On desktops it stands over the middle of the map. */
interface CentredSheet extends Behaviour {
  readonly desktop: 'over';
}

/** On desktops it is a drawer at the left, or lies along the bottom, and the map beside it stays in reach. */
interface EdgePanel extends Behaviour {
  readonly desktop: 'left' | 'below';
  /** The presses that close it, where no scrim catches them first. */
  readonly closedBy: readonly PanelPress[];
}

export const SHEETS: Readonly<Record<SheetId, CentredSheet | EdgePanel>> = {
  sheetMenu: { desktop: 'left', behind: 'clear', closedBy: ['mapTap', 'beside'], isPlain: true },
  sheetSpot: { desktop: 'left', behind: 'clear', closedBy: [], isPlain: true, hasOwnPull: true },
  sheetMeasure: { desktop: 'below', behind: 'live', closedBy: [], isPlain: true, hasOwnPull: true },
  sheetTour: { desktop: 'left', behind: 'live', closedBy: [], isPlain: true, hasOwnPull: true },
  sheetTgPlace: { desktop: 'left', behind: 'dimmed', closedBy: ['mapPress'] },
  sheetDates: { desktop: 'over', behind: 'dimmed' },
  sheetTrust: { desktop: 'left', behind: 'dimmed', closedBy: ['mapTap', 'beside'], isPlain: true },
  sheetStations: { desktop: 'over', behind: 'dimmed' },
  sheetStation: { desktop: 'left', behind: 'dimmed', closedBy: ['mapPress', 'beside'] },
  sheetSkiArea: { desktop: 'left', behind: 'dimmed', closedBy: [] },
  sheetPlace: { desktop: 'left', behind: 'dimmed', closedBy: [] },
  sheetReport: { desktop: 'over', behind: 'live', hasOwnPull: true },
  sheetLayers: { desktop: 'over', behind: 'named', hasOwnPull: true },
  sheetHelp: { desktop: 'over', behind: 'dimmed' },
  sheetDumps: { desktop: 'over', behind: 'dimmed' },
  sheetOffline: { desktop: 'left', behind: 'dimmed', closedBy: ['mapPress', 'beside'] },
};
