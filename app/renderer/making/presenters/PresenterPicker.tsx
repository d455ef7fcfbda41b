import { Popover } from '@vantora/kit/popups/Popover.tsx';
import type { AvatarRequest } from '@vantora/studio-contracts/making/creations.ts';
import { useState } from 'react';
import { MenuButton } from '../AskMenus.tsx';
import { PresenterGrid } from './PresenterGrid.tsx';

interface PresenterPickerProps {
  ask: AvatarRequest;
  onChange: (ask: AvatarRequest) => void;
}

/** Who speaks the script. */
export function PresenterPicker({ ask, onChange }: PresenterPickerProps) {
  const [open, setOpen] = useState(false);
  const { avatar_name: name = 'Choose who' } = ask;
  return (
    <Popover
      open={open}
      onOpenChange={setOpen}
      side="top"
      align="start"
      aria-label="Presenters"
      className="flex w-[344px] flex-col gap-2 text-tool"
      trigger={
        <MenuButton aria-label={`Presenter: ${name}`}>
          <span className="truncate">{name}</span>
        </MenuButton>
      }
    >
      <PresenterGrid
        chosen={ask.avatar_group_id}
        onPick={(person) => {
          onChange({ ...ask, avatar_group_id: person.id, avatar_name: person.name });
          setOpen(false);
        }}
      />
    </Popover>
  );
}
