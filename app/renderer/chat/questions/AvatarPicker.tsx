import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { PictureTile } from '@vantora/kit/pieces/PictureTile.tsx';
import type { Seconds } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { chatHost } from '../../frame/hosts/hosts.ts';

interface AvatarPickerProps {
  /** How long the video will be. */
  seconds: Seconds;
  /** "avatar:ID:MODEL:SECONDS". */
  value: string | undefined;
  onSet: (value: string) => void;
}

/** Whether there is an avatar to choose. Without one, the question is answered in words. */
export const canPickAvatar = (): boolean =>
  'avatars' in chatHost &&
  chatHost.avatars.models().length > 0 &&
  chatHost.avatars.sources().some(({ avatars }) => avatars.length > 0);

/** Who presents, made with which model, at what price. */
export function AvatarPicker({ onSet, seconds, value = '' }: AvatarPickerProps) {
  const [sources, models] = [chatHost.avatars.sources(), chatHost.avatars.models()];
  const [, chosen, chosenModel] = value.split(':');
  const [source, setSource] = useState(
    sources.find(({ avatars }) => avatars.some(({ id }) => id === chosen)) ?? sources[0],
  );
  const [model, setModel] = useState(models.find(({ id }) => id === chosenModel) ?? models[0]);
  if (!source || !model) return null;
  return (
    <div className="flex flex-col gap-2 text-tool">
      <Segmented
        label="Whose avatars"
        value={source.label}
        options={sources.map(({ label }) => ({ value: label, label }))}
        onChange={(label) => setSource(sources.find((one) => one.label === label))}
      />
      <div className="-m-1 grid max-h-44 grid-cols-4 gap-2 overflow-y-auto p-1">
        {source.avatars.map(({ face, id, name }) => (
          <button
            key={id}
            type="button"
            data-option
            aria-pressed={id === chosen}
            onClick={() => onSet(`avatar:${id}:${model.id}:${seconds}`)}
            className="min-w-0 rounded-[8px] text-left"
          >
            <PictureTile src={face} chosen={id === chosen} className="aspect-square" />
            <span className="block truncate pt-0.5">{name}</span>
          </button>
        ))}
      </div>
      <Segmented
        label="Model"
        value={model.id}
        options={models.map(({ id, name }) => ({ value: id, label: name.replace(/^Avatar /, ''), title: name }))}
        onChange={(id) => {
          setModel(models.find((one) => one.id === id));
          if (chosen) onSet(`avatar:${chosen}:${id}:${seconds}`);
        }}
      />
      <p className="figures text-ink-2">
        {model.name} · {model.price(seconds)}
      </p>
    </div>
  );
}
