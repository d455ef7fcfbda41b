/*
 * Collects what watching a stream needs and starts it. The inputs show the draft in the stream
 * store and write each change back through editDraft, so connect takes no arguments and finds the
 * values there. Some parts hang on the draft as well: the looks appear only with templates ticked,
 * the video tick only with canSee, and auto-posting only with canAutoPost. The Twitch sign-in is
 * separate from the draft and works through the object handed in.
 */
import { PopoverTitle } from '@vantora/kit/popups/PopoverTitle.tsx';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Checkbox } from '@vantora/kit/controls/Checkbox.tsx';
import { Field } from '@vantora/kit/controls/Field.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { type ReactNode, useId } from 'react';
import { OverlayPicker } from './OverlayPicker.tsx';
import { connect, editDraft, useStreams } from './streamStore.ts';
import { useYoutube, YoutubeLine } from './YoutubeLine.tsx';
import type { Twitch } from './useTwitch.ts';

/** Two fields; the rest is ticked as most people have it. */
export function StreamForm({ failure, twitch }: { failure: string | null; twitch: Twitch }) {
  // A saved password is announced by hasPassword, which only changes the placeholder to "Saved".
  // The field's own value remains draft.password.
  const draft = useStreams((streams) => streams.draft);
  const busy = useStreams((streams) => streams.busy);
  return (
    <form
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew, and the
        // renderer's state would be lost.
        event.preventDefault();
        // This is the store's connect. The twitch object has one too, which TwitchControl renames
        // to signIn to keep the two apart.
        void connect();
      }}
    >
      <PopoverTitle large>Stream clips</PopoverTitle>
      <p className="mb-3 text-read text-ink-2">Go live as always. The best moments are cut while you stream.</p>
      <div className="mb-3.5 grid grid-cols-[152px_1fr] items-center gap-x-2.5 gap-y-1.5">
        <Row label="Twitch channel">
          {(id) => (
            <Field
              id={id}
              value={draft.channel}
              placeholder="None: sound alone"
              autoComplete="off"
              spellCheck={false}
              onChange={({ target }) => editDraft('channel', target.value)}
            />
          )}
        </Row>
        <TwitchControl twitch={twitch} />
        <Row label="OBS WebSocket password">
          {(id) => (
            <Field
              id={id}
              type="password"
              value={draft.password}
              placeholder={draft.hasPassword ? 'Saved' : ''}
              autoComplete="off"
              onChange={({ target }) => editDraft('password', target.value)}
            />
          )}
        </Row>
      </div>
      <div className="flex flex-col items-start gap-2.5">
        <Checkbox checked={draft.autoRecord} onChange={(on) => editDraft('autoRecord', on)}>
          Start an OBS recording when I go live
        </Checkbox>
        <Checkbox checked={draft.templates} onChange={(on) => editDraft('templates', on)}>
          Add captions, a title and my handle to each clip
        </Checkbox>
        {draft.templates && <OverlayPicker picked={draft.overlay} onPick={(id) => editDraft('overlay', id)} />}
        {draft.canSee && (
          <div>
            <Checkbox checked={draft.vision} onChange={(on) => editDraft('vision', on)}>
              Find moments in the video too
            </Checkbox>
            <p className="ml-6 text-ink-3">
              Spots action in the video, not just chat and sound. Sends a few frames every 30 seconds to Zentrik.
            </p>
          </div>
        )}
      </div>
      {draft.canAutoPost && <AutoPostTick />}
      {failure && (
        <p role="alert" className="mt-3.5 text-failed">
          {failure}
        </p>
      )}
      <Button type="submit" kind="go" busy={busy} className="mt-3.5 w-full">
        Connect
      </Button>
      <p className="mt-2 text-micro text-ink-3">
        In OBS, turn on the WebSocket server under Tools. For clips while you stream, also turn on the replay buffer
        under Settings, Output, with 60 seconds or more.
      </p>
    </form>
  );
}

/** Ticked only while there is a channel to post to. */
function AutoPostTick() {
  // The tick shows the wish and the channel together. With autoPost true and no channel the box is
  // unticked and disabled, yet the draft keeps its true, so the tick returns by itself as soon as
  // there is a channel.
  const isWanted = useStreams(({ draft }) => draft.autoPost);
  const hasChannel = useYoutube();
  return (
    <div className="mt-2.5">
      <Checkbox checked={isWanted && hasChannel} disabled={!hasChannel} onChange={(on) => editDraft('autoPost', on)}>
        Auto-post my best clips to YouTube (up to 5 per stream)
      </Checkbox>
      <p className="ml-6 text-ink-3">
        {hasChannel ? 'As public videos that are not made for kids. You approve the first three.' : <YoutubeLine />}
      </p>
    </div>
  );
}

/**
 * The fragment makes label and field direct children of the two-column grid; a wrapping element
 * would squeeze both into one cell. The children are a function because the field needs the id
 * made here, which ties the label to it even if several forms are on the page.
 */
function Row({ children, label }: { label: string; children: (id: string) => ReactNode }) {
  const id = useId();
  return (
    <>
      <label htmlFor={id} className="text-ink-2">
        {label}
      </label>
      {children(id)}
    </>
  );
}

/** Reading chat needs no account; with one, clips that viewers make count too. */
function TwitchControl({ twitch: { connect: signIn, disconnect, refusal, view } }: { twitch: Twitch }) {
  // Draws nothing until the view is known, nothing while a code is open, as the panel shows that
  // on a screen of its own, and nothing when signed out without Twitch being configured, as there
  // would be no sign-in to offer.
  if (!view || view.state === 'code' || (view.state === 'off' && !view.configured)) return null;
  // A refusal goes before the message of a failed state. The failed state still gets the sign-in
  // button above its message, so another try is possible.
  const problem = refusal ?? (view.state === 'failed' ? view.message : null);
  return (
    <div className="col-start-2 mb-1 text-ink-3">
      {view.state === 'connected' ? (
        <>
          Signed in{view.login && ` as ${view.login}`}. <TextButton onClick={disconnect}>Sign out</TextButton>
        </>
      ) : (
        <>
          <TextButton onClick={signIn}>Sign in with Twitch</TextButton> to count viewers’ clips
        </>
      )}
      {problem && (
        <p role="alert" className="mt-1 text-failed">
          {problem}
        </p>
      )}
    </div>
  );
}
