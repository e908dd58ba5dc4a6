// The card of a webcam: its picture, those of earlier today, and the way to see the map as the camera does.
import './webcam-card.css';
import { fmtDate } from '../../core/days/dates.ts';
import { hhmm } from '../../core/days/vienna-clock.ts';
import { h, outsideLink } from '../../core/dom.ts';
import { number, t } from '../../core/language/i18n.ts';
import { fmtH } from '../../core/language/measures.ts';
import { whenOnline } from '../../core/net/netcache.ts';
import type { Clock } from '../../core/runtime.ts';
import type { WebcamSite } from '../../core/services.ts';
import { isSpecificSourceUrl } from '../../core/source-links.ts';
import { whileSeen } from '../../core/while-seen.ts';
import { compass8 } from '../../geo/compass.ts';
import { factRows } from '../cards/card-parts.ts';
import type { SignCard } from '../signs/sign-layer.ts';
import { afterFailure, choose, LIVE, type ShownPicture } from './shown-picture.ts';
import { createTimeStrip } from './time-strip.ts';
import { asOf, camSource, type DayMinute, localClock, webcamSrc } from './webcam-pictures.ts';
import type { WebcamRecord } from './webcam-record.ts';
import { foldingFacts } from './webcam-sheet.ts';

const MINUTE_MS = 60_000;
const RENEW_MS = 10 * MINUTE_MS;
/** An older live picture tells its time. */
const LIVE_MIN = 15;

export interface WebcamCardHost {
  readonly clock: Pick<Clock, 'after' | 'nowMs'>;
  readonly network: WebcamSite | undefined;
  /** Turns the map into what the camera sees. */
  matchView(cam: WebcamRecord): void;
  close(): void;
  /** The page has no network, whatever the camera does. */
  isOffline(): boolean;
}

export function webcamCard(
  cam: WebcamRecord,
  { clock, network, matchView, close, isOffline }: WebcamCardHost,
): SignCard {
  const source = camSource(cam, network);
  const label = source.label || t('the webcam operator');
  const hasSizes = source.root !== '';
  let shown = LIVE;
  const minuteNow = () => Math.floor(clock.nowMs() / MINUTE_MS);
  /** In which the live picture was asked for. */
  let liveMinute = minuteNow();
  const life = new AbortController();

  const caption = h('small');
  caption.ariaLive = 'polite';
  const image = h('img');
  image.alt = t('{title}: webcam picture', { title: cam.title });
  image.decoding = 'async';
  image.referrerPolicy = 'no-referrer-when-downgrade';
  /** One for all: where a link is dead, each look would leave a request behind, and soon there is room for no other. */
  const newer = h('img');
  newer.referrerPolicy = image.referrerPolicy;
  let newerMinute = 0;
  const words = h('p');
  const size = h('button', 'round', h('i', 'i i-full'));
  const figure = h('div', 'cam-picture', image, h('i', 'spinner'), words, size);
  const strip = hasSizes
    ? createTimeStrip(clock, (time) => {
        if (!time) liveMinute = minuteNow();
        show(choose(shown, time));
      })
    : null;

  const match = h('button', 'btn main', t('Match webcam view'));
  const facts = foldingFacts(
    [
      ...factRows([
        [t('elevation'), fmtH(cam.elevation)],
        [t('looking'), bearing(cam.azimuth)],
      ]),
      h('div', 'ovc-buttons', match, pageLink(cam.url, label)),
      h('p', 'ovc-src', sourceWords(label, hasSizes)),
    ],
    close,
  );

  function missingWords(sel: DayMinute | null): string {
    if (isOffline()) return t('Webcams need a network connection');
    return sel
      ? t('no picture at {time}', { time: hhmm(sel.mins) })
      : t('this webcam is offline right now');
  }

  function addressOf({ sel, big, isPlain }: ShownPicture, minute: number): string {
    const address = webcamSrc(cam, source, sel, big);
    return sel || isPlain ? address : asOf(address, minute);
  }

  /** The same picture is never asked for twice in a row. */
  function show(next: ShownPicture): void {
    shown = next;
    const { sel, big, isGone } = shown;
    const src = addressOf(shown, liveMinute);
    if (isGone) {
      figure.classList.remove('busy');
      image.removeAttribute('src'); // whoever chooses it again asks again
    } else if (image.getAttribute('src') !== src) {
      figure.classList.add('busy');
      image.src = src;
    }
    image.hidden = isGone;
    words.hidden = !isGone;
    words.textContent = missingWords(sel);
    const isLive = !sel && (isGone || Math.abs(minuteNow() - liveMinute) < LIVE_MIN);
    const time = sel ?? localClock(MINUTE_MS * liveMinute, clock.nowMs());
    const said = isLive
      ? t('live now')
      : [hhmm(time.mins), dayOf(time), t('Innsbruck time')].join(' · ');
    // A text that is written anew is read out anew.
    if (caption.textContent !== said) caption.textContent = said;
    figure.classList.toggle('big', big);
    size.ariaPressed = String(big);
    size.title = t(big ? 'smaller picture' : 'larger picture, higher resolution');
    size.ariaLabel = size.title;
    strip?.paint(shown);
  }

  /** Whoever looks at the live picture keeps it until a newer one is there. */
  function renew(): void {
    if (shown.sel) return;
    show(shown);
    if (shown.isPlain) return;
    newerMinute = minuteNow();
    newer.src = addressOf(shown, newerMinute);
  }

  newer.addEventListener('load', () => {
    if (shown.sel || newerMinute < liveMinute) return;
    liveMinute = newerMinute;
    show({ ...shown, isGone: false });
  });
  image.addEventListener('load', () => figure.classList.remove('busy'));
  image.addEventListener('error', () =>
    // Nothing is known of a picture that nobody could ask for.
    show(isOffline() ? { ...shown, isGone: true } : afterFailure(shown, hasSizes)),
  );
  size.addEventListener('click', () => show({ ...shown, big: !shown.big }));
  match.addEventListener('click', () => {
    show({ ...shown, big: true });
    facts.fold();
    figure.scrollIntoView({ block: 'end' });
    matchView(cam);
  });

  show(LIVE);
  return {
    heading: t('Webcam'),
    floats: true,
    head: h('div', 'ovc-head cam-head', facts.grab, h('h2', '', cam.title), caption),
    more: [figure, ...(strip ? [strip.element] : []), facts.element],
    opened() {
      whileSeen(RENEW_MS, renew, { clock, signal: life.signal });
      life.signal.addEventListener('abort', whenOnline(renew));
    },
    ended: () => life.abort(),
  };
}

const dayOf = ({ day }: DayMinute) =>
  fmtDate(day.replaceAll('/', '-'), { day: 'numeric', month: 'short' });

function bearing(azimuth: number): string {
  if (!Number.isFinite(azimuth)) return '–';
  return `${number(Math.round(azimuth))}° (${t(compass8(azimuth))})`;
}

const pageLink = (url: string, label: string): HTMLElement | null =>
  isSpecificSourceUrl(url)
    ? outsideLink(url, t('Open on {label}', { label }), 'ovc-btn btn')
    : null;

const sourceWords = (label: string, hasArchive: boolean): string =>
  hasArchive
    ? t('Picture: {label}, shown live, or from its own archive (times are Innsbruck time).', {
        label,
      })
    : t('Picture: {label}, shown live.', { label });
