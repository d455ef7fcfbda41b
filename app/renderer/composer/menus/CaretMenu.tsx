import { Floating, type FloatingProps } from '@vantora/kit/popups/Floating.tsx';
import { useEffect, useId, useImperativeHandle, useState, type ComponentPropsWithRef, type RefObject } from 'react';
import type { PromptHandle } from '../prompt/PromptBox.tsx';
import type { PromptPlace } from '../prompt/promptPlace.ts';
import type { MenuAnswer } from './menuKeys.ts';
import type { TypedQuery } from './typedQuery.ts';

export type KeyHandler = (event: KeyboardEvent) => boolean;

/** What every menu that follows the caret is given. */
export interface CaretMenuParts {
  box: PromptHandle;
  place: PromptPlace;
  typed: TypedQuery;
  at: Pick<FloatingProps, 'anchor' | 'side'>;
  /** Where it puts its share of the keys. */
  keys: RefObject<KeyHandler | null>;
  onClose: () => void;
}

/** The highlighted row of a list; back at the first whenever `listed` names another list. */
export function useCursor(listed: string, count: number) {
  const [cursor, setCursor] = useState({ listed, index: 0, moved: false });
  const { index, moved } = cursor.listed === listed ? cursor : { index: 0, moved: false };
  const listId = useId();
  return {
    index: Math.max(0, Math.min(index, count - 1)),
    /** The person has gone to it themselves. */
    moved,
    count,
    listId,
    rowId: (place: number) => `${listId}-${place}`,
    moveTo: (place: number) => setCursor({ listed, index: place, moved: true }),
  };
}

type Cursor = ReturnType<typeof useCursor>;

interface CaretMenuProps<Scope> extends ComponentPropsWithRef<'div'> {
  parts: CaretMenuParts;
  cursor: Cursor;
  read: (event: KeyboardEvent) => MenuAnswer<Scope> | undefined;
  onPick: (index: number) => void;
  onScope?: (scope: Scope) => void;
}

/** The frame of those menus. The focus stays in the words, and the keys come from there. */
export function CaretMenu<Scope = never>({ cursor, onPick, onScope, parts, read, ...frame }: CaretMenuProps<Scope>) {
  const { at, box, keys, onClose } = parts;
  const { count, index, listId, moveTo, rowId } = cursor;

  useImperativeHandle(keys, () => (event: KeyboardEvent) => {
    const answer = read(event);
    if (!answer) return false;
    if ('close' in answer) onClose();
    else if ('pick' in answer) onPick(answer.pick);
    else if ('scope' in answer) onScope?.(answer.scope);
    else moveTo(answer.index);
    // Shift and Tab go on to what stands before the words.
    if ('close' in answer && event.key === 'Tab') return false;
    event.stopPropagation();
    return true;
  });

  const row = count > 0 ? rowId(index) : undefined;
  useEffect(() => {
    box.showList(row === undefined ? undefined : { list: listId, row });
    return () => box.showList();
  }, [box, listId, row]);

  return (
    <Floating
      {...at}
      {...frame}
      data-agent-rest-clear
      className="flex max-h-[min(400px,var(--available-height))] w-[clamp(280px,var(--anchor-width),480px)] flex-col p-1"
    />
  );
}

export const menuListLook = 'flex min-h-0 flex-col overflow-y-auto overscroll-contain';
export const menuHeadingLook = 'flex-none px-2 pt-2 pb-1 text-ink-3';
/** Under the list: more about its highlighted row. */
export const menuAboutLook = 'mx-2 mt-1 flex-none border-t border-line pt-2 pb-1.5 text-ink-2';
