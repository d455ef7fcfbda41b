const KEYS = [
  ...['keydown', 'keypress', 'keyup', 'beforeinput', 'input', 'textInput'],
  ...['compositionstart', 'compositionupdate', 'compositionend', 'paste'],
];

/**
 * A film's script can take the focus, and with it what the person types into the page around it: a chat, a password. So the
 * frame takes no focus by itself, and no key reaches the film but while `mayType`. Runs before all scripts of the film, which
 * may change any function later: those that count are taken now.
 */
export function holdKeys(page: typeof globalThis & Window, mayType: () => boolean): void {
  const { apply } = page.Reflect;
  const { preventDefault, stopImmediatePropagation } = page.Event.prototype;
  const { blur } = page.HTMLElement.prototype;
  const { setAttribute, getAttribute } = page.Element.prototype;

  const hold = (event: Event) => {
    if (mayType()) return;
    apply(stopImmediatePropagation, event, []);
    apply(preventDefault, event, []);
  };
  for (const name of KEYS) page.addEventListener(name, hold, true);
  // Some ways to the focus are no function: labels, addresses, dialogs. A field that gets it so loses it at once.
  page.addEventListener(
    'focusin',
    ({ target }) => {
      if (!mayType() && target instanceof page.HTMLElement) apply(blur, target, []);
    },
    true,
  );
  for (const owner of [page, page.HTMLElement.prototype, page.SVGElement.prototype] as { focus: () => void }[]) {
    const { focus } = owner;
    const value = function (this: unknown, ...given: unknown[]) {
      if (mayType()) apply(focus, this, given);
    };
    Object.defineProperty(owner, 'focus', { value });
  }

  /** A page inside the film would have keys and a focus of its own. It is shown, and its scripts do not run. */
  const silence = (frame: HTMLIFrameElement) => {
    if (apply(getAttribute, frame, ['sandbox']) === '') return;
    apply(setAttribute, frame, ['sandbox', '']);
    const { parentNode, nextSibling } = frame;
    frame.remove(); // it counts for the next page in it
    parentNode?.insertBefore(frame, nextSibling);
  };
  const look = () => {
    for (const frame of page.document.querySelectorAll('iframe')) silence(frame);
  };
  const watched = { childList: true, subtree: true, attributeFilter: ['sandbox', 'srcdoc'] };
  new page.MutationObserver(look).observe(page.document, watched);
}
