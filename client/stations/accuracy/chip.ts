// How right the forecast was, in one line.
import { h } from '../../core/dom.ts';
import { t } from '../../core/language/i18n.ts';
import { errorText, type Fields, fieldsOf, fixed, type GradePeriod, numberOf } from './summary.ts';

/** Centimetres up to which the forecast counts as good. */
const GOOD_CM = 15;

/**
 * Called only once a file is there. A missing count or season error drops its clause, while a
 * missing error of the day is said in words.
 */
function spokenLabel(file: Fields, period: GradePeriod | null): string {
  const [today, season] = [fieldsOf(file.today), fieldsOf(file.season)];
  const error = errorText(today.mae_cm);
  let graded = t('not graded against the stations yet');
  if (numberOf(today.mae_cm) !== null) {
    graded = period
      ? t("{when} the forecast's station error was typically ±{error}", {
          when: period.sentence,
          error,
        })
      : t("the forecast's station error was typically ±{error}", { error });
    // The station count belongs to the day's error, so it is told only beside one.
    if (numberOf(today.n_stations) !== null) {
      graded += `, ${t('over {n} stations', { n: fixed(today.n_stations) })}`;
    }
  }
  let soFar = '';
  // Does not depend on the day's error: the label may tell the season's number after “not graded
  // against the stations yet”, while the visible line shows the season only next to the day's
  // number.
  if (numberOf(season.mae_cm) !== null) {
    soFar = `; ${t('this season typically ±{error}', { error: errorText(season.mae_cm) })}`;
    if (numberOf(season.n_station_days) !== null) {
      soFar += ` ${t('over {n} station-days', { n: fixed(season.n_station_days) })}`;
    }
  }
  return t('Forecast accuracy: {text}.', { text: graded + soFar });
}

export function chip(
  file: Fields | null,
  period: GradePeriod | null,
  reason: string,
): { readonly parts: readonly Node[]; readonly label: string } {
  const today = fieldsOf(file?.today);
  const season = fieldsOf(file?.season);
  const mae = numberOf(today.mae_cm);
  // Decided on the unrounded error: 15 is good and 15.4 is already warn, though both read ±15 in
  // whole centimetres. The test is for null because an error of 0 is a real grade.
  const state = mae === null ? 'off' : mae <= GOOD_CM ? 'good' : 'warn';
  const dot = h('i', `qd-dot ${state}`);
  // A reason counts only while there is no file. This case has to come before the next one, which
  // would otherwise tell a failed load as a file that does not exist yet.
  if (!file && reason) {
    return {
      parts: [dot, h('span', '', t('accuracy: {reason}', { reason }))],
      label: t('The accuracy of the forecast could not be loaded ({reason}).', { reason }),
    };
  }
  if (!file) {
    return {
      parts: [dot, h('span', '', t('accuracy: no file yet'))],
      label: t('Forecast accuracy: no file yet, nothing has been graded against a station.'),
    };
  }
  const line = h('span', '', h('span', 'lab', `${t('station error')} `));
  if (mae === null) line.append(t('not graded'));
  else {
    if (period) line.append(h('span', 'lead', `${period.chip} `));
    line.append(h('b', '', `±${errorText(mae)}`));
    if (numberOf(season.mae_cm) !== null) {
      line.append(
        h('span', 'season', ` · ${t('season')} `, h('b', '', `±${errorText(season.mae_cm)}`)),
      );
    }
  }
  if (file.fixture === true) line.append(' · ', h('b', '', t('fixture')));
  return { parts: [dot, line], label: spokenLabel(file, period) };
}
