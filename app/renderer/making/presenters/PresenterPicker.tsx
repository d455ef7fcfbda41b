/*
 * Opens the presenter grid from a picker and writes the picked person into the avatar request.
 */
import type { AvatarRequest } from '@vantora/studio-contracts/making/creations.ts';
import { AskPicker } from '../AskPicker.tsx';
import { PresenterGrid } from './PresenterGrid.tsx';

interface PresenterPickerProps {
  ask: AvatarRequest;
  onChange: (ask: AvatarRequest) => void;
}

/** Who speaks the script. */
export function PresenterPicker({ ask, onChange }: PresenterPickerProps) {
  return (
    <AskPicker
      what="Presenter"
      name={ask.avatar_name ?? 'Choose who'}
      className="flex w-[344px] flex-col gap-2 text-tool"
    >
      {(close) => (
        <PresenterGrid
          chosen={ask.avatar_group_id}
          onPick={(person) => {
            // The rest of the request is carried over. The id marks the tile in the grid, and the
            // name labels the picker.
            onChange({ ...ask, avatar_group_id: person.id, avatar_name: person.name });
            close();
          }}
        />
      )}
    </AskPicker>
  );
}
