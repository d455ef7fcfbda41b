import { useSyncExternalStore } from 'react';

const asked = '(prefers-reduced-motion: reduce)';

/** True while the person asks for reduced motion: nothing travels, grows or pulses. Classes do it with `motion-reduce:`. */
export function useReducedMotion(): boolean {
  return useSyncExternalStore(watch, () => matchMedia(asked).matches);
}

function watch(changed: () => void) {
  const query = matchMedia(asked);
  query.addEventListener('change', changed);
  return () => query.removeEventListener('change', changed);
}
