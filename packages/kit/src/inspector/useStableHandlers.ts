import { useState } from 'react';

type Handler = (...args: never[]) => unknown;

/**
 * The same object for as long as only the functions' bodies change; each function calls the latest one given under its
 * name. A new scope (another element, another project) renews them all; one kept from before stays with its own scope.
 */
export function useStableHandlers<Handlers extends object>(handlers: Handlers, scope: unknown): Handlers {
  const [kept] = useState<{ scope?: unknown; stable?: (handlers: Handlers) => Handlers }>({});
  if (!kept.stable || !Object.is(kept.scope, scope)) Object.assign(kept, { scope, stable: createStableHandlers() });
  return kept.stable!(handlers);
}

function createStableHandlers<Handlers extends object>() {
  let latest: Record<string, unknown>;
  const wrappers = new Map<string, Handler>();
  let result: Handlers | undefined;

  function wrapperOf(name: string): Handler {
    const wrapper = wrappers.get(name) ?? ((...args) => (latest[name] as Handler)(...args));
    wrappers.set(name, wrapper);
    return wrapper;
  }

  return (handlers: Handlers): Handlers => {
    latest = handlers as Record<string, unknown>;
    const next = Object.fromEntries(
      Object.entries(handlers).map(([name, value]) => [name, typeof value === 'function' ? wrapperOf(name) : value]),
    ) as Handlers;
    return (result = result && sameEntries(result, next) ? result : next);
  };
}

function sameEntries(one: object, other: object): boolean {
  const values = new Map(Object.entries(one));
  const entries = Object.entries(other);
  return (
    values.size === entries.length &&
    entries.every(([name, value]) => values.has(name) && Object.is(values.get(name), value))
  );
}
