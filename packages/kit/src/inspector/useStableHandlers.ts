import { useState } from 'react';

type Handler = (...args: never[]) => unknown;

/**
 * The same object for as long as only the functions' bodies change; each function calls the latest one given under its
 * name. A new scope (another element, another project) renews them all.
 */
export function useStableHandlers<Handlers extends object>(handlers: Handlers, scope: unknown): Handlers {
  const [stable] = useState(() => createStableHandlers<Handlers>());
  return stable(handlers, scope);
}

function createStableHandlers<Handlers extends object>() {
  let known: { scope: unknown } | undefined;
  let latest: Record<string, unknown>;
  let wrappers: Map<string, Handler>;
  let result: Handlers | undefined;

  function wrapperOf(name: string): Handler {
    const wrapper = wrappers.get(name) ?? ((...args) => (latest[name] as Handler)(...args));
    wrappers.set(name, wrapper);
    return wrapper;
  }

  return (handlers: Handlers, scope: unknown): Handlers => {
    if (!known || !Object.is(known.scope, scope)) {
      known = { scope };
      wrappers = new Map();
      result = undefined;
    }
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
