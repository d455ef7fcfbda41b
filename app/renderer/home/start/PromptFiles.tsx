/*
 * Lists the added files from the start store by name, each with a button that removes it, and
 * draws nothing when there are none.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { removeFile, useStart } from './startStore.ts';

/** The files that go with the request. */
export function PromptFiles() {
  const files = useStart((start) => start.files);
  if (files.length === 0) return null;
  return (
    <ul aria-label="Added files" className="flex max-h-20 flex-none flex-wrap gap-2 overflow-y-auto">
      {files.map((path) => {
        // Splits at both kinds of slash, so "C:\clips\a.mov" and "/clips/a.mov" both give "a.mov".
        // Two files may share a name; the full path therefore serves as key, title and argument
        // for removal.
        const name = path.split(/[\\/]/).at(-1);
        return (
          <li
            key={path}
            title={path}
            className="flex h-control max-w-56 items-center gap-1.5 rounded-control bg-sunk pl-2 text-tool text-ink-2"
          >
            <Icon name="file" size={14} />
            <span className="truncate">{name}</span>
            <IconButton label={`Remove ${name}`} size="tool" hint={false} onClick={() => removeFile(path)}>
              <Icon name="close" size={13} />
            </IconButton>
          </li>
        );
      })}
    </ul>
  );
}
