// A build that lies one folder below the site notices when a newer one has been uploaded.
import { t } from '../../core/language/i18n.ts';
import type { ShellContext } from '../shell-context.ts';

interface BuildFile {
  readonly id?: string;
  readonly built?: string;
}

export async function checkBuild({ $, roots, runtime, neighbours }: ShellContext): Promise<void> {
  if (roots.SITE === '.' || neighbours.phone.bundledPage()) return;
  const running = document.querySelector<HTMLMetaElement>('meta[name=build]')?.content || 'dev';
  const answer: BuildFile | null = await fetch(`./build.json?t=${runtime.nowMs()}`, {
    cache: 'no-store',
  })
    .then((got) => (got.ok ? got.json() : null))
    .catch(() => null);
  const stamp = $('buildStamp');
  stamp.hidden = false;
  if (!answer?.id || answer.id === running) {
    const own = `beta ${running}`;
    const when = answer?.built;
    stamp.textContent = when ? `${own} · ${t('uploaded {when}', { when })}` : own;
    return;
  }
  const once = `buildReload:${answer.id}`;
  // Without a note that outlives the reload, it would never end.
  if (runtime.tab.read(once) === null && runtime.tab.write(once, '1')) {
    location.reload();
    return;
  }
  stamp.textContent = `beta ${running} · ${t('newer build {id} is up, reload to get it', { id: answer.id })}`;
}
