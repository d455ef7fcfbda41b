/*
 * Draws the one sheet that `openSheet` picks, or nothing, in a frame with a title and a close
 * button. Closing goes through `showSheet`, which stores null for the present place in the lesson,
 * so the default sheet does not come back there by itself.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ComponentType } from 'react';
import { CheckSheet } from '../checks/CheckSheet.tsx';
import { openSheet, showSheet } from '../lessonSheets.ts';
import type { SheetKind } from '../lessonState.ts';
import { useHere } from '../useLesson.ts';
import { BriefSheet } from './BriefSheet.tsx';
import { FillSheet } from './FillSheet.tsx';
import { HintSheet } from './HintSheet.tsx';
import { UseSheet } from './UseSheet.tsx';

/**
 * Typed by `SheetKind`, so a new kind does not compile until it has a title and a content here.
 */
const sheets: Record<SheetKind, { title: string; Content: ComponentType }> = {
  brief: { title: 'Brief', Content: BriefSheet },
  fill: { title: 'Fill in your prompt', Content: FillSheet },
  hint: { title: 'Hint', Content: HintSheet },
  check: { title: 'Check', Content: CheckSheet },
  use: { title: 'Use it', Content: UseSheet },
};

/** Under the band, over the conversation; the message box stays free. */
export function LessonSheet() {
  const here = useHere();
  const kind = openSheet(here);
  if (kind === null) return null;
  const { Content, title } = sheets[kind];
  function close() {
    showSheet(here, null);
    // The close button goes away with the sheet and would take the focus with it, so the focus
    // moves to the element marked as this kind's toggle, if there is one.
    document.querySelector<HTMLElement>(`[data-sheet-toggle=${kind}]`)?.focus();
  }
  return (
    <section
      role="dialog"
      aria-label={title}
      data-lesson-sheet={kind}
      onKeyDown={(event) => {
        // What a word means lies above the sheet, and goes first.
        const isExplained = (event.target as Element).matches('[data-note][aria-describedby]');
        // An Escape that something inside has already handled must not close the sheet as well.
        if (event.key !== 'Escape' || event.defaultPrevented || isExplained) return;
        event.preventDefault();
        close();
      }}
      className="mt-1.5 flex min-h-0 flex-col rounded-panel bg-raised pb-3.5 text-tool text-ink-2 shadow-pop"
    >
      <header className="flex flex-none items-center justify-between pt-2 pr-2 pb-1 pl-3.5">
        <h3 className="cut-wide text-title text-ink">{title}</h3>
        <IconButton size="tool" label="Close" onClick={close}>
          <Icon name="close" size={15} />
        </IconButton>
      </header>
      <div className="min-h-0 overflow-y-auto px-3.5">
        <Content key={kind} />
      </div>
    </section>
  );
}
