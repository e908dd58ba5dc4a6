// Topo or Satellite: the one owner of that choice, with its buttons wherever the page wants them.
import { h } from '../core/dom.ts';
import { t } from '../core/language/i18n.ts';
import type { Runtime } from '../core/runtime.ts';
import type { Background, BackgroundControl } from '../map/ports/background.ts';
import { isBackground, startBackground } from './background-rules.ts';
import { BACKGROUND, layerOptions } from './layer-tables.ts';

export const BG_KEY = 'brelkan.bg';
export const OLD_BG_KEY = 'brelkan.imagery';
const PICK_KEY = 'brelkan.bg.pick';

export interface BackgroundOptions {
  readonly hosts: readonly (HTMLElement | null | undefined)[];
  readonly runtime: Pick<Runtime, 'local' | 'tab'>;
  /** The address's keys as the page was opened. */
  readonly query: Pick<URLSearchParams, 'get'>;
  /** Changes the view's part of the address. */
  writeUrl(change: (address: URL) => void): void;
  /** The choice has changed, and not by a silent call. */
  onChange(mode: Background): void;
  /** The automatic Topo came or went. */
  onShown(): void;
  /** Somebody has chosen pictures that show only from nearer by. */
  onTooFar(): void;
  /** The network is slow at start. */
  readonly slow?: boolean;
}

export function createBackgroundControl(options: BackgroundOptions): BackgroundControl {
  const { runtime, query, writeUrl, onChange, onShown, onTooFar } = options;
  const { local, tab } = runtime;
  const start = startBackground({
    stored: local.read(BG_KEY),
    storedOld: local.read(OLD_BG_KEY),
    query,
    pick: tab.read(PICK_KEY),
    isSlow: options.slow === true,
  });
  let { mode, isNetworkTopo } = start;
  let auto = false;

  const shown = () => (auto ? 'topo' : mode);

  const groups = options.hosts.flatMap((host) => {
    if (!host) return [];
    const group = h('div', 'img-seg', ...layerOptions(BACKGROUND, 'bg'));
    group.role = 'group';
    group.ariaLabel = t('Background');
    group.style.setProperty('--n', '2');
    group.addEventListener('click', ({ target }) => {
      const button = (target as Element).closest<HTMLElement>('[data-bg]');
      if (!isBackground(button?.dataset.bg)) return;
      set(button.dataset.bg);
      if (mode !== shown()) onTooFar();
    });
    host.replaceChildren(group);
    return [group];
  });

  function paint(): void {
    const value = shown();
    for (const group of groups) {
      group.dataset.mode = value;
      group.style.setProperty('--i', value === 'topo' ? '0' : '1');
      for (const button of group.querySelectorAll<HTMLElement>('[data-bg]')) {
        const isOn = button.dataset.bg === value;
        button.classList.toggle('on', isOn);
        button.ariaPressed = String(isOn);
      }
    }
  }

  function syncUrl(): void {
    writeUrl(({ searchParams }) => {
      searchParams.delete('imagery');
      if (mode === 'topo' && !isNetworkTopo) searchParams.set('bg', mode);
      else searchParams.delete('bg');
    });
  }

  function set(next: Background, { silent = false, keep = true } = {}): void {
    if (!isBackground(next)) return;
    if (!silent) tab.write(PICK_KEY, next);
    if (next === mode) {
      // The Topo that the network chose becomes the reader's own choice.
      if (isNetworkTopo && !silent) {
        isNetworkTopo = false;
        syncUrl();
      }
      return;
    }
    mode = next;
    isNetworkTopo = false;
    if (keep) local.write(BG_KEY, next);
    syncUrl();
    paint();
    if (!silent) onChange(next);
  }

  paint();
  syncUrl();

  return {
    get mode() {
      return mode;
    },
    get shown() {
      return shown();
    },
    get auto() {
      return auto;
    },
    set,
    syncUrl,
    setAuto(on) {
      if (on === auto) return;
      auto = on;
      paint();
      onShown();
    },
    startSlow() {
      if (mode === 'topo' || start.isNamed || isBackground(tab.read(PICK_KEY))) return false;
      mode = 'topo';
      isNetworkTopo = true;
      paint();
      syncUrl();
      onChange(mode);
      return true;
    },
  };
}
