/*
 * Edits the project's draft request and sends it off. The text field, menus and pickers write to
 * the draft store, and its current state comes back as the request that the price, the notices and
 * the press all use. A submit runs make, which checks the request and asks for sign-in, and then
 * begin, which calls onMake. Success clears the draft and closes the bar; a failure keeps both and
 * shows the reason.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { CreationRequest } from '@vantora/studio-contracts/making/creations.ts';
import { videoIssues } from '@vantora/studio-contracts/making/videoOptions.ts';
import type { Folder, ProjectPath, Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { signInFor } from '../account/signInFor.ts';
import { useWhoPays } from '../account/whoPays.ts';
import { openKeyAsk } from '../frame/keyAsk.ts';
import { track } from '../frame/reports.ts';
import { PictureMenu } from '../media/PictureMenu.tsx';
import { KindMenu, SettingsMenu } from './AskMenus.tsx';
import { useCreationKinds } from './creationHistory.ts';
import { MakeNeed, MakePrice, MakeShortage } from './MakePrice.tsx';
import { routeOf } from './asks.ts';
import { addPicked, PickedPictures } from './PickedPictures.tsx';
import { FitScript } from './presenters/FitScript.tsx';
import { PresenterPicker } from './presenters/PresenterPicker.tsx';
import { VoicePicker } from './VoicePicker.tsx';
import type { NotStarted } from './startCreation.ts';
import { askOf, wordsDraft } from './wordsDraft.ts';

interface WordsBarProps {
  project: { id: string; path: Folder };
  /** Where it is made for, as in "Add on Picture". */
  label: string;
  /** For a place in the film: how long a picture may stand there. */
  room?: Seconds | undefined;
  /** A video whose movement a new one can take over. */
  guide?: ProjectPath | undefined;
  /** `id`: the request's, a UUID; the same again for what did not come back. */
  onMake: (ask: CreationRequest, id: string) => Promise<NotStarted | null>;
  /** Gives the words to the agent. */
  onAsk?: ((words: string) => void) | undefined;
  onClose: () => void;
}

/** A wish in words, and all that belongs to it: what it becomes, how, and the press that has it made. */
export function WordsBar({ guide, label, onAsk, onClose, onMake, project, room }: WordsBarProps) {
  // The draft belongs to the project's path, not to this component, so closing the bar does not by
  // itself discard the words.
  const draft = wordsDraft(project.path);
  const now = useStore(draft.store);
  const kinds = useCreationKinds();
  const [busy, setBusy] = useState(false);
  const [why, setWhy] = useState<NotStarted | null>(null);
  const words = useRef<HTMLTextAreaElement>(null);
  // Holds the last wish sent and its request id. A ref suits it, since nothing on screen depends
  // on it.
  const last = useRef<{ wish: string; id: string }>(null);
  // The empty dependency list ties the report to the bar's mounting, so typing does not send it
  // again.
  useEffect(() => track('generate_media:shown:words_bar'), []);
  const ask = askOf(now);
  // Undefined for kinds that take no pictures, which hides both the thumbnails and the picture
  // menu.
  const pictured = now.kind === 'image' || now.kind === 'video' ? now.asks[now.kind] : undefined;
  const isGuided = now.asks.video.reference_videos !== undefined;
  const isSpoken = now.kind === 'voice' || now.kind === 'avatar';
  const paying = useWhoPays(routeOf(ask.kind));
  // Words alone are not enough for speech: a voice needs its voice_id and a presenter its
  // avatar_group_id. Other kinds pass.
  const lacksSpeaker =
    (ask.kind === 'voice' && ask.voice_id === undefined) ||
    (ask.kind === 'avatar' && ask.avatar_group_id === undefined);
  const isWhole = ask.prompt !== '' && !lacksSpeaker;
  // Only a known need blocks the press. While it is still unsettled who pays, paying is undefined
  // and the press goes through; onMake can then still answer with a need.
  const ready = isWhole && !busy && !(paying && 'need' in paying);

  async function make() {
    // Enter in the text field calls make directly and so bypasses the disabled button. Without
    // this check it could send an empty wish, or a second one while the first is under way.
    if (!ready) return;
    // Only the first issue is shown. Kinds other than video get an empty list, so issue is
    // undefined and they go on.
    const [issue] = ask.kind === 'video' ? videoIssues(ask) : [];
    if (issue) return setWhy({ words: issue.message });
    if (await signInFor('make this')) await begin();
  }

  async function begin() {
    setBusy(true);
    setWhy(null);
    // The request as text tells whether anything has changed. Pressing again with the same words
    // and settings keeps the id, while a change of duration from 5 to 8 gives a different text and
    // with it a new UUID.
    const wish = JSON.stringify(ask);
    // What is paid for already is only gone after once more.
    if (last.current?.wish !== wish) last.current = { wish, id: crypto.randomUUID() };
    const failure = await onMake(ask, last.current.id);
    setBusy(false);
    setWhy(failure);
    // Once the key is there, then runs this same begin with the same request, so the second try
    // carries the id of the first.
    if (failure?.need) {
      // oxlint-disable-next-line unicorn/no-thenable -- the name is the ask's own
      return openKeyAsk({ from: 'making', focus: () => words.current, then: () => void begin() });
    }
    // The draft is left as it was, and the focus returns to the field so that the words can be
    // changed at once.
    if (failure) return words.current?.focus();
    // Reached only when onMake gave null, which means that the making has started.
    draft.clear();
    onClose();
  }

  // Where room is given, the still length offered is the smaller of the draft's and the room: 8
  // seconds in a place of 5 shows as 5, while the draft itself keeps its 8.
  return (
    <form
      aria-label={label}
      data-words-bar="generate"
      onSubmit={(event) => {
        // Keeps the browser from submitting the form itself, which would load a page.
        event.preventDefault();
        void make();
      }}
    >
      <MakeNeed ask={ask} words={words} />
      <textarea
        ref={words}
        rows={1}
        maxLength={5000}
        aria-label="What it shall be"
        placeholder={isSpoken ? 'Write what is said' : 'Say what it shall be'}
        value={now.prompt}
        onChange={({ currentTarget }) => draft.type(currentTarget.value)}
        onKeyDown={(event) => {
          // Shift+Enter stays a line break. During composition, as when typing Japanese, Enter
          // confirms the characters and must not send the wish.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
          event.preventDefault();
          void make();
        }}
        className="field-sizing-content block max-h-36 min-h-[42px] w-full resize-none bg-transparent px-3.5 pt-[11px] pb-1.5 text-body outline-none placeholder:text-ink-3"
      />
      {pictured && <PickedPictures projectId={project.id} ask={pictured} onChange={draft.choose} />}
      {now.kind === 'avatar' && (
        <div className="flex min-h-tool items-center gap-0.5 pr-2 pb-0.5 pl-1.5">
          <PresenterPicker ask={now.asks.avatar} onChange={draft.choose} />
          {ask.prompt !== '' && <FitScript project={project.path} script={ask.prompt} onFit={draft.type} />}
        </div>
      )}
      <MakeShortage ask={ask} />
      {why && (
        <p role="alert" data-words-bar-need={why.need ?? undefined} className="px-3.5 pb-2 text-read text-failed">
          {why.words}
        </p>
      )}
      <div className="flex items-center gap-0.5 pr-2 pb-2 pl-1.5">
        <KindMenu kind={now.kind} kinds={kinds} onPick={draft.pick} onAsk={onAsk && (() => onAsk(now.prompt))} />
        {now.kind === 'voice' ? (
          <VoicePicker ask={now.asks.voice} onChange={draft.choose} />
        ) : (
          <SettingsMenu
            ask={now.asks[now.kind]}
            onChange={draft.choose}
            still={
              room === undefined
                ? undefined
                : { seconds: Math.min(now.still, room), most: room, onChange: draft.setStill }
            }
          />
        )}
        {pictured && (
          <PictureMenu
            size="tool"
            projectId={project.id}
            label={pictured.kind === 'video' ? 'Begin with a picture' : 'Add a picture to follow'}
            onPick={(path) => draft.choose(addPicked(pictured, path))}
          />
        )}
        {guide !== undefined && now.kind === 'video' && (
          <Button
            size="tool"
            onClick={() => draft.choose({ ...now.asks.video, reference_videos: isGuided ? undefined : [guide] })}
          >
            {isGuided ? "Don't use this video" : 'Use this video'}
          </Button>
        )}
        <span className="flex-1" />
        <MakePrice ask={ask} />
        <Button type="submit" kind="go" size="tool" data-generate-make disabled={!ready && !busy} busy={busy}>
          {busy ? 'Making…' : 'Make'}
        </Button>
      </div>
    </form>
  );
}
