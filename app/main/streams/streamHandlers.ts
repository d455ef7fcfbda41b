/*
 * Answers the calls that pages make about stream clips. Connecting, watching on, approving a post
 * and signing in are put to the person first; a no to connecting is thrown as a refusal, while the
 * others then just hand back the current state. Views that the sign-in gives pass through seen
 * before they leave, so a page gets only what it may know.
 */
import type { streamClipsBridge } from '@vantora/studio-contracts/bridge/areas/streamClips.ts';
import type { CallEvent, Handlers } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { StreamConnect, TwitchView } from '@vantora/studio-contracts/streams/streamStatus.ts';
import type { createStreamClips } from '@vantora/streams/streamClips.ts';
import type { StreamSettingsStore } from '@vantora/streams/streamSettings.ts';
import type { createTwitchSignIn } from '@vantora/streams/twitch/twitchSignIn.ts';
import type { AskGuarded } from './questionGuard.ts';
import { connectQuestion, postQuestion, questions } from './streamQuestions.ts';

interface HandlerParts {
  clips: ReturnType<typeof createStreamClips>;
  settings: StreamSettingsStore;
  twitch: ReturnType<typeof createTwitchSignIn>;
  ask: AskGuarded;
  flagOn: () => Promise<boolean>;
  /** Pictures of a stream can be looked at here. */
  canSee: () => boolean;
  canPost: () => Promise<boolean>;
  /** What the page may know of the sign-in. */
  seen: (view: TwitchView, event: CallEvent) => TwitchView;
}

export function buildStreamHandlers(parts: HandlerParts): Handlers<typeof streamClipsBridge> {
  const { ask, canPost, canSee, clips, flagOn, seen, settings, twitch } = parts;
  return {
    'streamClips:status': () => clips.status(),
    async 'streamClips:connect'(event, given) {
      const wish = readConnect(given);
      // The whole wish is the scope, so a request with other settings never shares the answer to
      // an open question, even where the words are the same. The tidied wish is what is asked
      // about and used, not what the page sent.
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
      // Vision reads as on only if it is saved as on and pictures can be looked at here. Saved on
      // without that, it reads as off.
      return { ...read, vision: read.vision && canSee(), canSee: canSee(), canAutoPost: await canPost() };
    },
    async 'streamClips:approvePost'(event, path) {
      const post = clips.posts()?.find(pathOf(path, 'approvePost'));
      // Only a post that waits for a yes brings up the question. posts() is read again afterwards,
      // as it may be gone by the time the person answers. Nobody waits for approve, so the page
      // gets its status without waiting for the posting.
      if (post?.state === 'awaiting' && (await ask(event, postQuestion('approve', post))))
        void clips.posts()?.approve(path);
      return clips.status();
    },
    'streamClips:skipPost'(_event, path) {
      // Without posts the path is not even looked at, because ?. skips the arguments too;
      // otherwise a path that is no text throws.
      clips.posts()?.skip(pathOf(path, 'skipPost'));
      return clips.status();
    },
    async 'streamClips:stopPost'(event, path) {
      const post = clips.posts()?.find(pathOf(path, 'stopPost'));
      if (post && (await ask(event, postQuestion('stop', post)))) clips.posts()?.stop(path);
      return clips.status();
    },

    async 'streamClips:twitchStatus'(event) {
      if (await flagOn()) return seen(await twitch.status(), event);
      // With the flag off, a sign-in under way is given up and the page sees a plain off.
      await twitch.cancel();
      return { state: 'off', configured: false };
    },
    async 'streamClips:twitchConnect'(event) {
      if (!(await flagOn())) throw new Refusal('Stream clips aren’t available in this version of Vantora.');
      const isYes = await ask(event, questions.twitchConnect);
      // A no is not an error here: the page gets the view as it stands.
      return seen(await (isYes ? twitch.connect() : twitch.status()), event);
    },
    'streamClips:twitchCancel': async (event) => seen(await twitch.cancel(), event),
    async 'streamClips:twitchDisconnect'(event) {
      const isYes = await ask(event, questions.twitchDisconnect);
      return seen(await (isYes ? twitch.disconnect() : twitch.status()), event);
    },
  };
}

function pathOf(path: unknown, verb: string): string {
  if (typeof path !== 'string') throw new TypeError(`${verb} takes a project's path.`);
  return path;
}

/** Whatever a page sends. */
function readConnect(given: StreamConnect): StreamConnect {
  // autoRecord and templates are on unless the page sends false; autoPost and vision are off
  // unless it sends true. An empty object gives autoRecord and templates true, autoPost and vision
  // false, overlay 'auto' and no password key at all. The text 'true' for autoPost leaves it off.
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
