/*
 * Makes a file of a tool call pressable: a press first asks whether the file is still there, then
 * shows it or says below the link why not.
 */
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import { useState, type ReactNode } from 'react';
import { systemWords } from '../../frame/platform.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { usePress } from '../usePress.ts';
import { canView } from '../../media/fileTypes.ts';
import { showFile } from '../../composer/showFile.ts';

const cannot = 'It can’t be shown from here.';

/** A file that a call of the agent was about. */
export function ToolFileLink({ children, path }: { path: ProjectPath; children: ReactNode }) {
  const { project } = useChatPlace();
  const [told, setTold] = useState('');
  const { press } = usePress(() => setTold(cannot));
  // Names what the press will do, for the tooltip and the spoken label alike.
  const word = canView(path) ? 'Preview' : systemWords.show;

  async function show() {
    // Emptied first, so that an old sentence does not stand during the check and the same one can
    // be announced again.
    setTold('');
    // The file may have gone since the call, so the answer is asked for at each press.
    const found = await desktop.media.check(project.path, path);
    if (found === 'ready') await showFile(project.path, { path });
    else setTold(found === 'gone' ? 'It moved or was deleted.' : cannot);
  }

  return (
    <span className="min-w-0">
      <button
        type="button"
        data-tool-file={path}
        title={word}
        aria-label={`${word}: ${path}`}
        onClick={() => press(show)}
        className="block max-w-full truncate rounded-clip text-left decoration-line-control underline-offset-[2.5px] hover:text-ink hover:underline"
      >
        {children}
      </button>
      <span role="status" className="block text-ink-3">
        {told}
      </span>
    </span>
  );
}
