// Whose timetable has a stop. Pure.
import type { Link } from '../cards/sign-card.ts';
import { isRail } from './stop-kind.ts';
import type { StopRecord } from './stop-record.ts';

/** Names of operators and networks. Where both countries serve a stop, the first one's planner knows it. */
const OPERATORS = {
  at: /ÖBB|OEBB|VVT|Postbus|VVV|IVB|Westbahn|VOR(?![\p{L}\p{N}_])|KVV|SVV|Salzburg AG|ÖPNV Österreich/iu,
  ch: /SBB|CFF|FFS|PostAuto|RhB|Rhätische|BLS|SOB|Appenzeller|Zentralbahn|TPF|ZVV|Matterhorn Gotthard/iu,
} as const;

type Country = keyof typeof OPERATORS;

/** For stops of others, no border but a fair guess. */
function countryAt(lon: number, lat: number): Country | '' {
  if (lon > 9.62 && lon <= 13.2 && lat >= 47 && lat <= 47.75) return 'at';
  if (lon > 10.4 && lon <= 13.2 && lat >= 46.7 && lat < 47) return 'at';
  return lon >= 5.95 && lon <= 10.5 && lat >= 45.8 && lat <= 47.8 ? 'ch' : '';
}

/** Empty for operators of neither, and where none is known. */
export function operatorCountry(operator: string): Country | '' {
  if (OPERATORS.at.test(operator)) return 'at';
  return OPERATORS.ch.test(operator) ? 'ch' : '';
}

/** Empty outside Austria and Switzerland. */
export const plannerCountry = ({ o, lon, lat }: Pick<StopRecord, 'o' | 'lon' | 'lat'>) =>
  operatorCountry(o) || countryAt(lon, lat);

const SCOTTY = { text: 'ÖBB Scotty timetable', href: 'https://fahrplan.oebb.at/' };
const VVT = { text: 'VVT Tirol timetable', href: 'https://www.vvt.at/' };
const SBB = { text: 'SBB timetable', href: 'https://www.sbb.ch/en' };

/** A search by position, which knows no borders. */
function connectionsTo({ lon, lat }: Pick<StopRecord, 'lon' | 'lat'>): Link {
  const query = new URLSearchParams({
    api: '1',
    destination: `${lat.toFixed(5)},${lon.toFixed(5)}`,
    travelmode: 'transit',
  });
  return {
    text: 'Find connections to this stop',
    href: `https://www.google.com/maps/dir/?${query}`,
  };
}

export function plannerLinks(stop: Pick<StopRecord, 'k' | 'o' | 'lon' | 'lat'>): readonly Link[] {
  const isVvt = !isRail(stop.k) || /VVT/i.test(stop.o);
  const planners = { at: isVvt ? [SCOTTY, VVT] : [SCOTTY], ch: [SBB], '': [] };
  const links = planners[plannerCountry(stop)];
  return operatorCountry(stop.o) ? links : [...links, connectionsTo(stop)];
}
