// Asks before a download that the person started uses a connection that may cost.
import { button, h } from '../../../core/dom.ts';
import { t } from '../../../core/language/i18n.ts';
import { fmtBytes } from '../../index/budget.ts';
import type { DownloadJob } from '../../records.ts';
import type { Connection } from '../queue/connection.ts';
import { floatingPlace } from './floating.ts';

export interface WifiDialog {
  readonly isOpen: boolean;
  show(job: DownloadJob, connection: Connection): void;
  close(): void;
}

/**
 * Puts the lead for the connection before the question. An estimate that is absent or 0 leaves the
 * size out, so nobody is asked about "0 MB".
 */
export function wifiQuestion(
  { estimateBytes }: Pick<DownloadJob, 'estimateBytes'>,
  { type, metered }: Connection,
): string {
  const question = estimateBytes
    ? t('Download now (about {size}) or wait for Wi-Fi?', { size: fmtBytes(estimateBytes) })
    : t('Download now or wait for Wi-Fi?');
  return `${leadOf(type, metered)} ${question}`;
}

/**
 * The type is settled before `metered` is looked at: a metered mobile connection is still told as
 * mobile data, and only what is left over is told apart by `metered`.
 */
function leadOf(type: Connection['type'], metered: boolean): string {
  if (type === 'cellular') return t('You are on mobile data.');
  if (type === 'none') return t('There is no network connection.');
  if (type === 'unknown') return t("This app can't tell if you're on Wi-Fi.");
  return t(metered ? 'This Wi-Fi looks metered (a phone hotspot).' : 'You are on Wi-Fi.');
}

/**
 * One floating place serves each `show`, and `isOpen` and `close` speak for that same place.
 */
export function createWifiDialog(actions: {
  downloadNow(id: string): void;
  wait(): void;
}): WifiDialog {
  const place = floatingPlace('vmWifiDialog');

  return {
    // A getter, as a plain property would keep the value from when the dialog was made.
    get isOpen() {
      return place.isOpen;
    },
    close: place.close,
    show(job, connection) {
      // The press passes on the id of the job shown and leaves the place as it is; the other
      // button closes it first, then calls `wait`.
      const now = button(t('Download now'), 'btn main', () => actions.downloadNow(job.id));
      now.id = 'wifiNow';
      const wait = button(t('Wait for Wi-Fi'), 'btn', () => {
        place.close();
        actions.wait();
      });
      wait.id = 'wifiWait';
      // Each save has a question of its own.
      const question = h('div', '', h('h2', '', job.name), wifiQuestion(job, connection));
      question.role = 'alert'; // read out as it comes
      const box = place.show(question, h('div', 'actions', now, wait));
      box.role = 'alertdialog';
      box.ariaLabel = t('Download on this connection?');
    },
  };
}
