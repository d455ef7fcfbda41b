/** By pointer id: what it went down on. */
const pressed = new Map<number, EventTarget | null>();
const listeners = new Set<(targets: readonly (EventTarget | null)[]) => void>();
let listening: AbortController | undefined;

/** Tells what is being pressed, with every change. A press whose end the page never hears ends with the window's focus. */
export function trackPointerPresses(listener: (targets: readonly (EventTarget | null)[]) => void): () => void {
  listeners.add(listener);
  listening ??= listen();
  return () => {
    listeners.delete(listener);
    if (listeners.size > 0) return;
    listening?.abort();
    listening = undefined;
    pressed.clear();
  };
}

function listen(): AbortController {
  const over = new AbortController();
  const { signal } = over;
  const telling =
    <Heard>(change: (event: Heard) => unknown) =>
    (event: Heard) => {
      change(event);
      for (const listener of listeners) listener([...pressed.values()]);
    };
  const down = telling(({ pointerId, target }: PointerEvent) => pressed.set(pointerId, target));
  const up = telling(({ pointerId }: PointerEvent) => pressed.delete(pointerId));
  addEventListener('pointerdown', down, { capture: true, signal });
  for (const end of ['pointerup', 'pointercancel', 'contextmenu'] as const)
    addEventListener(end, up, { capture: true, signal });
  addEventListener(
    'blur',
    telling(() => pressed.clear()),
    { signal },
  );
  return over;
}
