// The countries' own aerial pictures, each with a switch in the menu. Read only when somebody wants them.
import { h } from '../../core/dom.ts';
import { listOf, parsed } from '../../core/foreign-json.ts';
import { t } from '../../core/language/i18n.ts';
import { loadModule } from '../../core/load-module.ts';
import { loadOnce } from '../../core/load-once.ts';
import { PRIMARY } from '../../ground/pictures/imagery.ts';
import type { ProviderModule } from '../../imagery-providers/imagery-provider.ts';
import { PROVIDER_MODULES } from '../../imagery-providers/index.ts';
import type { ShellContext } from '../shell-context.ts';

const KEY = 'brelkan.imagerySources';

const MODULES: Readonly<Record<(typeof PROVIDER_MODULES)[number], () => Promise<ProviderModule>>> =
  {
    austria: () => import('../../imagery-providers/austria.ts'),
    swisstopo: () => import('../../imagery-providers/swisstopo.ts'),
    italy_bz: () => import('../../imagery-providers/italy_bz.ts'),
    bavaria: () => import('../../imagery-providers/bavaria.ts'),
    bw: () => import('../../imagery-providers/bw.ts'),
    ign: () => import('../../imagery-providers/ign.ts'),
  };

/** Ids of the sources that are on. */
const keptSources = (text: string | null) =>
  new Set(listOf(parsed(text ?? '')).filter((id) => typeof id === 'string'));

export function createImagerySources(
  ctx: Pick<ShellContext, '$' | 'S' | 'runtime' | 'onSheetOpening'>,
) {
  const { $, S, runtime } = ctx;
  const chosen = keptSources(runtime.local.read(KEY));
  const loads = PROVIDER_MODULES.map((name) => loadOnce(() => loadModule(MODULES[name])));
  const listed = new Set<ProviderModule>();
  let isWanted = false;

  function draw(ids: ReadonlySet<string>): void {
    for (const { id, on } of S.imagery.extra) {
      if (on !== ids.has(id)) S.imagery.setProvider(id, !on);
    }
    S.merc?.syncProviders();
  }

  function switchOf(id: string, label: string): HTMLElement {
    const button = h('button', 'switch');
    button.role = 'switch';
    button.ariaLabel = label;
    const paint = () => {
      button.ariaChecked = String(chosen.has(id));
    };
    button.addEventListener('click', () => {
      if (!chosen.delete(id)) chosen.add(id);
      runtime.local.write(KEY, JSON.stringify([...chosen]));
      paint();
      draw(chosen);
    });
    paint();
    return h('label', 'row', h('span', '', label), button);
  }

  /** One that fails leaves the others, and is read again when somebody next asks. */
  async function loadImageryProviders(): Promise<void> {
    isWanted = true;
    let hasNew = false;
    for (const read of await Promise.allSettled(loads.map((load) => load()))) {
      if (read.status === 'rejected') console.warn('imagery source', read.reason);
      else if (!listed.has(read.value)) {
        listed.add(read.value);
        S.imagery.addProvider(read.value);
        hasNew = true;
      }
    }
    if (!hasNew) return;
    const { extra } = S.imagery;
    $('imageryList').replaceChildren(...extra.map(({ id, row }) => switchOf(id, t(row.label))));
    $('imageryRow').hidden = extra.length === 0;
    draw(chosen);
  }

  if (chosen.size) void loadImageryProviders();
  ctx.onSheetOpening('sheetMenu', () => void loadImageryProviders());

  return {
    loadImageryProviders,

    /** For a visit: the stored choice and its switches stay, and come back with the next press. */
    async preferImagery(id: string): Promise<void> {
      if (id === PRIMARY && !isWanted) return;
      await loadImageryProviders();
      if (id === PRIMARY) draw(new Set());
      else if (S.imagery.extra.some((source) => source.id === id)) draw(new Set([id]));
    },
  };
}
