/**
 * A signal that ends after so many milliseconds, with a `TimeoutError`. Node 20 throws the platform's own away as garbage
 * while only `AbortSignal.any` refers to it, and then it never ends; one that has a listener is kept.
 */
export function timeLimit(ms: number): AbortSignal {
  const limit = AbortSignal.timeout(ms);
  limit.addEventListener('abort', () => {}, { once: true });
  return limit;
}
