import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import type { KeyboardEvent } from 'react';
import { holdsCommand } from '../../frame/platform.ts';
import { PeekingZibbo } from './PeekingZibbo.tsx';
import { PromptFiles } from './PromptFiles.tsx';
import { startFilm } from './startFilm.ts';
import { addFiles, useStart } from './startStore.ts';

/** The sheet on which a film is described. */
export function PromptSheet() {
  const words = useStart((start) => start.words);

  function press(event: KeyboardEvent) {
    if (event.key !== 'Enter' || !holdsCommand(event)) return;
    event.preventDefault();
    void startFilm();
  }

  return (
    <div className="relative flex min-h-[200px] flex-[0_1_420px] flex-col">
      <PeekingZibbo />
      <div className="flex min-h-0 flex-1 flex-col rounded-sheet bg-raised p-3.5 shadow-sheet">
        <PromptFiles />
        <textarea
          aria-label="What is the film about?"
          placeholder="Say what the film is about, how long it is, and what it should feel like."
          autoFocus
          value={words}
          onChange={(event) => useStart.setState({ words: event.target.value })}
          onKeyDown={press}
          className="min-h-0 flex-1 resize-none bg-transparent px-1.5 py-3.5 text-prompt text-ink caret-accent-ink outline-none select-text placeholder:text-ink-3"
        />
        {'chooseFiles' in desktop.projects && (
          <div className="-mx-1 -mb-1 flex items-center gap-0.5">
            <IconButton label="Add files" onClick={() => void addFiles()}>
              <Icon name="plus" size={18} />
            </IconButton>
          </div>
        )}
      </div>
    </div>
  );
}
