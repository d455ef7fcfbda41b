/*
 * Shows the files added to one list of the setup and lets each be taken out. `AddedFiles` reads
 * the list from the setup store and removes by path through `setupActions`, which also makes the
 * path the key of an entry. `FileThumb` needs only a path and a size.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import { TileThumb } from '../../composer/strip/TileThumb.tsx';
import { useFileAddress } from './draftFiles.ts';
import { nameOfFile } from './setup.ts';
import { setupActions, useSetup } from './setupStore.ts';

interface AddedFilesProps {
  /**
   * Names the list that is read as well as the one that is removed from, so both are the same.
   */
  field: 'takes' | 'avatarImages' | 'assets';
}

/** The person's files for the film, each of which can be taken out again. */
export function AddedFiles({ field }: AddedFilesProps) {
  const files = useSetup((setup) => setup[field]);
  return (
    <ul aria-label="Your files" className="flex flex-none flex-wrap gap-2 px-1.5 pt-2 empty:hidden">
      {files.map(({ path }) => (
        <li key={path} className="group relative">
          <FileThumb path={path} size={44} />
          <IconButton
            size="mini"
            label={`Remove ${nameOfFile(path)}`}
            className="absolute! -top-1.5 -right-1.5 bg-raised! opacity-0 shadow-pop group-hover:opacity-100 focus-visible:opacity-100"
            onClick={() => setupActions.remove(field, path)}
          >
            <Icon name="close" size={10} />
          </IconButton>
        </li>
      ))}
    </ul>
  );
}

export function FileThumb({ path, size }: { path: string; size: number }) {
  // May be missing; the thumb then gets neither picture nor source, while kind and name still come
  // from the path.
  const address = useFileAddress(path);
  const [kind, name] = [kindOf(path), nameOfFile(path)];
  // Only an image is its own picture; other kinds hand over their address as `src` alone.
  const picture = kind === 'image' ? (address ?? undefined) : undefined;
  return (
    <span title={name}>
      <TileThumb
        size={size}
        item={{ key: path, title: name, name, picture, file: { kind, src: address ?? undefined } }}
      />
    </span>
  );
}
