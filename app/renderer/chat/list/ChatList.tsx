import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Fragment, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { RunCard } from '../card/RunCard.tsx';
import { EmptyChat } from '../EmptyChat.tsx';
import { OwnEdits } from '../history/OwnEdits.tsx';
import { cardKeys } from '../model/cardList.ts';
import { useChats } from '../runs/chats.ts';
import { useRuns } from '../runs/runList.ts';
import { chatFollow, type ChatFollow } from './chatFollow.ts';

/** Cards that are drawn at first, and that come with each look further back. */
const batch = 12;
/** Beyond these, the older ones leave again once the person is back at the end. */
const mostKept = 40;

/** The conversation. Only the cards near the person are drawn, however long it is. */
export function ChatList() {
  const list = useRef<HTMLDivElement>(null);
  const jump = useRef<HTMLButtonElement>(null);
  const older = useRef<HTMLDivElement>(null);
  const chats = useChats();
  const keys = useRuns(useShallow(({ runs }) => cardKeys(runs.values(), chats)));
  const isReady = useRuns(({ load }) => load !== 'loading');
  const [shown, setShown] = useState(batch);
  const drawn = keys.slice(-shown);
  const hasOlder = keys.length > shown;

  const following = useRef<ChatFollow>(null);
  const isOwnNew = useRuns(({ runs }) => {
    const { clientId, id } = runs.get(keys.at(-1) ?? '') ?? {};
    return id !== undefined && id === clientId;
  });

  useLayoutEffect(() => {
    const shrink = () => setShown((count) => (count > mostKept ? batch : count));
    following.current = chatFollow(list.current!, jump.current!, shrink);
    return following.current.stop;
  }, []);

  // Whoever sends something wants to see it, wherever they were reading.
  useLayoutEffect(() => {
    if (isOwnNew) following.current!.toLatest();
  }, [isOwnNew, keys]);

  useEffect(() => {
    if (!hasOlder) return;
    const observer = new IntersectionObserver(
      ([entry]) => {
        if (!entry!.isIntersecting) return;
        const { scrollHeight, scrollTop } = list.current!;
        setShown((count) => count + batch);
        // At its very top a list does not keep its place by itself.
        if (scrollTop > 0) return;
        requestAnimationFrame(() => {
          if (list.current?.scrollTop === 0) list.current.scrollTop = list.current.scrollHeight - scrollHeight;
        });
      },
      { root: list.current, rootMargin: '1500px 0px 0px' },
    );
    observer.observe(older.current!);
    return () => observer.disconnect();
  }, [hasOlder, shown]);

  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={list}
        data-chat-list
        tabIndex={-1}
        className="flex h-full flex-col overflow-y-auto [mask-image:linear-gradient(transparent,#000_18px)] [scrollbar-width:thin]"
      >
        <div data-chat-thread className="mt-auto flex flex-col gap-3.5 px-4 pt-4 pb-3.5">
          {hasOlder && <div ref={older} className="h-px" />}
          {drawn.map((key, place) => (
            <Fragment key={key}>
              <OwnEdits after={keys[keys.length - drawn.length + place - 1]} before={key} />
              <RunCard runKey={key} isLast={key === keys.at(-1)} />
            </Fragment>
          ))}
          {keys.length > 0 && <OwnEdits after={keys.at(-1)} before={undefined} />}
        </div>
        {keys.length === 0 && isReady && (
          <div className="mb-auto px-4">
            <EmptyChat />
          </div>
        )}
      </div>
      <Button
        ref={jump}
        hidden
        data-chat-jump
        kind="solid"
        size="tool"
        icon={<Icon name="chevronDown" size={13} />}
        className="absolute bottom-2 left-1/2 -translate-x-1/2 shadow-pop [[hidden]]:hidden"
      >
        Jump to latest
      </Button>
    </div>
  );
}
