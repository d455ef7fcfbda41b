import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import type { ComponentProps } from 'react';
import { useFilm, useFilmState } from './FilmContext.ts';

/** The film's steps back and forward, for a bar of tools. */
export function HistoryButtons(look: Pick<ComponentProps<typeof IconButton>, 'size' | 'blocked'>) {
  const { history } = useFilm();
  const canUndo = useFilmState((state) => state.canUndo);
  const canRedo = useFilmState((state) => state.canRedo);
  const icon = look.size === 'tool' ? { size: 15 } : {};
  return (
    <>
      <IconButton
        {...look}
        label="Undo"
        shortcut={showCombo('mod+z')}
        disabled={!canUndo}
        onClick={() => history.step('undo')}
      >
        <Icon name="undo" {...icon} />
      </IconButton>
      <IconButton
        {...look}
        label="Redo"
        shortcut={showCombo('mod+shift+z')}
        disabled={!canRedo}
        onClick={() => history.step('redo')}
      >
        <Icon name="redo" {...icon} />
      </IconButton>
    </>
  );
}
