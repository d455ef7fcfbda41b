/*
 * Draws the current chat as a window onto a longer list of run keys. The stores give the keys and
 * the one card that an open comment or a link points to; useCardWindow turns these into the range
 * to draw, and the sentinels at its ends widen it as the view comes near. chatFollow works on the
 * same list and the jump button outside React, so the effects that move the view tell it first.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Shimmer } from '@vantora/kit/marks/Shimmer.tsx';
import { jobState, type JobState } from '@vantora/studio-contracts/runs/jobState.ts';
import { Fragment, useEffect, useEffectEvent, useLayoutEffect, useRef, useState, type ComponentProps } from 'react';
import { flushSync } from 'react-dom';
import { useShallow } from 'zustand/react/shallow';
import { useComments } from '../../composer/comments/commentThreads.ts';
import { useLinkedRun } from '../../frame/project/linkedProject.ts';
import { PanelBoundary } from '../../frame/screens/PanelBoundary.tsx';
import { RunCard } from '../card/RunCard.tsx';
import { EmptyChat } from '../EmptyChat.tsx';
import { OwnEdits } from '../history/OwnEdits.tsx';
import { cardKeys } from '../model/cardList.ts';
import { useChats } from '../../runs/chats.ts';
import { useRuns } from '../../runs/runList.ts';
import { chatFollow, type ChatFollow } from './chatFollow.ts';
import { reveal } from './reveal.ts';
import { useCardWindow } from './useCardWindow.ts';

/** The conversation. Only the cards near the person are drawn, however long it is. */
export function ChatList() {
  const list = useRef<HTMLDivElement>(null);
  // React renders this with a constant `hidden`, and chatFollow switches the property on the
  // element itself. As the prop does not change, a new render leaves that switch alone.
  const jump = useRef<HTMLButtonElement>(null);
  const chats = useChats();
  // cardKeys builds a new array on each store change. The shallow comparison keeps the old one
  // while its keys are equal, so words that arrive in a run do not draw the list again.
  const keys = useRuns(useShallow(({ runs }) => cardKeys(runs.values(), chats)));
  const load = useRuns((state) => state.load);
  const comment = useComments(({ open }) => open);
  const linked = useLinkedRun(({ run }) => run);
  // An open comment goes before a linked run, and the last card that holds its thread is taken.
  // Without a match this is -1, which moves neither the window nor the view.
  const selected = useRuns(({ runs }) =>
    comment
      ? keys.findLastIndex((key) => runs.get(key)?.threadIds?.includes(comment))
      : keys.findIndex((key) => linked !== null && runs.get(key)?.id === linked),
  );
  const { earlier, from, later, to } = useCardWindow(list, keys.length, selected);

  const following = useRef<ChatFollow>(null);
  // Gives an id only while the latest run is still the page's own record, with `id` equal to
  // `clientId`. In an empty chat both are undefined, and so is the result.
  const ownNew = useRuns(({ runs }) => {
    const { clientId, id } = runs.get(keys.at(-1) ?? '') ?? {};
    return id === clientId ? id : undefined;
  });

  // Stays above the effects that use `following`: layout effects run in the order they are
  // written, and the one below may need it on the first mount.
  useLayoutEffect(() => {
    following.current = chatFollow(list.current!, jump.current!);
    return following.current.stop;
  }, []);

  // Whoever sends something wants to see it, wherever they were reading.
  useLayoutEffect(() => {
    if (ownNew) following.current!.toLatest();
  }, [ownNew]);

  // A comment that is opened on the film shows the request that carried it.
  useEffect(() => {
    const bubble = selected < 0 ? null : [...list.current!.querySelectorAll('[data-hot]')].at(-1);
    if (!bubble) return;
    // Needed besides the reveal, which stops the following only when the list is more than 24
    // pixels from its end. Nearer than that, the next growth would carry the view away from the
    // bubble.
    following.current!.leave();
    reveal(bubble);
  }, [selected]);

  // So does a link to a run, such as the tray's.
  useEffect(() => {
    // useCardWindow moves its window while rendering, so by now the selected card is among those
    // drawn. The id is escaped because it stands inside a quoted selector.
    const card = linked && selected >= 0 && list.current!.querySelector(`[data-run-id="${CSS.escape(linked)}"]`);
    if (!card) return;
    following.current!.leave();
    reveal(card);
    // Uses the link up. Otherwise a second link to the same run would change nothing in the store,
    // and this effect would not run again.
    useLinkedRun.setState({ run: null });
  }, [linked, selected]);

  /** At its very top a list does not keep its place by itself. */
  function showEarlier() {
    const { scrollHeight, scrollTop } = list.current!;
    // The new cards must be in the page before the height is read again. If it grows from 1000 to
    // 1900 pixels, a list at 0 goes to 900 and shows the same card as before.
    flushSync(earlier);
    if (scrollTop === 0) list.current!.scrollTop = list.current!.scrollHeight - scrollHeight;
  }

  return (
    <div data-chat-frame className="relative min-h-0 flex-1">
      <div
        ref={list}
        data-chat-list
        tabIndex={-1}
        className="flex h-full scroll-pt-5 flex-col overflow-x-hidden overflow-y-auto outline-none [mask-image:linear-gradient(transparent,#000_18px)] [scrollbar-gutter:stable]"
      >
        <div data-chat-thread className="mt-auto flex flex-col gap-3.5 pt-4 pr-2 pb-3.5 pl-4">
          {load === 'loading' && keys.length === 0 && <RequestSkeleton />}
          {load === 'error' && (
            <p role="alert" className="text-tool text-failed">
              The earlier requests of this film could not be read. Open it again to see them.
            </p>
          )}
          {from > 0 && <Sentinel key={`from ${from}`} onNear={showEarlier} />}
          {keys.slice(from, to).map((key, place) => (
            <Fragment key={key}>
              <OwnEdits after={keys[from + place - 1]} before={key} />
              {/* A project's log may have been written by anybody: a run that cannot be drawn costs itself alone. */}
              <PanelBoundary name="run" height={80}>
                <RunCard runKey={key} isLast={key === keys.at(-1)} />
              </PanelBoundary>
            </Fragment>
          ))}
          {to < keys.length && <Sentinel key={`to ${to}`} data-chat-later onNear={later} />}
          {to === keys.length && to > 0 && <OwnEdits after={keys.at(-1)} before={undefined} />}
        </div>
        {keys.length === 0 && load === 'ready' && (
          <div className="mb-auto pr-2 pl-4 in-[.chat-column:has([data-reference-conversation])]:hidden">
            <EmptyChat />
          </div>
        )}
      </div>
      <button
        ref={jump}
        type="button"
        hidden
        data-chat-jump
        aria-label="Jump to latest"
        title="Jump to latest"
        className="absolute bottom-2 left-1/2 grid size-control -translate-x-1/2 place-items-center rounded-full bg-raised text-ink-2 shadow-pop transition-colors hover:text-ink starting:opacity-0"
      >
        <Icon name="chevronDown" />
      </button>
      <LatestEnd runKey={keys.at(-1)} />
    </div>
  );
}

/** Tells once when the person's view comes near it. The list must not hold its place by it: it moves with every batch. */
function Sentinel({ onNear, ...mark }: ComponentProps<'div'> & { onNear: () => void }) {
  const element = useRef<HTMLDivElement>(null);
  const tell = useEffectEvent(onNear);
  // The list keys each sentinel by its bound, so a new batch mounts a new one. Its observer
  // reports at once, and if it is still within 600 pixels of the view, the next batch follows.
  useEffect(() => {
    const root = element.current!.closest('[data-chat-list]');
    // One report can hold several crossings, and only the last tells where the sentinel is now.
    const observer = new IntersectionObserver((entries) => entries.at(-1)!.isIntersecting && tell(), {
      root,
      rootMargin: '600px 0px',
    });
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, []);
  return <div ref={element} {...mark} className="h-px [overflow-anchor:none]" />;
}

function RequestSkeleton() {
  return (
    <div aria-hidden className="flex items-center gap-2">
      <Shimmer className="size-6 rounded-full" />
      <Shimmer className="h-3 w-[55%] rounded-control" />
    </div>
  );
}

const endWords: Partial<Record<JobState, string>> = {
  done: 'The agent has answered.',
  failed: 'The request has failed.',
};

/** A screen reader hears that a run has ended, and not every word on the way. */
function LatestEnd({ runKey = '' }: { runKey: string | undefined }) {
  // Taken once, at mounting: a run that had ended before the chat was opened is not announced. A
  // run without `endedAt` counts as 0 and stays silent, as do states without an entry in
  // `endWords`.
  const [since] = useState(Date.now);
  const words = useRuns(({ runs }) => {
    const job = runs.get(runKey);
    return job && (job.endedAt ?? 0) > since ? endWords[jobState(job)] : undefined;
  });
  return (
    <span role="status" className="sr-only select-none">
      {words}
    </span>
  );
}
