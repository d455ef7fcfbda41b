import type { Host } from '../host.ts';
import type { OpenLinkParts } from './openLink.ts';

/** What a launch needs of concerns that come with a release or an account. Each is set by its owner while installing. */
export interface LaunchNeighbours {
  /** Reads the app's links, and brings in the project that one names. */
  links?: Pick<OpenLinkParts, 'route' | 'importProject'>;
  /** The process that works on pictures. */
  engine?: { request: (operation: string, args: object) => Promise<unknown> };
  /** Of computer use. */
  ensureDriver?: () => Promise<unknown>;
}

const all = new WeakMap<Host['paths'], LaunchNeighbours>();

export function launchNeighboursOf({ paths }: Pick<Host, 'paths'>): LaunchNeighbours {
  const neighbours = all.get(paths) ?? {};
  all.set(paths, neighbours);
  return neighbours;
}

/** For whoever builds a release: whether its native parts start on this kind of computer. */
export async function launchCheck({ engine, ensureDriver }: LaunchNeighbours): Promise<string> {
  const told = (asking: Promise<unknown> | undefined) =>
    asking?.catch((failure: Error) => failure.message) ?? 'not in this build';
  const answers = {
    arch: process.arch,
    engine: await told(engine?.request('launch check', {}).then(() => 'answered')),
    driver: await told(ensureDriver?.()),
  };
  return `[launch check] ${JSON.stringify(answers)}`;
}
