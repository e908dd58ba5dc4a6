// What is said of mobile coverage along a tour.
import { t } from '../../core/language/i18n.ts';
import { coverageAlong, coverageLines } from '../../core/mobile-coverage/words.ts';
import type { HazardLine, HazardWords } from './hazard-line.ts';
import type { HazardStretch } from './hazard-stretch.ts';
import type { PhoneCoverage } from './phone-coverage.ts';

/**
 * What it tells comes in a fixed order: gaps first, as warnings, then exactly one closing case,
 * which is failed, still reading, or the calm lines. Without an index both lists stay empty, so no
 * source is named for data that was not used.
 */
export function coverageWords(phone: PhoneCoverage, stretch: HazardStretch): HazardWords {
  const index = phone.index();
  if (!index) return { lines: [], about: [] };
  let hasFailed = false;
  const metres = coverageAlong(stretch, (lon, lat) => {
    // A null from the phone becomes undefined too, so a sample without a byte has one form only
    // and is checked for failure below.
    const byte = phone.at(lon, lat) ?? undefined;
    // Asked only where a byte is missing, and no more after the first failure: one failed sample
    // is enough to withhold the calm lines.
    if (byte === undefined) hasFailed ||= phone.hasFailed(lon, lat);
    return byte;
  });
  const told = coverageLines(metres, stretch.what);
  // Gaps already found are told even while other samples are unread, since later data cannot undo
  // them.
  const warnings = told.filter(({ tone }) => tone === 'warn');
  const lines = warnings.map(({ text }): HazardLine => ({ text, isWarning: true }));
  // Of a line that is known in part only, nobody can say that it has no gap.
  if (hasFailed) lines.push({ text: t('Part of the coverage data could not be read.') });
  else if (metres.pending > 0) lines.push({ text: t('Reading coverage data …') });
  else lines.push(...told.filter(({ tone }) => tone === 'info').map(({ text }) => ({ text })));
  // The trailing space parts the dates from the sources, which follow in the same paragraph.
  const dates = index.dateText ? `${t('Data: {dates}.', { dates: index.dateText })} ` : '';
  return { lines, about: [noteText(), dates + sourcesText()] };
}

const noteText = () =>
  t(
    "From the operators' own outdoor coverage forecasts, not measured (in Slovenia, Liechtenstein, Spain and Andorra, where none is published, from Velmora's much rougher line-of-sight model). Real reception in valleys, gullies and on glaciers is often worse. 112 works on any network, but only where one reaches you, and a signal does not guarantee the call connects. Do not plan a tour around it.",
  );

const sourcesText = () =>
  t(
    "Operators' forecasts as published by RTR (Austria), Bundesnetzagentur (Germany), BAKOM (Switzerland), ARCEP (France) and AGCOM BroadbandMap (Italy, CC BY 4.0). Slovenia, Liechtenstein, Spain and Andorra: a model, not a forecast: line of sight over the terrain to mast positions estimated by OpenCelliD (CC BY-SA 4.0), no antenna, power or forest in it.",
  );
