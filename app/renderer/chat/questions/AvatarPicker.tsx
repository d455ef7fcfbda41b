/*
 * Lets the person choose a presenter and a model, and shows what the chosen length costs. Both
 * choices travel in one string through `onSet`, and an earlier string is taken apart again to
 * restore them.
 */
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { useAvatarModels } from '../../making/presenters/avatarModels.ts';
import { PresenterGrid } from '../../making/presenters/PresenterGrid.tsx';

interface AvatarPickerProps {
  /** How long the video will be. */
  seconds: Seconds;
  /** "avatar:ID:MODEL:SECONDS". */
  value: string | undefined;
  onSet: (value: string) => void;
}

/** Who presents, made with which model, at what price. */
export function AvatarPicker({ onSet, seconds, value = '' }: AvatarPickerProps) {
  const models = useAvatarModels();
  // "avatar:p7:m2:30" gives p7 as the presenter and m2 as the model.
  const [, chosen, chosenModel] = value.split(':');
  const [id, setModel] = useState(chosenModel);
  // An unknown model id falls back to the first, so the list must hold at least one.
  const model = models.find((one) => one.id === id) ?? models[0]!;
  return (
    <div className="flex flex-col gap-2 text-tool">
      <PresenterGrid chosen={chosen} onPick={(person) => onSet(`avatar:${person.id}:${model.id}:${seconds}`)} />
      <Segmented
        label="Model"
        value={model.id}
        options={models.map((one) => ({ value: one.id, label: one.name.replace(/^Orrery /, ''), title: one.name }))}
        onChange={(picked) => {
          // Kept here because a model picked before any presenter has no value to go into yet.
          setModel(picked);
          if (chosen) onSet(`avatar:${chosen}:${picked}:${seconds}`);
        }}
      />
      <p className="figures text-ink-2">
        {model.name} · {model.price(seconds)}
      </p>
    </div>
  );
}
