// A box for developers that tells how well the view has got what it wants.
import { h } from '../../core/dom.ts';
import type { Net } from '../../core/net/net.ts';
import type { MercReport } from '../../merc/scene/report.ts';
import type { ShellContext } from '../shell-context.ts';
import { lodText } from './lod-text.ts';

const QUIET_MS = 400;

export function installLodReadout(
  { map, runtime }: Pick<ShellContext, 'map' | 'runtime'>,
  net: Pick<Net, 'on' | 'files'>,
): void {
  const box = h('pre', 'g-read');
  box.style.cssText =
    'position:fixed;z-index:20;left:8px;bottom:8px;max-width:calc(100vw - 16px);margin:0;padding:8px;white-space:pre-wrap;font:11px/14px var(--mono);pointer-events:none';
  document.body.append(box);
  let cancel: (() => void) | undefined;

  function paint(): void {
    const report = map.view.report({ cols: 40, rows: 30, worst: 4 }) as MercReport | null;
    if (report) box.textContent = lodText(report, net.files.size);
    else paintSoon(); // its code is on its way, or the range
  }

  function paintSoon(): void {
    cancel?.();
    cancel = runtime.after(QUIET_MS, paint);
  }
  net.on(paintSoon);
  map.onCameraChange(paintSoon);
}
