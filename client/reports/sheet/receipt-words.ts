// What the last screen says of a report that was filed. Pure.
import type { FieldReport, SnowAnswer, TestAnswer } from '../record/field-report.ts';
import type { Receipt } from './view.ts';

type Line = readonly [label: string, value: string];

const orDash = (value: number | null) => String(value ?? '–');

/**
 * Builds lines only for what was given, so a blank depth leaves no row of its own. The model row
 * comes last and depends on the depth where the person stood.
 */
function snowLines(snow: SnowAnswer, modelCm: number | null): Line[] {
  const { you_cm: you, lo_cm: lo, hi_cm: hi, pow_cm: pow, reached_ground: isWhole } = snow;
  const lines: Line[] = [];
  // A probe that stopped short of the ground gives only a lower bound, hence "(at least)".
  if (you !== null) lines.push(['Here, to the ground', `${you} cm${isWhole ? '' : ' (at least)'}`]);
  // One known end is enough for the row; the blank one shows as a dash.
  if (lo !== null || hi !== null) {
    lines.push(['Min – max in the square', `${orDash(lo)} – ${orDash(hi)} cm`]);
  }
  if (pow !== null) lines.push(['Pow here (no model number)', `${pow} cm`]);
  // Without a depth here there is nothing to set against the model, so its row is dropped, not
  // dashed.
  if (you === null) return lines;
  if (modelCm === null) return [...lines, ['Model said', '–']];
  // With 120 measured and 100 forecast this reads "100 cm (you +20)"; with 80 it reads "(you
  // -20)", the minus coming from the number itself.
  const more = you - modelCm;
  const difference = `${more < 0 ? '' : '+'}${more}${isWhole ? '' : ' or more'}`;
  return [...lines, ['Model said', `${modelCm} cm (you ${difference})`]];
}

function testLines(avy: TestAnswer, demDeg: number | undefined): Line[] {
  const source = avy.slope_source === 'dem' ? 'DEM' : avy.slope_source;
  // The loose comparison also catches undefined, which is what a report without a terrain reading
  // passes in. A slope of 0 still prints as "0°".
  const degrees = (value: number | null | undefined) => (value == null ? '–' : `${value}°`);
  const result = `${avy.result} · ${orDash(avy.taps)} taps · ${orDash(avy.weak_layer_cm)} cm`;
  // Red flags have three states: no list reads "not answered", an empty list joins to an empty
  // text and so reads "none", and a filled list is spelled out.
  return [
    [`Slope (${source})`, `${degrees(avy.slope_measured_deg)} vs DEM ${degrees(demDeg)}`],
    ['Column test', avy.test === 'none' ? 'none' : result],
    ['Red flags', avy.flags ? avy.flags.join(', ') || 'none' : 'not answered'],
  ];
}

export function receiptLines(report: FieldReport): readonly Line[] {
  switch (report.kind) {
    case 'snow':
      return snowLines(report.snow, report.model.depth_cm);
    case 'avy_nosigns':
      return [
        ['You saw', 'no signs of instability'],
        ['Column test', report.avy.dug ? 'dug' : 'none dug'],
      ];
    case 'avy_slid': {
      const { size, when, where, trigger } = report.avy;
      return [
        ['Size', size],
        ['When', when],
        ['Where', where],
        ['Trigger', trigger ?? 'not given'],
      ];
    }
    case 'avy_test':
      return testLines(report.avy, report.dem?.slope_deg);
  }
}

const isNice = (report: FieldReport) =>
  report.kind === 'snow' &&
  [report.snow.you_cm, report.snow.lo_cm, report.snow.hi_cm, report.snow.pow_cm].includes(69);

/** Where the report is now, and for how long. */
export function savedText({ report, isSent, isKept }: Receipt, isSendingOn: boolean): string {
  // Sent is asked first, because once that is so, whether the device keeps a copy no longer
  // changes the text.
  if (isSent)
    return isNice(report) ? '69 cm. Nice.' : 'Sent. Thanks, it goes into the training data.';
  if (!isKept) {
    return `This browser lets nothing be stored: the report lasts until you close this page.${isSendingOn ? ' It will send when the link is back.' : ''}`;
  }
  return isSendingOn
    ? 'Saved on this phone. It will send when the link is back.'
    : 'Saved on this phone. Sending is not switched on yet.';
}
