import type { PageElement, PageEvent, PageWorld } from './pageWorld.ts';

/** What the page's watcher tells; `input` is a `PageInput`. */
export type PageNews =
  | { news: 'input'; input: object }
  | { news: 'newWindow'; url: string }
  | { news: 'menuKey'; key: string }
  | { news: 'focus'; focused: boolean }
  | { news: 'fullscreen'; full: boolean }
  | { news: 'resize' };

/**
 * Runs in a world of its own in every frame, out of the page's reach, from this function's source: it must not use
 * anything outside itself. `tell` is a binding that only this world has.
 */
export function watchPage(
  world: PageWorld & { setMenuKeys?: (keys: string[]) => void; pointerPlace?: { x: number; y: number } },
  tell: (news: string) => void,
  isTop: boolean,
) {
  const say = (news: PageNews) => tell(JSON.stringify(news));
  const buttons = ['left', 'middle', 'right'];
  const inputTypes: Record<string, string> = {
    mousedown: 'mouseDown',
    mouseup: 'mouseUp',
    keydown: 'rawKeyDown',
    click: 'click',
  };
  const textField =
    'input:not([type=button],[type=checkbox],[type=radio],[type=range],[type=color],[type=file]), textarea, [role=textbox]';
  const onMac = /Mac/.test((globalThis as unknown as { navigator: { platform: string } }).navigator.platform);
  let menuKeys = new Set<string>();
  world.setMenuKeys = (keys) => (menuKeys = new Set(keys));

  const elementOf = (event: PageEvent) => event.composedPath().find((one) => typeof one.closest === 'function');
  const inText = (element?: PageElement) => Boolean(element?.isContentEditable || element?.closest?.(textField));

  function hearInput(event: PageEvent) {
    if (!event.isTrusted) return;
    const element = elementOf(event);
    const control = element?.closest?.('[data-microphone-control], [data-camera-control]');
    const input: Record<string, unknown> = {
      type: inputTypes[event.type],
      control: event.ctrlKey,
      shift: event.shiftKey,
      alt: event.altKey,
      meta: event.metaKey,
    };
    if (event.type === 'keydown')
      Object.assign(input, { key: event.key, repeat: event.repeat, inText: inText(element) });
    else {
      input.button = buttons[event.button];
      world.pointerPlace = { x: event.clientX, y: event.clientY };
    }
    if (event.type === 'click' && control) {
      input.device = control.hasAttribute('data-microphone-control')
        ? 'microphone'
        : control.getAttribute('data-camera-control') === 'sound'
          ? 'cameraSound'
          : 'camera';
    }
    say({ news: 'input', input });
  }
  for (const type of Object.keys(inputTypes)) world.addEventListener(type, hearInput, { capture: true, passive: true });

  /** Last of all listeners, so that the page's own keys and links come first. */
  function keepKey(event: PageEvent) {
    const command = onMac ? event.metaKey : event.ctrlKey;
    const named = [
      command && 'Command',
      onMac && event.ctrlKey && 'Control',
      event.altKey && 'Alt',
      needsShift(event) && 'Shift',
      nameOf(event),
    ];
    const pressed = named.filter(Boolean).join('+');
    const isFree = event.isTrusted && !event.defaultPrevented;
    if (isFree && menuKeys.has(pressed)) {
      event.preventDefault();
      return say({ news: 'menuKey', key: pressed });
    }
    // The browser's own shortcuts open tabs, print, search or leave the page; those of text fields stay.
    const editing =
      /^(Key[ACVXYZ]|Arrow.*|Home|End|Backspace|Delete|Insert|Enter|Space|Tab)$/.test(event.code) &&
      !(event.altKey && /^Arrow(Left|Right)$/.test(event.code));
    const browserKey = command || (event.altKey && !onMac) || /^F\d+$/.test(event.key);
    const typesLetter = event.ctrlKey && event.altKey; // AltGr
    if (!browserKey || typesLetter || (editing && event.code !== 'Tab')) return;
    event.preventDefault();
    // Frames of other sites are not told the menu's keys; the shell looks them up.
    if (isFree && !isTop) say({ news: 'menuKey', key: pressed });
  }
  /** Signs are named as typed, whichever keyboard wants Shift for them. */
  const needsShift = ({ shiftKey, key }: PageEvent) =>
    shiftKey && (key.length > 1 || key.toLowerCase() !== key.toUpperCase());
  function nameOf({ code, key }: PageEvent) {
    if (/^Key[A-Z]$/.test(code) && !/^[a-z]$/i.test(key)) return code.slice(3); // a keyboard of other letters
    return key === ' ' ? 'Space' : key === '+' || key === '=' ? 'Plus' : key.length === 1 ? key.toUpperCase() : key;
  }
  // This script runs before the page's, whose listeners on the window would else come after it.
  function goLast() {
    world.removeEventListener('keydown', keepKey);
    world.addEventListener('keydown', keepKey);
  }
  world.addEventListener('keydown', goLast, { capture: true });

  function keepLink(event: PageEvent) {
    const link = elementOf(event)?.closest?.('a[href], area[href]');
    if (!link?.href || event.defaultPrevented || link.hasAttribute('download')) return;
    const leaves =
      event.button === 1 ||
      event.ctrlKey ||
      event.metaKey ||
      event.shiftKey ||
      !/^(|_self|_top|_parent)$/.test(link.target ?? '');
    if (!leaves && /^(https?|blob|data|javascript|about):/.test(link.href)) return;
    event.preventDefault();
    say({ news: 'newWindow', url: link.href });
  }
  world.addEventListener('contextmenu', (event) => event.preventDefault());

  // Zooming by wheel comes with a held key; a listener that is always there would make all scrolling wait for it.
  const keepZoom = (event: PageEvent) => event.ctrlKey && event.preventDefault();
  world.addEventListener(
    'keydown',
    ({ key }) => key === 'Control' && world.addEventListener('wheel', keepZoom, { passive: false }),
  );
  world.addEventListener('keyup', ({ key }) => key === 'Control' && world.removeEventListener('wheel', keepZoom));

  if (!isTop) return;
  // A frame's links are its sandbox's business.
  world.addEventListener('click', keepLink);
  world.addEventListener('auxclick', keepLink);
  let focused: boolean | undefined;
  const lookAtFocus = () => {
    if (focused === world.document.hasFocus()) return;
    focused = !focused;
    say({ news: 'focus', focused });
  };
  // A frame of another site takes the focus without the page hearing when it leaves the window.
  world.setInterval(lookAtFocus, 500);
  for (const type of ['focus', 'blur']) world.addEventListener(type, () => void world.setTimeout(lookAtFocus, 0));
  world.addEventListener('resize', () => say({ news: 'resize' }));
  world.addEventListener(
    'fullscreenchange',
    () => say({ news: 'fullscreen', full: Boolean(world.document.fullscreenElement) }),
    { capture: true },
  );

  // The browser asks for leave when the window closes, but also when the page loads anew.
  let loadsAnew = false;
  world.navigation?.addEventListener('navigate', ({ hashChange, downloadRequest }) => {
    loadsAnew = !hashChange && !downloadRequest;
    world.setTimeout(() => (loadsAnew = false), 0);
  });
  world.addEventListener('beforeunload', (event) => loadsAnew || event.preventDefault());
}
