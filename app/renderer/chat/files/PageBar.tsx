/*
 * Draws the toolbar over a page and keeps no state of its own: zoom and full screen come in as
 * props, and presses go back out through their callbacks.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ProjectPath } from '@vantora/studio-contracts/units.ts';
import type { PageZoom } from './usePageZoom.ts';

interface PageBarProps {
  path: ProjectPath;
  zoom: PageZoom;
  /**
   * Held by the caller. A press only calls `onFullScreen`; the icon and label change once this
   * comes back different.
   */
  full: boolean;
  onFullScreen: () => void;
}

/** Above a page: which one it is, and how near it is. */
export function PageBar({ full, onFullScreen, path, zoom: { fitWidth, step, zoom } }: PageBarProps) {
  // `zoom` is a factor, so 0.666 reads 67%. The figure is also the button that calls `fitWidth`,
  // hence its label of "Fit".
  return (
    <div role="toolbar" aria-label="Page" data-agent-rest-clear className="flex h-11 items-center gap-0.5 text-tool">
      <span title={path} className="min-w-0 flex-1 truncate text-ink-3">
        {path}
      </span>
      <IconButton label="Zoom out" onClick={() => step(-1)}>
        <Icon name="minus" size={14} />
      </IconButton>
      <Button size="tool" aria-label="Fit" title="Fit" className="figures" onClick={fitWidth}>
        {Math.round(zoom * 100)}%
      </Button>
      <IconButton label="Zoom in" onClick={() => step(1)}>
        <Icon name="plus" size={14} />
      </IconButton>
      <IconButton label={full ? 'Exit full screen' : 'Full screen'} on={full} onClick={onFullScreen}>
        <Icon name={full ? 'fullscreenExit' : 'fullscreen'} size={14} />
      </IconButton>
    </div>
  );
}
