import { actionOfPress, pressMatches } from '@vantora/kit/keys/pressMatches.ts';
import type { KeyActionId } from '@vantora/kit/keys/keyActions.data.ts';
import { keyboardTaken } from '@vantora/kit/surfaces/openSurfaces.ts';
import { useEffect } from 'react';
import { commentOnChosen, dropEmptyDraft } from '../comments/pointAt.ts';
import { turnToChat } from '../composer/projectChat.ts';
import { pasteIntoFilm } from '../media/pasteIntoFilm.ts';
import { shuttle } from '../player/controls/shuttle.ts';
import { skipSeconds } from '../player/controls/skipSeconds.ts';
import { stepTimeForKey } from '../player/controls/stepTime.ts';
import { promptToEdit, closePrompt } from '../stage/prompt/stagePrompt.ts';
import { nudgeForKey } from '../stage/nudge.ts';
import { dropRecording, toggleRecording } from '../stage/recordGesture.ts';
import { restackChosen } from '../stage/restack.ts';
import { togglePlay } from '../stage/togglePlay.ts';
import { keyOf } from '../studio/clipKey.ts';
import { chosenClips } from '../studio/edits/clipSteps.ts';
import { linkOffers } from '../studio/edits/linkEdits.ts';
import type { Film } from '../studio/film.ts';
import { selectAtPlayhead, useStudio } from '../studio/store/studioStore.ts';
import { runsOver } from '../studio/tracks/clipMoves.ts';
import { toolOverTimeline } from '../studio/store/toolsSlice.ts';
import { pressesButton } from '../frame/buttonKeys.ts';
import { keysNow } from '../frame/personKeys.ts';
import { belongsToWriting, playsFilm } from '../frame/writingPlace.ts';
import { toggleChat } from '../studio/layout/layout.ts';
import { closeSideColumn } from '../studio/layout/sideColumn.ts';
import { openGain } from '../timeline/view/gainDialog.ts';
import { clipKeys, clipMeant, takeClipAlong } from '../timeline/clipKeys.ts';
import { useShortcutSheet } from '../timeline/dock/ShortcutSheet.tsx';
import { inAndOutKeys } from '../timeline/inAndOut.ts';
import { seekToCut } from '../timeline/seekToCut.ts';

/** Milliseconds after which a pressed key counts as held. */
const HELD = 350;

/** The screen's keys. Fields, menus and dialogs keep theirs. */
export function useScreenKeys(film: Film, onBack: (() => void) | undefined): void {
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if (event.defaultPrevented || keyboardTaken()) return;
      // No field has a use for the first, so it works from the chat too.
      if (pressMatches(event, 'mod+\\')) toggleChat();
      else if (isTaken(event)) return;
      else if (onBack && pressMatches(event, keysNow().back)) onBack();
      else if (!runPress(event, film)) return;
      event.preventDefault();
    };
    window.addEventListener('keydown', press);
    return () => window.removeEventListener('keydown', press);
  }, [film, onBack]);
  useEffect(() => () => void dropRecording(), [film]);
}

/** Whether the focused control has a use for the key itself. */
function isTaken(event: KeyboardEvent): boolean {
  const { target, key } = event;
  if (!(target instanceof HTMLElement)) return false;
  // A slider has no use for letters; a button only for what presses it, and only for whoever goes by keys.
  if (target.matches('input[type="range"], [role="slider"]')) return /^(?:Arrow|Page|Home|End)/.test(key);
  // What was stepped there by arrows is a step of the film.
  if (target.matches('[data-nothing-typed]') && (pressMatches(event, 'mod+z') || pressMatches(event, 'mod+shift+z')))
    return false;
  if (target.matches('input, textarea, select') || target.closest('[role="textbox"]') || target.isContentEditable)
    return !playsFilm(event);
  return pressesButton(event) || belongsToWriting(event);
}

function runPress(event: KeyboardEvent, film: Film): boolean {
  if (pressMatches(event, 'mod+z')) return step('undo');
  if (pressMatches(event, 'mod+shift+z')) return step('redo');
  if (event.key === 'Backspace' || event.key === 'Delete')
    return event.altKey ? runAction(event, film) : !film.store.getState().locks.writeLocked && deleteMeant(film);
  if ((event.key === 'ArrowLeft' || event.key === 'ArrowRight') && !event.altKey && !event.ctrlKey && !event.metaKey) {
    const { player } = film;
    const { duration } = player.store.getState();
    // A single frame is looked at; a skip goes on playing.
    if (duration > 0)
      player.seek(stepTimeForKey(event, player.playhead.time(), duration, skipSeconds())!, {
        keepPlaying: event.shiftKey,
      });
    return true;
  }
  if (pressMatches(event, 'shift+Space')) {
    if (film.player.store.getState().playing) film.player.pause();
    else film.player.playBackwards();
    return true;
  }
  return nudgeForKey(event, film) || takeClipAlong(event, film) || seekToCut(event, film) || runAction(event, film);

  function step(direction: 'undo' | 'redo') {
    void film.history.step(direction, { isRepeated: event.repeat });
    return true;
  }
}

function runAction(event: KeyboardEvent, film: Film): boolean {
  const action = actionOfPress(event, keysNow());
  const run = action && actions[action];
  if (!run || (WRITING.has(action) && film.store.getState().locks.writeLocked)) return false;
  // Held down, it would flicker.
  if (action === 'fullscreen' && event.repeat) return true;
  return run(film, event) !== false;
}

/** Keys that change the film. While nothing may be written they are nobody's. */
const WRITING = new Set<KeyActionId>([
  'cut',
  'paste',
  'duplicate',
  'bringForward',
  'sendBackward',
  'bringToFront',
  'sendToBack',
  'split',
  'razor',
  'trimStart',
  'trimEnd',
  'passBefore',
  'passAfter',
  'slipBack',
  'slipOn',
  'rollBack',
  'rollOn',
  'addKeyframe',
  'audioGain',
  'detachAudio',
  'linkToggle',
  'deleteLinked',
]);

function deleteMeant({ edits }: Film): boolean {
  if (edits.onDeleteSelection()) return true;
  const clip = clipMeant();
  if (clip) void edits.onDeleteElement(clip);
  return clip !== undefined;
}

const hasChosenText = () => getSelection()?.isCollapsed === false;

function runLinkOffer({ edits }: Film, key: KeyActionId) {
  const clip = clipMeant();
  const offer = clip && linkOffers(clip, chosenClips(), useStudio.getState().elements).find((one) => one.key === key);
  if (offer) void edits.onLinkEdit(offer.wish);
}

/** One that answers false has left the key to the browser. */
const actions: Partial<Record<KeyActionId, (film: Film, press: KeyboardEvent) => unknown>> = {
  playPause: ({ player }) => togglePlay(player),
  playBack: ({ player }, { repeat }) => repeat || shuttle(player, true),
  stop: ({ player }) => player.pause(),
  playOn: ({ player }, { repeat }) => repeat || shuttle(player, false),
  fullscreen: () => document.querySelector<HTMLElement>('[data-stage-fullscreen]')?.click(),
  /** Lets go of one thing at a time: the tool, what is chosen, the scene, the panel beside the film. */
  cancel(film) {
    if (dropRecording() || closePrompt() || dropEmptyDraft(film)) return;
    const studio = useStudio.getState();
    const { takeTool, selectOnStage, selectedElementId, stageSelection, rangeSelection } = studio;
    const inHand = [studio.activeTool, studio.previewTool, toolOverTimeline(studio)];
    if (inHand.some((tool) => tool !== 'select')) takeTool('select');
    else if (selectedElementId !== null || stageSelection || rangeSelection) selectOnStage(null, null);
    else if (film.store.getState().scene) film.leave();
    else closeSideColumn();
  },
  shortcuts: () => useShortcutSheet.setState({ open: true }),
  copy: ({ edits }) => !hasChosenText() && edits.onCopyClip(),
  cut: ({ edits }) => !hasChosenText() && edits.onCopyClip() && edits.onDeleteSelection(),
  paste: pasteIntoFilm,
  duplicate: ({ edits }) => edits.onDuplicateClip(),
  select: () => useStudio.getState().takeTool('select'),
  /** Takes the comment tool. With something chosen, or at a second press, it comments at once, without the pointer. */
  comment(film) {
    const { previewTool, rangeSelection, stageSelection, takeTool } = useStudio.getState();
    takeTool('comment');
    if (previewTool === 'comment' || stageSelection || rangeSelection) commentOnChosen(film);
  },
  /** Pressed, it stays in the hand; held, it is laid down again with the key. In a timeline with clips it is a pen for that alone. */
  draw(_film, { code, target }) {
    const studio = useStudio.getState();
    const isThere = studio.elements.length > 0 && (target as Element).closest?.('[aria-label="Timeline"]');
    const over = isThere ? 'timeline' : 'picture';
    const before = over === 'timeline' ? toolOverTimeline(studio) : studio.previewTool;
    if (before === 'draw') return;
    studio.takeTool('draw', over);
    const since = performance.now();
    const released = new AbortController();
    // Another key may be let go of meanwhile; a window that has lost the focus hears of none.
    const release = (event: Event) => {
      if (event instanceof KeyboardEvent && event.code !== code) return;
      released.abort();
      if (event.type === 'blur' || performance.now() - since > HELD) studio.takeTool(before, over);
    };
    for (const type of ['keyup', 'blur']) window.addEventListener(type, release, { signal: released.signal });
  },
  /** Beside what is chosen, else in the chat. A key that is held says it once. */
  promptToEdit: (_film, { repeat }) => repeat || promptToEdit() || turnToChat(),
  record: (film, { repeat }) => repeat || toggleRecording(film),
  bringForward: (film) => restackChosen(film, 'bring-forward', 'key'),
  sendBackward: (film) => restackChosen(film, 'send-backward', 'key'),
  bringToFront: (film) => restackChosen(film, 'bring-to-front', 'key'),
  sendToBack: (film) => restackChosen(film, 'send-to-back', 'key'),
  selectAll: () => useStudio.getState().select(useStudio.getState().elements.map(keyOf)),
  selectHere: ({ player }) => selectAtPlayhead(player.playhead.time(), ({ timelineLocked }) => !timelineLocked),
  razor: () => useStudio.getState().setTool('razor'),
  ...inAndOutKeys,
  ...clipKeys,
  audioGain: openGain,
  addKeyframe({ animation, edits }) {
    const { stageSelection } = useStudio.getState();
    if (stageSelection) void animation.toggleKeyframe(stageSelection);
    else edits.onNotice('Choose something to give a keyframe.');
  },
  detachAudio: (film) => runLinkOffer(film, 'detachAudio'),
  linkToggle: (film) => runLinkOffer(film, 'linkToggle'),
  deleteLinked({ edits }) {
    const clip = clipMeant();
    if (clip) void edits.onDeleteElementOnly(clip);
  },
  split({ edits, player }) {
    const [clip, time] = [clipMeant(), player.playhead.time()];
    // Who has cut, goes on and cuts again, means what follows.
    const here = useStudio.getState().elements.find((one) => one.track === clip?.track && runsOver(one, time));
    if (clip) void edits.onSplitElement(here ?? clip, time);
    else edits.onNotice('Choose a clip to split.');
  },
};
