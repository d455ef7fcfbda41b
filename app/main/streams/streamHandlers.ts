import type { streamClipsBridge } from '@vantora/studio-contracts/bridge/areas/streamClips.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StreamConnect, TwitchView } from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { createStreamClips } from '@vantora/streams/streamClips.ts';
import type { StreamSettingsStore } from '@vantora/streams/streamSettings.ts';
import type { createTwitchSignIn } from '@vantora/streams/twitch/twitchSignIn.ts';
import type { AskGuarded } from './questionGuard.ts';
import { connectQuestion, questions } from './streamQuestions.ts';

interface HandlerParts {
  clips: ReturnType<typeof createStreamClips>;
  settings: StreamSettingsStore;
  twitch: ReturnType<typeof createTwitchSignIn>;
  ask: AskGuarded;
  flagOn: () => Promise<boolean>;
  /** Pictures of a stream can be looked at here. */
  canSee: () => boolean;
  /** What the page may know of the sign-in. */
  seen: (view: TwitchView, event: CallEvent) => TwitchView;
}

type Posts = 'streamClips:approvePost' | 'streamClips:skipPost' | 'streamClips:stopPost';

export function buildStreamHandlers(parts: HandlerParts): Omit<Handlers<typeof streamClipsBridge>, Posts> {
  const { ask, canSee, clips, flagOn, seen, settings, twitch } = parts;
  return {
    'streamClips:status': () => clips.status(),
    async 'streamClips:connect'(event, given) {
      const wish = readConnect(given);
      if (!(await ask(event, { ...connectQuestion(wish), scope: JSON.stringify(wish) })))
        throw new Refusal('Nothing was connected.');
      return clips.connect(wish);
    },
    async 'streamClips:disconnect'(event) {
      return (await ask(event, questions.disconnect)) ? clips.disconnect() : clips.status();
    },
    async 'streamClips:watchNext'(event) {
      return (await ask(event, questions.watchNext)) ? clips.watchNext() : clips.status();
    },
    async 'streamClips:settings'() {
      const read = await settings.read();
      return { ...read, vision: read.vision && canSee(), canSee: canSee(), canAutoPost: false };
    },

    async 'streamClips:twitchStatus'(event) {
      if (await flagOn()) return seen(await twitch.status(), event);
      await twitch.cancel();
      return { state: 'off', configured: false };
    },
    async 'streamClips:twitchConnect'(event) {
      if (!(await flagOn())) throw new Refusal('Stream clips aren’t available in this version of Vantora.');
      const isYes = await ask(event, questions.twitchConnect);
      return seen(await (isYes ? twitch.connect() : twitch.status()), event);
    },
    'streamClips:twitchCancel': async (event) => seen(await twitch.cancel(), event),
    async 'streamClips:twitchDisconnect'(event) {
      const isYes = await ask(event, questions.twitchDisconnect);
      return seen(await (isYes ? twitch.disconnect() : twitch.status()), event);
    },
  };
}

/** Whatever a page sends. */
function readConnect(given: StreamConnect): StreamConnect {
  const { autoPost, autoRecord, channel, overlay, password, templates, vision } = given;
  return {
    channel: String(channel ?? ''),
    autoRecord: autoRecord !== false,
    templates: templates !== false,
    autoPost: autoPost === true,
    vision: vision === true,
    overlay: String(overlay ?? 'auto'),
    ...(typeof password === 'string' && { password }),
  };
}
