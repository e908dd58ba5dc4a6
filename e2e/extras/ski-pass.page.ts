// The menu's choice of a ski pass, with three passes.
import { browserRuntime } from '../../client/core/runtime.ts';
import { createPass } from '../../client/extras/passes/pass.ts';
import { createSkiPass, type SkiPass } from '../../client/extras/passes/ski-pass.ts';

const LISTED = [
  { id: 'zugspitz', file: '', name: 'Zugspitz Card', region: 'Bavaria', country: 'DE' },
  { id: 'free', file: '', name: 'Lifts without scanners', kind: 'lifts' },
  { id: 'gurgl', file: '', name: 'Hochgurgl Card', region: 'Tyrol', country: 'AT' },
];

const told: string[] = [];
let arePistesOn = true;
let skiPass: SkiPass;

export function build(): void {
  document.body.innerHTML = `<div id="sheet"><div id="row" hidden>
    <span class="pass-note"></span><div class="pass-pick"></div><p class="pass-info"></p>
    </div><button id="next">Next</button></div>`;
  document.getElementById('sheet')!.addEventListener('keydown', ({ key }) => {
    if (key === 'Escape') told.push('sheet closed');
  });
  skiPass = createSkiPass(
    {
      passRow: document.getElementById('row')!,
      runtime: browserRuntime,
      passes: {
        listPasses: async () => LISTED,
        async loadPass(id) {
          const listed = LISTED.find((pass) => pass.id === id);
          return listed ? createPass({ ...listed, ...(listed.kind && { lifts: [] }) }) : null;
        },
      },
      toast: (text) => told.push(text),
    },
    () => arePistesOn,
    (pass) => told.push(pass ? `drawn by ${pass.name}` : 'drawn as ever'),
  );
}

export const heard = () => told.splice(0);

export function switchPistes(on: boolean): void {
  arePistesOn = on;
  skiPass.pistesSwitched();
}

/** As a screen reader has it: the field, then the open list with a mark at the active choice. */
export function spoken(): string[] {
  const field = document.querySelector<HTMLInputElement>('[role=combobox]')!;
  const list = document.getElementById(field.getAttribute('aria-controls')!)!;
  const active = field.getAttribute('aria-activedescendant');
  const lines = [...list.querySelectorAll<HTMLElement>('[role=option], [role=group], p')].map(
    (line) => {
      const text = line.ariaLabel ?? line.textContent;
      return `${line.id && line.id === active ? '> ' : ''}${text}`;
    },
  );
  return [field.value, ...(field.ariaExpanded === 'true' ? lines : [])];
}

export const about = () => document.querySelector<HTMLElement>('.pass-info')!.textContent;
