/** Told to whoever shows the banner. */
export function tell(banner: string, fields: object = {}): void {
  parent.postMessage({ banner, ...fields }, '*');
}

/** Tells Home what happens inside the frame, and takes its two orders. Answers how to follow the first of them. */
export function startRelays() {
  const listeners: ((held: boolean) => void)[] = [];
  let isPressed = false;
  const press = (on: boolean) => {
    if (on !== isPressed) tell('press', { on });
    isPressed = on;
  };

  document.addEventListener('focusin', ({ target }) => {
    // A click is no reason to stop the banners.
    if ((target as Element).matches(':focus-visible')) tell('focus', { on: true });
  });
  document.addEventListener('focusout', ({ relatedTarget }) => relatedTarget ?? tell('focus', { on: false }));
  document.addEventListener('pointerdown', () => press(true));
  for (const end of ['pointerup', 'pointercancel']) document.addEventListener(end, () => press(false));
  document.documentElement.addEventListener('pointerleave', () => press(false));
  window.addEventListener('blur', () => {
    tell('focus', { on: false });
    press(false);
  });
  document.addEventListener(
    'wheel',
    (event) => {
      const { ctrlKey: ctrl, deltaMode: mode, deltaX: dx, deltaY: dy } = event;
      // Home scrolls what lies below; the browser would do so a second time.
      if (!ctrl) event.preventDefault();
      tell('wheel', { dx, dy, mode, ctrl });
    },
    { passive: false },
  );
  document.addEventListener('click', (event) => {
    event.preventDefault();
    const pressed = (event.target as Element).closest<HTMLElement>('[data-action]');
    if (!pressed) return;
    const { action, caption } = pressed.dataset;
    tell('action', { action, ...(caption !== undefined && { caption }) });
  });
  window.addEventListener('message', ({ data, source }) => {
    if (source !== parent || typeof data !== 'object' || data === null) return;
    if (data.banner === 'hold') for (const listener of listeners) listener(data.on === true);
    if (data.banner === 'chrome' && ['paper', 'night'].includes(data.chrome))
      document.documentElement.dataset.chrome = data.chrome;
  });
  return { onHold: (listener: (held: boolean) => void) => void listeners.push(listener) };
}

export type Relays = ReturnType<typeof startRelays>;
