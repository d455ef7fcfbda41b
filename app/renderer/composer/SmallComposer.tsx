import { Button } from '@vantora/kit/controls/Button.tsx';
import type { ReactNode } from 'react';
import { useFilm } from '../studio/FilmContext.ts';
import { useFileAddress } from '../studio/frameToken.ts';
import type { TakesFiles } from './prompt/promptPlace.ts';
import { usePrompt } from './prompt/usePrompt.tsx';

interface SmallComposerProps {
  value: string;
  onChange: (value: string) => void;
  label: string;
  placeholder: string;
  autoFocus?: boolean;
  /** The word on its button. */
  action: string;
  canSend?: boolean;
  busy?: boolean;
  onSend: () => void;
  /** Gives it a Cancel button, and the Escape key. */
  onCancel?: () => void;
  /** Has the keys that the words and their menus have not taken. */
  onKeyDown?: (event: KeyboardEvent) => boolean;
  /** Which files it takes, where not all of them. */
  takes?: TakesFiles;
  /** Under the words. */
  children?: ReactNode;
}

/** A few words about one thing of the open film: a comment, a note. They can name and carry all that a message can. */
export function SmallComposer(props: SmallComposerProps) {
  const { action, busy, canSend = true, children, onCancel, onKeyDown, onSend, takes, ...field } = props;
  const film = useFilm();
  const fileAddress = useFileAddress(film.id);
  const send = () => canSend && !busy && onSend();
  const { dictation, dropHint, editor, foot, frame } = usePrompt({
    ...field,
    locked: busy,
    surface: 'comment',
    place: { project: film, fileAddress, takes },
    onKeyDown(event) {
      if (event.key === 'Enter' && !event.shiftKey) send();
      else if (event.key === 'Escape' && onCancel) onCancel();
      else return onKeyDown?.(event) ?? false;
      event.stopPropagation();
      return true;
    },
  });
  return (
    <div {...frame} data-private className="relative rounded-control text-read">
      <div className="grid max-h-32 min-h-[46px] overflow-y-auto px-1.5 py-1">{editor}</div>
      {children}
      <div className="flex items-center gap-1">
        {foot}
        {action === 'Save' && onCancel && (
          <span className="min-w-0 truncate pr-1 text-micro text-ink-3">Enter saves, Esc cancels</span>
        )}
        {!onCancel && onKeyDown && props.value === '' && !busy && (
          <kbd className="ml-auto pr-1 font-sans text-micro text-ink-3">Esc</kbd>
        )}
        {dictation}
        {onCancel && (
          <Button size="tool" data-cancel title="Esc" onClick={onCancel}>
            Cancel
          </Button>
        )}
        <Button
          size="tool"
          kind="solid"
          data-save
          title={`${action} (Enter)`}
          disabled={!canSend}
          busy={busy}
          onClick={send}
        >
          {action}
        </Button>
      </div>
      {dropHint}
    </div>
  );
}
