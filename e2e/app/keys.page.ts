// A layer menu with buttons that can't be pressed for now.
import { cycle } from '../../client/app/keys/page-actions.ts';

const TERRAIN = {
  attribute: 'data-terrain',
  label: 'Terrain',
  names: { off: 'Off', slope: 'Slope', aspect: 'Aspect', landcover: 'Land cover' },
};

/** What is told and what is on after each of so many steps. */
export function steps(count: number, disabled: readonly string[]): string[] {
  const menu = document.createElement('div');
  menu.id = 'layerMenu';
  for (const terrain of Object.keys(TERRAIN.names)) {
    const button = document.createElement('button');
    button.dataset.terrain = terrain;
    button.disabled = disabled.includes(terrain);
    button.addEventListener('click', () => {
      for (const each of menu.children) each.classList.toggle('on', each === button);
    });
    menu.append(button);
  }
  document.body.replaceChildren(menu);
  return Array.from({ length: count }, () => {
    let told = '';
    cycle(TERRAIN, (text) => {
      told = text;
    });
    return `${told}, ${menu.querySelector<HTMLElement>('.on')?.dataset.terrain} is on`;
  });
}
