/** What the page needs of an item; `index` leads back to it. */
export interface DrawnItem {
  kind: string;
  label: string;
  key: string;
  enabled: boolean;
  checked: boolean;
  index: number;
  items?: DrawnItem[];
}

interface MenuElement {
  attachShadow(options: { mode: 'closed' }): MenuElement;
  innerHTML: string;
  style: Record<string, string>;
  remove(): void;
  append(child: MenuElement): void;
  focus(): void;
  querySelectorAll(selector: string): Iterable<MenuElement>;
  getBoundingClientRect(): { width: number; height: number };
  closest(selector: string): MenuElement | null;
  dataset: Record<string, string | undefined>;
  addEventListener(
    type: string,
    hear: (event: { target: MenuElement; key: string; preventDefault(): void; stopPropagation(): void }) => void,
  ): void;
  matches(selector: string): boolean;
}
interface MenuPage {
  document: { createElement(name: string): MenuElement; documentElement: MenuElement };
  innerWidth: number;
  innerHeight: number;
}

/**
 * Draws a menu over the page and answers the index of the picked item, or -1. Runs in the watcher's world from this
 * function's source: it must not use anything outside itself.
 */
export function drawMenu(page: MenuPage, items: DrawnItem[], at: { x: number; y: number }): Promise<number> {
  const safe = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  const row = (item: DrawnItem): string => {
    if (item.kind === 'separator') return '<hr>';
    if (item.kind === 'header') return `<h6>${safe(item.label)}</h6>`;
    const sub = item.items ? `<div class="menu">${item.items.map(row).join('')}</div>` : '';
    const side = item.items ? '›' : safe(item.key);
    return `<button data-index="${item.index}" ${item.enabled ? '' : 'disabled'} ${item.items ? 'data-sub' : ''}><i>${item.checked ? '✓' : ''}</i><span>${safe(item.label)}</span><kbd>${side}</kbd>${sub}</button>`;
  };
  const host = page.document.createElement('div');
  host.style.cssText = 'position:fixed;inset:0;z-index:2147483647';
  const root = host.attachShadow({ mode: 'closed' });
  root.innerHTML = `<style>
    .ground { position: absolute; inset: 0; }
    .menu { position: absolute; min-width: 168px; padding: 4px; border-radius: 10px; background: var(--raised, Canvas); color: var(--ink, CanvasText);
      box-shadow: var(--lift-pop, 0 4px 16px #0004); font: 12px/1.3 inherit; outline: none; }
    button { position: relative; display: flex; width: 100%; gap: 8px; align-items: center; height: 26px; padding: 0 8px 0 4px; border: 0; border-radius: 6px;
      background: none; color: inherit; font: inherit; text-align: left; }
    button:disabled { color: var(--ink-off, GrayText); } button:is(:hover, :focus-visible):enabled { background: var(--hover, #8883); outline: none; }
    i { width: 12px; font-style: normal; } span { flex: 1; white-space: nowrap; } kbd { font: inherit; color: var(--ink-3, GrayText); }
    hr { margin: 4px 8px; border: 0; border-top: 1px solid var(--line, #8884); } h6 { margin: 6px 8px 2px 24px; font: inherit; color: var(--ink-3, GrayText); }
    button > .menu { display: none; left: 100%; top: -4px; } button:is(:hover, :focus-within) > .menu { display: block; }
  </style><div class="ground"></div><div class="menu" tabindex="-1">${items.map(row).join('')}</div>`;
  page.document.documentElement.append(host);
  const [menu] = root.querySelectorAll('.menu') as unknown as [MenuElement];
  const { width, height } = menu!.getBoundingClientRect();
  menu!.style.left = `${Math.max(0, Math.min(at.x, page.innerWidth - width - 4))}px`;
  menu!.style.top = `${Math.max(0, Math.min(at.y, page.innerHeight - height - 4))}px`;
  menu!.focus();
  return new Promise((done) => {
    const leave = (index: number) => {
      host.remove();
      done(index);
    };
    root.addEventListener('click', ({ target }) => {
      const button = target.closest('button');
      if (!button) target.closest('.menu') || leave(-1);
      else if (button.dataset.sub === undefined) leave(Number(button.dataset.index));
    });
    root.addEventListener('keydown', (event) => {
      event.stopPropagation();
      if (event.key === 'Escape') leave(-1);
      const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
      if (!step) return;
      event.preventDefault();
      const buttons = [...root.querySelectorAll('.menu > button:enabled')];
      const now = buttons.findIndex((button) => button.matches(':focus'));
      buttons.at((now + step + (now < 0 && step < 0 ? 1 : 0)) % buttons.length)?.focus();
    });
  });
}
