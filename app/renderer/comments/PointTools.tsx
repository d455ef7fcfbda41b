import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import { useFilm } from '../studio/FilmContext.ts';
import { useStudio } from '../studio/store/studioStore.ts';
import { commentOnChosen } from './pointAt.ts';

const tools = [
  { tool: 'select', label: 'Select', icon: 'select', key: 'v' },
  { tool: 'comment', label: 'Comment', icon: 'comment', key: 'c' },
  { tool: 'draw', label: 'Draw', icon: 'edit', key: 'd' },
] as const;

/** What a press on the picture does. */
export function PointTools() {
  const film = useFilm();
  const active = useStudio(({ activeTool }) => activeTool);
  const setTool = useStudio((studio) => studio.setTool);
  return (
    <div className="flex items-center gap-0.5" role="group" aria-label="Tools">
      {tools.map(({ icon, key, label, tool }) => (
        <IconButton
          key={tool}
          label={label}
          shortcut={showCombo(key)}
          on={active === tool}
          data-stage-tool={tool}
          onClick={({ detail: clicks }) => {
            setTool(active === tool ? 'select' : tool);
            // Keys cannot point at the picture: their comment begins at once.
            if (tool === 'comment' && active !== tool && clicks === 0) commentOnChosen(film);
          }}
        >
          <Icon name={icon} />
        </IconButton>
      ))}
    </div>
  );
}
