/** What the page needs of an item; `index` leads back to it. */
export interface DrawnItem {
  kind: string;
  label: string;
  key: string;
  enabled: boolean;
  checked: boolean;
  /**
   * Position in the flat list of the menu's items, which is the number drawMenu answers when this
   * row is picked. A row with a submenu opens it instead, so its index is never answered.
   */
  index: number;
  items?: DrawnItem[];
}

interface MenuElement {
  attachShadow(options: { mode: 'closed' }): MenuElement;
  innerHTML: string;
  style: Record<string, string>;
  remove(): void;
  append(child: MenuElement): void;
  focus(options?: { preventScroll: boolean }): void;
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
  document: {
    createElement(name: string): MenuElement;
    documentElement: MenuElement;
    activeElement: MenuElement | null;
    fullscreenElement: MenuElement | null;
  };
  getSelection(): Record<'anchorNode' | 'anchorOffset' | 'focusNode' | 'focusOffset', unknown> & {
    setBaseAndExtent(...ends: unknown[]): void;
  };
  /** Leaves the menu that is open: there is one at a time. */
  leaveMenu?: (index: number) => void;
  innerWidth: number;
  innerHeight: number;
}

/**
 * Draws a menu over the page and answers the index of the picked item, or -1. Runs in the watcher's world from this
 * function's source: it must not use anything outside itself.
 */
export function drawMenu(page: MenuPage, items: DrawnItem[], at: { x: number; y: number }): Promise<number> {
  // Labels and keys are put into innerHTML, so the signs that could start a tag or end an
  // attribute become character references: "Cut & Paste" goes in as "Cut &#38; Paste" and shows as
  // typed.
  const safe = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
  // A submenu is drawn inside its parent's row, so the parent still counts as holding the focus
  // while a row of the submenu has it, and the :focus-within rules keep the submenu open. Only
  // enabled rows get a tabindex; the selectors below rely on that to pass over disabled rows,
  // headers and separators.
  const row = (item: DrawnItem): string => {
    if (item.kind === 'separator') return '<hr>';
    if (item.kind === 'header') return `<h6>${safe(item.label)}</h6>`;
    const inner = item.items ? `<div class="menu">${item.items.map(row).join('')}</div>` : '';
    const state = item.enabled ? 'tabindex="-1"' : 'aria-disabled="true"';
    // An empty data-index marks a row that has a submenu. Index 0 is written as the text "0",
    // which still counts as true when pick tests it.
    return `<div class="item" role="menuitem" ${state} data-index="${item.items ? '' : item.index}">
      <i>${item.checked ? '✓' : ''}</i><span>${safe(item.label)}</span><kbd>${item.items ? '›' : safe(item.key)}</kbd>${inner}</div>`;
  };
  const host = page.document.createElement('div');
  host.style.cssText = 'position:fixed;inset:0;z-index:2147483647';
  // The shadow root keeps the page's style rules off the menu and the menu's own rules off the
  // page.
  const root = host.attachShadow({ mode: 'closed' });
  root.innerHTML = `<style>
    .ground { position: absolute; inset: 0; }
    .menu { position: absolute; min-width: 168px; width: max-content; padding: 4px; border-radius: 10px; background: var(--raised, Canvas); color: var(--ink, CanvasText);
      box-shadow: var(--lift-pop, 0 4px 16px #0004); font: 12px/1.3 var(--face, system-ui, sans-serif); outline: none; cursor: default; user-select: none; }
    .item { position: relative; display: flex; gap: 8px; align-items: center; height: 26px; padding: 0 8px 0 4px; border-radius: 6px; outline: none; }
    .item[aria-disabled] { color: var(--ink-off, GrayText); } .item:focus-within { background: var(--hover, #8883); }
    i { width: 12px; font-style: normal; } span { flex: 1; white-space: nowrap; } kbd { font: inherit; color: var(--ink-3, GrayText); }
    hr { margin: 4px 8px; border: 0; border-top: 1px solid var(--line, #8884); } h6 { margin: 6px 8px 2px 24px; font: inherit; color: var(--ink-3, GrayText); }
    .item > .menu { display: none; left: calc(100% - 4px); top: -4px; } .item:focus-within > .menu { display: block; }
  </style><div class="ground"></div><div class="menu" tabindex="-1">${items.map(row).join('')}</div>`;
  // An earlier menu must leave before the focus and selection are read. It answers -1 to its
  // caller and gives both back to the page; otherwise the old menu's host would be remembered as
  // what had the focus.
  page.leaveMenu?.(-1);
  const before = page.document.activeElement;
  const selection = page.getSelection();
  // The ends are copied out now because the selection object is live and may change once the menu
  // takes the focus.
  const { anchorNode, anchorOffset, focusNode, focusOffset } = selection;
  // What is shown full screen hides everything outside it.
  (page.document.fullscreenElement ?? page.document.documentElement).append(host);
  const [menu] = root.querySelectorAll('.menu') as unknown as [MenuElement];
  // The size can be measured only after the host has been appended, as a detached element has
  // none.
  const { width, height } = menu.getBoundingClientRect();
  // Keeps the menu 4 pixels inside the right edge: at x 700 in a window 800 wide, a menu 200 wide
  // starts at 596. If the window is narrower than the menu, 0 wins and the left side stays in
  // view.
  menu.style.left = `${Math.max(0, Math.min(at.x, page.innerWidth - width - 4))}px`;
  menu.style.top = `${Math.max(0, Math.min(at.y, page.innerHeight - height - 4))}px`;
  menu.focus();
  return new Promise((done) => {
    /** Cut, Paste and Undo act on what had the focus and was selected, and the person writes on there. */
    const leave = (index: number) => {
      delete page.leaveMenu;
      host.remove();
      before?.focus({ preventScroll: true });
      // These two keep their own selection.
      if (anchorNode && !before?.matches('input, textarea'))
        selection.setBaseAndExtent(anchorNode, anchorOffset, focusNode, focusOffset);
      done(index);
    };
    page.leaveMenu = leave;
    // Takes the list's own rows only, so the arrow keys don't wander into submenus.
    const rowsOf = (list: MenuElement) => [...list.querySelectorAll(':scope > .item[tabindex]')];
    const enter = (item: MenuElement) => [...item.querySelectorAll('.item[tabindex]')][0]?.focus();
    // A click on a disabled row, a header or a separator ends here and the menu stays open. A row
    // with a submenu passes the focus to its first enabled row.
    const pick = (item: MenuElement | null) => {
      if (!item?.matches('.item[tabindex]')) return;
      if (item.dataset.index) leave(Number(item.dataset.index));
      else enter(item);
    };
    // Focus serves as the highlight for mouse and keys alike, so the arrow keys go on from the row
    // last pointed at.
    root.addEventListener('mousemove', ({ target }) => target.closest('.item')?.focus());
    root.addEventListener('click', ({ target }) =>
      target.closest('.menu') ? pick(target.closest('.item')) : leave(-1),
    );
    // While the menu has the focus, keys stop here and do not bubble on to the page. With the
    // focus on the menu itself, now is -1: Down gives row 0 and Up gives the last row. Both wrap
    // round, so with three rows Down from 2 gives 0, and Up from 0 reads at(-1), the last. A list
    // without enabled rows yields undefined and nothing moves.
    root.addEventListener('keydown', (event) => {
      const { key, target } = event;
      event.stopPropagation();
      event.preventDefault();
      const list = target.closest('.menu')!;
      const rows = rowsOf(list);
      const now = rows.indexOf(target);
      if (key === 'Escape') leave(-1);
      else if (key === 'Enter' || key === ' ') pick(target);
      else if (key === 'ArrowRight') enter(target);
      else if (key === 'ArrowLeft') list.closest('.item')?.focus();
      else if (key === 'ArrowDown') rows[(now + 1) % rows.length]?.focus();
      else if (key === 'ArrowUp') rows.at(Math.max(now, 0) - 1)?.focus();
    });
  });
}
