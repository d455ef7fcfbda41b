/*
 * Swaps a shown name for an input and back. `height` is both the switch and the size: undefined
 * means closed, and a number gives the input at least the height of the element it replaces. Enter
 * and blur end with the typed name, Escape with none.
 */
import { useRef, useState, type ReactNode, type SyntheticEvent } from 'react';
import { tellFailure } from '../saving.ts';

interface RenameOptions {
  /** Of the field. */
  label: string;
  className?: string;
  rename: (name: string) => Promise<unknown>;
}

/** A name that becomes a field in its own place. `start` takes the element that shows it. */
export function useRenameField(name: string, { className = '', label, rename }: RenameOptions) {
  const [height, setHeight] = useState<number>();
  const isOver = useRef(false);

  function end(typed?: string) {
    // Removing the input after Enter or Escape may blur it, which would end a second time; after
    // Escape that would save what was given up.
    if (isOver.current) return;
    isOver.current = true;
    setHeight(undefined);
    const next = typed?.trim();
    // An empty or unchanged name sends nothing: " Harbour " over Harbour is trimmed to the same.
    if (next && next !== name) rename(next).catch((failure: unknown) => tellFailure(failure, "Couldn't rename that"));
  }
  function start(element: Element | null | undefined) {
    isOver.current = false;
    setHeight(element?.getBoundingClientRect().height ?? 0);
  }
  const field: ReactNode = height !== undefined && (
    <input
      ref={(input) => {
        if (input) requestAnimationFrame(() => input.select());
      }}
      autoFocus
      aria-label={label}
      spellCheck={false}
      defaultValue={name}
      style={{ minHeight: height }}
      onBlur={({ currentTarget }) => end(currentTarget.value)}
      onKeyDown={(event) => {
        // Keeps key handlers of the elements around from acting on what is typed.
        event.stopPropagation();
        if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
        event.preventDefault();
        end(event.key === 'Enter' ? event.currentTarget.value : undefined);
      }}
      className={`w-full min-w-0 rounded-clip bg-field px-1 text-ink outline-2 outline-focus ${className}`}
    />
  );
  return { field, start, startAt: ({ currentTarget }: SyntheticEvent) => start(currentTarget) };
}
