import type { Host } from './host.ts';

/**
 * A concern's service, which others reach by its host: one for each copy of the app, made when first asked for, since
 * concerns install in an order of their own.
 */
export function oncePerApp<Needs extends Pick<Host, 'paths'>, More extends unknown[], Service extends object>(
  create: (host: Needs, ...more: More) => Service,
) {
  const made = new WeakMap<Host['paths'], Service>();
  return (host: Needs, ...more: More): Service => {
    const service = made.get(host.paths) ?? create(host, ...more);
    made.set(host.paths, service);
    return service;
  };
}
