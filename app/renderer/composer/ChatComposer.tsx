/*
 * Draws the project's message box and decides where its contents go on sending: to a parked ask, a
 * command, the reference step, a recipe, or sendDraft as a request. The words and rows live in the
 * draft store under the project's path; the stores of runs, film and studio add whether an agent
 * works, whether the box is locked and which thing is chosen. Each render derives empty, about and
 * steers from these, and both the Enter key and the foot's buttons end in send, which acts on
 * them. A parked ask takes the whole box over, with its own words, label and foot.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import { ComposerBox } from '@vantora/kit/pieces/ComposerBox.tsx';
import { isActive, isAtWork } from '@vantora/studio-contracts/runs/jobState.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useEffect } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { backToPrompting, changeAsk, sendAskFeedback, useParkedAsk } from './guide/guideAsk.ts';
import { SendBandLesson } from './guide/SendBandLesson.tsx';
import { ToGuideChip } from './guide/ToGuideChip.tsx';
import { takeTypedWords, useReferenceStep } from './references/referenceState.ts';
import { useChatPlace } from './prompt/ReplyContext.ts';
import { useRuns } from '../runs/runList.ts';
import { useFlag } from '../frame/flags.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';
import { hasComeBySending } from '../frame/project/projectSession.ts';
import { failureSentence } from '../frame/reports.ts';
import { useFirstVideo } from '../studio/buildState.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { engineInUse, useAgentChoice } from './agents/agentChoice.ts';
import { SwitchAgentButton } from './agents/AgentOptions.tsx';
import { ComposerEnd } from './ComposerEnd.tsx';
import { draftOf, isEmptyDraft } from './draft/draftStore.ts';
import { giveUpEdit } from './draft/editRequest.ts';
import { useIsToTeam } from './neighbours.ts';
import { openRecipeFor } from './nudges/recipeAsk.ts';
import { usePrompt } from './prompt/usePrompt.tsx';
import { plainWords } from './references/promptReference.ts';
import { chatCommands } from './send/chatCommands.ts';
import { canSteer, sendDraft } from './send/sendDraft.ts';
import { followFilmForRuns } from './send/startRun.ts';
import { ChosenLine } from './staged/ChosenLine.tsx';
import { chosenRow, chosenThing, isAmong } from './staged/chosenThing.ts';
import { followPicks } from './staged/pickedClips.ts';
import { StagedRows } from './staged/StagedRows.tsx';

interface ChatComposerProps {
  project: RecentProject;
  /**
   * A function, so that the time is read when a run asks for it. It should keep its identity
   * between renders: a new one makes the effect below register again.
   */
  playhead: () => Seconds;
  /** Up in an empty box; answers whether there was a request to edit. */
  onEditLast: () => boolean;
}

/** Where the person writes to the project's agent. */
export function ChatComposer({ project, playhead, onEditLast }: ChatComposerProps) {
  const { path } = project;
  const film = useFilm();
  const place = useChatPlace();
  const gone = useFilmState((state) => state.gone !== null);
  // Locked stops send and typed requests, but not the feedback to a parked ask, which send handles
  // before it looks at this.
  const locked = useFirstVideo(({ phase }) => phase === 'building') || gone;
  const store = draftOf(path);
  const draft = useStore(store);
  const { asked, editing, words } = draft;
  const parked = useParkedAsk(path);
  const isToTeam = useIsToTeam(path);
  const isAsked = ['brand', 'asks'].includes(useReferenceStep(project) ?? '');
  const showsWhole = useFlag('desktop-zibbo-suggest-merged');
  // Suggested rows stay in the draft but are neither shown nor counted here, so a draft that holds
  // nothing else is empty. A parked ask hides the other rows too, without removing them.
  const rows = parked ? [] : draft.rows.filter(({ suggested }) => !suggested);
  const empty = isEmptyDraft({ words, rows });
  const engine = useAgentChoice((choice) => engineInUse(choice, path));
  // Plain values: what an agent says while it works must not draw the box anew.
  const { atWork, isBusy, tools } = useRuns(
    useShallow(({ runs }) => {
      // The job that can be stopped or steered is the first run or comment at work. isBusy is
      // wider: an active job of another kind also makes a new request wait, though there is then
      // no stop button.
      const job = [...runs.values()].find((one) => (one.kind === 'run' || one.kind === 'comment') && isAtWork(one));
      // The abilities are joined into one string because useShallow compares each field by
      // identity, and a fresh array would count as a change. They are split again for canSteer.
      return { atWork: job?.id, tools: job?.abilities?.join(), isBusy: [...runs.values()].some(isActive) };
    }),
  );
  const commands = chatCommands(path, engine, isBusy || locked);

  // What followFilmForRuns returns is the effect's cleanup, so another film or path first ends the
  // earlier registration.
  useEffect(
    () =>
      followFilmForRuns(path, {
        settle: () => film.saves.settle({ onlyCurrent: true }),
        whereabouts() {
          const { scene } = film.store.getState();
          // The scene is left out altogether, not set to undefined, when the film has none open.
          return { playhead: playhead(), ...(scene && { scene: scene.path }) };
        },
      }),
    [film, path, playhead],
  );

  useEffect(() => followPicks(path), [path]);

  const chosen = useStudio(useShallow(chosenThing));
  const isRequest = !empty && !words.startsWith('/') && !editing && !parked;
  // A chosen thing goes along without having been staged, but only with a new request. One that is
  // already among the rows is left out, or it would be sent twice.
  const about = chosen && isRequest && !isAmong(rows, chosen) ? chosen : undefined;
  // Words alone reach an agent at work, and would not say which thing is meant.
  const steers = atWork !== undefined && !about && canSteer(draft, { abilities: tools?.split(',') });

  // Enter calls this without an argument and gets steers; the Queue button passes false to make a
  // separate request even while the agent could take the words.
  function send(steer = steers) {
    // Comes before the check for empty, so a parked ask can be answered without a word.
    if (parked) return void sendAskFeedback(parked, plainWords(parked.heard).trim());
    // asksForPick comes from usePrompt further down. That works because send runs from events,
    // after the render has set it; calling send during the render would throw.
    if (empty || locked || asksForPick()) return;
    // The whole text has to be the command: "/name" with spaces around it matches, "/name and
    // more" does not and goes on as a request.
    const command = commands.find(({ name }) => words.trim() === `/${name}`);
    // The order counts: the reference step has the first claim on typed words, and a recipe is
    // tried only if it declines. With rows or an edit in hand neither is asked, as the words then
    // belong to those.
    const isTaken =
      !command && rows.length === 0 && !editing && (takeTypedWords(path, words) || openRecipeFor(words, path));
    // Cleared before the command runs, so that whatever it puts into the draft is not wiped
    // afterwards. Words of a disabled command stay in the box.
    if (isTaken || command?.disabled === false) store.setState({ words: '' });
    if (isTaken || command) return command?.run();
    // Without a steer id this is a request of its own. The chosen thing is turned into a row only
    // now, at the moment of sending.
    void sendDraft(path, {
      steer: steer ? atWork : undefined,
      about: about && chosenRow(about),
    });
  }

  const { asksForPick, dictation, dropHint, editor, focus, foot, frame, notice, strip } = usePrompt({
    surface: 'chat',
    editing: editing !== undefined,
    place,
    commands,
    label: 'Message',
    placeholder: gone
      ? 'Nothing more is saved in this project.'
      : atWork
        ? 'Add to what it is doing'
        : 'Ask for a change',
    locked,
    autoFocus: hasComeBySending(),
    value: words,
    // Emptying the box drops asked and with it the hint above the words. Changed words mark it as
    // hasOwn; a call with the same words leaves it as it was.
    onChange: (next) =>
      store.setState({
        words: next,
        asked: next === '' ? undefined : asked && next !== words ? { ...asked, hasOwn: true } : asked,
      }),
    // Answers whether the key was taken. Shift+Enter falls through to false and is left to the
    // editor, while a plain Enter counts as taken even when send finds nothing to do.
    onKeyDown(event) {
      const { key, shiftKey } = event;
      // onEditLast has the final say: with no earlier request to edit it answers false, and the
      // arrow keeps its usual effect.
      if (key === 'ArrowUp') return words === '' && !parked && !editing && !hasModifier(event) && onEditLast();
      if (key === 'Enter' && !shiftKey) send();
      else if (key === 'Escape' && parked) backToPrompting(parked.jobId);
      else if (key === 'Escape' && editing) giveUpEdit(path);
      else return false;
      return true;
    },
    ...(parked && {
      commands: [],
      label: 'Message to Zibbo',
      placeholder: 'A sentence, if you like',
      value: parked.heard,
      // Typing here changes the ask and not the draft, whose words are there again once the person
      // goes back to prompting.
      onChange: (heard: string) => changeAsk(parked.jobId, { heard }),
    }),
  });

  /** Each of the foot's buttons gives way to another once it is pressed: the keyboard goes on in the words. */
  function press(act: () => void) {
    focus();
    act();
  }

  // Falsy without a parked ask, so the usual foot is drawn in its place. Its send button is told
  // that it is not empty, since feedback may go without words.
  const guideFoot = parked && (
    <>
      <ToGuideChip onBack={() => backToPrompting(parked.jobId)} />
      <SendButton empty={false} label="Send to Zibbo" onSubmit={() => press(send)} />
    </>
  );
  const offersSwitch = !isBusy && !editing && !isToTeam && !isAsked && rows.length === 0;
  // The chosen thing counts as an edit only beside rows: two rows and a chosen thing give "Send 3
  // edits", while a chosen thing alone leaves 0 and the plain send button.
  return (
    <ComposerBox
      {...frame}
      data-composer
      data-whole-prompt={(showsWhole && words.split('\n').length > 2) || undefined}
      role="group"
      aria-label={rows.length > 0 ? 'Pending video edits' : 'Next request'}
      className="@container relative"
      staged={[
        editing && (
          <span key="edit" className="text-ink-2">
            Editing an earlier request
          </span>
        ),
        asked?.hint && (
          <span key="hint" role="status" className="text-tool text-ink-2">
            {asked.hint}
          </span>
        ),
        about && <ChosenLine key="about" project={path} thing={about} />,
        rows.length > 0 && <StagedRows key="rows" project={path} rows={rows} />,
      ].filter(Boolean)}
      foot={
        guideFoot ?? (
          <div
            data-to-team={(isToTeam && !editing) || undefined}
            className="flex min-w-0 flex-1 flex-wrap items-center gap-1"
          >
            {foot}
            <div className="ml-auto flex items-center gap-1">
              {dictation}
              {editing && (
                <Button size="tool" data-cancel title="Esc" onClick={() => press(() => giveUpEdit(path))}>
                  Cancel
                </Button>
              )}
              {offersSwitch && <SwitchAgentButton project={path} />}
              <ComposerEnd
                edits={rows.length > 0 && about ? rows.length + 1 : rows.length}
                empty={empty}
                locked={locked}
                hasAgent={engine !== undefined}
                isBusy={isBusy}
                steers={steers}
                onSend={(steer) => press(() => send(steer))}
                onStop={atWork === undefined ? undefined : () => press(() => stop(atWork))}
              />
            </div>
            <SendBandLesson project={path} running={isBusy} />
          </div>
        )
      }
    >
      {strip && <div className="flex pt-0.5 pb-2">{strip}</div>}
      <div data-message className="max-h-[180px] overflow-y-auto in-data-whole-prompt:max-h-[max(180px,40vh)]">
        {editor}
      </div>
      {notice}
      {dropHint}
    </ComposerBox>
  );
}

/**
 * With a modifier, the arrow up in an empty box does not open the last request.
 */
const hasModifier = ({ altKey, ctrlKey, metaKey, shiftKey }: KeyboardEvent) => altKey || ctrlKey || metaKey || shiftKey;

/**
 * Does not wait for the cancelling to finish. The box changes when the run list says that the job
 * has ended, and a failure shows as a notice.
 */
function stop(jobId: string) {
  desktop.agent
    .cancel(jobId)
    .catch((failure: unknown) => noticeChannel('agent').showNotice(failureSentence(failure), 'error'));
}
