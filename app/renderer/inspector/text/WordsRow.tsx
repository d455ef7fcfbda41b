import { CommitInput } from '@vantora/kit/controls/CommitInput.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useFilm } from '../../studio/FilmContext.ts';
import { useChosen } from '../chosen.ts';
import { BindButton } from '../variables/BindButton.tsx';

/** What it says, to be typed over: in one field, or one for each of its texts. */
export function WordsRow() {
  const { edits } = useFilm();
  const { selection, refused } = useChosen();
  const { textFields: fields } = selection;
  const write = (key: string, value: string) =>
    void edits.commitTextFields(
      selection,
      fields.map((field) => (field.key === key ? { ...field, value } : field)),
    );
  return fields.map(({ key, label, value }) => {
    const words = value.replaceAll(/\s+/g, ' ').trim();
    const field = (
      <CommitInput
        key={key}
        aria-label={label}
        size="tool"
        className="min-w-0 flex-1"
        value={words}
        disabled={refused !== null}
        onCommit={(typed) => write(key, typed)}
      />
    );
    return fields.length === 1 ? (
      <div key={key} className="flex items-center gap-1">
        {field}
        {selection.textContent !== null && <BindButton binding="text" value={words} />}
      </div>
    ) : (
      <PropertyRow key={key} name={label} own>
        {field}
      </PropertyRow>
    );
  });
}
