import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { SendButton } from '@vantora/kit/controls/SendButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { ComposerBox } from '@vantora/kit/pieces/ComposerBox.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useCallback, useLayoutEffect, useRef, useState, type KeyboardEvent, type ReactNode } from 'react';
import { createPortal } from 'react-dom';
import { create } from 'zustand';
import { draftOf } from '../composer/draft/draftStore.ts';
import { giveUpEdit } from '../composer/draft/editRequest.ts';
import { neighbour, useChosenKit } from '../composer/neighbours.ts';
import { withoutMarks } from '../composer/references/promptReference.ts';
import { KitChip } from '../composer/tools/KitChip.tsx';

/** By project: what was typed into the chat while its composer was elsewhere. */
const useHeldText = create<Record<Folder, string>>(() => ({}));

/** The composer's place in the chat. Lent to another part of the page it stays the same editor, and the chat keeps its shape. */
export function ComposerRoom({ children, project }: { project: Folder; children: ReactNode }) {
  const room = useRef<HTMLDivElement>(null);
  // Made once for each mounted room. A new element would be a new portal container, and React
  // would mount the editor afresh.
  const [carrier] = useState(() => document.createElement('div'));
  const [heldHeight, setHeldHeight] = useState<number>();

  useLayoutEffect(() => {
    const home = room.current!;
    let height = 0;
    function moveTo(host: HTMLElement | null) {
      if (carrier.parentElement === home) height = carrier.offsetHeight;
      // Appended only when the parent really changes, since putting an element in again can cost
      // it focus and scroll position.
      if (carrier.parentElement !== (host ?? home)) (host ?? home).append(carrier);
      setHeldHeight(host ? height : undefined);
      if (!host) takeHeldText(project);
    }
    // Without this neighbour nothing calls moveTo before the cleanup, and the composer simply
    // stays in the chat.
    const stop = neighbour('followComposerHost')?.(project, moveTo);
    return () => {
      stop?.();
      moveTo(null);
    };
  }, [carrier, project]);

  function leaveEdit(event: KeyboardEvent) {
    const { altKey, ctrlKey, defaultPrevented, key, metaKey, shiftKey, target } = event;
    const isPlain = !(defaultPrevented || altKey || ctrlKey || metaKey || shiftKey);
    // Keys of its menus come here too, though they are drawn elsewhere.
    if (key !== 'Escape' || !isPlain || !carrier.contains(target as Node) || !draftOf(project).getState().editing)
      return;
    event.preventDefault();
    giveUpEdit(project);
  }

  // Before the editor begins, which measures itself.
  const settleIn = useCallback(
    (home: HTMLDivElement | null) => {
      // This div stands before the portal, so React attaches its ref, and the carrier joins the
      // page, ahead of the children's layout effects.
      room.current = home;
      home?.append(carrier);
    },
    [carrier],
  );
  return (
    <div data-composer-room onKeyDown={leaveEdit}>
      <div ref={settleIn} />
      {createPortal(children, carrier)}
      {heldHeight !== undefined && <HeldComposerInput project={project} height={heldHeight} />}
    </div>
  );
}

function takeHeldText(project: Folder) {
  const held = useHeldText.getState()[project]?.trim();
  // Emptied at once, so a second call adds nothing. The store merges the change, and text held for
  // other projects stays.
  useHeldText.setState({ [project]: '' });
  if (held)
    draftOf(project).setState(({ words }) => ({
      words: [words.trimEnd(), withoutMarks(held)].filter(Boolean).join('\n'),
    }));
}

const waits = 'Your words wait here until the box is back';

/**
 * Enter alone is swallowed here, as nothing can be sent; Shift+Enter still breaks the line, and
 * Enter during input composition passes.
 */
function HeldComposerInput({ height, project }: { project: Folder; height: number }) {
  const text = useHeldText((all) => all[project] ?? '');
  const kit = useChosenKit(project);
  return (
    <ComposerBox
      className="flex flex-col justify-between"
      style={{ height }}
      foot={
        <div className="flex flex-1 justify-between">
          <IconButton label="Add" blocked={waits}>
            <Icon name="plus" />
          </IconButton>
          <span className="flex flex-1 text-tool">
            {kit && <KitChip kit={kit} onPress={() => void neighbour('brandKits')?.choose(project)} />}
          </span>
          <SendButton waits empty title={waits} onSubmit={() => {}} />
        </div>
      }
    >
      <textarea
        rows={1}
        aria-label="Your next message"
        placeholder="Ask for a change"
        value={text}
        onChange={({ target }) => useHeldText.setState({ [project]: target.value })}
        onKeyDown={(event) =>
          event.key === 'Enter' && !event.shiftKey && !event.nativeEvent.isComposing && event.preventDefault()
        }
        className="block w-full resize-none outline-none placeholder:text-ink-3"
      />
    </ComposerBox>
  );
}
