/*
 * Takes the name of a new folder and makes it on Enter. Escape and leaving the field close it with
 * nothing made. The parent owns whether it is shown and must take it away on onDone.
 */
import { Field } from '@vantora/kit/controls/Field.tsx';
import { tellFailure } from '../saving.ts';

interface NewFolderFieldProps {
  onDone: () => void;
  /** The folder is there, under this name. */
  onMade?: (name: string) => void;
}

export function NewFolderField({ onDone, onMade }: NewFolderFieldProps) {
  async function make(name: string) {
    // Closes before the folder is made, so an empty name ends here too and a failure comes as a
    // notice.
    onDone();
    if (!name) return;
    try {
      await desktop.inspirations.createFolder(name);
      onMade?.(name);
    } catch (failure) {
      tellFailure(failure, "Couldn't make that folder");
    }
  }
  return (
    <form
      className="min-w-28"
      onSubmit={(event) => {
        event.preventDefault();
        void make(String(new FormData(event.currentTarget).get('folder')).trim());
      }}
    >
      <Field
        autoFocus
        name="folder"
        size="tool"
        autoComplete="off"
        aria-label="New folder"
        placeholder="New folder"
        onBlur={onDone}
        onKeyDown={(event) => {
          // During composition Escape belongs to the input method.
          if (event.key !== 'Escape' || event.nativeEvent.isComposing) return;
          event.preventDefault();
          event.stopPropagation();
          onDone();
        }}
      />
    </form>
  );
}
