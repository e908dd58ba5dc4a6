// The countries' own aerial pictures, each with a switch in the menu. Read only when somebody wants them.
import { h } from '../../core/dom.ts';
import { PRIMARY } from '../../ground/pictures/imagery.ts';
import type { ProviderModule } from '../../imagery-providers/imagery-provider.ts';
import type { ShellContext } from '../shell-context.ts';

const KEY = 'brelkan.imagerySources';

/** Ids of the sources that are on. */
function keptSources(text: string | null): Set<string> {
  try {
    const ids: unknown = JSON.parse(text ?? '[]');
    return new Set(Array.isArray(ids) ? ids.filter((id) => typeof id === 'string') : []);
  } catch {
    return new Set();
  }
}

/** One that fails leaves the others. */
async function readSources(): Promise<ProviderModule[]> {
  const { PROVIDER_MODULES } = await import('../../imagery-providers/index.ts');
  const reads = PROVIDER_MODULES.map(
    (name) => import(`../../imagery-providers/${name}.ts`) as Promise<ProviderModule>,
  );
  return (await Promise.allSettled(reads)).flatMap((read) => {
    if (read.status === 'fulfilled') return [read.value];
    console.warn('imagery source', read.reason);
    return [];
  });
}

export function createImagerySources(
  ctx: Pick<ShellContext, '$' | 'S' | 'runtime' | 'onSheetOpening'>,
) {
  const { $, S, runtime } = ctx;
  const chosen = keptSources(runtime.local.read(KEY));
  let loading: Promise<void> | undefined;

  function draw(ids: ReadonlySet<string>): void {
    for (const { id, on } of S.imagery.extra) {
      if (on !== ids.has(id)) S.imagery.setProvider(id, !on);
    }
    S.merc?.syncProviders();
  }

  function switchOf(id: string, label: string): HTMLElement {
    const button = h('button', 'switch');
    button.type = 'button';
    button.role = 'switch';
    button.ariaLabel = label;
    const paint = () => {
      button.ariaChecked = String(chosen.has(id));
      button.classList.toggle('on', chosen.has(id));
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

  async function register(): Promise<void> {
    const entries = (await readSources()).flatMap((each) => S.imagery.addProvider(each) ?? []);
    $('imageryList').replaceChildren(...entries.map(({ id, row }) => switchOf(id, row.label)));
    $('imageryRow').hidden = entries.length === 0;
    draw(chosen);
  }

  function loadImageryProviders(): Promise<void> {
    loading ??= register();
    return loading;
  }

  if (chosen.size) void loadImageryProviders();
  ctx.onSheetOpening('sheetMenu', () => void loadImageryProviders());

  return {
    loadImageryProviders,

    /** For a visit: the stored choice and its switches stay, and come back with the next press. */
    async preferImagery(id: string): Promise<void> {
      if (id === PRIMARY && !loading) return;
      await loadImageryProviders();
      if (id === PRIMARY) draw(new Set());
      else if (S.imagery.extra.some((source) => source.id === id)) draw(new Set([id]));
    },
  };
}
