/*
 * Lays out the chat of one project and ties its side work to the project's path: when the path
 * changes, the effects that take it are cleaned up and begin again. Runs are followed from a
 * layout effect, while agents and history steps wait until the run list's load is no longer
 * 'loading'. The project, the file address and the player's seek go down through ChatPlaceContext,
 * so cards deep in the list need no props for them.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useEffect, useLayoutEffect, useMemo } from 'react';
import { followAgents } from '../composer/agents/agentChoice.ts';
import { ChatComposer } from '../composer/ChatComposer.tsx';
import { draftOf, isEmptyDraft } from '../composer/draft/draftStore.ts';
import { editRequest } from '../composer/draft/editRequest.ts';
import { ExternalSessionBanner } from './ExternalSessionBanner.tsx';
import { useFilm } from '../studio/FilmContext.ts';
import { LessonPlace } from '../lessons/LessonPlace.tsx';
import { useFileAddress } from '../studio/frameToken.ts';
import { ChatDropZone } from './ChatDropZone.tsx';
import { ComposerRoom } from './ComposerRoom.tsx';
import { ChatExtras } from './dock/ChatExtras.tsx';
import { AgentHead } from './head/AgentHead.tsx';
import { followHistorySteps } from './history/historySteps.ts';
import { ChatList } from './list/ChatList.tsx';
import { cardKeys } from './model/cardList.ts';
import { ChatPlaceContext } from '../composer/prompt/ReplyContext.ts';
import { readChats, useChats } from '../runs/chats.ts';
import { followRuns, useRuns } from '../runs/runList.ts';
import { offerStoryboard } from './storyboard.ts';
import { useChatHandOffs } from './useChatHandOffs.ts';

/** The conversation with the project's agents. */
export function ChatColumn({ project }: { project: RecentProject }) {
  const { path } = project;
  const { player } = useFilm();
  const fileAddress = useFileAddress(project.id);
  // As the key of ChatList this remounts the list when another chat becomes current, so no
  // component state of the former list carries over.
  const chat = useChats(({ current }) => current);
  // For one drawing after a switch the runs are still those of the film before.
  const isOwn = useRuns((runs) => runs.project === path);

  useChatHandOffs(path);
  useLayoutEffect(() => followRuns(path, offerStoryboard), [path]);
  useEffect(() => void readChats(path), [path]);
  // The conversation comes first; what is asked beside it would hold it up.
  const isReady = useRuns(({ load }) => load !== 'loading');
  useEffect(() => (isReady ? followAgents() : undefined), [isReady]);
  useEffect(() => (isReady ? followHistorySteps(path) : undefined), [isReady, path]);
  // The agent gets ready while the person still thinks about the words.
  useEffect(() => {
    const warn = (failure: unknown) => console.warn('[external session]', failure);
    desktop.agent.externalStart(path).catch(warn);
    // On a change of project React runs this before the start for the new path. Neither call is
    // awaited, and a failure is only logged.
    return () => void desktop.agent.externalStop().catch(warn);
  }, [path]);

  // The same object between drawings, or each drawing of the column would also draw again whatever
  // reads the context.
  const place = useMemo(
    () => ({
      project,
      fileAddress,
      onSeek: player.seek,
    }),
    [fileAddress, player, project],
  );

  return (
    <ChatPlaceContext value={place}>
      <ChatDropZone project={project}>
        <AgentHead project={project} />
        <ExternalSessionBanner />
        <LessonPlace project={path} />
        {/* While something is learnt, the lesson has the whole column. */}
        <div className="contents [[data-lesson-phase=learn]~&]:hidden">
          {isOwn ? <ChatList key={chat} /> : <div className="flex-1" />}
          <div className="flex-none px-2.5 pb-2.5">
            {isOwn && <ChatExtras project={path} />}
            <ComposerRoom project={path}>
              <ChatComposer project={project} playhead={player.playhead.time} onEditLast={() => editLast(path)} />
            </ComposerRoom>
          </div>
        </div>
      </ChatDropZone>
    </ChatPlaceContext>
  );
}

/**
 * True only when a run was handed over for editing. Without a fitting run, or with a draft that is
 * not empty, it returns false and leaves the draft as it was.
 */
function editLast(project: string): boolean {
  const { runs } = useRuns.getState();
  // Takes the last match in the order of the cards, passing over runs that have a `from` and those
  // whose id still equals their clientId.
  const last = cardKeys(runs.values(), useChats.getState())
    .map((key) => runs.get(key)!)
    .findLast(({ clientId, from, id, kind }) => kind === 'run' && !from && id !== clientId);
  if (!last || !isEmptyDraft(draftOf(project).getState())) return false;
  editRequest(last);
  return true;
}
