/*
 * Keeps the pictures attached to an image or video request and shows them as thumbnails that can
 * be removed. pickedIn and withPicked hide that the two kinds store them differently, so adding
 * and removing work on a plain list. Changes produce a new request for onChange; the one passed in
 * is not altered.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ImageRequest, VideoRequest } from '@vantora/studio-contracts/making/creations.ts';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useFileAddress } from '../studio/frameToken.ts';

type Pictured = ImageRequest | VideoRequest;

const pickedIn = (ask: Pictured): readonly ProjectPath[] =>
  ask.kind === 'image' ? (ask.references ?? []) : ask.image === undefined ? [] : [ask.image];

/**
 * A video takes the last path, so a newly appended picture replaces the earlier one, and an empty
 * list clears the field. An image keeps the list, which addPicked holds to nine: a tenth picture
 * pushes out the first, and one picked again moves to the end.
 */
const withPicked = (ask: Pictured, paths: readonly ProjectPath[]): Pictured =>
  ask.kind === 'image' ? { ...ask, references: [...paths] } : { ...ask, image: paths.at(-1) };

/** A picture more; a video begins with one alone. */
export const addPicked = (ask: Pictured, path: ProjectPath): Pictured =>
  withPicked(ask, [...pickedIn(ask).filter((one) => one !== path), path].slice(-9));

interface PickedPicturesProps {
  projectId: string;
  ask: Pictured;
  onChange: (ask: Pictured) => void;
}

/** The project's pictures that go along with the words. */
export function PickedPictures({ ask, onChange, projectId }: PickedPicturesProps) {
  const addressOf = useFileAddress(projectId);
  const picked = pickedIn(ask);
  if (picked.length === 0) return null;
  return (
    <div data-generate-picked className="flex flex-wrap gap-1.5 px-3.5 pb-2">
      {picked.map((path) => {
        // Without a slash, lastIndexOf gives -1, so the slice starts at 0 and the whole path is
        // the name.
        const name = path.slice(path.lastIndexOf('/') + 1);
        return (
          <span key={path} title={name} className="relative block size-11 overflow-hidden rounded-[8px] bg-sunk">
            <img alt="" src={addressOf(path)} draggable={false} className="size-full object-cover" />
            <IconButton
              size="mini"
              label={`Remove ${name}`}
              onClick={() =>
                onChange(
                  withPicked(
                    ask,
                    picked.filter((one) => one !== path),
                  ),
                )
              }
              className="absolute! top-0.5 right-0.5 bg-raised!"
            >
              <Icon name="close" size={11} />
            </IconButton>
          </span>
        );
      })}
    </div>
  );
}
