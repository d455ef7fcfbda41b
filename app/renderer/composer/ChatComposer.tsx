import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import { StopButton } from '@vantora/kit/controls/StopButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ComposerBox } from '@vantora/kit/pieces/ComposerBox.tsx';
import { isActive, isAtWork } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { Fragment, useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { backToPrompting, changeAsk, sendAskFeedback, useParkedAsk } from '../chat/guide/guideAsk.ts';
import { SendBandLesson } from '../chat/guide/SendBandLesson.tsx';
import { ToGuideChip } from '../chat/guide/ToGuideChip.tsx';
import { takeTypedWords } from '../chat/reference/referenceState.ts';
import { useChatPlace } from '../chat/reply/ReplyContext.ts';
import { useRuns } from '../chat/runs/runList.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { engineInUse, useAgentChoice } from './agents/agentChoice.ts';
import { SwitchAgentButton } from './agents/AgentOptions.tsx';
import { draftOf, isEmptyDraft } from './draft/draftStore.ts';
import { giveUpEdit } from './draft/editRequest.ts';
import { openRecipeFor } from './nudges/recipeAsk.ts';
import { usePrompt } from './prompt/usePrompt.tsx';
import { plainWords } from './references/promptReference.ts';
import { hasWords } from './references/wordsAndTools.ts';
import { chatCommands } from './send/chatCommands.ts';
import { canSteer, sendDraft } from './send/sendDraft.ts';
import { settleBeforeRuns } from './send/startRun.ts';
import { chosenRow, chosenThing } from './staged/chosenThing.ts';
import { StagedRows } from './staged/StagedRows.tsx';

interface ChatComposerProps {
  project: RecentProject;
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
  const store = draftOf(path);
  const draft = useStore(store);
  const { asked, editing, words } = draft;
  const parked = useParkedAsk(path);
  const rows = parked ? [] : draft.rows.filter(({ suggested }) => !suggested);
  const empty = isEmptyDraft({ words, rows });
  const engine = useAgentChoice((choice) => engineInUse(choice, path));
  // Plain values: what an agent says while it works must not draw the box anew.
  const { atWork, isBusy, tools } = useRuns(
    useShallow(({ runs }) => {
      const job = [...runs.values()].find((one) => (one.kind === 'run' || one.kind === 'comment') && isAtWork(one));
      return { atWork: job?.id, tools: job?.abilities?.join(), isBusy: [...runs.values()].some(isActive) };
    }),
  );
  const steers = atWork !== undefined && canSteer(draft, { abilities: tools?.split(',') });
  const commands = chatCommands(path, engine?.id, isBusy || gone);

  useEffect(() => settleBeforeRuns(path, () => film.saves.settle({ onlyCurrent: true })), [film, path]);

  const chosen = useStudio(useShallow(chosenThing));
  const [sentAway, setSentAway] = useState<string>();
  // Lines of their own say what the request is about.
  const isOpen = hasWords(words) && !words.startsWith('/') && rows.length === 0 && !editing && !parked;
  const about = chosen && isOpen && chosen.key !== sentAway ? chosen : undefined;

  function send(steer = steers) {
    if (parked) return void sendAskFeedback(parked, plainWords(parked.heard).trim());
    if (empty || gone) return;
    const command = commands.find(({ name }) => words.trim() === `/${name}`);
    const isTaken =
      !command && rows.length === 0 && !editing && (takeTypedWords(path, words) || openRecipeFor(words, path));
    if (isTaken || command?.disabled === false) store.setState({ words: '' });
    if (isTaken || command) return command?.run();
    void sendDraft(path, {
      steer: steer ? atWork : undefined,
      about: about && chosenRow(about),
      more: { playhead: playhead(), scene: film.store.getState().scene?.path },
    });
  }

  const { dropHint, editor, focus, foot, frame, strip } = usePrompt({
    size: 'chat',
    place,
    commands,
    label: 'Message',
    placeholder: gone
      ? 'Nothing more is saved in this project.'
      : atWork
        ? 'Add to what it is doing'
        : 'Ask for a change',
    locked: gone,
    value: words,
    onChange: (next) => store.setState({ words: next, ...(next === '' && { asked: undefined }) }),
    onKeyDown({ key, shiftKey }) {
      if (key === 'ArrowUp') return words === '' && !parked && onEditLast();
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
      onChange: (heard: string) => changeAsk(parked.jobId, { heard }),
    }),
  });

  /** Each of the foot's buttons gives way to another once it is pressed: the keyboard goes on in the words. */
  function press(act: () => void) {
    focus();
    act();
  }

  const rowsHint = isBusy
    ? 'Queues every row and your note to run when this run ends (Enter)'
    : 'Sends every row and your note as one request (Enter)';
  return (
    <ComposerBox
      {...frame}
      data-composer
      role="group"
      aria-label={rows.length > 0 ? 'Pending video edits' : 'Next request'}
      className="relative"
      staged={[
        editing && (
          <Fragment key="edit">
            <span className="flex-1 text-ink-2">Editing an earlier request</span>
            <TextButton data-cancel onClick={() => giveUpEdit(path)}>
              Cancel
            </TextButton>
          </Fragment>
        ),
        asked?.hint && (
          <span key="hint" role="status" className="text-tool text-ink-2">
            {asked.hint}
          </span>
        ),
        about && (
          <Fragment key="about">
            <Icon name="select" size={13} className="flex-none text-ink-3" />
            <span className="min-w-0 flex-1 truncate">
              <span className="text-ink-3">About</span> {about.label}
            </span>
            <IconButton size="tool" label={`Not about ${about.label}`} onClick={() => setSentAway(about.key)}>
              <Icon name="close" size={13} />
            </IconButton>
          </Fragment>
        ),
        rows.length > 0 && <StagedRows key="rows" project={path} rows={rows} />,
      ].filter(Boolean)}
      foot={
        parked ? (
          <>
            <ToGuideChip onBack={() => backToPrompting(parked.jobId)} />
            <SendButton empty={false} label="Send to Zibbo" onSubmit={() => press(send)} />
          </>
        ) : (
          <>
            {foot}
            {!isBusy && !editing && rows.length === 0 && <SwitchAgentButton project={path} />}
            {steers && !empty && (
              <Button
                size="tool"
                title="Send it as a request of its own, once the agent is done"
                onClick={() => press(() => send(false))}
              >
                Queue
              </Button>
            )}
            {rows.length > 0 ? (
              <Button
                kind="go"
                size="control"
                data-agent-face-button
                title={engine ? rowsHint : 'Pick an agent first'}
                disabled={gone}
                className="data-zibbo-send:outline-2 data-zibbo-send:outline-offset-2 data-zibbo-send:outline-accent-line"
                onClick={() => press(send)}
              >
                {`${isBusy ? 'Queue' : 'Send'} ${rows.length} ${rows.length === 1 ? 'edit' : 'edits'}`}
                <Icon name="arrowUp" size={14} />
              </Button>
            ) : atWork !== undefined && empty ? (
              <StopButton onStop={() => press(() => void desktop.agent.cancel(atWork))} />
            ) : (
              <SendButton
                empty={empty}
                locked={gone}
                label={steers ? 'Add to what it is doing' : 'Send'}
                onSubmit={() => press(send)}
              />
            )}
            {dropHint}
            <SendBandLesson project={path} running={isBusy} />
          </>
        )
      }
    >
      {strip && <div className="flex pt-0.5 pb-2">{strip}</div>}
      <div data-message className="max-h-[180px] overflow-y-auto">
        {editor}
      </div>
    </ComposerBox>
  );
}
