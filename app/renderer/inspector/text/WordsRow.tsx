/*
 * Lets the texts of the chosen element be edited, with one input for each text field and no output
 * when there are none. A commit from an input passes through `write`, which sends the full list of
 * fields with one value exchanged.
 */
import { CommitInput } from '@vantora/kit/controls/CommitInput.tsx';
import { TextArea } from '@vantora/kit/controls/TextArea.tsx';
import { useDraft } from '@vantora/kit/controls/useDraft.ts';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { BindButton } from '../variables/BindButton.tsx';

/** What it says, to be typed over: in one field, or one for each of its texts. */
export function WordsRow() {
  const { edits } = useFilm();
  const { selection, refused } = useChosen();
  const { textFields: fields } = selection;
  // The fields that were not edited go along unchanged; the key decides which one takes the new
  // value.
  const write = (key: string, value: string) =>
    void edits.commitTextFields(
      selection,
      fields.map((field) => (field.key === key ? { ...field, value } : field)),
    );
  return fields.map(({ key, label, value }) => {
    // Line breaks and indentation from the markup are folded into single spaces for the one-line
    // input.
    const words = value.replaceAll(/\s+/g, ' ').trim();
    const rest = {
      'aria-label': label,
      className: 'min-w-0 flex-1',
      disabled: refused !== null,
      onCommit: (typed: string) => write(key, typed),
    };
    // Trimming first keeps breaks around the text from counting: "\n Hello \n" is one line. The
    // text area gets the raw value, breaks included.
    const field =
      value.trim().includes('\n') && fields.length === 1 ? (
        <Lines key={key} value={value} {...rest} />
      ) : (
        <CommitInput key={key} size="tool" value={words} {...rest} />
      );
    return fields.length === 1 ? (
      <div key={key} className="flex items-center gap-1">
        {field}
        {selection.textContent !== null && <BindButton binding="text" value={value} />}
      </div>
    ) : (
      <PropertyRow key={key} name={label} own>
        {field}
      </PropertyRow>
    );
  });
}

interface LinesProps {
  'aria-label': string;
  className: string;
  disabled: boolean;
  value: string;
  onCommit: (text: string) => void;
}

/** Words that are broken into lines by hand: Enter is done with them, and with Shift begins another line. */
function Lines({ value, onCommit, ...area }: LinesProps) {
  const draft = useDraft(value, onCommit);
  return (
    <TextArea
      {...area}
      value={draft.text}
      onChange={({ currentTarget }) => draft.type(currentTarget.value)}
      onBlur={draft.settle}
      onKeyDown={(event) => {
        // While an input method is composing, Enter and Escape belong to it and must not end the
        // edit.
        if (event.nativeEvent.isComposing) return;
        // Leaving the field runs `draft.settle` through `onBlur`, so Enter and clicking elsewhere
        // finish the same way.
        if (event.key === 'Enter' && !event.shiftKey) event.currentTarget.blur();
        if (event.key === 'Escape' && draft.typing) {
          // Keeps outer handlers from also acting on an Escape that drops the draft; without a
          // draft the key passes on.
          event.stopPropagation();
          draft.drop();
        }
      }}
    />
  );
}
