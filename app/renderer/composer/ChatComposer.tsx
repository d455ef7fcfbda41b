import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import { StopButton } from '@vantora/kit/controls/StopButton.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ComposerBox } from '@vantora/kit/pieces/ComposerBox.tsx';
import { isAtWork } from '@vantora/studio-contracts/jobs/jobState.ts';
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { Fragment, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { useChatPlace } from '../chat/reply/ReplyContext.ts';
import { useRuns } from '../chat/runs/runList.ts';
import { useFilmState } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { attachFiles } from './draft/attachFiles.ts';
import { draftOf, isEmptyDraft } from './draft/draftStore.ts';
import { giveUpEdit } from './draft/editRequest.ts';
import { FileButton } from './FileButton.tsx';
import { chatMentions } from './mentions/mentions.ts';
import { PromptBox, type PromptHandle } from './prompt/PromptBox.tsx';
import { referencesIn } from './references/promptReference.ts';
import { sendDraft } from './send/sendDraft.ts';
import { AttachmentStrip } from './staged/AttachmentStrip.tsx';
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
  const { fileAddress } = useChatPlace();
  const gone = useFilmState((film) => film.gone !== null);
  const store = draftOf(path);
  const draft = useStore(store);
  const prompt = useRef<PromptHandle>(null);
  const atWork = useRuns(({ runs }) => [...runs.values()].find((job) => job.kind === 'run' && isAtWork(job))?.id);
  const { editing, rows, words } = draft;
  const empty = isEmptyDraft(draft);
  const references = referencesIn(words);
  // An agent at work takes words alone; the rest becomes the next request.
  const canSteer = atWork !== undefined && !editing && rows.length === 0 && references.length === 0;

  const chosen = useStudio(useShallow(chosenThing));
  const [sentAway, setSentAway] = useState<string>();
  // Lines of their own say what the request is about.
  const isOpen = words.trim() !== '' && rows.length === 0 && !editing;
  const about = chosen && isOpen && chosen.key !== sentAway ? chosen : undefined;

  const write = (next: string) => store.setState({ words: next });
  const send = (steer = canSteer) => {
    if (!empty && !gone)
      void sendDraft(path, {
        playhead: playhead(),
        steer: steer ? atWork : undefined,
        about: about && chosenRow(about),
      });
  };

  return (
    <ComposerBox
      data-composer
      staged={[
        editing && (
          <Fragment key="edit">
            <span className="flex-1 text-ink-2">Editing an earlier request</span>
            <TextButton onClick={() => giveUpEdit(path)}>Cancel</TextButton>
          </Fragment>
        ),
        references.length > 0 && (
          <AttachmentStrip key="files" words={words} onChange={write} fileAddress={fileAddress} size="chat" />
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
      ]}
      foot={
        <>
          <FileButton onFiles={(files) => prompt.current!.insertTokens(attachFiles(project, files))} />
          <span className="flex-1" />
          {canSteer && !empty && (
            <Button
              size="tool"
              title="Send it as a request of its own, once the agent is done"
              onClick={() => send(false)}
            >
              Queue
            </Button>
          )}
          {rows.length > 0 ? (
            <Button kind="go" size="control" onClick={() => send()}>
              {`${atWork === undefined ? 'Send' : 'Queue'} ${rows.length} ${rows.length === 1 ? 'edit' : 'edits'}`}
              <Icon name="arrowUp" size={14} />
            </Button>
          ) : atWork !== undefined && empty ? (
            <StopButton onStop={() => void desktop.agent.cancel(atWork)} />
          ) : (
            <SendButton empty={empty} label={canSteer ? 'Add to what it is doing' : 'Send'} onSubmit={() => send()} />
          )}
        </>
      }
    >
      <div className="max-h-[180px] overflow-y-auto">
        <PromptBox
          key={path}
          ref={prompt}
          label="Message"
          placeholder={
            gone
              ? 'Nothing more is saved in this project.'
              : atWork === undefined
                ? 'Ask for a change'
                : 'Add to what it is doing'
          }
          sendKey="Enter"
          value={words}
          onChange={write}
          onSend={() => send()}
          onUp={onEditLast}
          onEscape={() => {
            if (editing) giveUpEdit(path);
            return Boolean(editing);
          }}
          onFiles={(files) => attachFiles(project, files)}
          mentions={() => chatMentions(project.id)}
        />
      </div>
    </ComposerBox>
  );
}
