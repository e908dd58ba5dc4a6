// How right the forecast was, in one line.
import { h } from '../../core/dom.ts';
import { type Fields, fieldsOf, fixed, type GradePeriod, numberOf } from './summary.ts';

/** Centimetres up to which the forecast counts as good. */
const GOOD_CM = 15;

const count = (value: unknown, before: string, noun: string) =>
  numberOf(value) === null ? '' : `${before}${fixed(value)} ${noun}`;

function spokenLabel(file: Fields, period: GradePeriod | null): string {
  const [today, season] = [fieldsOf(file.today), fieldsOf(file.season)];
  const graded =
    numberOf(today.mae_cm) === null
      ? 'not graded against the stations yet'
      : `${period ? `${period.sentence} ` : ''}the forecast's station error was typically ±${fixed(today.mae_cm)} cm${count(today.n_stations, ', over ', 'stations')}`;
  const soFar =
    numberOf(season.mae_cm) === null
      ? ''
      : `; this season typically ±${fixed(season.mae_cm)} cm${count(season.n_station_days, ' over ', 'station-days')}`;
  return `Forecast accuracy: ${graded}${soFar}.`;
}

export function chip(
  file: Fields | null,
  period: GradePeriod | null,
): { readonly parts: readonly Node[]; readonly label: string } {
  const today = fieldsOf(file?.today);
  const season = fieldsOf(file?.season);
  const mae = numberOf(today.mae_cm);
  const state = mae === null ? 'off' : mae <= GOOD_CM ? 'good' : 'warn';
  const dot = h('i', `qd-dot ${state}`);
  if (!file) {
    return {
      parts: [dot, h('span', '', 'accuracy: no file yet')],
      label: 'Forecast accuracy: no file yet, nothing has been graded against a station.',
    };
  }
  const line = h('span', '', h('span', 'lab', 'station error '));
  if (mae === null) line.append('not graded');
  else {
    if (period) line.append(h('span', 'lead', `${period.chip} `));
    line.append(h('b', '', `±${fixed(mae)} cm`));
    if (numberOf(season.mae_cm) !== null) {
      line.append(h('span', 'season', ' · season ', h('b', '', `±${fixed(season.mae_cm)} cm`)));
    }
  }
  if (file.fixture === true) line.append(' · ', h('b', '', 'fixture'));
  return { parts: [dot, line], label: spokenLabel(file, period) };
}
