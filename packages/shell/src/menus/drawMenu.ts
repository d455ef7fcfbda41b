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
    const inner = item.items ? `<div class="menu">${item.items.map(row).join('')}</div>` : '';
    const state = item.enabled ? 'tabindex="-1"' : 'aria-disabled="true"';
    return `<div class="item" role="menuitem" ${state} data-index="${item.items ? '' : item.index}">
      <i>${item.checked ? '✓' : ''}</i><span>${safe(item.label)}</span><kbd>${item.items ? '›' : safe(item.key)}</kbd>${inner}</div>`;
  };
  const host = page.document.createElement('div');
  host.style.cssText = 'position:fixed;inset:0;z-index:2147483647';
  const root = host.attachShadow({ mode: 'closed' });
  root.innerHTML = `<style>
    .ground { position: absolute; inset: 0; }
    .menu { position: absolute; min-width: 168px; padding: 4px; border-radius: 10px; background: var(--raised, Canvas); color: var(--ink, CanvasText);
      box-shadow: var(--lift-pop, 0 4px 16px #0004); font: 12px/1.3 var(--font-sans, system-ui, sans-serif); outline: none; cursor: default; user-select: none; }
    .item { position: relative; display: flex; gap: 8px; align-items: center; height: 26px; padding: 0 8px 0 4px; border-radius: 6px; outline: none; }
    .item[aria-disabled] { color: var(--ink-off, GrayText); } .item:not([aria-disabled]):is(:hover, :focus) { background: var(--hover, #8883); }
    i { width: 12px; font-style: normal; } span { flex: 1; white-space: nowrap; } kbd { font: inherit; color: var(--ink-3, GrayText); }
    hr { margin: 4px 8px; border: 0; border-top: 1px solid var(--line, #8884); } h6 { margin: 6px 8px 2px 24px; font: inherit; color: var(--ink-3, GrayText); }
    .item > .menu { display: none; left: calc(100% - 4px); top: -4px; } .item:is(:hover, :focus-within) > .menu { display: block; }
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
    const pick = (item: MenuElement | null | undefined) => {
      if (item?.dataset.index && item.matches('[tabindex]')) leave(Number(item.dataset.index));
    };
    root.addEventListener('click', ({ target }) =>
      target.closest('.menu') ? pick(target.closest('.item')) : leave(-1),
    );
    root.addEventListener('keydown', (event) => {
      event.stopPropagation();
      const items = [
        ...root.querySelectorAll('.menu:not(.item .menu) > [tabindex], .item:focus-within > .menu > [tabindex]'),
      ];
      const now = items.findIndex((item) => item.matches(':focus'));
      if (event.key === 'Escape') return leave(-1);
      if (event.key === 'Enter' || event.key === ' ') return pick(items[now]);
      if (event.key === 'ArrowRight') return items.find((item) => item.matches('.item:focus > .menu > *'))?.focus();
      if (event.key === 'ArrowLeft') return items[now]?.closest('.menu')?.closest('.item')?.focus();
      const step = event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0;
      if (!step) return;
      event.preventDefault();
      items.at(now < 0 && step < 0 ? -1 : (now + step) % items.length)?.focus();
    });
  });
}
