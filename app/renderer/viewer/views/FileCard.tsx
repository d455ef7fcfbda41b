/*
 * Shows a card in place of a file's contents, labelled with its ending.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { endingOf } from '../../media/mediaNames.ts';
import { Sheet } from './Room.tsx';

/** Stands for a file that the app cannot show. */
export function FileCard({ path }: { path: ProjectPath }) {
  // An ending ".psd" becomes "PSD file". One with other signs than letters and digits, or none,
  // gives "No preview".
  const ending = /^\.([a-z\d]+)$/i.exec(endingOf(path))?.[1];
  return (
    <Sheet>
      <div data-viewer-file className="m-auto flex flex-col items-center gap-2 text-ink-2">
        <Icon name="folder" size={56} />
        <p className="text-read">{ending ? `${ending.toUpperCase()} file` : 'No preview'}</p>
      </div>
    </Sheet>
  );
}
