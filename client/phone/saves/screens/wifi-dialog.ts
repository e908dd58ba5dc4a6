// Asks before a download that the person started uses a connection that may cost.
import { h } from '../../../core/dom.ts';
import { button } from '../../button.ts';
import { fmtBytes } from '../../index/budget.ts';
import type { DownloadJob } from '../../records.ts';
import type { Connection } from '../queue/connection.ts';
import { floatingPlace } from './floating.ts';

export interface WifiDialog {
  /** In place of one that is open. */
  show(job: DownloadJob, connection: Connection): void;
  close(): void;
}

export function wifiQuestion(
  { estimateBytes }: Pick<DownloadJob, 'estimateBytes'>,
  { type, metered }: Connection,
): string {
  const size = estimateBytes ? ` (about ${fmtBytes(estimateBytes)})` : '';
  return `${leadOf(type, metered)} Download now${size} or wait for Wi-Fi?`;
}

function leadOf(type: Connection['type'], metered: boolean): string {
  if (type === 'cellular') return 'You are on mobile data.';
  if (type === 'none') return 'There is no network connection.';
  if (type === 'unknown') return "This app can't tell if you're on Wi-Fi.";
  return metered ? 'This Wi-Fi looks metered (a phone hotspot).' : 'You are on Wi-Fi.';
}

export function createWifiDialog(actions: {
  downloadNow(id: string): void;
  wait(): void;
}): WifiDialog {
  const place = floatingPlace('vmWifiDialog');

  return {
    close: place.close,
    show(job, connection) {
      const now = button('Download now', 'btn main', () => actions.downloadNow(job.id));
      now.id = 'wifiNow';
      const wait = button('Wait for Wi-Fi', 'btn', () => {
        place.close();
        actions.wait();
      });
      wait.id = 'wifiWait';
      const question = h('p', '', wifiQuestion(job, connection));
      question.role = 'alert'; // read out as it comes
      const box = place.show(question, h('div', 'actions', now, wait));
      box.role = 'alertdialog';
      box.ariaLabel = 'Download on this connection?';
    },
  };
}
