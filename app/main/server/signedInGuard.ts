import { tabBridgePaths } from '@vantora/shared/tabBridge.ts';
import { encodeValue } from '@vantora/studio-contracts/bridge/values.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { MiddlewareHandler } from 'hono';
import type { Account } from '../joints.ts';
import { isPersons } from './asker.ts';
import type { ServerEnv } from './slots.ts';

/** What a tab needs to show that nobody is signed in, and to notice when somebody is. */
const openChannels = new Set(['account:status', 'watcher:start', 'watcher:stop']);
const bridgeFolder = '/desktop-bridge/';

/** Whoever else comes works for a person who has signed in. Who comes this far has shown a proof already. */
export function signedInGuard(
  account: () => Pick<Account, 'signedIn' | 'signInFirst'> | undefined,
  channelOf: (request: Request) => Promise<string | undefined>,
): MiddlewareHandler<ServerEnv> {
  return async (context, next) => {
    const { path, raw } = context.req;
    const { asker } = context.env;
    const { kind } = asker;
    // Sealed frames belong to windows and tabs alike, and reach nothing but their own film.
    const isFrame = /^\/api\/(?:library\/|projects\/[^/]+\/preview\/~)/.test(path);
    const isApi = path.startsWith('/api/') && kind !== 'window' && kind !== 'app' && !isFrame;
    const parts = isApi || path.startsWith(bridgeFolder) ? account() : undefined;
    if (!parts || isPersons(asker) || (await parts.signedIn())) return next();
    const isOpen =
      path === tabBridgePaths.call
        ? openChannels.has((await channelOf(raw.clone()).catch(() => undefined)) ?? '')
        : path === tabBridgePaths.session || path === tabBridgePaths.events;
    if (isOpen) return next();
    // A page shows a refusal's own words.
    if (path === tabBridgePaths.call) return context.body(encodeValue(new Refusal(parts.signInFirst)), 422);
    return context.json({ ok: false, error: parts.signInFirst }, 403);
  };
}
