/*
 * Wraps the chat in one large drop target. Each drag handler asks carriesReference first, and a
 * drag it turns down is left to other handlers, such as the window listeners in boot.ts. An
 * accepted drop either shows the note of recipeDropNote and ends there, or becomes tokens that are
 * added to the project's draft. The column also publishes its own height as a CSS variable.
 */
import type { RecentProject } from '@vantora/studio-contracts/projects/recentProject.ts';
import { useState, type ReactNode } from 'react';
import { draftOf } from '../composer/draft/draftStore.ts';
import { carriesReference, droppedTokens } from '../composer/prompt/promptDrops.ts';
import { recipeDropNote } from '../composer/nudges/recipeAsk.ts';
import { withTokens } from '../composer/references/promptReference.ts';
import { noticeChannel } from '../frame/notices/noticeStore.ts';

/** Files, media and projects dropped anywhere on the chat go with the next message. */
export function ChatDropZone({ project, children }: { project: RecentProject; children: ReactNode }) {
  const [over, setOver] = useState(false);
  return (
    <div
      data-drop-zone="project"
      data-over={over || undefined}
      className="chat-column relative flex min-h-0 flex-1 flex-col rounded-panel"
      ref={publishHeight}
      onDragEnter={(event) => carriesReference(event.dataTransfer) && event.preventDefault()}
      onDragOver={(event) => {
        if (!carriesReference(event.dataTransfer)) return;
        event.preventDefault();
        setOver(true);
      }}
      onDragLeave={({ currentTarget, relatedTarget }) => {
        // Moving onto a child also fires a leave, so only a pointer that goes outside counts. A
        // null relatedTarget is not contained either and clears the mark.
        if (!currentTarget.contains(relatedTarget as Node | null)) setOver(false);
      }}
      // Before the text box takes the drop for itself.
      onDropCapture={() => setOver(false)}
      onDrop={(event) => {
        if (!carriesReference(event.dataTransfer)) return;
        event.preventDefault();
        const note = recipeDropNote(project.path);
        if (note) return noticeChannel('chat').showNotice(note);
        // Called within the event, because the browser closes the drag data afterwards. The words
        // are read only when the tokens arrive, so what was typed meanwhile is kept.
        void droppedTokens(event.dataTransfer, project).then((tokens) =>
          draftOf(project.path).setState(({ words }) => ({ words: withTokens(words, tokens) })),
        );
      }}
    >
      {children}
      {over && (
        <p className="pointer-events-none absolute inset-1 z-(--layer-sticky) grid place-items-center rounded-panel bg-hover inset-ring-2 inset-ring-accent-line in-[.chat-column:has([data-drop-over])]:hidden">
          <span className="mx-5 rounded-panel bg-raised px-3 py-1.5 text-read font-strong shadow-pop">
            {recipeDropNote(project.path) ?? 'Drop to add to this chat'}
          </span>
        </p>
      )}
    </div>
  );
}

/** What stands in the chat takes its greatest height from the column's. */
function publishHeight(column: HTMLDivElement) {
  const observer = new ResizeObserver(([entry]) => {
    // Rounded up, so 612.4 becomes 613px. A height of 0, as when the column is not displayed, is
    // skipped and the last real one stays.
    const height = Math.ceil(entry!.contentRect.height);
    if (height > 0) column.style.setProperty('--chat-column-h', `${height}px`);
  });
  observer.observe(column);
  return () => observer.disconnect();
}
