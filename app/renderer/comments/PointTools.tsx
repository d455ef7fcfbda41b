import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect } from 'react';
import { useShallow } from 'zustand/react/shallow';
import { useKeyLabel } from '../frame/personKeys.ts';
import { useFilm, useFilmState } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { commentOnChosen } from './pointAt.ts';

const tools = [
  { tool: 'select', label: 'Select', icon: 'select', key: 'select' },
  { tool: 'comment', label: 'Comment', icon: 'comment', key: 'comment' },
  { tool: 'draw', label: 'Draw', icon: 'edit', key: 'draw' },
] as const;

/** What a press on the picture does. `onKeys`: begins a comment for whoever cannot point at it. */
export function PointTools({ onKeys }: { onKeys?: () => void }) {
  const film = useFilm();
  const keyLabel = useKeyLabel();
  const active = useStudio(({ previewTool }) => previewTool);
  const takeTool = useStudio((studio) => studio.takeTool);
  const { setToolOff, toolsOff } = useStudio(useShallow(({ setToolOff, toolsOff }) => ({ setToolOff, toolsOff })));
  // What is said about a film is kept in its folder.
  const gone = useFilmState(({ locks }) => (locks.lockReason === 'gone' ? locks.refused : null));
  useEffect(() => {
    setToolOff('comment', gone);
    setToolOff('draw', gone);
  }, [gone, setToolOff]);
  return (
    <div className="flex items-center gap-0.5" role="group" aria-label="Tools">
      {tools.map(({ icon, key, label, tool }) => (
        <IconButton
          key={tool}
          label={label}
          shortcut={keyLabel(key)}
          on={active === tool}
          blocked={toolsOff[tool]}
          data-stage-tool={tool}
          onClick={({ detail: clicks }) => {
            takeTool(active === tool ? 'select' : tool);
            // Keys cannot point at the picture: their comment begins at once.
            if (tool === 'comment' && active !== tool && clicks === 0) (onKeys ?? (() => commentOnChosen(film)))();
          }}
        >
          <Icon name={icon} />
        </IconButton>
      ))}
    </div>
  );
}
