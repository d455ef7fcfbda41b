import { factsOf } from '@vantora/agents/engines.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { RunEndpoints } from '@vantora/agents/commandLines/runOptions.ts';
import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

/** What one agent process may do with the app's tools. It ends with the process and is kept nowhere. */
export interface RunRight {
  /** Stands for the process in addresses. */
  key: string;
  engine: string;
  project: Folder;
  token: string;
}

/** In the address of agents that take no dots in the names of tools. */
export const underscoredNames = 'toolNames=underscored';

/** A tool as the engine's agents call it. */
export const toolNameFor = (engine: string, name: string) =>
  factsOf(engine)?.noDotsInNames ? name.replaceAll('.', '_') : name;

/** What a plugin of the agent may ask beside the tools, each at the address in its variable: VNA_RUN_CHECK. */
const pluginRoutes = ['check', 'inspect', 'media', 'moments', 'steer', 'vision', 'warn'];

/** Each agent process has an address of its own for the app's tools, and a token that no other address takes. */
export function createRunRights(baseUrl: () => string) {
  const rights = new Map<string, RunRight>();

  return {
    open(key: string, { engine, projectPath }: { engine: string; projectPath: Folder }): RunEndpoints {
      const token = randomBytes(32).toString('base64url');
      rights.set(key, { key, engine, project: projectPath, token });
      const names = factsOf(engine)?.noDotsInNames ? `?${underscoredNames}` : '';
      const addressOf = (route: string) => `${baseUrl()}mcp/${route}/${encodeURIComponent(key)}`;
      const env = Object.fromEntries(pluginRoutes.map((route) => [`VNA_RUN_${route.toUpperCase()}`, addressOf(route)]));
      return { url: addressOf('image') + names, token, env };
    },
    close: (key: string) => void rights.delete(key),
    /** The right that a request proves, for the process whose key its address names. */
    proved(key: string, authorization: string | null | undefined): RunRight | undefined {
      const right = rights.get(key);
      const [, given] = /^Bearer (.+)$/.exec(authorization ?? '') ?? [];
      return right && given !== undefined && isSame(given, right.token) ? right : undefined;
    },
  };
}

export type RunRights = ReturnType<typeof createRunRights>;

/** Takes the same time whatever was given. */
export function isSame(given: string, kept: string): boolean {
  const hash = (text: string) => createHash('sha256').update(text).digest();
  return timingSafeEqual(hash(given), hash(kept));
}
